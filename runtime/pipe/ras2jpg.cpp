// RAS2JPG: grey and colour rows to JPEG. Palettes (RAS2ZIP has a way for them) and depths that JPEG doesn't
// know pass as they are.
#include <algorithm>
#include <cmath>
#include <utility>

#include "imaging/encode_jpeg.h"
#include "imaging/jpeg_errors.h"
#include "imaging/jpeg_headers.h"
#include "runtime/pipe/converter.h"
#include "runtime/pipe/modules.h"

namespace {

constexpr LONG usualQuality = 80;
constexpr LONG openEnd =
    65500;  // libjpeg's longest page: the real length is known when the last row is there
// 65484 rows are filled up to 65488, the next multiple of 16, which is still below openEnd.
constexpr LONG longest = openEnd - 16;  // whose last blocks can be filled up

// Gives whole dots within the 16 bits of the JPEG header: 1999/10 becomes 200, and 0 becomes 1.
// The denominator mustn't be 0, which the constructor tests before it calls this.
UINT16 Density(Rational resolution) {
    const double dotsPerInch = static_cast<double>(resolution.numerator) / resolution.denominator;
    return static_cast<UINT16>(std::lround(std::clamp(dotsPerInch, 1.0, 65535.0)));
}

// Codes one page in memory. The constructor starts the codec, Add takes whole rows and Finish
// closes the data; in between, the owner may take and empty what Coded holds. The codec keeps
// pointers to members of this object, so it can't be copied.
class JpegCoder {
  public:
    explicit JpegCoder(const PageFormat& page);
    ~JpegCoder() { jpeg_destroy_compress(&codec_); }
    JpegCoder(const JpegCoder&) = delete;
    JpegCoder& operator=(const JpegCoder&) = delete;

    void Add(Block rows);
    void Finish();
    std::vector<BYTE>& Coded() { return coded_; }
    // Counts the page's own rows, without those that Finish fills up with.
    LONG Rows() const { return rows_; }

  private:
    // The codec's callbacks are plain function pointers that can't capture anything, so they get
    // back to the coder through this.
    struct Destination : jpeg_destination_mgr {
        JpegCoder* coder;
    };
    void TakeCoded(std::size_t size) { coded_.insert(coded_.end(), buffer_.begin(), buffer_.begin() + size); }
    void Rewind();

    JpegErrors errors_;
    jpeg_compress_struct codec_{};
    Destination destination_{};
    std::vector<BYTE> buffer_ = std::vector<BYTE>(0x8000);
    std::vector<BYTE> coded_;
    std::vector<BYTE> lastRow_;
    std::size_t rowBytes_;
    LONG rows_ = 0;
};

JpegCoder::JpegCoder(const PageFormat& page)
    : rowBytes_(static_cast<std::size_t>(page.width) * page.samples) {
    // This has to stand before jpeg_create_compress, which may already report an error.
    codec_.err = errors_.Manager();
    destination_.coder = this;
    destination_.init_destination = [](j_compress_ptr codec) {
        static_cast<Destination*>(codec->dest)->coder->Rewind();
    };
    destination_.empty_output_buffer = [](j_compress_ptr codec) -> boolean {
        JpegCoder* coder = static_cast<Destination*>(codec->dest)->coder;
        // When libjpeg calls this the whole buffer is to be taken, whatever free_in_buffer says;
        // only term_destination goes by that count.
        coder->TakeCoded(coder->buffer_.size());
        coder->Rewind();
        return TRUE;
    };
    destination_.term_destination = [](j_compress_ptr codec) {
        JpegCoder* coder = static_cast<Destination*>(codec->dest)->coder;
        coder->TakeCoded(coder->buffer_.size() - codec->dest->free_in_buffer);
    };
    const bool started = errors_.Succeeds([&] {
        jpeg_create_compress(&codec_);
        codec_.dest = &destination_;
        codec_.image_width = static_cast<JDIMENSION>(page.width);
        codec_.image_height = openEnd;
        codec_.input_components = page.samples;
        codec_.in_color_space = page.samples == 3 ? JCS_RGB : JCS_GRAYSCALE;
        // Chooses its defaults by in_color_space, so that has to be set before. It also resets
        // quality, density and restart interval, so those have to come after.
        jpeg_set_defaults(&codec_);
        // Nothing said (0) gives 80, and 150 gives 100.
        const LONG quality = page.jpegQuality > 0 ? std::min<LONG>(page.jpegQuality, 100) : usualQuality;
        jpeg_set_quality(&codec_, static_cast<int>(quality), TRUE);
        if (page.xResolution.denominator > 0 && page.yResolution.denominator > 0) {
            codec_.density_unit = 1;
            codec_.X_density = Density(page.xResolution);
            codec_.Y_density = Density(page.yResolution);
        }
        codec_.restart_interval = RestartInterval(page.width, page.length, page.samples);
        jpeg_start_compress(&codec_, TRUE);
    });
    if (!started) throw error::General;
}

void JpegCoder::Rewind() {
    destination_.next_output_byte = buffer_.data();
    destination_.free_in_buffer = buffer_.size();
}

void JpegCoder::Add(Block rows) {
    const bool added = errors_.Succeeds([&] {
        for (std::size_t at = 0; at + rowBytes_ <= rows.size(); at += rowBytes_) {
            JSAMPROW row = rows.data() + at;
            jpeg_write_scanlines(&codec_, &row, 1);
            ++rows_;
        }
    });
    if (!added || rows_ > longest) throw error::General;
    // Kept as a copy for Finish, as the block belongs to the caller. The block has to hold at
    // least one row, since this steps back a row from its end.
    lastRow_.assign(rows.end() - static_cast<std::ptrdiff_t>(rowBytes_), rows.end());
}

// The last blocks are filled up with the last row, which the page's length cuts off again.
void JpegCoder::Finish() {
    const bool finished = errors_.Succeeds([&] {
        JSAMPROW row = lastRow_.data();
        // Colour with halved chroma rows has blocks of 16 rows, so 100 rows are filled up to 112;
        // grey has blocks of 8 and stops at 104.
        const JDIMENSION blockRows = DCTSIZE * static_cast<JDIMENSION>(codec_.max_v_samp_factor);
        while (codec_.next_scanline % blockRows != 0) jpeg_write_scanlines(&codec_, &row, 1);
        // jpeg_finish_compress fails while rows are missing from the announced height, so the
        // height is brought down to what was written. The header has gone out by then and isn't
        // changed by this.
        codec_.image_height = codec_.next_scanline;
        jpeg_finish_compress(&codec_);
    });
    if (!finished) throw error::General;
}

class RasterToJpeg : public Converter {
    // Colour has to be 3 samples of 8 bits, grey 1 sample of 8 or 4. A length of 0, not known yet,
    // fits too; JpegCoder::Add throws if such a page grows beyond longest.
    bool Codes() const {
        const bool fits = page.width > 0 && page.width <= openEnd && page.length <= longest;
        if (!page.IsRaw() || page.photometric == Palette || !fits) return false;
        return page.samples == 3 ? page.bits == 8 : page.samples == 1 && (page.bits == 8 || page.bits == 4);
    }

