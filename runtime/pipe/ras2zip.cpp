// RAS2ZIP: rows of any depth without loss, for pages whose colours stand in a palette. Greys of 4 bits get 0 for black: some
// viewers know no other ones.
#include <zlib.h>

#include "runtime/lw1.h"
#include "runtime/pipe/converter.h"
#include "runtime/pipe/modules.h"

namespace {

// One zlib stream for one page. It can't be copied, since zlib's inner state points back to
// stream_ and would be freed twice.
class Deflater {
  public:
    Deflater() {
        constexpr int level = 6;
        if (deflateInit(&stream_, level) != Z_OK) throw error::OutOfMemory;
    }
    ~Deflater() { deflateEnd(&stream_); }
    Deflater(const Deflater&) = delete;
    Deflater& operator=(const Deflater&) = delete;

    template <typename Output>
    void Add(Block data, int flush, const Output& output) {
        stream_.next_in = data.data();
        stream_.avail_in = static_cast<uInt>(data.size());
        // A full buffer may mean that more is waiting, so this goes on until some room is left:
        // 80000 coded bytes go out as 32768, 32768 and 14464. The last piece may be empty.
        do {
            stream_.next_out = coded_.data();
            stream_.avail_out = static_cast<uInt>(coded_.size());
            deflate(&stream_, flush);
            output(std::span<const BYTE>(coded_).first(coded_.size() - stream_.avail_out));
        } while (stream_.avail_out == 0);
    }

  private:
    z_stream stream_{};
    std::vector<BYTE> coded_ = std::vector<BYTE>(0x8000);
};

class RasterToZip : public Converter {
    void Begin(PageFormat& next) override {
        deflater_.reset();
        if (!page.IsRaw() || page.RowBytes() == 0) return;
        next.compression = Zip;
        inverts_ = page.samples == 1 && page.bits == 4 && page.photometric == WhiteIsZero;
        if (inverts_) next.photometric = BlackIsZero;
        deflater_ = std::make_unique<Deflater>();
        bytes_ = 0;
    }

    void Convert(Block data) override {
        if (!deflater_) return Output(data);
        bytes_ += data.size();
        // Has to happen before the coding, and changes the caller's data in place.
        if (inverts_) LW1_InvertData(data.data(), data.data(), static_cast<UINT>(data.size()));
        deflater_->Add(data, Z_NO_FLUSH, [this](auto coded) { Output(coded); });
    }

    void Finish() override {
        if (!deflater_) return;
        // Without new input, this brings out what zlib has held back and ends the stream.
        deflater_->Add({}, Z_FINISH, [this](auto coded) { Output(coded); });
        // Counted from the bytes before coding: at 1001 pixels of 4 bits a row has 501 bytes, so
        // 50100 bytes are 100 rows. Begin has ruled out rows of 0 bytes.
        OutputRows(static_cast<LONG>(bytes_ / page.RowBytes()));
        deflater_.reset();
    }

    // Null while a page passes as it is.
    std::unique_ptr<Deflater> deflater_;
    std::size_t bytes_ = 0;
    bool inverts_ = false;
};

}  // namespace

std::unique_ptr<BuiltInModule> MakeRas2Zip(std::string_view) {
    return std::make_unique<RasterToZip>();
}
