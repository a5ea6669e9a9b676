// A small picture of what lies on the glass, before it is scanned. Negative film is exposed by it.
#include "imaging/dib.h"
#include "platform/system/files.h"
#include "twain/vole/source.h"

namespace twain {

namespace {

using Exposures = std::array<WORD, 3>;

// What scanners can do, in 1/10 percent.
Exposures BeginExposing() {
    constexpr int count = 256, step = 10;
    std::array<WORD, count> steps;
    // The steps rise evenly, from 10 in the first entry to 2560 in the last, which a WORD holds
    // easily.
    for (std::size_t i = 0; i < steps.size(); ++i) steps[i] = static_cast<WORD>(step * (i + 1));
    std::array<std::array<WORD, count>, 3> tables{steps, steps, steps};
    CallModule("Negative_SetExposureTable", count, count, count, tables[2].data(), tables[1].data(),
               tables[0].data());
    Exposures exposures{};
    CallModule("Negative_GetExposure", &exposures[0], &exposures[1], &exposures[2]);
    return exposures;
}

// A picture that the scanner's module has made.
std::optional<Dib> OpenPicture(const char* name) {
    Trace(2, TraceAt::In, "L_OpenDIB");
    const auto file = ReadWholeFile(source.userFolder + name);
    auto picture =
        file ? ReadDib({reinterpret_cast<const std::uint8_t*>(file->data()), file->size()}) : std::nullopt;
    // An unreadable file and one that isn't a usable bitmap give the caller the same empty result;
    // the trace alone tells them apart.
    if (!file) Trace(2, TraceAt::Between, "L_OpenDIB (OpenFile)", "", false);
    if (file && !picture) Trace(2, TraceAt::Between, "L_OpenDIB (ReadDibBitmapInfo)", "", false);
    Trace(2, TraceAt::Out, "L_OpenDIB", "", picture.has_value());
    return picture;
}

// Looks once more when the film needs another exposure.
template <typename Look>
int ExposeFilm(ScanSettings& settings, const char* picture, bool isForScan, Look look) {
    settings.exposures = BeginExposing();
    for (int attempt = 0; attempt < 2; ++attempt) {
        if (const int result = look(); result != Done) return result;
        auto film = OpenPicture(picture);
        // The pixels go to the module as 24-bit colour, so a picture of another depth ends here
        // like a missing one.
        if (!film || film->bits != 24) return CantWrite;
        auto& [red, green, blue] = settings.exposures;
        // Zero or more accepts the exposures. A negative result leads to a second look, which uses
        // what the module has stored in them, since look passes the same settings. There is no
        // third look.
        if (CallModule("Negative_Input", film->pixels.data(), film->width, film->lines, 0, 0, film->width,
                       film->lines, &red, &green, &blue, BYTE{8}, int{isForScan}) >= 0)
            break;
    }
    return Done;
}

}  // namespace

int PreScanFileEx(HWND window, ScanSettings* settings, EngineAbilityEx*, RECT* area) {
    if (!SpoolIsIdle()) return ReportError(Printing), Printing;
    // A null area means that the film is exposed for the scan itself. The module still gets a
    // valid rectangle then, and the picture is read from another file.
    RECT none{1, 1, 2, 2};
    const auto look = [&] {
        return CallModule("PreScanFileEx", window, settings, &source.ability, area ? area : &none);
    };
    if (!settings || settings->source != Negative) {
        const int result = look();
        // Done from the module isn't enough: the picture has to open too.
        return result == Done && !OpenPicture("cvpre.bmp") ? int{CantWrite} : result;
    }
    return ExposeFilm(*settings, area ? "cvpre.bmp" : "cvneg.bmp", !area, look);
}

}  // namespace twain
