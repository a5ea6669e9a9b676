/*
 * Opens the driver, fits limits of paper and area to the chosen source, and passes settings on to
 * the scanner. Once connected, Identify yields the features that later calls consult, and the
 * colour tables of the model are loaded. Settings that the scanner should hear of at once go
 * through SendNow: sent while it is idle, noted in hasNews_ during a scan and told again by
 * ResetWindow. AwaitLamps repeats a step for as long as the scanner gives one of the expected
 * reasons to wait.
 */
#include "drivers/ostrel/driver.h"

#include <algorithm>

#include "drivers/ostrel/settings.h"
#include "drivers/ostrel/waiting.h"
#include "kit/module/catch_error.h"
#include "platform/system/ini.h"
#include "platform/system/sound.h"
#include "platform/window/dialog.h"

int ReadSimulated(const char* key, int fallback) {
    // Stands for an absent key, so a file that really says 2989 counts as silent and the search
    // goes on.
    constexpr int notSet = 2989;  // also in the file
    for (const std::string& name : {SDKGetModuleBaseName() + "." + key, std::string(key)}) {
        const auto value =
            static_cast<int>(GetPrivateProfileInt("Simulate", name.c_str(), notSet, settingsFile));
        if (value != notSet) return value;
    }
    return fallback;
}

OstrelDriverC::OstrelDriverC(const OstrelTables& tables) : tables_(tables), device_(tables.device) {
    AddTags(tables.settings);
}

LANGID OstrelDriverC::UserCountry(const char* category) const {
    const LANGID country = GetUserCountry(category);
    return static_cast<LANGID>(ReadSimulated("Locale", country ? country : GetUserDefaultLangID()));
}
bool OstrelDriverC::KnowsUserCountry() const {
    return ReadSimulated("Locale", GetUserCountry("LC_PAPER")) != 0;
}

// English-speaking Americans.
bool OstrelDriverC::MeasuresInInches() const {
    constexpr LANGID english = 9, languageAlone = 0x3FF;
    const LANGID language = UserCountry("LC_MEASUREMENT");
    // 0x409 and 0x809 both leave 9 under the mask, American and British English alike. The paper
    // size has to tell them apart.
    return (language & languageAlone) == english && UsesLetter(language);
}

bool OstrelDriverC::Prints() {
    return GetTagLong("ImprinterEnable") && !GetTagByName("ImprinterFormat").GetAscii().empty();
}

void OstrelDriverC::OnOpen() {
    // Chosen before the base class opens, so that its work already runs in this language.
    if (const int language = ReadSimulated("Language", 0)) language_.emplace(static_cast<LANGID>(language));
    if (KnowsUserCountry())
        KeepFirstPageSize(UsesLetter(UserCountry("LC_PAPER")) ? "Letter - 8.5 x 11 in" : "A4 - 210 x 297 mm");
    SDKDriverBaseC::OnOpen();
}

void OstrelDriverC::OnConnected() {
    features_ = Identify();
    cameraWindows = usualCameraWindows;
    const auto isOfModel = [&](const ColourTableFolder& folder) { return folder.model == State().model; };
    const auto folder = std::ranges::find_if(tables_.colourTables, isOfModel);
    if (folder != tables_.colourTables.end()) colourTables_.Load(*folder, tables_.skipsDamagedTables);
}

ResultWord OstrelDriverC::MessageProc(UINT message, WPARAM param1, LPARAM param2) {
    if (LOWORD(message) == message::RawCommand) {
        // Raw commands go straight to the device and never reach the base class.
        if (!param2) throw error::BadParameter;
        return ToResult(device_.SendRawCommand(reinterpret_cast<std::uint8_t*>(param2)));
    }
    // The base class goes first: TellScanner reads the settings that this call has just reset or
    // loaded.
    const ResultWord result = SDKDriverBaseC::MessageProc(message, param1, param2);
    switch (LOWORD(message)) {
        case message::ResetTags:
            if (LOWORD(param1) == 0) cameraWindows = usualCameraWindows;
            TellScanner();
            break;
        case message::ReadSettings:
        case message::LoadSettings: TellScanner(); break;
    }
    return result;
}

