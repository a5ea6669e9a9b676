// Curves and patterns that the scanner doesn't know yet. It keeps those of front and back apart.
#include "drivers/wendrel/osprey/driver.h"

#include <algorithm>
#include <numeric>

using namespace wendrel;

namespace {

enum Channel { ForBits = 0, Red = 1, Green = 2, Blue = 3, ForGrey = 4 };

// The front's curve is the back's, too, until that gets its own: a control sheet may order both sides.
std::span<const int> TablesOf(int side) {
    static constexpr int tables[] = {GammaTable, BackGammaTable};
    return std::span(tables).subspan(side < 0);
}

// The maker's library counts ink.
Levels LightOf(const BYTE (&ink)[256]) {
    Levels light;
    for (std::size_t i = 0; i < light.size(); ++i) light[255 - i] = static_cast<std::uint8_t>(~ink[i]);
    return light;
}

}  // namespace

void OspreyDriverC::SendCurveOf(int side, const Levels& levels, int channel) {
    for (const int table : TablesOf(side)) SendCurve(levels, channel, table);
}

// On the page, or in a part of it.
bool OspreyDriverC::HasUsersPattern() {
    const auto isChosen = [&] { return GetTag(tag::Dither).GetAscii() == "User Downloaded"; };
    return isChosen() || std::ranges::any_of(GetParts(), [&](int part) {
               const KeyValue selected(GetTag(tag::SubWindow), part);
               return isChosen();
           });
}

void OspreyDriverC::SendTables(int side) {
    if (GetScannedBits() == 1 && HasUsersPattern()) SendDither("DitherPattern");
    if (MakesTone()) return;
    const std::vector<Levels> curves = GetUsersCurves(GetScannedBits() == 24);
    if (curves.size() == 1) return SendCurveOf(side, curves[0], GetScannedBits() == 1 ? ForBits : ForGrey);
    for (std::size_t i = 0; i < curves.size(); ++i) SendCurveOf(side, curves[i], Red + static_cast<int>(i));
}

std::vector<Levels> OspreyDriverC::GetUsersCurves(bool isColour) {
    const TagLong curve = GetTagLong("Gamma");
    std::vector<Levels> curves(isColour ? 3 : 1);
    if (curve == linearCurve) {
        for (Levels& levels : curves) std::iota(levels.begin(), levels.end(), 0);
    } else if (curve == ownCurve && isColour) {
        curves = {GetCurve("GammaDataR"), GetCurve("GammaDataG"), GetCurve("GammaDataB")};
    } else if (curve == ownCurve) {
        curves = {GetCurve("GammaDataM")};
    } else if (curve >= firstOwnCurve) {
        const CommUICurves& own = GetOwnCurves(isColour);
        const TagLong place = curve - firstOwnCurve;
        CommUITables tables;
        auto* make = commUI_.Find<decltype(CommUIGetGammaTable)>("CommUIGetGammaTable");
        if (place >= own.count ||
            make(own.items[place].curve, isColour ? CommUIColour : CommUIGrey, &tables) != 0)
            throw error::CurveFailed;
        for (std::size_t i = 0; i < curves.size(); ++i) curves[i] = LightOf(tables.ink[i]);
    } else {
        return {};
    }
    return curves;
}

void OspreyDriverC::ChooseCurves(bool isColour, ZELK_IMG_PRM& how) {
    const std::vector<Levels> curves = GetUsersCurves(isColour);
    how.gamma = !curves.empty();
    BYTE* const tables[] = {how.Gr, how.Gg, how.Gb};
    for (std::size_t i = 0; i < curves.size(); ++i) std::ranges::copy(curves[i], tables[i]);
}

// Those that a scan would take, as values of "Window".
std::vector<int> OspreyDriverC::GetWantedPictures() {
    const bool wantsBack = GetTagLong(tag::ScanType) == scan_type::Duplex || IsOn("DoubleExposure");
    std::vector<int> windows;
    for (const int window : {1, 2, -1, -2}) {
        const bool isThere = std::abs(window) == 1 || GetTagLong("WindowCountFront") == 2;
        if (isThere && (window > 0 || wantsBack)) windows.push_back(window);
    }
    return windows;
}

void OspreyDriverC::FindOwnCurves() {
    for (const int window : {1, 2, -1, -2}) {
        const KeyValue side(GetTag(tag::Window), window);
        SDKTagBaseC& curve = GetTagByName("Gamma");
        const std::string name = GetTagByName("CustomGammaName").GetAscii();
        if (name.empty() || !curve.IsEnabled()) continue;
        const CommUICurves& curves = GetOwnCurves(IsImageType(ColourImage));
        int place = 0;
        while (place < curves.count && curves.items[place].name != name) ++place;
        curve.SetLong(0, place < curves.count ? firstOwnCurve + place : 0);
    }
}

bool OspreyDriverC::HasItsCurves() {
    for (const int window : GetWantedPictures()) {
        const KeyValue side(GetTag(tag::Window), window);
        if (GetTagLong("Gamma") != ownCurve) continue;
        if (!IsImageType(ColourImage) && !IsOn("GammaDownloadedM")) return false;
        if (IsImageType(ColourImage) &&
            !(IsOn("GammaDownloadedR") && IsOn("GammaDownloadedG") && IsOn("GammaDownloadedB")))
            return false;
    }
    return true;
}

bool OspreyDriverC::HasItsPattern() {
    if (IsOn("DitherDownloaded")) return true;
    for (const int window : GetWantedPictures()) {
        const KeyValue side(GetTag(tag::Window), window);
        if (HasUsersPattern()) return false;
    }
    return true;
}
