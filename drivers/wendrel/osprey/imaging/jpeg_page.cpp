#include "drivers/wendrel/osprey/imaging/jpeg_page.h"

#include <algorithm>

#include "drivers/wendrel/osprey/driver.h"
#include "imaging/fax_coder.h"
#include "imaging/jpeg_errors.h"
#include "imaging/jpeg_headers.h"
#include "platform/system/debug.h"
#include "platform/system/fill_in.h"

namespace {

std::vector<std::uint8_t> Join(const PagePieces& pieces) {
    std::vector<std::uint8_t> all;
    for (const auto& piece : pieces) all.insert(all.end(), piece->Data().begin(), piece->Data().end());
    return all;
}

// Where the picture's length stands, in two bytes; empty when there is none.
std::span<std::uint8_t> FindLength(std::span<std::uint8_t> picture) {
    const auto frame = FindJpegFrame(picture);
    return frame ? picture.subspan(frame->lengthOffset, 2) : std::span<std::uint8_t>();
}

class Decoder {
  public:
    Decoder() {
        codec_.err = errors_.Manager();
        jpeg_create_decompress(&codec_);
    }
    ~Decoder() { jpeg_destroy_decompress(&codec_); }
    Decoder(const Decoder&) = delete;
    Decoder& operator=(const Decoder&) = delete;

    bool ReadHeader(std::span<const std::uint8_t> picture) {
        return errors_.Succeeds([&] {
            jpeg_mem_src(&codec_, picture.data(), picture.size());
            jpeg_read_header(&codec_, TRUE);
            codec_.out_color_space = codec_.num_components == 1 ? JCS_GRAYSCALE : JCS_RGB;
            jpeg_start_decompress(&codec_);
        });
    }
    int Width() const { return static_cast<int>(codec_.output_width); }
    int Lines() const { return static_cast<int>(codec_.output_height); }
    int Bits() const { return 8 * codec_.output_components; }

    bool ReadRows(const PageImage& page) {
        return errors_.Succeeds([&] {
            for (int y = 0; y < page.lines; ++y) {
                JSAMPROW row = page.Row(y);
                jpeg_read_scanlines(&codec_, &row, 1);
            }
        }) && !errors_.IsDataMissing();
    }

    std::size_t CountRest() {  // behind the picture
        return errors_.Succeeds([&] { jpeg_finish_decompress(&codec_); }) ? codec_.src->bytes_in_buffer : 0;
    }

  private:
    JpegErrors errors_;
    jpeg_decompress_struct codec_{};
};

}  // namespace

int CountJpegLines(SDKMsgDataC& begin) {
    const std::span<std::uint8_t> length = FindLength(begin.Data());
    return length.empty() ? 0 : length[0] << 8 | length[1];
}

PageImage DecodeJpeg(const PagePieces& pieces, int width, int lines, std::size_t alignment, int window) {
    std::vector<std::uint8_t> picture = Join(pieces);
    if (const auto length = FindLength(picture); !length.empty() && length[0] == 0 && length[1] == 0) {
        length[0] = static_cast<std::uint8_t>(lines >> 8);
        length[1] = static_cast<std::uint8_t>(lines);
    }
    Decoder decoder;
    PageImage page;
    const bool fits = decoder.ReadHeader(picture) && decoder.Width() == width &&
                      (decoder.Bits() == 8 || decoder.Bits() == 24);
    if (fits) page = PageImage(width, std::min(decoder.Lines(), lines), decoder.Bits(), alignment);
    if (fits && decoder.ReadRows(page)) {
        if (const auto rest = static_cast<int>(decoder.CountRest()))
            OutputDebugString(
                FillIn("+++++ CustomFilterPages RemainData Err Leng[%d] win[%d] !!!!!!!!\n", {rest, window})
                    .c_str());
        return page;
    }
    OutputDebugString("+++++ JPEG_decompressToMem Data decompress error!!! \n");
    throw error::InvalidImageData;
}

PageImage DecodeFax(const PagePieces& pieces, int width, int lines, std::size_t alignment) {
    const std::vector<std::uint8_t> rows = DecodeGroup4(Join(pieces), width, lines, 1);
    PagePieces decoded;
    decoded.push_back(std::make_unique<SDKMsgDataC>(rows.size()));
    std::ranges::copy(rows, decoded.front()->Data().begin());
    return JoinPieces(std::move(decoded), width, lines, 1, alignment);
}
