/*
 * Writes one page into a TIFF file, a new one or an old one that it extends, so that the result
 * shows only at the end. Create and Append set up the stream, Write adds the page's data, and
 * Commit puts a directory behind them, links it and, for a new file, moves the file to its name.
 * Rewrite moves the stream's position, so it belongs after the last Write. While stream_ is set
 * the page is still open, and the destructor undoes what has been written.
 */
#include "runtime/pipe/tiff_file.h"

#include <unistd.h>

#include <algorithm>
#include <array>
#include <atomic>
#include <filesystem>
#include <set>
#include <utility>

#include "platform/system/paths.h"

namespace {

constexpr std::uint64_t largestFile = 0xFFFFFFFF;  // offsets have 32 bits
constexpr std::size_t stripSize = 0x10000;

// A ratio is kept as two values, numerator first. A part that is zero or negative turns the whole
// into 1/1, so no reader divides by zero.
TiffField ResolutionField(Rational resolution) {
    if (resolution.numerator <= 0 || resolution.denominator <= 0) resolution = {1, 1};
    return {FieldRatio,
            {static_cast<DWORD>(resolution.numerator), static_cast<DWORD>(resolution.denominator)}};
}

// The directory of a page whose data lie in one piece.
TiffFields Describe(const PageFormat& page, DWORD start, DWORD size) {
    const DWORD length = static_cast<DWORD>(page.length);
    DWORD rowsPerStrip = length;
    if (page.IsRaw())
        rowsPerStrip = static_cast<DWORD>(std::clamp<std::size_t>(stripSize / page.RowBytes(), 1, length));
    // Compressed data aren't cut by rows: bytesPerStrip equals size and the loop runs once. Raw
    // data are cut after whole rows: with 100 bytes a row, 65536 / 100 gives 655 rows or 65500
    // bytes, and 150000 bytes from offset 8 become strips at 8, 65508 and 131008, the last of
    // 19000 bytes.
    const DWORD bytesPerStrip = page.IsRaw() ? static_cast<DWORD>(rowsPerStrip * page.RowBytes()) : size;
    TiffField offsets{FieldLong, {}}, sizes{FieldLong, {}};
    for (DWORD done = 0; done < size; done += bytesPerStrip) {
        offsets.values.push_back(start + done);
        sizes.values.push_back(std::min(bytesPerStrip, size - done));
    }

    TiffFields fields{
        {254, {FieldLong, {0}}},
        {tag::ImageWidth, {FieldLong, {static_cast<DWORD>(page.width)}}},
        {tag::ImageLength, {FieldLong, {length}}},
        {tag::BitsPerSample, {FieldShort, std::vector<DWORD>(page.samples, page.bits)}},
        {tag::Compression, {FieldShort, {static_cast<DWORD>(page.compression)}}},
        {tag::PhotometricInterpretation, {FieldShort, {static_cast<DWORD>(page.photometric)}}},
        {tag::FillOrder, {FieldShort, {static_cast<DWORD>(page.fillOrder == 2 ? 2 : 1)}}},
        {273, std::move(offsets)},
        {tag::Orientation, {FieldShort, {static_cast<DWORD>(std::clamp(page.orientation, 1, 8))}}},
        {tag::SamplesPerPixel, {FieldShort, {static_cast<DWORD>(page.samples)}}},
        {tag::RowsPerStrip, {FieldLong, {rowsPerStrip}}},
        {279, std::move(sizes)},
        {tag::XResolution, ResolutionField(page.xResolution)},
        {tag::YResolution, ResolutionField(page.yResolution)},
        {tag::PlanarConfiguration, {FieldShort, {1}}},
        {tag::Units, {FieldShort, {2}}},  // inches
    };
    if (page.photometric == Palette) {
        fields[tag::ColorMap] = {FieldShort, {page.colorMap.begin(), page.colorMap.end()}};
    }
    return fields;
}

}  // namespace

// For 0x1234 in two bytes this adds 34 12, or 12 34 when highFirst_ is set.
void TiffFile::AddNumber(std::vector<BYTE>& bytes, DWORD value, int size) const {
    for (int i = 0; i < size; ++i)
        bytes.push_back(static_cast<BYTE>(value >> 8 * (highFirst_ ? size - 1 - i : i)));
}

