// What the scanner tells of itself, and saved profiles.
#include <algorithm>
#include <cstdio>

#include "drivers/ruvudaz/settings.h"
#include "kit/module/text.h"

using namespace choice;
using namespace rules;

namespace {

// Before the start, the texts below say that a value is not available, whatever the cell holds.
bool IsStarted(SDKTagBaseC& tag) {
    return tag.GetDriver().State().started;
}

// ---- Identity

std::string FirmwareText(SDKTagBaseC& tag, const std::string& firmware) {
    return IsStarted(tag) ? firmware : Localised("<Not available>");
}

std::string SerialText(SDKTagBaseC& tag, TagLong number) {
    // The cell may still hold -1, which must not appear as a number.
    return IsStarted(tag) && number > 0 ? std::to_string(number) : Localised("<Not available>");
}
// -1 until the scanner has told it.
void StoreSerial(SDKTagBaseC& tag, int element, TagLong number) {
    // A started scanner can only put in a real number, and before that only a negative one is
    // taken. So a serial number of 1234 from saved settings is dropped without an error, while the
    // -1 of the default can still be set.
    if (IsStarted(tag) ? number > 0 : number < 0) tag.SetCellLong(element, number);
}

SDKChoiceBaseC FirstReadDates(SDKTagBaseC& tag) {
    return One(Driver(tag).GetFirstReadDate());
}

std::string FirstReadText(SDKTagBaseC& tag, TagLong date) {
    if (!IsStarted(tag) || date == 0) return Localised("<Not Available>");
    // The date holds three plain binary numbers, a byte each, and the second is shown first:
    // 0x180C05 gives 12, 5 and 24, so "12-05-24".
    const auto part = [&](int shift) { return static_cast<unsigned>(date >> shift & 0xFF); };
    // Enough even for bytes that are no date: three times 255 with two dashes and the final zero
    // take 12.
    char text[16];
    std::snprintf(text, sizeof(text), "%02u-%02u-%02u", part(8), part(0), part(16));
    return text;
}

// ---- Profiles

bool HasProfiles(SDKTagBaseC& tag) {
    return !Driver(tag).dialogs.Profiles().Get().empty();
}

SDKChoiceBaseC Profiles(SDKTagBaseC& tag) {
    const std::vector<Profile>& profiles = Driver(tag).dialogs.Profiles().Get();
    // The list needs an entry even without profiles; HasProfiles disables the setting then.
    if (profiles.empty()) return OneText("...");
    std::vector<SDKAsciiChoiceItemC> items;
    // The limit is cut to the size because first() must not be asked for more than there is. Each
    // item is numbered by the length of the list before it joins: 0, 1, 2.
    for (const Profile& profile :
         std::span(profiles).first(std::min<std::size_t>(profiles.size(), ProfileListC::mostOffered)))
        items.push_back({profile.name, static_cast<LONG>(items.size())});
    return TextList(std::move(items));
}

void DescribeProfile(SDKTagBaseC& tag) {
    // Profiles are found by name, not by number. An unknown name leaves the description as it was.
    if (const Profile* profile = Driver(tag).dialogs.Profiles().Find(tag.GetCellAscii()))
        tag.Other("ProfileDescription").SetAscii(profile->description);
}

}  // namespace

// The table is static because the returned span only points to it. "SerialNumber" starts at -1,
// the value that StoreSerial and SerialText treat as not yet told.
std::span<const Setting> DeviceSettings() {
    // clang-format off
    static const Setting settings[] = {
        {.name = "ScannerFirmware", .type = TypeAscii, .choice = Any(), .text = FirmwareText},
        {.name = "SerialNumber", .choice = Any(-1), .store = StoreSerial, .text = SerialText},

        {.id = 1791, .name = "LastPageSide", .choice = List({0, 1}), .saved = false},
        {.id = 1764, .name = "LastPageSize", .choice = Any(0), .saved = false},
        {.name = "FirstReadDate", .choice = FirstReadDates, .text = FirstReadText},
        {.name = "RollerText", .choice = List({0, 1, 2}), .saved = false,
         .texts = {{0, "The scanner's rollers are in good condition."},
                   {1, "The pick roller, which takes the sheets from the feeder, has come to the end of its life. Please replace it."},
                   {2, "The brake roller, which separates the sheets, has come to the end of its life. Please replace it."}}},
        {.name = "NotAgain", .choice = List({0, 1}), .saved = true},
        {.name = "ShowAgainLater", .choice = List({0, 1}, 1), .saved = true},
        {.name = "Profiles", .type = TypeAscii, .choice = Profiles, .enabled = HasProfiles, .afterStore = DescribeProfile},
        {.name = "ProfileDescription", .type = TypeAscii, .choice = AnyText("")},
        {.name = "NewProfileName", .type = TypeAscii, .choice = AnyText("")},
        {.name = "NewProfileDescription", .type = TypeAscii, .choice = AnyText("")},
    };
    // clang-format on
    return settings;
}
