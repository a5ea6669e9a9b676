// Files for callers that only know numbers: negative for a failure, else what stands for an open file or
// search.
#include "platform/system/files.h"

#include <cstring>

#include "runtime/lw1.h"

namespace {

class OpenedFile : public HandleObject {
  public:
    explicit OpenedFile(Stream opened) : stream(std::move(opened)) {}
    const Stream stream;
};

class FileSearch : public HandleObject {
  public:
    FileSearch(HANDLE search, DWORD attributes) : search(search), attributes(attributes) {}
    ~FileSearch() override { FindClose(search); }
    const HANDLE search;
    const DWORD attributes;
};

// Folders only for those who ask for them.
bool Wanted(const WIN32_FIND_DATA& data, DWORD attributes) {
    return !(data.dwFileAttributes & FILE_ATTRIBUTE_DIRECTORY) || (attributes & FILE_ATTRIBUTE_DIRECTORY);
}

LONG Answer(const WIN32_FIND_DATA& data, FoundFile* found, LONG result) {
    if (!found) return result;
    std::memcpy(found->name, data.cFileName, sizeof(found->name));
    found->attributes = data.dwFileAttributes;
    return result;
}

}  // namespace

LONG LW1_OpenFile(const char* path, int, int, int, int) {
    Stream stream = path ? OpenStream(path, "rb") : nullptr;
    if (!stream) return error::OpenFailed;
    return static_cast<LONG>(AddHandle(std::make_shared<OpenedFile>(std::move(stream))));
}

LONG LW1_ReadFile(LONG file, void* buffer, UINT count) {
    const auto opened = FindHandle<OpenedFile>(static_cast<HANDLE>(file));
    return opened ? static_cast<LONG>(std::fread(buffer, 1, count, opened->stream.get()))
                  : error::InvalidFile;
}

void LW1_CloseFile(LONG file) {
    if (FindHandle<OpenedFile>(static_cast<HANDLE>(file))) RemoveHandle(static_cast<HANDLE>(file));
}

LONG LW1_FindFirst(const char* path, DWORD attributes, FoundFile* found) {
    WIN32_FIND_DATA data;
    const HANDLE search = FindFirstFile(path, &data);
    if (search == INVALID_HANDLE_VALUE) return error::NotFound;
    auto object = std::make_shared<FileSearch>(search, attributes);
    while (!Wanted(data, attributes)) {
        if (!FindNextFile(search, &data)) return error::NotFound;
    }
    return Answer(data, found, static_cast<LONG>(AddHandle(std::move(object))));
}

LONG LW1_FindNext(LONG search, FoundFile* found) {
    const auto object = FindHandle<FileSearch>(static_cast<HANDLE>(search));
    if (!object) return error::InvalidFile;
    WIN32_FIND_DATA data;
    do {
        if (!FindNextFile(object->search, &data)) return error::NotFound;
    } while (!Wanted(data, object->attributes));
    return Answer(data, found, 0);
}

void LW1_FindClose(LONG search) {
    if (FindHandle<FileSearch>(static_cast<HANDLE>(search))) RemoveHandle(static_cast<HANDLE>(search));
}
