// The scanner's configuration, "SC": how it feeds, what it looks for, what it prints. What no setting names stays as it is.
#include <algorithm>

#include "drivers/ostrel/dunlin/driver.h"
#include "platform/system/sync.h"
#include "platform/window/wait_cursor.h"

using namespace dunlin;

namespace {

constexpr int keep = -1;  // what the scanner has

template <std::size_t size>
int Code(const int (&codes)[size], TagLong value) {
    return 0 <= value && value < static_cast<TagLong>(size) ? codes[value] : keep;
}

template <typename Field>
void Change(Field& field, int code) {
    if (code != keep) field = static_cast<std::uint32_t>(code);
}

int ElevatorMode(TagLong sheets) {
    return sheets == 500 ? 1 : sheets == 250 ? 2 : sheets == 100 ? 3 : 0;
}

}  // namespace

void DunlinDriverC::SendConfiguration() {
    ScannerConfig page;
    items_.Read("SC", page);
    page.Length = static_cast<std::uint32_t>(page.GetLength());

    const std::vector<int> cameras = WantedCameras();
    SDKCmdC::Byte* const order[] = {&page.ImageOrder1, &page.ImageOrder2, &page.ImageOrder3,
                                    &page.ImageOrder4};
    for (std::size_t i = 0; i < std::size(order); ++i)
        *order[i] = i < cameras.size() ? static_cast<std::uint32_t>(cameras[i]) : 0;

    constexpr int stopsTransport = 255;
    page.TransportTimeout = GetTransportTimeout();
    page.TransportTOResponse = IsOn("TransportTimeoutResponse") ? stopsTransport : 0;
    FillDetection(page);
    page.PageOnDemand = Number("PageOnDemand");
    FillImprint(page);
    page.ElevatorMode = ElevatorMode(GetTagLong(tag::MaxPages));
    page.StackingMode = Number("EasyStacking");
    page.FoldedCornerSensitivity = Number("FoldedCornerSensitivity");
    page.FoldedCornerResponse = Number("FoldedCornerDetect");
    page.EnergyStar = Number("EnergySaver");
    page.AlarmVolume = Number("DFAlarm");
    if (std::exchange(isNewStack_, false) && page.TogglePatch) {
        // It begins with the cameras that the settings name, whatever patch sheets have switched before.
        ScannerConfig without;
        std::ranges::copy(page.Span(), without.GetBuffer());
        without.TogglePatch = 0;
        items_.Send("SC", without);
    }
    items_.Send("SC", page);
}

// Seconds. What applications read is never 0 while a dialog is open.
std::uint32_t DunlinDriverC::GetTransportTimeout() {
    return IsOn("TransportTimeoutEnable") ? Number("TransportTimeout") : 0;
}

// Sheets that are too long or too thick, and patch sheets.
void DunlinDriverC::FillDetection(ScannerConfig& page) {
    constexpr int responses[] = {1, 2, keep, 0}, patches[] = {0, 4, 1, 7};
    constexpr std::uint32_t allSensors = 7;
    const SDKRatC longest = GetTagByName("DFMaxLenMM").GetRat();
    const auto units = [](SDKRatC inches) {  // half an inch more than the paper has
        return static_cast<std::uint32_t>(((inches + SDKRatC(1, 2)) * 1200).Whole());
    };
    page.LengthDetectionLength = longest.numerator == 0 ? 0
                                                        : std::min(units(longest / millimetresPerInch),
                                                                   units(SDKRatC(longest_, 1200)));
    page.UltrasonicDetectionMode = IsOn("DFThicknessEnable") ? Number("UltrasonicSensitivity") : 0;
    if (page.UltrasonicDetectionMode && GetFeatures().choosesSensors)
        page.UDDSSensor = Number("UltrasonicSensor") ^ allSensors;
    Change(page.MultifeedResponse, Code(responses, GetTagLong("DFAction")));
    Change(page.TogglePatch, Code(patches, GetTagLong("TogglePatch")));
    page.TogglePatchTone = Number("TogglePatchTone");
}

void DunlinDriverC::FillImprint(ScannerConfig& page) {
    page.DP_Position = 0;
    page.SequentialCounter = nextSheet_;
    page.DP_Template = "";
    page.DP_Messages = "";
    if (!Prints()) return;
    SheetImprint(*this).AdoptFormat();
    const ImprintTemplate text = SheetImprint(*this).Compile();

    constexpr int orientations[] = {keep, 0, 1, 2, 3};
    page.DP_Position = Number("ImprinterYOffsetPixel");
    page.DP_Font = GetTagByName("ImprinterFont").GetAscii() != "Normal";
    Change(page.DP_Orientation, Code(orientations, GetTagLong("ImprinterOrientation")));
    page.DP_DateDelimiter = Number("ImprinterDateDelim");
    page.DP_CountFormat = Number("ImprinterLeadingZeroes");
    page.DP_PrintWidth = static_cast<std::uint32_t>(text.digits);
    page.SequentialCounter = Number("ImprinterInitialValue");
    page.DP_Template = text.places;
    constexpr std::size_t room = 40;
    for (std::size_t i = 0; i < text.messages.size(); ++i) {
        std::uint8_t* to = page.DP_Messages.Span().data() + i * room;
        for (const char16_t unit : text.messages[i]) {
            *to++ = static_cast<std::uint8_t>(unit >> 8);
            *to++ = static_cast<std::uint8_t>(unit);
        }
    }
}

// ---- Single settings that count at once, even if the scanner has to wake up for it

// False: it was so already.
bool DunlinDriverC::ChangeConfiguration(SDKCmdC::Byte ScannerConfig::*field, int value) {
    constexpr int patience = 30'000;  // milliseconds
    if (device_.IsNoDevice()) return false;
    ScannerConfig page;
    AwaitLamps(
        patience, habits_.warmUps, [&] { items_.Read("SC", page); }, silently);
    if (page.*field == value) return false;
    page.*field = static_cast<std::uint32_t>(value);
    page.Length = static_cast<std::uint32_t>(page.GetLength());
    items_.Send("SC", page);
    return true;
}

void DunlinDriverC::TellEnergySaver(int minutes) {
    ChangeConfiguration(&ScannerConfig::EnergyStar, minutes);
}

// The tray takes its time to get there, and its user watches it.
void DunlinDriverC::TellHopper(int sheets) {
    constexpr int way = 3450;  // milliseconds
    const bool moves = ChangeConfiguration(&ScannerConfig::ElevatorMode, ElevatorMode(sheets));
    if (!moves || !State().dialogRunning) return;
    const WaitCursor patience;
    Sleep(way);
}
