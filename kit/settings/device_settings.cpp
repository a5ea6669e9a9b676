// Standard settings of the device: which scanner, how paper is fed, how pages are fetched.
#include <algorithm>

#include "kit/device/device.h"
#include "kit/module/module.h"
#include "kit/module/text.h"
#include "kit/settings/rules.h"
#include "kit/settings/standard_settings.h"
#include "platform/scsi/sg_unit.h"
#include "platform/system/machine.h"
#include "platform/system/resources.h"
#include "platform/system/text.h"

using namespace choice;

namespace {

// ---- The scanner: "TK-37 on SCSI 3"

constexpr std::size_t mostScanners = 25;
// Scanners puts this text into an otherwise empty list and KeepScanner recognises it again, so
// both have to use the localised form. Its item keeps the value 0, by which HasScanners tells it
// from a model.
constexpr char noScanner[] = "No Devices Found";

// Connections whose name begins with "none", in upper or lower case, are listed with the models
// without asking a device.
bool NeedsNoInquiry(const std::string& connection) {
    return ToLower(connection).starts_with("none");
}

// What a search changes of the driver.
class SearchScope {
  public:
    // Takes down the model and the no-device state before the search touches them. The driver is
    // held by reference and has to outlive the scope.
    explicit SearchScope(SettingOwner& driver)
        : driver_(driver), model_(driver.State().model), noDevice_(driver.Device().IsNoDevice()) {}
    // Runs when the search throws as well, so the driver doesn't keep the last model that was
    // tried. The connections are ended before the no-device state is put back.
    ~SearchScope() {
        driver_.State().model = model_;
        driver_.Device().EndConnections();
        driver_.Device().SetNoDevice(noDevice_);
    }