DWORD TiffFile::NumberIn(std::span<const BYTE> bytes) const {
    DWORD value = 0;
    for (std::size_t i = 0; i < bytes.size(); ++i)
        value = value << 8 | bytes[highFirst_ ? i : bytes.size() - 1 - i];
    return value;
}

TiffFile::TiffFile(std::string path, std::string writtenPath, Stream stream)
    : path_(std::move(path)), writtenPath_(std::move(writtenPath)), stream_(std::move(stream)) {
    // A constructor that throws runs no destructor, so nothing is shortened or deleted here.
    if (!stream_) throw error::WriteFailed;
}

// Others may be making the same file: the last one that is complete wins. Nobody has put the one there that is written.
TiffFile TiffFile::Create(std::string path) {
    static std::atomic<unsigned> counter = 0;
    path = LinuxPath(path);
    std::string part;
    Stream stream = OpenNewStream(part, [&] {
        return path + "." + std::to_string(getpid()) + "-" + std::to_string(++counter) + ".part";
    });
    TiffFile file(std::move(path), std::move(part), std::move(stream));
    // Byte order, 42 and a first directory offset of zero at byte 4, where link_ points from the
    // start. The size is given because the text holds zeros.
    file.Put("II*\0\0\0\0\0", 8);
    file.dataStart_ = 8;
    return file;
}

TiffFile TiffFile::Append(std::string path) {
    path = LinuxPath(path);
    std::error_code ignored;
    if (GetFileAttributes(ExactPath(path).c_str()) == INVALID_FILE_ATTRIBUTES ||
        std::filesystem::file_size(path, ignored) == 0)
        return Create(std::move(path));
    // Equal paths mark a file that is changed in place; Commit and the destructor go by that.
    std::string same = path;
    Stream stream = OpenStream(ExactPath(same), "r+b");
    TiffFile file(std::move(path), std::move(same), std::move(stream));
    // Comes before oldSize_ is known: a failure in there has to close the stream, or the
    // destructor would cut the file to 0 bytes.
    file.FindLastLink();
    // Taken before the padding, so undoing removes that byte too.
    file.oldSize_ = file.End();
    if (file.oldSize_ % 2) file.Put("", 1);
    file.dataStart_ = file.End();
    return file;
}

TiffFile::~TiffFile() {
    if (!stream_) return;
    if (writtenPath_ == path_) {
        // Bytes still in the buffer would be written on closing, after the cut, and lengthen the
        // file again.
        std::fflush(stream_.get());
        if (ftruncate(fileno(stream_.get()), static_cast<off_t>(oldSize_)) != 0)
            return;  // what's behind is never read
    } else {
        stream_.reset();
        DeleteFile(ExactPath(writtenPath_).c_str());
    }
}

void TiffFile::FindLastLink() {
    const auto fail = [&](int code) {
        stream_.reset();  // not ours to shorten
        throw code;
    };
    const auto read = [&](std::uint64_t at, std::size_t size) {
        std::array<BYTE, 4> bytes{};
        if (fseeko(stream_.get(), static_cast<off_t>(at), SEEK_SET) != 0 ||
            std::fread(bytes.data(), 1, size, stream_.get()) != size)
            fail(error::ReadFailed);
        return NumberIn(std::span(bytes).first(size));
    };
    const DWORD kind = read(0, 4);
    highFirst_ = kind == 0x2A004D4D;  // "MM", 0, 42: copiers write it
    if (!highFirst_ && kind != 0x002A4949) fail(error::InvalidFile);
    std::set<DWORD> seen;  // damaged files lead in circles
    // Ends with link_ at the zero behind the last directory. A directory at 8 with 16 entries has
    // its link at 8 + 2 + 16 * 12 = 202.
    while (const DWORD next = read(link_, 4)) {
        if (!seen.insert(next).second) fail(error::ReadFailed);
        link_ = next + 2 + read(next, 2) * 12ull;
    }
}

void TiffFile::Put(const void* data, std::size_t size) {
    if (std::fwrite(data, 1, size, stream_.get()) != size) throw error::WriteFailed;
}