void OstrelDriverC::ResetWindow() {
    SDKDriverBaseC::ResetWindow();
    // The flag is cleared before telling. If a scan still runs, SendNow sets it again and the news
    // isn't lost.
    if (std::exchange(hasNews_, false)) TellScanner();
}

// A flatbed and a feeder take paper of different sizes.
bool OstrelDriverC::HasFlatbedSizes() {
    return features_.flatbedWidth.numerator != 0 && GetTagLong(tag::ScanType) == scan_type::Flatbed;
}

PageDimensions OstrelDriverC::GetLargestPage() {
    const Capabilities& can = GetCapabilities();
    if (HasFlatbedSizes()) return {features_.flatbedWidth, features_.flatbedLength};
    return {can.width.maximum, can.length.maximum};
}

Extent<SDKRatC> OstrelDriverC::GetAreaMaximum(Axis axis) {
    Extent<SDKRatC> area = SDKDriverBaseC::GetAreaMaximum(axis);
    if (!HasFlatbedSizes()) return area;
    // A quarter turn swaps the axes: the flatbed's width then limits the vertical one.
    const bool isAcross = (axis == Horizontal) != IsQuarterTurned(*this);
    area.maximum = std::min(area.maximum, isAcross ? features_.flatbedWidth : features_.flatbedLength);
    // Keeps the range from turning inside out where the flatbed is smaller than the usual minimum.
    area.minimum = std::min(area.minimum, area.maximum);
    return area;
}

// However small the documents are that are cut out of it, the page size is the scanner's whole way then.
bool OstrelDriverC::CanRotate() {
    return SDKDriverBaseC::CanRotate() || ostrel::rules::FindsEdges(GetTag(tag::PageSize));
}

// Whoever changes a setting isn't told when the scanner can't listen: it hears of it again with the next change or scan.
void OstrelDriverC::SendNow(void (OstrelDriverC::*what)(int), int value) {
    if (!State().started || device_.IsNoDevice()) return;
    if (IsScanning())
        hasNews_ = true;
    else
        CatchError([&] { (this->*what)(value); });
}

void OstrelDriverC::SendEnergySaver() {
    SendNow(&OstrelDriverC::TellEnergySaver,
            GetTagLong("EnergySaverEnable") ? static_cast<int>(GetTagLong("EnergySaver")) : 0);
}

void OstrelDriverC::SendHopper() {
    SendNow(&OstrelDriverC::TellHopper,
            GetTagLong(tag::ManualFeed) ? 0 : static_cast<int>(GetTagLong(tag::MaxPages)));
}

// Expected errors become notYet, which is what the loops repeat on; others leave at once. The work
// starts from its beginning each time, so it must bear being run again.
void OstrelDriverC::AwaitLamps(int milliseconds, const std::vector<ColdLamp>& reasons,
                               const std::function<void()>& work, const Tell& tell) {
    constexpr int notYet = -1;
    WarmUpNotice notice(tables_.lampsPatience, milliseconds);
    int lastError = 0;
    const auto attempt = [&] {
        try {
            work();
        } catch (int code) {
            const auto reason = std::ranges::find(reasons, code, &ColdLamp::error);
            if (reason == reasons.end()) throw;
            tell ? tell(reason->text) : notice.Show(reason->text);
            lastError = code;
            throw notYet;
        }
    };
    try {
        IsScanThread() ? KeepTrying(milliseconds, {notYet}, attempt)
                       : KeepTryingAtRest(milliseconds, {notYet}, attempt);
    } catch (int code) {
        // When time is up, the caller gets the scanner's last real error and not the internal -1.
        throw code == notYet ? lastError : code;
    }
}

int OstrelDriverC::CurrentWindow() {
    const int window = Scan().CurrentWindow();
    return window ? window : Scan().IsFrontSide() ? 1 : -1;
}

void OstrelDriverC::ReportDoubleFeed(bool isDouble, bool isNew) {
    // The tag follows each report, even where no alarm sounds.
    PutTag(GetTagByName("DFDetectStatus").GetId(), isDouble);
    if (!isDouble || !isNew || !GetTagLong("DFAlarm")) return;
    const std::string sound = GetTagByName("SoundFile").GetAscii();
    sound.empty() ? MessageBeep(MB_OK) : PlaySound(sound.c_str(), 0, SND_FILENAME);
}
