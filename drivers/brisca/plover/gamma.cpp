// Tone curves of the user's own: drawn in the maker's dialog, or read from a file.
#include <array>

#include "drivers/brisca/maker_files.h"
#include "drivers/brisca/plover/dialogs.h"
#include "makers/brisca/quorldlg.h"
#include "platform/system/errors.h"
#include "platform/window/window.h"
#include "runtime/lw1.h"

namespace {

// What EditTones returns when quorldlg.dll cannot be used; the dialog's own failures get other
// codes.
constexpr int toneDialogMissing = -4594;

// Ties one side to the settings that hold its curve: the names of its mode and factor, and the tag
// of its 256 levels.
struct Side {
    const char *mode, *factor;
    int table;
    TagLong value;  // of GammaColor
};
// The order counts: a row's index is also the side's channel in the dialog and its choice in
// GammaColor, and EditTones and OpenToneFile take row 0 for the front.
constexpr Side sides[] = {{"GammaModeGrayFront", "GammaFactorGrayFront", tag::FrontTones, 1},
                          {"GammaModeGrayBack", "GammaFactorGrayBack", tag::BackTones, 129}};

// Asked without a buffer, it gives the room needed with the closing zero, otherwise the length
// without it: for a text of five letters 6, then 5. Null text gives 0.
int Translate(const char* text, char* buffer, int size, void*) {
    if (!text) return 0;
    const std::string translated = Localised(text);
    if (!buffer) return static_cast<int>(translated.size()) + 1;
    SDKSafeStrCopy(buffer, translated.c_str(), static_cast<std::size_t>(size));
    return static_cast<int>(translated.size());
}

// The context arrives as void*, so it must be the very SDKDriverBaseC* that EditTones put into the
// caller block.
void OpenHelp(HWND dialog, void* driver) {
    ShowHelp(static_cast<SDKDriverBaseC*>(driver), static_cast<LPARAM>(dialog));
}

// "MS Sans Serif/8", in the user's language.
std::pair<std::string, int> DialogFont() {
    // Split at the last slash, so that a face name may hold one itself: "MS Sans Serif/8" gives
    // that name and 8. A translation without a slash gives an empty name, for which EditTones
    // passes null.
    const std::string font = Localised("MS Sans Serif/8");
    const std::size_t slash = font.rfind('/');
    if (slash == std::string::npos) return {"", 0};
    return {font.substr(0, slash), std::atoi(font.c_str() + slash + 1)};
}

// The curves as the dialog takes them.
struct Curves {
    // The dialog gets pointers into these arrays and changes them in place, so a Curves must
    // outlive the call.
    static constexpr std::size_t count = std::size(sides);
    std::array<std::string, count> names;
    std::array<std::array<BYTE, 256>, count> tables;
    std::array<float, count> factors;
    std::array<int, count> usesCurve;
};

// EditTones switches Gamma on around this call, so the values are read as they are with curves of
// the user's own.
Curves ReadCurves(SDKDriverBaseC& driver) {
    Curves curves;
    SDKTagBaseC& side = driver.GetTagByName("GammaColor");
    for (std::size_t i = 0; i < Curves::count; ++i) {
        curves.names[i] = side.GetChoiceText(static_cast<int>(i));
        for (int level = 0; level < 256; ++level)
            curves.tables[i][static_cast<std::size_t>(level)] =
                static_cast<BYTE>(driver.GetTagLong(sides[i].table, level));
        curves.factors[i] = static_cast<float>(driver.GetTagByName(sides[i].factor).GetRat().ToDouble());
        // Mode 0 means the drawn curve, and other values the factor; StoreCurves turns this round
        // again.
        curves.usesCurve[i] = driver.GetTagLong(sides[i].mode) == 0;
    }
    return curves;
}

// Writes back what ReadCurves took, side by side in the same order; the names are for display and
// are not stored.
void StoreCurves(SDKDriverBaseC& driver, const Curves& curves) {
    for (std::size_t i = 0; i < Curves::count; ++i) {
        SDKTagBaseC& table = driver.GetTag(sides[i].table);
        for (int level = 0; level < 256; ++level)
            table.SetLong(level, curves.tables[i][static_cast<std::size_t>(level)]);
        // Rounded to hundredths, as the cast alone would cut off: 1.456 becomes 146/100.
        const int hundredths = static_cast<int>(curves.factors[i] * 100 + 0.5F);
        driver.GetTagByName(sides[i].factor).SetRat(0, SDKRatC(hundredths, 100));
        driver.GetTagByName(sides[i].mode).SetLong(0, curves.usesCurve[i] == 0);
    }
}

}  // namespace

