#include "runtime/pipe/image_reader.h"

#include <algorithm>

#include "platform/system/files.h"
#include "platform/system/paths.h"

std::unique_ptr<ImageReader> ImageReader::Open(const std::string& path) {
    BYTE start[4] = {};
    const Stream stream = OpenStream(path, "rb");
    if (!stream || std::fread(start, 1, sizeof(start), stream.get()) != sizeof(start)) return nullptr;
    if (start[0] == 0xFF && start[1] == 0xD8) return OpenJpeg(LinuxPath(path));
    if ((start[0] == 'I' || start[0] == 'M') && start[0] == start[1]) return OpenTiff(LinuxPath(path));
    return nullptr;
}

void ImageReader::BeginPage(PageFormat format) {
    format_ = std::move(format);
    rowsLeft_ = format_.length;
    row_.clear();
    rowRead_ = 0;
}

std::size_t ImageReader::Read(std::span<BYTE> buffer) {
    const std::size_t rowBytes = format_.RowBytes();
    std::size_t done = 0;
    while (done < buffer.size()) {
        if (rowRead_ < row_.size()) {
            const std::size_t part = std::min(buffer.size() - done, row_.size() - rowRead_);
            std::copy_n(&row_[rowRead_], part, &buffer[done]);
            rowRead_ += part;
            done += part;
        } else if (rowsLeft_ == 0) {
            break;
        } else if (buffer.size() - done >= rowBytes) {
            ReadRow(&buffer[done]);
            done += rowBytes;
            --rowsLeft_;
        } else {
            row_.resize(rowBytes);
            ReadRow(row_.data());
            rowRead_ = 0;
            --rowsLeft_;
        }
    }
    return done;
}
