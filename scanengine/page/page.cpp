// WkFiles.WkPage: a page that the scan engine has made. It tells what the file is like; whoever wants the
// picture reads the file.
#include <tiffio.h>

#include <cmath>
#include <map>
#include <memory>
#include <mutex>

#include "imaging/quiet_tiff.h"
#include "platform/com/server.h"
#include "platform/system/paths.h"
#include "scanengine/interfaces.h"

namespace {

// Any thread may use it, so it outlives the one that made it.
class WkPage final : public Object<Automation<IWkPage>, TellsErrors<IWkPage>, IAgileObject> {
    // Replaces what the getters tell, but leaves the tokens as they are.
    HRESULT Load(BSTR fileName) override;

    HRESULT get_FileName(BSTR* name) override { return Give(fileName_, name); }
    HRESULT get_BitsPerPixel(LONG* bits) override { return Give(bitsPerPixel_, bits); }
    HRESULT get_Width(LONG* pixels) override { return Give(width_, pixels); }
    HRESULT get_Height(LONG* pixels) override { return Give(height_, pixels); }
    HRESULT get_Resolution(LONG* dotsPerInch) override { return Give(resolution_, dotsPerInch); }
    HRESULT get_Token(BSTR name, BSTR* value) override {
        if (!value) return E_POINTER;
        const std::lock_guard guard(lock_);
        // Looks the name up with find, as operator[] would add an entry for each unknown name. A
        // token that was never set is answered like an empty one, with S_OK.
        const auto token = tokens_.find(Utf8(name));
        *value = BStr(token == tokens_.end() ? "" : token->second).Detach();
        return S_OK;
    }
    HRESULT put_Token(BSTR name, BSTR value) override {
        const std::lock_guard guard(lock_);
        tokens_[Utf8(name)] = Utf8(value);
        return S_OK;
    }

    // The value comes by reference so that it is read under the lock. Passed by value, the member
    // would be read before the lock is taken, while a Load on another thread may be writing it.
    HRESULT Give(const LONG& value, LONG* result) {
        if (!result) return E_POINTER;
        const std::lock_guard guard(lock_);
        *result = value;
        return S_OK;
    }
    HRESULT Give(const std::string& text, BSTR* result) {
        if (!result) return E_POINTER;
        const std::lock_guard guard(lock_);
        *result = BStr(text).Detach();
        return S_OK;
    }

    // Held for one call at a time: width and height asked for in two calls can stem from two
    // different loads.
    std::mutex lock_;  // everything below
    std::string fileName_;
    LONG bitsPerPixel_ = 0;
    LONG width_ = 0;
    LONG height_ = 0;
    LONG resolution_ = 0;
    std::map<std::string, std::string> tokens_;
};

// Reads the tags into locals and takes the lock just to store them, so getters don't wait for the
// disk. A file that can't be opened leaves the earlier values standing.
HRESULT WkPage::Load(BSTR fileName) {
    return AnswerErrors(IWkPage::iid, [&] {
        const std::string name = Utf8(fileName);
        const std::unique_ptr<TIFF, decltype(&TIFFClose)> file(
            TIFFOpenExt(LinuxPath(name).c_str(), "r", QuietTiff().get()), TIFFClose);
        if (!file) throw ComError(E_FAIL, "\"" + name + "\" is missing or no page.");
        // A tag that the file lacks leaves its variable untouched, so these starting values count:
        // without a resolution tag the page reports 0.
        std::uint32_t width = 0, height = 0;
        std::uint16_t bits = 1, samples = 1, photometric = PHOTOMETRIC_MINISWHITE;
        std::uint16_t unit = RESUNIT_INCH;
        float resolution = 0;
        TIFFGetField(file.get(), TIFFTAG_IMAGEWIDTH, &width);
        TIFFGetField(file.get(), TIFFTAG_IMAGELENGTH, &height);
        TIFFGetFieldDefaulted(file.get(), TIFFTAG_BITSPERSAMPLE, &bits);
        TIFFGetFieldDefaulted(file.get(), TIFFTAG_SAMPLESPERPIXEL, &samples);
        TIFFGetField(file.get(), TIFFTAG_PHOTOMETRIC, &photometric);
        TIFFGetField(file.get(), TIFFTAG_XRESOLUTION, &resolution);
        TIFFGetFieldDefaulted(file.get(), TIFFTAG_RESOLUTIONUNIT, &unit);

        const std::lock_guard guard(lock_);
        fileName_ = name;
        width_ = static_cast<LONG>(width);
        height_ = static_cast<LONG>(height);
        constexpr LONG coloured = 24;  // what the entries of a palette are
        // Three samples of 8 bits make 24, one sample of 1 bit makes 1. A palette image with 8-bit
        // indices would come out as 8, yet its pixels stand for full colours.
        bitsPerPixel_ = photometric == PHOTOMETRIC_PALETTE ? coloured : bits * samples;
        // 118.11 dots per centimetre are 299.9994 per inch, which rounding turns into 300 where a
        // plain cast would give 299. A file without a unit is taken as dots per inch.
        resolution_ =
            static_cast<LONG>(std::lround(unit == RESUNIT_CENTIMETER ? resolution * 2.54 : resolution));
    });
}

}  // namespace

// "Both" lets the class be created in either kind of apartment, so calls can come from several
// threads, which is why the object has a lock.
const ComServer comServer{
    .classes = {{.id = "6D0C41B3-52E1-4F0B-A7B3-8E0A6C4D2F10",
                 .description = "Page Class",
                 .progId = "WkFiles.WkPage",
                 .threadingModel = "Both",
                 .create = CreateInstance<WkPage>}},
    .library = {.id = "CEBE0563-FA9A-11D3-930E-00500467683D", .help = "WkInterfaces 1.0 Type Library"},
};
