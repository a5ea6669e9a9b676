// Tone curves of the user's own. The scanner has one for each side and kind of picture.
#include "drivers/brisca/curlew/driver.h"

using namespace brisca;

namespace {

enum Kind { BlackAndWhite, Diffused, Grey, Red, Green, Blue };
constexpr int front = 0, back = 6;

// In the order of "GammaColor".
constexpr struct {
    int whose;  // as the scanner knows it
    const char* table;
    std::size_t standard;  // of ScannerFeatures::tones
} curves[] = {
    {0x80, "GammaTableFrontBlack", 0}, {0x81, "GammaTableFrontDiffused", 0}, {0x82, "GammaTableGrey", 0},
    {0x83, "GammaTableRed", 1},        {0x84, "GammaTableGreen", 2},         {0x85, "GammaTableBlue", 3},
    {0xC0, "GammaTableBackBlack", 4},  {0xC1, "GammaTableBackDiffused", 4},  {0xC2, "GammaTableBackGrey", 4}};

}  // namespace

// An application has given a table of its own. Grey counts for both sides.
ResultWord CurlewDriverC::QueryGamma(SDKTagBaseC& data) {
    if (data.GetCount() != static_cast<int>(ToneTable{}.size())) throw error::NothingThere;
    if (data.GetId() == tag::GreyTones) {
        SDKTagBaseC& other = GetTagByName(curves[back + Grey].table);
        for (int level = 0; level < data.GetCount(); ++level) other.SetLong(level, data.GetLong(level));
    }
    GetTagByName("Gamma").SetLong(0, 1);
    return 0;
}

// Into the table that the user has chosen in the dialog, unless an application names one.
int CurlewDriverC::LoadGammaFile(SDKTagBaseC* data, SDKTagBaseC* length, HWND owner) {
    if (data) {
        SDKDriverBaseC::LoadGammaFile(data, length, owner);
        return static_cast<int>(QueryGamma(*data));
    }
    return SDKDriverBaseC::LoadGammaFile(&GetTagByName(curves[GetTagLong("GammaColor")].table), length,
                                         owner);
}

// The scanner keeps what it got until it is switched off, and another program may have sent its own since the last scan.
void CurlewDriverC::SendTones() {
    const bool isCustom = GetTagLong("Gamma") != 0;
    const auto send = [&](int place, int curve) {
        const auto which = static_cast<std::size_t>(place);
        if (!isCustom && !mayHaveTones_[which]) return;
        ToneTable tones = features_.tones[curves[curve].standard];
        SDKTagBaseC& table = GetTagByName(curves[curve].table);
        for (std::size_t level = 0; isCustom && level < tones.size(); ++level)
            tones[level] = static_cast<std::uint8_t>(table.GetLong(static_cast<int>(level)));
        device_.SendTones(curves[place].whose << 8, tones);
        mayHaveTones_.set(which);
    };
    const int colours = IsImageType(ColourImage) ? 3 : 0;
    for (int colour = 0; colour < colours; ++colour) send(Red + colour, Red + colour);

    // Where the host makes black and white, the scanner sends grey, and what the user chose for his pages counts there.
    const Composition composition = GetComposition();
    const int place = composition == Composition::Lineart     ? BlackAndWhite
                      : composition == Composition::Diffusion ? Diffused
                                                              : Grey;
    const bool isDiffused = GetTag(tag::Dither).GetAscii() == "Error Diffusion";
    const int kind = !IsImageType(BitonalImage) ? Grey : isDiffused ? Diffused : BlackAndWhite;
    if (!colours) send(front + place, front + kind);
    send(back + place, back + kind);
}