  private:
    SettingOwner& driver_;
    const int model_;
    const bool noDevice_;
};

// Leaves the tried model in the driver's state, so it may be called only while a SearchScope is
// alive to restore it.
bool IsModelThere(SettingOwner& driver, int model) {
    driver.State().model = model;
    return driver.IsModelConnected(model);
}

// `wanted`: the name of the only model that counts; empty: all.
std::vector<SDKAsciiChoiceItemC> FindScanners(SettingOwner& driver, const std::string& wanted) {
    // Has to stand before the first inquiry, as it saves what the inquiries overwrite.
    SearchScope search(driver);
    SDKDevC& device = driver.Device();
    const std::vector<ModelName> models = ModelNames();
    const ScannerChoice chosen = ChosenScanner();
    std::vector<SDKAsciiChoiceItemC> found;
    // Pairs one connection with the models that fit it. A connection found by the device is
    // narrowed down by inquiry; a stored one is taken at its word and gets all models.
    const auto add = [&](const std::string& connection, bool isStored) {
        std::vector<ModelName> fitting = models;
        if (!isStored && !NeedsNoInquiry(connection)) {
            // While the device is taken, the chosen model stays listed on its own connection even
            // if the inquiry doesn't find it.
            const bool isChosen = device.IsTaken() && EqualNoCase(connection, chosen.connection);
            std::erase_if(fitting, [&](const ModelName& model) {
                return !IsModelThere(driver, model.number) &&
                       !(isChosen && EqualNoCase(model.name, chosen.model));
            });
            // No model answered to its inquiry, but the device is known by name: the user then
            // gets all models to pick from.
            if (fitting.empty() && device.IsKnownByName()) fitting = models;
        }
        for (const auto& [model, name] : fitting) {
            // The limit holds for the whole list and not for each connection. Found connections
            // are added first, so stored ones get the places that are left.
            if (found.size() == mostScanners) break;
            if (!wanted.empty() && !EqualNoCase(wanted, name)) continue;
            const std::string text = ScannerChoice{name, connection}.Text();
            // The text names both model and connection, so a stored pair that the search has
            // already found isn't listed twice, and the entry of the search stays.
            const bool isKnown = std::ranges::find(found, text, &SDKAsciiChoiceItemC::text) != found.end();
            // The item's value carries the model number and its flag tells whether the connection
            // was stored.
            if (!isKnown) found.push_back({text, model, isStored});
        }
    };
    std::string connection, description;
    device.BeginConnections();
    while (device.NextConnection(connection, description)) add(connection, false);
    // Comes after the search, which gives found connections precedence over stored ones with the
    // same text.
    for (const std::string& stored : driver.GetStoredConnections()) add(stored, true);
    return found;
}

SDKChoiceBaseC Scanners(SDKTagBaseC& tag) {
    SettingOwner& driver = tag.GetDriver();
    ScannerList& list = driver.GetScannerList();
    // A search changes the driver's model and its connections, which a running scan depends on.
    const bool canSearch = !driver.IsScanThread() && !driver.IsScanning();
    // Without a list and without leave to search, each text is accepted. A list made earlier is
    // still used during a scan.
    if (list.acceptsAnything || !(list.isListed || canSearch)) return AnyText("");
    if (!list.isListed) {
        driver.OpenDevice();
        // ScannerID can narrow the list to one model. If that model isn't found, the next search
        // is for all of them.
        SDKTagBaseC* wanted = driver.FindTagByName("ScannerID");
        auto scanners = FindScanners(driver, wanted ? wanted->GetAscii() : "");
        if (scanners.empty()) scanners = FindScanners(driver, "");
        // The list must not be empty: HasScanners looks at its first item without checking.
        if (scanners.empty()) scanners.push_back({Localised(noScanner)});
        list.scanners = std::make_shared<const std::vector<SDKAsciiChoiceItemC>>(std::move(scanners));
        // Set last, so if the search throws, the next question searches again. Once it is set,
        // later calls share the same texts.
        list.isListed = true;
    }
    return TextList(list.scanners);
}

void KeepScanner(SDKTagBaseC& tag) {
    // While a scanner is still being chosen, nothing is written to the driver's settings.
    if (tag.GetDriver().GetScannerList().isBeingChosen) return;
    const std::string text = tag.GetCellAscii();
    // The placeholder clears only the connection; the stored model stays.
    if (text == Localised(noScanner)) return WriteDriverSetting("Connection", "");
    // A text that can't be split into model and connection is ignored, and the stored choice
    // remains.
    if (const auto scanner = ScannerChoice::Parse(text))
        WriteDriverSettings({{"Model", scanner->model}, {"Connection", scanner->connection}});
}

// Goes back to the chosen scanner and not to the first of the list. That needs no search.
void ResetScanner(SDKTagBaseC& tag) {
    tag.SetCellAscii(ChosenScanner().Text());
}

// One version of the SCSI layer hangs on this system when it looks for scanners anew.
bool CanRescan(SDKTagBaseC& tag) {
    if (tag.GetDriver().IsScanning()) return false;
    constexpr DWORD hangingVersion = 0x00040007;
    OSVERSIONINFO system;
    GetVersionEx(&system);
    const bool mayHang = system.dwMajorVersion == 5 && system.dwMinorVersion == 1;
    return !mayHang || tag.GetDriver().Device().GetTransportVersion() != hangingVersion;
}

// Works like a button: 1 starts the search, 0 does nothing.
void Rescan(SDKTagBaseC& tag, int, TagLong value) {
    if (value != 1) return;
    tag.GetDriver().Device().Rescan();
    // Follows the device's own rescan, so that a new list is drawn from what that found.
    tag.GetDriver().GetScannerList().LookAnew();
    // HasScanners asks Configuration for its choice, which leads back to Scanners. The error is
    // thrown only if that yields no scanner and there is a command that searches the bus.
    SDKTagBaseC* configuration = tag.GetDriver().FindTag(tag::Configuration);
    if (configuration && !HasScanners(*configuration) && !CommandThatSearchesBus().empty())
        throw error::BusClosed;
}

// ---- Feeding

SDKChoiceBaseC FeederCode(SDKTagBaseC& tag) {
    return One(Can(tag).feederCode);
}
SDKChoiceBaseC MaximumPages(SDKTagBaseC& tag) {
    return One(Can(tag).maximumPages);
}
// The default is the minimum, 0.
SDKChoiceBaseC PagesToReadAhead(SDKTagBaseC& tag) {
    return Range(0, Can(tag).maximumPages);
}

// The first type becomes the default: 0, "Automatic", for a model with 0, 3, 4 and 6.
SDKChoiceBaseC ScanTypes(SDKTagBaseC& tag) {
    return ListOf(Can(tag).scanTypes);
}

// Without a feeder only 1, "Page", is left. With one, 0, "Batch", comes first and is the default.
SDKChoiceBaseC TwainScanModes(SDKTagBaseC& tag) {
    return Can(tag).feederWord & feeder::Feeder ? List({0, 1}) : One(1);
}

bool HasManualFeed(SDKTagBaseC& tag) {
    return Can(tag).feederWord & feeder::ManualFeed;
}
bool HasManualTimeout(SDKTagBaseC& tag) {
    return HasManualFeed(tag) && Can(tag).feederWord & feeder::ManualTimeout;
}
bool FeedsManually(SDKTagBaseC& tag) {
    return tag.GetDriver().GetTagLong("ManualFeed") != 0;
}

// 0 is added first and so is the default. The mode counts up for missing bits too, which keeps the
// numbers in line with the setting's texts: a scanner with only ManualKey gets 0 and 2, "Off" and
// "Key".
SDKChoiceBaseC ManualFeeds(SDKTagBaseC& tag) {
    SDKChoiceBaseC modes = One(0);
    if (!HasManualFeed(tag)) return modes;
    int mode = 1;
    for (unsigned bit : {feeder::ManualOn, feeder::ManualKey, feeder::ManualAuto}) {
        if (Can(tag).feederWord & bit) modes.Add(mode);
        ++mode;
    }
    return modes;
}

// Agrees with ManualTimeouts, which offers nothing but 0 when the scanner has no such timeout.
SDKRatC DefaultManualTimeout(SDKTagBaseC& tag) {
    return HasManualTimeout(tag) ? Can(tag).manualDefault : 0;
}

SDKChoiceBaseC ManualTimeouts(SDKTagBaseC& tag) {
    if (!HasManualTimeout(tag)) return One(0);
    return Range(Can(tag).manualMinimum, Can(tag).manualMaximum, 1, Can(tag).manualDefault);
}

// ---- Fetching pages

void StoreScanAhead(SDKTagBaseC& tag, int element, TagLong value) {
    tag.SetCellLong(element, value);
    // Turning it off also ends reading ahead that is under way. Turning it on only stores the
    // value.
    if (value == 0) tag.GetDriver().StopScanAhead();
}

TagLong FetchPagesAhead(SDKTagBaseC& tag, int) {
    return tag.GetDriver().GetPagesAhead();
}

// The value is an address, hence TagLong. The driver is told at once, besides the cell.
void StoreYieldProcedure(SDKTagBaseC& tag, int element, TagLong value) {
    tag.SetCellLong(element, value);
    tag.GetDriver().SetYieldProcedure(value);
}

// ---- What else the driver offers

SDKChoiceBaseC HasMoreDialog(SDKTagBaseC&) {
    // Looked up on the first call only; the resources of a loaded module stay the same.
    static const bool has = FindDialog(ThisModule(), "MOREDIALOG").has_value();
    return One(has);
}

SDKChoiceBaseC HasExtendedDialog(SDKTagBaseC&) {
    static const bool has = FindDialog(ThisModule(), "EXTENDEDDIALOG").has_value();
    return One(has);
}

SDKChoiceBaseC SoftwareFeatures(SDKTagBaseC& tag) {
    const Capabilities& can = Can(tag);
    if (can.allSoftwareFeatures) return One(3);
    // Bit 1 is the lowest bit of filters, bit 0 stands for pages turned by the host. A scanner
    // with both gets 1 << 1 | 1 = 3, the same as allSoftwareFeatures.
    return One((can.filters & 1) << 1 | (can.orientation && can.hostRotation == 1));
}

}  // namespace