// Reads both curves into a local copy, lets the maker's dialog edit that, and stores it only if
// the dialog returns 0. Cancelling or an error leaves the user's curves as they were.
static LRESULT EditTones(SDKDriverBaseC* driver, LPARAM window) {
    const OptionalLibrary library = brisca::FindMakerLibrary("quorldlg.dll", {"ShowGammaDialogA"});
    if (!library) return toneDialogMissing;
    SDKTagBaseC& isCustom = driver->GetTagByName("Gamma");
    const TagLong before = isCustom.GetLong();
    isCustom.SetLong(0, 1);
    Curves curves = ReadCurves(*driver);
    // Put back before the dialog opens, so that the returns below need not undo anything.
    isCustom.SetLong(0, before);

    constexpr DWORD white[Curves::count] = {0xFFFFFF, 0xFFFFFF};
    const std::string caption = Localised("Gamma Settings");
    const ToneDialogCaller caller{.language = LW1_GetLanguageId(),
                                  .caption = caption.c_str(),
                                  .context = driver,
                                  .onHelp = OpenHelp,
                                  .translate = Translate};
    const char* const names[] = {curves.names[0].c_str(), curves.names[1].c_str()};
    BYTE* const tables[] = {curves.tables[0].data(), curves.tables[1].data()};
    // The limits of the front's factor serve for both channels.
    const SDKChoiceBaseC factors = driver->GetTagByName(sides[0].factor).GetChoice();  // whatever is on
    ToneDialogChannels channels{
        .caller = &caller,
        .count = Curves::count,
        .names = names,
        .curves = tables,
        .factors = curves.factors.data(),
        .lowestFactor = static_cast<float>(factors.GetRatItem(RangeMinimum).ToDouble()),
        .highestFactor = static_cast<float>(factors.GetRatItem(RangeMaximum).ToDouble()),
        .usesCurve = curves.usesCurve.data(),
        .colours = white};
    const auto [face, points] = DialogFont();
    switch (library.Find<decltype(ShowGammaDialogA)>("ShowGammaDialogA")(
        GetParent(static_cast<HWND>(window)), &channels, face.empty() ? nullptr : face.c_str(), points)) {
        case 0: break;
        case ERROR_CANCELLED: return error::Cancelled;
        case ERROR_INVALID_PARAMETER: return error::BadParameter;
        default: return error::General;
    }
    // Switched on before the curves are stored, the same state in which they were read.
    isCustom.SetLong(0, 1);
    StoreCurves(*driver, curves);
    return 0;
}

// For the side that the dialog shows.
static LRESULT OpenToneFile(SDKDriverBaseC* driver, LPARAM window) {
    // Any value of GammaColor but the front's counts as the back.
    const bool isFront = driver->GetTagLong("GammaColor") == sides[0].value;
    SDKTagBaseC& table = driver->GetTag(isFront ? tag::FrontTones : tag::BackTones);
    return Plover(driver).ReadToneFile(&table, GetParent(static_cast<HWND>(window)));
}

ExportTable ToneDialogs() {
    return {{"SDKGammaDlgFunc", EditTones}, {"SDKOpenGammaFunc", OpenToneFile}};
}
