// QELFPACK: writes pages into TIFF files that any viewer opens.
//
//     PageFile      the file's name
//     WriterPages   1 above: each page is added to the file; otherwise each page makes the file anew
//
// A page that isn't told to be complete (EndData) leaves no trace.
#include <optional>

#include "imaging/jpeg_headers.h"
#include "runtime/lw1.h"
#include "runtime/pipe/modules.h"
#include "runtime/pipe/tiff_file.h"

namespace {

constexpr int yCbCrSubsampling = 530;
constexpr std::size_t longestJpegHeader = 0x40000;

class FileWriter : public BuiltInModule {
    ResultWord Take(UINT message, WPARAM param1, LPARAM param2) override;
    void Discard() override { file_.reset(); }
    void Write(std::span<const BYTE> data);
    void Finish();
    TiffFields FinishJpeg(PageFormat& page);

    std::string path_;
    bool adds_ = false;
    PageFormat page_;
    bool lengthIsFinal_ = false;  // told after the data had begun
    std::optional<TiffFile> file_;
    std::vector<BYTE> jpegHeader_;  // the start of the data up to the image's frame
    std::optional<JpegFrame> frame_;
};

ResultWord FileWriter::Take(UINT message, WPARAM param1, LPARAM param2) {
    const int tag = LOWORD(param1);
    switch (message) {
        case message::SetText:
            if (tag == tag::PageFile) path_ = reinterpret_cast<const char*>(param2);
            return 0;
        case message::SetLong:
            if (tag == tag::ImageLength && file_) lengthIsFinal_ = true;
            if (tag == tag::WriterPages) adds_ = HIWORD(static_cast<DWORD>(param2)) == 1;
            [[fallthrough]];
        case message::SetRational:
        case message::SetCount:
        case message::SetWords:
        case message::SetBytes: page_.Take(message, param1, param2); return 0;
        case message::ReadData: Write({reinterpret_cast<const BYTE*>(param2), LOWORD(param1)}); return 0;
        case message::EndData: Finish(); return 0;
        case message::BeginDocument:
        case message::EndDocument: file_.reset(); break;
    }
    return LW1_SendMessage(block, message, param1, param2);
}

void FileWriter::Write(std::span<const BYTE> data) {
    if (!file_) {
        if (path_.empty()) throw error::InvalidFile;
        file_.emplace(adds_ ? TiffFile::Append(path_) : TiffFile::Create(path_));
        lengthIsFinal_ = false;
        jpegHeader_.clear();
        frame_.reset();
    }
    if (page_.IsJpeg() && !frame_ && jpegHeader_.size() < longestJpegHeader) {
        jpegHeader_.insert(jpegHeader_.end(), data.begin(), data.end());
        frame_ = FindJpegFrame(jpegHeader_);
    }
    file_->Write(data);
}

void FileWriter::Finish() {
    if (!file_) throw error::General;  // a page without data
    PageFormat page = page_;
    TiffFields extra;
    if (page.IsJpeg()) extra = FinishJpeg(page);
    if (page.IsRaw()) {
        if (page.RowBytes() == 0) throw error::General;
        const LONG rows = static_cast<LONG>(file_->Written() / page.RowBytes());
        page.length = page.length > 0 ? std::min(page.length, rows) : rows;
    }
    if (page.photometric == Palette && page.colorMap.size() != std::size_t{3} << page.bits)
        page.photometric = BlackIsZero;
    if (page.width <= 0 || page.length <= 0) throw error::General;
    if (page.compression == 3)
        extra[tag::Group3Options] = {FieldLong, {static_cast<DWORD>(page.group3Options)}};
    file_->Commit(page, extra);
    file_.reset();
}

// The data tell their own format. A length that was told later holds over theirs and is written into them.
TiffFields FileWriter::FinishJpeg(PageFormat& page) {
    if (!frame_) throw error::General;
    page.compression = Jpeg;
    page.bits = 8;
    page.width = frame_->width;
    page.samples = frame_->components;
    if (frame_->length > 0 && !lengthIsFinal_) page.length = frame_->length;
    if (page.length != frame_->length) {
        const BYTE length[] = {static_cast<BYTE>(page.length >> 8), static_cast<BYTE>(page.length)};
        file_->Rewrite(frame_->lengthOffset, length);
    }
    if (page.samples != 3) return {};
    page.photometric = frame_->isRgb ? Rgb : YCbCr;
    if (frame_->isRgb) return {};
    const DWORD horizontal = frame_->horizontalSampling, vertical = frame_->verticalSampling;
    return {{yCbCrSubsampling, {FieldShort, {horizontal, vertical}}}};
}

}  // namespace

std::unique_ptr<BuiltInModule> MakeQelfPack(std::string_view) {
    return std::make_unique<FileWriter>();
}
