#include "runtime/pipe/image_reader.h"
#include "runtime/pipe/jpeg.h"

namespace {

class JpegReader : public ImageReader {
  public:
    explicit JpegReader(std::FILE* file) : file_(file) {}
    ~JpegReader() override {
        jpeg_destroy_decompress(&codec_);
        std::fclose(file_);
    }

    bool Start() {
        codec_.err = errors_.Manager();
        const bool started = errors_.Succeeds([&] {
            jpeg_create_decompress(&codec_);
            jpeg_stdio_src(&codec_, file_);
            jpeg_read_header(&codec_, TRUE);
            codec_.out_color_space = codec_.num_components == 1 ? JCS_GRAYSCALE : JCS_RGB;
            jpeg_start_decompress(&codec_);
        });
        if (!started) return false;
        PageFormat format;
        format.width = static_cast<LONG>(codec_.output_width);
        format.length = static_cast<LONG>(codec_.output_height);
        format.bits = 8;
        format.samples = codec_.output_components;
        format.photometric = format.samples == 1 ? BlackIsZero : Rgb;
        if (codec_.density_unit != 0 && codec_.X_density > 0 && codec_.Y_density > 0) {
            const bool centimetres = codec_.density_unit == 2;
            format.xResolution = {codec_.X_density * (centimetres ? 254 : 1), centimetres ? 100 : 1};
            format.yResolution = {codec_.Y_density * (centimetres ? 254 : 1), centimetres ? 100 : 1};
        }
        format_ = format;
        return true;
    }

  private:
    void ReadRow(BYTE* row) override {
        const bool read = errors_.Succeeds([&] { jpeg_read_scanlines(&codec_, &row, 1); });
        if (!read || errors_.IsDataMissing()) throw error::ReadFailed;
    }

    std::FILE* const file_;
    JpegErrors errors_;
    jpeg_decompress_struct codec_{};
};

}  // namespace

std::unique_ptr<ImageReader> OpenJpeg(const std::string& linuxPath) {
    std::FILE* file = std::fopen(linuxPath.c_str(), "rb");
    if (!file) return nullptr;
    auto reader = std::make_unique<JpegReader>(file);
    return reader->Start() ? std::move(reader) : nullptr;
}
