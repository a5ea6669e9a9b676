// The data file, open for this object alone. Its directories are in memory, records are read when they are asked for.
// Failures are thrown as ComError; then nothing is left of what was read so far.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "imaging/stoat/layout.h"
#include "platform/system/handles.h"

// A buffer on its way to the client.
struct FreeTaskMemory {
    void operator()(void* block) const { CoTaskMemFree(block); }
};
template <typename T>
using TaskBuffer = std::unique_ptr<T[], FreeTaskMemory>;

template <typename T>
TaskBuffer<T> MakeTaskBuffer(std::size_t count) {
    TaskBuffer<T> buffer(static_cast<T*>(CoTaskMemAlloc(count * sizeof(T))));
    if (!buffer) throw std::bad_alloc();
    return buffer;
}

class DataFile {
  public:
    explicit DataFile(const std::string& path);
    ~DataFile() { CloseHandle(file_); }
    DataFile(const DataFile&) = delete;
    DataFile& operator=(const DataFile&) = delete;

    std::vector<BYTE> ReadUpTo(std::size_t size);  // fewer at the end of the file
    std::vector<BYTE> Read(std::size_t size);
    template <typename Number>
    Number Read() {
        return layout::FromBytes<Number>(Read(sizeof(Number)).data());
    }
    void SeekTo(DWORD place);

  private:
    const HANDLE file_;
};

class CIQDatabase {
  public:
    struct ByteTable {
        LONG size = 0;
        TaskBuffer<BYTE> entries;

        tag_IQGammaTable Detach() { return {size, entries.release()}; }
    };

    explicit CIQDatabase(const std::string& path);

    LONG GetVersion() const { return ReadHead<LONG>(layout::versionAt); }
    LONG GetRevision() const { return ReadHead<LONG>(layout::revisionAt); }

    std::u16string MarkingEngineNames() const;  // of all slots, as they are in the file
    INT CountMarkingEngines() const;

    tag_IQFilter GetFilter(LONG bits, tag_IQMode mode, tag_IQAdjustment adjustment, float scale);
    tag_IQDitherMask GetDitherMask(LONG bits, tag_IQMode mode, tag_IQScreen screen);
    std::vector<double> GetReferenceResponse();
    std::vector<double> GetEngineResponse(const WCHAR* engine, LONG bits, tag_IQMode mode,
                                          tag_IQScreen screen);
    std::vector<double> GetContrastTable(const WCHAR* engine, LONG bits, tag_IQMode mode, LONG contrast);
    double GetDarkness(const WCHAR* engine, LONG bits, tag_IQMode mode, LONG darkness);
    ByteTable GetAutoExposureTable(const WCHAR* engine, LONG bits, tag_IQMode mode, LONG number);
    tag_IQAutoExParams GetAutoExposureParams();

  private:
    template <typename Number>
    Number ReadHead(std::size_t place) const {
        return layout::FromBytes<Number>(head_.data() + place);
    }
    void CheckHead() const;
    std::string MarkingEngineName(std::size_t number) const;
    DWORD FindMarkingEngine(const WCHAR* name) const;
    void SeekRecord(const layout::Directory& directory, DWORD slot = 0);
    std::vector<double> ReadValues();

    DataFile file_;
    const std::vector<BYTE> head_;  // all that comes before the records
};
