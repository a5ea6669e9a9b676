#include "runtime/pipe/tiff_file.h"

#include <unistd.h>

#include <algorithm>
#include <array>
#include <atomic>
#include <cstring>
#include <filesystem>
#include <set>
#include <utility>

#include "platform/system/paths.h"

namespace {

constexpr std::uint64_t largestFile = 0xFFFFFFFF;  // offsets have 32 bits
constexpr std::size_t stripSize = 0x10000;

void Append16(std::vector<BYTE>& bytes, DWORD value) {
    bytes.push_back(static_cast<BYTE>(value));
    bytes.push_back(static_cast<BYTE>(value >> 8));
}

void Append32(std::vector<BYTE>& bytes, DWORD value) {
    Append16(bytes, value);
    Append16(bytes, value >> 16);
}

std::vector<BYTE> Bytes(const TiffField& field) {
    std::vector<BYTE> bytes;
    for (const DWORD value : field.values)
        field.type == FieldShort ? Append16(bytes, value) : Append32(bytes, value);
    return bytes;
}

TiffField ResolutionField(Rational resolution) {
    if (resolution.numerator <= 0 || resolution.denominator <= 0) resolution = {1, 1};
    return {FieldRatio,
            {static_cast<DWORD>(resolution.numerator), static_cast<DWORD>(resolution.denominator)}};
}

DWORD Word(const BYTE* bytes) {
    return bytes[0] | bytes[1] << 8;
}

DWORD Double(const BYTE* bytes) {
    return Word(bytes) | Word(bytes + 2) << 16;
}

// The directory of a page whose data lie in one piece.
TiffFields Describe(const PageFormat& page, DWORD start, DWORD size) {
    const DWORD length = static_cast<DWORD>(page.length);
    DWORD rowsPerStrip = length;
    if (page.IsRaw())
        rowsPerStrip = static_cast<DWORD>(std::clamp<std::size_t>(stripSize / page.RowBytes(), 1, length));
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

TiffFile::TiffFile(std::string path, std::string writtenPath, Stream stream)
    : path_(std::move(path)), writtenPath_(std::move(writtenPath)), stream_(std::move(stream)) {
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
    std::string same = path;
    Stream stream = OpenStream(ExactPath(same), "r+b");
    TiffFile file(std::move(path), std::move(same), std::move(stream));
    file.FindLastLink();
    file.oldSize_ = file.End();
    if (file.oldSize_ % 2) file.Put("", 1);
    file.dataStart_ = file.End();
    return file;
}

TiffFile::~TiffFile() {
    if (!stream_) return;
    if (writtenPath_ == path_) {
        std::fflush(stream_.get());
        if (ftruncate(fileno(stream_.get()), static_cast<off_t>(oldSize_)) != 0)
            return;  // what's behind is never read
    } else {
        stream_.reset();
        DeleteFile(ExactPath(writtenPath_).c_str());
    }
}

void TiffFile::FindLastLink() {
    std::array<BYTE, 8> header{};
    const auto read = [&](std::uint64_t at, std::size_t size) {
        if (fseeko(stream_.get(), static_cast<off_t>(at), SEEK_SET) != 0 ||
            std::fread(header.data(), 1, size, stream_.get()) != size) {
            stream_.reset();  // not ours to shorten
            throw error::ReadFailed;
        }
    };
    read(0, 8);
    if (std::memcmp(header.data(), "II*\0", 4) != 0) {
        stream_.reset();
        throw error::InvalidFile;
    }
    std::set<DWORD> seen;  // damaged files lead in circles
    for (DWORD next = Double(&header[4]); next != 0 && seen.insert(next).second;
         next = Double(header.data())) {
        read(next, 2);
        link_ = next + 2 + Word(header.data()) * 12ull;
        read(link_, 4);
    }
    if (Double(header.data()) != 0) {
        stream_.reset();
        throw error::ReadFailed;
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
    if (end + directorySize + 0x100000 > largestFile) throw error::WriteFailed;

    std::vector<BYTE> entries, longValues;
    Append16(entries, static_cast<DWORD>(fields.size()));
    for (const auto& [tag, field] : fields) {
        Append16(entries, static_cast<DWORD>(tag));
        Append16(entries, field.type);
        Append32(entries, static_cast<DWORD>(field.values.size() / (field.type == FieldRatio ? 2 : 1)));
        std::vector<BYTE> bytes = Bytes(field);
        if (bytes.size() > 4) {
            const DWORD place = static_cast<DWORD>(end + directorySize + longValues.size());
            longValues.insert(longValues.end(), bytes.begin(), bytes.end());
            bytes.clear();
            Append32(bytes, place);
        }
        bytes.resize(4);
        entries.insert(entries.end(), bytes.begin(), bytes.end());
    }
    Append32(entries, 0);  // no further page yet
    Put(entries.data(), entries.size());
    Put(longValues.data(), longValues.size());
    return static_cast<std::uint32_t>(end);
}

void TiffFile::Commit(const PageFormat& page, const TiffFields& extra) {
    const std::uint64_t size = page.IsRaw() ? page.length * page.RowBytes() : dataSize_;
    TiffFields fields = Describe(page, static_cast<DWORD>(dataStart_), static_cast<DWORD>(size));
    fields.insert(extra.begin(), extra.end());
    const std::uint32_t directory = PutDirectory(fields);
    if (std::fflush(stream_.get()) != 0) throw error::WriteFailed;
    std::vector<BYTE> link;
    Append32(link, directory);
    PutAt(link_, link.data(), link.size());
    const bool isWhole = std::fclose(stream_.release()) == 0;
    const std::string written = ExactPath(writtenPath_);
    const bool isNew = writtenPath_ != path_;
    if (isWhole &&
        (!isNew || MoveFileEx(written.c_str(), ExactPath(path_).c_str(), MOVEFILE_REPLACE_EXISTING)))
        return;
    if (isNew) DeleteFile(written.c_str());
    throw error::WriteFailed;
}
