// The scanner's configuration, "SC": how it feeds, what it looks for, what it prints. What no setting names stays as it is.
#include <algorithm>

#include "drivers/ostrel/godwit/driver.h"
#include "platform/system/text.h"

using namespace godwit;

void GodwitDriverC::SendConfiguration() {
    enum Method { Feeder = 1, Glass = 2 };
    constexpr TagLong endless = 2;  // "CroppingType"
    const TagLong scanType = GetTagLong(tag::ScanType);
    ScannerConfig page;
    items_.Read("SC", page);
    page.Length = static_cast<std::uint32_t>(page.GetLength());
    page.ScanMethod = Scan().IsFlatbed() ? Glass : Feeder;
    page.ScanMode = scanType == scan_type::Duplex || scanType == scan_type::BackOnly ? 2 : 1;
    page.TransportTimeout = Number("TransportTimeout");
    page.PageOnDemand = Number("PageOnDemand");
    page.SDM = Number("SpecialDocumentMode");
    page.CDM = GetTagLong("CroppingType") == endless;
    FillDetection(page);
    FillPatches(page);
    FillImprint(page);
    constexpr int patience = 1000;  // milliseconds
    KeepTrying(patience, {error::CommandFailed}, [&] { items_.Send("SC", page); });
}

// Sheets that are too long or too thick.
void GodwitDriverC::FillDetection(ScannerConfig& page) {
    enum { Off, Given, AsPage };  // "DFLength"
    constexpr SDKRatC unitsPerInch(1200), tolerance(1, 2);
    const TagLong length = GetTagLong("DFLength");
    SDKRatC longest = length == Off ? SDKRatC(0) : GetTagByName("DFMaxLenInch").GetRat();
    if (length == AsPage) longest = longest + tolerance;
    page.LengthDetectionLength =
        static_cast<std::uint32_t>(std::min<TagLong>((longest * unitsPerInch).Whole(), longestUnits_));
    page.UltrasonicDetectionMode = Number("OSKADFThickness");
    const bool looks = length != Off || page.UltrasonicDetectionMode != 0;
    page.MultifeedResponse = looks && !IsOn("DFAction");
}

void GodwitDriverC::FillPatches(ScannerConfig& page) {
    enum { Off, SameSide, BothSides, OnlyTells };  // "TogglePatch"
    constexpr std::uint32_t fromAnySide = 1, fromEachSide = 4;
    const TagLong patches = GetTagLong("TogglePatch");
    const bool isForBoth = patches == OnlyTells || (patches == BothSides && Scan().IsDuplex());
    page.PatchType = patches == Off ? 0 : isForBoth ? fromAnySide : fromEachSide;
    page.FrontOutputSwitch = patches == SameSide || patches == BothSides;
    page.RearOutputSwitch = patches == BothSides;
}

void GodwitDriverC::FillImprint(ScannerConfig& page) {
    const ScannerConfig usual;
    page.DP_Position = page.DP_Font = page.DP_Orientation = 0;
    page.DP_DateDelimiter = static_cast<std::uint32_t>(usual.DP_DateDelimiter);
    page.DP_CounterStart = nextSheet_;
    page.DP_CountFormat = 0;
    page.DP_PrintWidth = static_cast<std::uint32_t>(usual.DP_PrintWidth);
    page.DP_Message = page.DP_Template = "";
    if (!Prints()) return;
    SheetImprint(*this).AdoptFormat();
    const ImprintTemplate text = SheetImprint(*this).Compile();

    page.DP_Position = Number("ImprinterYOffsetPixel");
    page.DP_Font = GetTagByName("ImprinterFont").GetAscii() != "Normal";
    page.DP_Orientation = GetTagLong("ImprinterOrientation") != 1;
    page.DP_DateDelimiter = Number("ImprinterDateDelim");
    page.DP_CountFormat = Number("ImprinterLeadingZeroes");
    page.DP_PrintWidth = static_cast<std::uint32_t>(text.digits);
    page.DP_CounterStart = Number("ImprinterInitialValue");
    page.DP_Template = text.places;
    if (!text.messages.empty()) page.DP_Message = Narrow(text.messages.front(), printedPage);
}

// Counts at once, even if the scanner has to wake up for it.
void GodwitDriverC::TellEnergySaver(int minutes) {
    constexpr int patience = 30'000;  // milliseconds
    EnergyStarCmd saver;
    AwaitLamps(
        patience, habits_.warmUps, [&] { items_.Read("ES", saver); }, silently);
    if (saver.Timeout == static_cast<std::uint32_t>(minutes)) return;
    saver.DataLength = static_cast<std::uint32_t>(saver.GetLength());
    saver.Timeout = static_cast<std::uint32_t>(minutes);
    items_.Send("ES", saver);
}