// A choice without texts accepts anything and counts as having scanners, since nothing has been
// searched that could say otherwise.
bool HasScanners(SDKTagBaseC& config) {
    const SDKChoiceBaseC scanners = config.GetChoice();
    return !scanners.GetTextItems() || scanners.GetTextItems()->front().value != 0;
}

// The table is built on the first call and lives as long as the program, so the span stays valid.
// Choices written as values are fixed then; those given as functions ask the capabilities of the
// current model each time.
std::span<const Setting> standard::DeviceSettings() {
    // clang-format off
    static const Setting settings[] = {
        {.id = tag::Configurations, .name = "Configurations", .isOfConnection = true, .type = TypeAscii, .choice = OneText("Select Device"),
         .saved = false},
        {.id = tag::Configuration, .name = "Config_1", .isOfConnection = true, .type = TypeAscii, .choice = Scanners, .saved = false,
         .afterStore = KeepScanner, .reset = ResetScanner},
        {.id = tag::ScannerId, .name = "ScannerID", .isOfConnection = true, .type = TypeAscii, .choice = Any(), .saved = false, .reset = KeepValue},
        {.name = "Rescan", .isOfConnection = true, .choice = Range(0, 1), .enabled = CanRescan, .store = Rescan},

        {.id = tag::Feeder, .name = "Feeder", .choice = FeederCode, .saved = false},
        {.id = tag::MaxPages, .name = "MaxPages", .choice = MaximumPages, .saved = false},
        {.id = tag::ScanType, .name = "ScanType", .choice = ScanTypes,
         .texts = {{0, "Automatic"}, {1, "Transparency"}, {2, "Flatbed"}, {3, "Feeder"}, {4, "Duplex"},
                   {5, "Back then Front"}, {6, "Back Only"}}},
        {.id = tag::TwainScanMode, .name = "TwainScanMode", .choice = TwainScanModes,
         .texts = {{0, "Batch"}, {1, "Page"}, {anyOther, "Bad Value"}}},
        {.id = tag::ManualFeed, .name = "ManualFeed", .choice = ManualFeeds, .declared = HasManualFeed,
         .texts = {{0, "Off"}, {1, "On"}, {2, "Key"}, {3, "Auto"}, {anyOther, "Bad ManualFeed Choice"}}},
        {.id = tag::ManualTimeout, .name = "ManualTimeout", .choice = ManualTimeouts, .fallback = DefaultManualTimeout,
         .declared = HasManualTimeout, .enabled = FeedsManually},
        {.id = tag::NoPageTimeout, .name = "NopageTimeout", .choice = Range(100, 32000, 1, 250)},

        {.id = tag::ScanAhead, .name = "ScanAhead", .choice = List({0, 1}), .saved = false, .store = StoreScanAhead},
        {.id = tag::ScanAheadMaxPages, .name = "ScanAheadMaxPages", .choice = PagesToReadAhead, .saved = false},
        {.id = tag::ScanAheadPages, .name = "ScanAheadPages", .choice = Any(), .saved = false, .fetch = FetchPagesAhead},
        {.id = tag::YieldProcedure, .name = "YieldProc", .choice = Any(), .saved = false, .store = StoreYieldProcedure},
        {.id = tag::BufferSize, .name = "Bufsize", .choice = One(8192), .saved = false},
        {.id = tag::MaxTime, .name = "MaxTime", .choice = One(10), .saved = false},
        {.id = tag::Bell, .name = "Bell", .choice = One(0), .saved = false},

        {.id = tag::MoreSettings, .name = "MoreSettings", .choice = HasMoreDialog, .saved = false},
        {.id = tag::ExtendedDialog, .name = "ExtendedDialog", .choice = HasExtendedDialog, .saved = false},
        {.id = tag::SoftwareFeatures, .name = "SoftwareFeatures", .choice = SoftwareFeatures, .saved = false},
        {.id = tag::UseOldAffects, .name = "UseOldAffects", .choice = List({0, 1}, 1), .saved = false},
        {.id = tag::PreviewCallback, .name = "PreviewCallback", .choice = Any(), .saved = false, .reset = KeepValue},

        {.id = tag::DetectJobSeparator, .name = "DetectJobSep", .choice = One(0),
         .texts = {{0, "Off"}, {1, "Scan Separator"}, {2, "Eject Separator"}, {3, "Scan Separator & Stop Scanning"},
                   {4, "Eject on Scanning & Stop Scanning"}, {5, "Eject on Scanning"},
                   {6, "Eject on Scanning & Stop Scanning"}, {anyOther, "Bad Value"}}},
        {.id = tag::JobSeparatorDetected, .name = "JobSepDetected", .choice = Any(), .saved = false},
    };
    // clang-format on
    return settings;
}
