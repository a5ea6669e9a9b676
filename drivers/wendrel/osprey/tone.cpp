// Curves and patterns that the scanner doesn't know yet. It keeps those of front and back apart.
#include "drivers/wendrel/osprey/driver.h"

#include <algorithm>
#include <array>
#include <numeric>

using namespace wendrel;

namespace {

enum Channel { ForBits = 0, Red = 1, Green = 2, Blue = 3, ForGrey = 4 };

// The scanner counts ink, the user light.
std::array<std::uint8_t, 256> ToInk(const BYTE (&light)[256]) {
    std::array<std::uint8_t, 256> ink;
    for (std::size_t i = 0; i < ink.size(); ++i) ink[255 - i] = static_cast<std::uint8_t>(~light[i]);
    return ink;
}

// The front's curve is the back's, too, until that gets its own: a control sheet may order both sides.
std::span<const int> TablesOf(int side) {
    static constexpr int tables[] = {GammaTable, BackGammaTable};
    return std::span(tables).subspan(side < 0);
}

}  // namespace

void OspreyDriverC::SendCurve(std::span<const std::uint8_t> levels, int channel, int side) {
    SendGammaData curve;
    std::ranges::copy(levels, curve.Data.Span().begin());
    for (const int table : TablesOf(side)) {
        SendCDB send(table, static_cast<int>(curve.GetLength()));
        send.DataTypeQualifier = static_cast<std::uint32_t>(channel);
        Device().SendCmdWriteBlock(send, curve);
    }
}

void OspreyDriverC::SendTables(int side) {
    if (GetTag(tag::Dither).GetAscii() == "User Downloaded" && GetScannedBits() == 1)
        SendDither("DitherPattern");
    const TagLong curve = GetTagLong("Gamma");
    const bool isColour = GetScannedBits() == 24;
    const int grey = GetScannedBits() == 1 ? ForBits : ForGrey;
    const auto sendFile = [&](const char* setting, int channel) {
        for (const int table : TablesOf(side)) SendGamma(setting, channel, table);
    };
    if (curve == linearCurve) {
        std::array<std::uint8_t, 256> line;
        std::iota(line.begin(), line.end(), 0);
        for (const int channel : isColour ? std::vector<int>{Red, Green, Blue} : std::vector<int>{grey})
            SendCurve(line, channel, side);
    } else if (curve == ownCurve && isColour) {
        sendFile("GammaDataR", Red);
        sendFile("GammaDataG", Green);
        sendFile("GammaDataB", Blue);
    } else if (curve == ownCurve) {
        sendFile("GammaDataM", grey);
    } else if (curve >= firstOwnCurve) {
        SendOwnCurve(side);
    }
}

void OspreyDriverC::SendOwnCurve(int side) {
    const bool isColour = GetScannedBits() == 24;
    const CommUICurves& curves = GetOwnCurves(isColour);
    const TagLong place = GetTagLong("Gamma") - firstOwnCurve;
    if (place >= curves.count) throw error::CurveFailed;
    CommUITables tables;
    auto* make = commUI_.Find<decltype(CommUIGetGammaTable)>("CommUIGetGammaTable");
    if (make(curves.items[place].curve, isColour ? CommUIColour : CommUIGrey, &tables) != 0)
        throw error::CurveFailed;
    if (!isColour) return SendCurve(ToInk(tables.levels[0]), GetScannedBits() == 1 ? ForBits : ForGrey, side);
    for (const int channel : {Red, Green, Blue}) SendCurve(ToInk(tables.levels[channel - 1]), channel, side);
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
        if (GetTag(tag::Dither).GetAscii() == "User Downloaded") return false;
    }
    return true;
}
