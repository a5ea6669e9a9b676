#include "scanengine/lynx/pages.h"

#include <atomic>
#include <cstdio>
#include <filesystem>
#include <random>

#include "platform/com/objects.h"
#include "platform/system/files.h"
#include "platform/system/paths.h"
#include "scanengine/lynx/debug_output.h"
#include "scanengine/lynx/exception.h"

std::string OutputFolder(const std::string& named) {
    constexpr char blanks[] = " \t\r\n";
    const std::size_t first = named.find_first_not_of(blanks);
    if (first == named.npos) return LinuxPath(TempFolder());
    return std::filesystem::absolute(
        LinuxPath(named.substr(first, named.find_last_not_of(blanks) + 1 - first)));
}

// Rights alone don't tell: disks are full or can only be read, servers have rules of their own.
bool CanWriteInto(const std::string& folder) {
    const std::string name = MakeUniqueFileName(folder) + ".part";
    Stream file = OpenStream(name, "wb");
    if (!file) return false;
    const std::string block(4096, '\0');
    const bool isWritten = std::fwrite(block.data(), block.size(), 1, file.get()) == 1;
    const bool isClosed = std::fclose(file.release()) == 0;
    DeleteFile(name.c_str());
    return isWritten && isClosed;
}

std::string MakeUniqueFileName(const std::string& folder) {
    static const unsigned run = std::random_device{}();
    static std::atomic<unsigned> counter = 0;
    const std::string start = LinuxPath(folder) + "/qpg";
    std::string name;
    do {
        char number[17];
        std::snprintf(number, sizeof(number), "%04x%04x%08x", run & 0x7FFF, run >> 16 & 0x7FFF, ++counter);
        name = start + number + ".tif";
    } while (std::filesystem::exists(name));
    WriteDebugOutput("Unique file name:" + name);
    return name;
}

ComPtr<IWkPage> CreatePageObject(const std::string& fileName, const MicrLine& micr) {
    ComPtr<IWkPage> page;
    HRESULT result = CreateObject("WkFiles.WkPage", page);
    if (SUCCEEDED(result)) result = page->Load(BStr(SystemPath(fileName)));
    if (FAILED(result)) throw CWkException(TEXT_PAGE_FAILED, HexText(result));
    if (micr.text.empty()) return page;
    for (const MicrToken& token : SplitMicrLine(micr))
        page->put_Token(BStr(EngineText(token.name)), BStr(token.value));
    return page;
}
