// A TIFF file that pages are written into as they come. Rows, length and compression of a page are known for
// sure only when its data have ended, so its directory is written then.
//
// A new file is made beside its name and takes it when it's complete. Pages that are added to a file come
// behind what is there, and the file leads to them only when they are complete.
#pragma once

#include <map>
#include <span>
#include <string>
#include <vector>

#include "platform/system/files.h"
#include "runtime/pipe/page_format.h"

enum TiffFieldType : WORD { FieldShort = 3, FieldLong = 4, FieldRatio = 5 };

struct TiffField {
    TiffFieldType type;
    std::vector<DWORD> values;  // a ratio takes two
};
using TiffFields = std::map<int, TiffField>;

class TiffFile {
  public:
    // Both throw an error number, as does everything that writes.
    static TiffFile Create(std::string path);
    static TiffFile Append(std::string path);  // makes the file when there is none

    TiffFile(TiffFile&&) = default;
    ~TiffFile();  // without Commit nothing has happened

    void Write(std::span<const BYTE> data);
    void Rewrite(std::size_t offset, std::span<const BYTE> data);  // of the page's data
    std::uint64_t Written() const { return dataSize_; }

    // `extra` goes into the page's directory besides what its format says.
    void Commit(const PageFormat& page, const TiffFields& extra = {});

  private:
    TiffFile(std::string path, std::string writtenPath, Stream stream);
    void FindLastLink();
    void AddNumber(std::vector<BYTE>& bytes, DWORD value, int size) const;
    DWORD NumberIn(std::span<const BYTE> bytes) const;
    void Put(const void* data, std::size_t size);
    void PutAt(std::uint64_t offset, const void* data, std::size_t size);
    std::uint64_t End();
    std::uint32_t PutDirectory(const TiffFields& fields);

    std::string path_;
    std::string writtenPath_;
    Stream stream_;
    bool highFirst_ = false;  // the bytes of its numbers
    std::uint64_t oldSize_ = 0;
    std::uint64_t link_ = 4;  // where the offset of the new page's directory belongs
    std::uint64_t dataStart_ = 0;
    std::uint64_t dataSize_ = 0;
};
