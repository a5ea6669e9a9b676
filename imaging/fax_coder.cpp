#include "imaging/fax_coder.h"

#include <tiffio.h>

#include <algorithm>
#include <new>

constexpr toff_t headerSize = 8;

FaxCoder::FaxCoder(int width) {
    const auto read = [](thandle_t, void*, tmsize_t) -> tmsize_t { return 0; };
    const auto close = [](thandle_t) { return 0; };
    const auto size = [](thandle_t coder) { return static_cast<FaxCoder*>(coder)->size_; };
    file_ = TIFFClientOpen("page", "wm", this, read, Write, Seek, close, size, nullptr, nullptr);
    if (!file_) throw std::bad_alloc();
    TIFFSetField(file_, TIFFTAG_IMAGEWIDTH, static_cast<std::uint32_t>(width));
    TIFFSetField(file_, TIFFTAG_IMAGELENGTH, 1);  // grows with the rows
    TIFFSetField(file_, TIFFTAG_ROWSPERSTRIP, 0x7FFFFFFF);
    TIFFSetField(file_, TIFFTAG_BITSPERSAMPLE, 1);
    TIFFSetField(file_, TIFFTAG_SAMPLESPERPIXEL, 1);
    TIFFSetField(file_, TIFFTAG_PLANARCONFIG, PLANARCONFIG_CONTIG);
    TIFFSetField(file_, TIFFTAG_PHOTOMETRIC, PHOTOMETRIC_MINISWHITE);
    TIFFSetField(file_, TIFFTAG_FILLORDER, FILLORDER_MSB2LSB);
    TIFFSetField(file_, TIFFTAG_COMPRESSION, COMPRESSION_CCITTFAX4);
    TIFFWriteBufferSetup(file_, nullptr, 0x10000);
}

FaxCoder::~FaxCoder() {
    TIFFCleanup(file_);
}

tmsize_t FaxCoder::Write(thandle_t handle, void* data, tmsize_t size) {
    auto* coder = static_cast<FaxCoder*>(handle);
    const auto* bytes = static_cast<const BYTE*>(data);
    if (coder->position_ >= headerSize) coder->coded_.insert(coder->coded_.end(), bytes, bytes + size);
    coder->position_ += size;
    coder->size_ = std::max(coder->size_, coder->position_);
    return size;
}

toff_t FaxCoder::Seek(thandle_t handle, toff_t offset, int whence) {
    auto* coder = static_cast<FaxCoder*>(handle);
    const toff_t from = whence == SEEK_SET ? 0 : whence == SEEK_CUR ? coder->position_ : coder->size_;
    return coder->position_ = from + offset;
}

bool FaxCoder::Add(std::span<BYTE> rows, std::size_t rowBytes) {
    for (; rows.size() >= rowBytes; rows = rows.subspan(rowBytes)) {
        if (TIFFWriteScanline(file_, rows.data(), row_++, 0) < 0) return false;
    }
    return true;
}

void FaxCoder::Finish() {
    TIFFFlushData(file_);
}
