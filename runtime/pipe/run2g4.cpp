// RUN2G4: black-and-white rows to Group 4.
#include <tiffio.h>

#include <cstring>

#include "runtime/pipe/converter.h"
#include "runtime/pipe/modules.h"

namespace {

// libtiff codes only into files: this one exists in memory and keeps what isn't its header.
class FaxCoder {
  public:
    explicit FaxCoder(const PageFormat& page);
    ~FaxCoder() { TIFFCleanup(file_); }
    FaxCoder(const FaxCoder&) = delete;
    FaxCoder& operator=(const FaxCoder&) = delete;

    void Add(Block rows, std::size_t rowBytes);
    void Finish() { TIFFFlushData(file_); }
    std::vector<BYTE>& Coded() { return coded_; }
    LONG Rows() const { return static_cast<LONG>(row_); }

  private:
    static tmsize_t Write(thandle_t coder, void* data, tmsize_t size);
    static toff_t Seek(thandle_t coder, toff_t offset, int whence);

    TIFF* file_;
    toff_t position_ = 0;
    toff_t size_ = 0;
    std::vector<BYTE> coded_;
    std::uint32_t row_ = 0;
};

constexpr toff_t headerSize = 8;

FaxCoder::FaxCoder(const PageFormat& page) {
    const auto read = [](thandle_t, void*, tmsize_t) -> tmsize_t { return 0; };
    const auto close = [](thandle_t) { return 0; };
    const auto size = [](thandle_t coder) { return static_cast<FaxCoder*>(coder)->size_; };
    file_ = TIFFClientOpen("page", "wm", this, read, Write, Seek, close, size, nullptr, nullptr);
    if (!file_) throw error::OutOfMemory;
    TIFFSetField(file_, TIFFTAG_IMAGEWIDTH, static_cast<std::uint32_t>(page.width));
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

void FaxCoder::Add(Block rows, std::size_t rowBytes) {
    for (; rows.size() >= rowBytes; rows = rows.subspan(rowBytes)) {
        if (TIFFWriteScanline(file_, rows.data(), row_++, 0) < 0) throw error::General;
    }
}

class RunsToGroup4 : public Converter {
    bool Codes() const { return page.IsRaw() && page.IsBitonal() && page.width > 0; }

    void Begin(PageFormat& next) override {
        coder_.reset();
        if (!Codes()) return;
        next.compression = Group4;
        rows_.Reset(page.RowBytes());
        coder_ = std::make_unique<FaxCoder>(page);
    }

    void Convert(Block data) override {
        if (!coder_) return Output(data);
        rows_.Cut(data, [this](Block rows) { coder_->Add(rows, page.RowBytes()); });
        PassCoded();
    }

    void Finish() override {
        if (!coder_) return;
        coder_->Finish();
        PassCoded();
        OutputRows(coder_->Rows());
        coder_.reset();
    }

    void PassCoded() {
        Output(coder_->Coded());
        coder_->Coded().clear();
    }

    UnitCutter rows_;
    std::unique_ptr<FaxCoder> coder_;
};

}  // namespace

std::unique_ptr<BuiltInModule> MakeRun2G4(std::string_view) {
    return std::make_unique<RunsToGroup4>();
}