void TiffFile::PutAt(std::uint64_t offset, const void* data, std::size_t size) {
    if (fseeko(stream_.get(), static_cast<off_t>(offset), SEEK_SET) != 0) throw error::WriteFailed;
    Put(data, size);
    if (std::fflush(stream_.get()) != 0) throw error::WriteFailed;
}

std::uint64_t TiffFile::End() {
    if (fseeko(stream_.get(), 0, SEEK_END) != 0) throw error::WriteFailed;
    return static_cast<std::uint64_t>(ftello(stream_.get()));
}

void TiffFile::Write(std::span<const BYTE> data) {
    // Checked before anything is put, so that offsets into the data fit their 32 bits.
    if (dataStart_ + dataSize_ + data.size() > largestFile) throw error::WriteFailed;
    Put(data.data(), data.size());
    dataSize_ += data.size();
}

void TiffFile::Rewrite(std::size_t offset, std::span<const BYTE> data) {
    PutAt(dataStart_ + offset, data.data(), data.size());
}

std::uint32_t TiffFile::PutDirectory(const TiffFields& fields) {
    std::uint64_t end = End();
    if (end % 2) Put("", 1), ++end;
    const std::uint64_t directorySize = 2 + fields.size() * 12 + 4;
    // The values that go behind the entries aren't counted yet; 0x100000 bytes are kept for them.
    if (end + directorySize + 0x100000 > largestFile) throw error::WriteFailed;

    std::vector<BYTE> entries, longValues;
    AddNumber(entries, static_cast<DWORD>(fields.size()), 2);
    // The map runs by rising tag, the order that TIFF demands.
    for (const auto& [tag, field] : fields) {
        AddNumber(entries, static_cast<DWORD>(tag), 2);
        AddNumber(entries, field.type, 2);
        AddNumber(entries, static_cast<DWORD>(field.values.size() / (field.type == FieldRatio ? 2 : 1)), 4);
        std::vector<BYTE> bytes;
        for (const DWORD value : field.values) AddNumber(bytes, value, field.type == FieldShort ? 2 : 4);
        // An entry has room for four bytes. Three shorts take six, so they go behind the directory
        // and the entry holds their offset: with end at 1000 and 16 fields, the first of them
        // lands at 1000 + 198 = 1198.
        if (bytes.size() > 4) {
            const DWORD place = static_cast<DWORD>(end + directorySize + longValues.size());
            longValues.insert(longValues.end(), bytes.begin(), bytes.end());
            bytes.clear();
            AddNumber(bytes, place, 4);
        }
        bytes.resize(4);
        entries.insert(entries.end(), bytes.begin(), bytes.end());
    }
    AddNumber(entries, 0, 4);  // no further page yet
    Put(entries.data(), entries.size());
    Put(longValues.data(), longValues.size());
    return static_cast<std::uint32_t>(end);
}

void TiffFile::Commit(const PageFormat& page, const TiffFields& extra) {
    // A raw page counts by its final number of rows, compressed data by the bytes that were
    // written.
    const std::uint64_t size = page.IsRaw() ? page.length * page.RowBytes() : dataSize_;
    TiffFields fields = Describe(page, static_cast<DWORD>(dataStart_), static_cast<DWORD>(size));
    // insert keeps what is there, so extra can't replace a field of the format.
    fields.insert(extra.begin(), extra.end());
    const std::uint32_t directory = PutDirectory(fields);
    // The directory has to be out before the link to it is set; if that fails, the old chain still
    // holds.
    if (std::fflush(stream_.get()) != 0) throw error::WriteFailed;
    std::vector<BYTE> link;
    AddNumber(link, directory, 4);
    PutAt(link_, link.data(), link.size());
    // Released first: the destructor then leaves the file alone, even when closing fails.
    const bool isWhole = std::fclose(stream_.release()) == 0;
    const std::string written = ExactPath(writtenPath_);
    const bool isNew = writtenPath_ != path_;
    if (isWhole &&
        (!isNew || MoveFileEx(written.c_str(), ExactPath(path_).c_str(), MOVEFILE_REPLACE_EXISTING)))
        return;
    // The destructor no longer does this, since stream_ is empty by now.
    if (isNew) DeleteFile(written.c_str());
    throw error::WriteFailed;
}