    // What comes out is described in next, while page goes on describing what comes in, which
    // Convert and Widened rely on. Without a coder_ the page passes unchanged.
    void Begin(PageFormat& next) override {
        coder_.reset();
        if (!Codes()) return;
        next.compression = Jpeg;
        next.bits = 8;
        // libjpeg stores RGB input as YCbCr by default, so the tag has to say so.
        if (page.samples == 3) next.photometric = YCbCr;
        rows_.Reset(page.RowBytes());
        coder_ = std::make_unique<JpegCoder>(page);
        headerSent_ = false;
    }

    void Convert(Block data) override {
        if (!coder_) return Output(data);
        rows_.Cut(data, [this](Block rows) { coder_->Add(page.bits == 4 ? Widened(rows) : rows); });
        PassCoded();
    }

    void Finish() override {
        if (!coder_) return;
        // Without a single row there is no last row to fill up with, so the codec isn't finished.
        if (coder_->Rows() > 0) coder_->Finish();
        PassCoded();
        OutputRows(coder_->Rows());
        coder_.reset();
    }

    // Two pixels a byte become one; 15 becomes 255.
    Block Widened(Block rows) {
        wide_.clear();
        // Rows begin at a full byte: 5 pixels take 3 bytes, and the last half byte is skipped.
        for (std::size_t row = 0; row < rows.size(); row += page.RowBytes()) {
            for (LONG x = 0; x < page.width; ++x) {
                const BYTE pair = rows[row + x / 2];
                // The left pixel is in the upper half: 0xA3 becomes 170 and 51.
                wide_.push_back(static_cast<BYTE>((x % 2 ? pair & 15 : pair >> 4) * 17));
            }
        }
        // The result points into wide_ and holds until the next call.
        return wide_;
    }

    void PassCoded() {
        std::vector<BYTE>& coded = coder_->Coded();
        if (coded.empty()) return;
        // The frame header stands in the first portion, which is at least a full buffer or else
        // all of a short page. Later portions mustn't be touched.
        if (!std::exchange(headerSent_, true)) WriteLength(coded);
        Output(coded);
        coded.clear();
    }

    void WriteLength(std::vector<BYTE>& header) const {
        const auto frame = FindJpegFrame(header);
        if (!frame || page.length <= 0) return;
        // Puts the known length in place of openEnd, high byte first: 2200 is written as 8 and
        // 152. A length that isn't known leaves openEnd standing, and the row count follows in
        // Finish.
        header[frame->lengthOffset] = static_cast<BYTE>(page.length >> 8);
        header[frame->lengthOffset + 1] = static_cast<BYTE>(page.length);
    }

    UnitCutter rows_;
    std::vector<BYTE> wide_;
    std::unique_ptr<JpegCoder> coder_;
    bool headerSent_ = false;
};

}  // namespace

std::unique_ptr<BuiltInModule> MakeRas2Jpg(std::string_view) {
    return std::make_unique<RasterToJpeg>();
}
