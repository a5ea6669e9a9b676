/*
 * Asks the host for the scanner's options, sets them, and logs what came of it in a form that
 * suits the caller. Get and Set reach the host's function through Exchange and then pass number
 * and result to Tell, where told_ picks the wording. FindAbilities, ReadDevice and SetDevice build
 * on them for the options of the whole scanner, with deviceValues leading from an option to the
 * host's value. Results are logged but not returned, so callers go on with whatever number they
 * have.
 */
#include "options/otter/driver.h"

#include <algorithm>

namespace {

constexpr DWORD valueLines = 4, pageLines = 0x80000, storeLines = 0x200000;

// Serves the log alone. A value without a row here is still exchanged, but logged with an empty
// name.
constexpr struct {
    ParvexValue value;
    const char* name;
} names[] = {{SD_FRAME, "SD_FRAME"},
             {SD_COLORMODE, "SD_COLORMODE"},
             {SD_ROTATION, "SD_ROTATION"},
             {SD_ENDORSER_ONOFF, "SD_ENDORSER_ONOFF"},
             {SD_IA_ON_OFF, "SD_IA_ON_OFF"},
             {SD_IA_RECALL_MODE, "SD_IA_RECALL_MODE"},
             {SD_THRESHOLD_OPTION, "SD_THRESHOLD_OPTION"},
             {SD_DESKEW_OPTION, "SD_DESKEW_OPTION"},
             {SD_CAMERA_MODE, "SD_CAMERA_MODE"},
             {SD_USE_KFACTOR, "SD_USE_KFACTOR"},
             {SD_KFACTOR, "SD_KFACTOR"},
             {SD_USE_GRAYFILTER, "SD_USE_GRAYFILTER"},
             {SD_GRAYFILTER, "SD_GRAYFILTER"},
             {SD_USE_GAMMATABLE_GRAY, "SD_USE_GAMMATABLE_GRAY"},
             {SD_GAMMATABLE_GRAY, "SD_GAMMATABLE_GRAY"},
             {SD_USE_GAMMATABLE_COLOR, "SD_USE_GAMMATABLE_COLOR"},
             {SD_GAMMATABLE_COLOR, "SD_GAMMATABLE_COLOR"},
             {SD_USE_COLORFILTER, "SD_USE_COLORFILTER"},
             {SD_COLORFILTER, "SD_COLORFILTER"},
             {SD_USE_COLORFILTER_CORRECTION, "SD_USE_COLORFILTER_CORRECTION"},
             {SD_RSOD_ON_OFF, "SD_RSOD_ON_OFF"},
             {SD_RSOD_IMG_NO, "SD_RSOD_IMG_NO"},
             {SD_LENGTHCONTROL, "SD_LENGTHCONTROL"},
             {SD_INPUTMODE, "SD_INPUTMODE"},
             {SD_ULTRASONIC, "SD_ULTRASONIC"},
             {SD_FEEDERADJUST, "SD_FEEDERADJUST"},
             {SD_IGNORE_PAPERSTATUS_TIMEOUT, "SD_IGNORE_PAPERSTATUS_TIMEOUT"},
             {SD_INTERLEAVED_SCAN_COMMANDS, "SD_INTERLEAVED_SCAN_COMMANDS"},
             {SD_TESTMODE, "SD_TESTMODE"},
             {SD_ERROR_HANDLING, "SD_ERROR_HANDLING"},
             {SD_SCANNERBUFFER, "SD_SCANNERBUFFER"}};

// Indexed by the operation, so the order must be that of ParvexOperation. The names end at
// GET_PANELMAX, and NameOf gives an empty one for the preview operations behind it.
constexpr const char* operationNames[] = {"SET_VAL",       "GET_VAL",     "GET_MIN",     "GET_MAX",
                                          "TEST_VAL",      "SET_DEFAULT", "GET_DEFAULT", "SET_PANELMODE",
                                          "GET_PANELMODE", "GET_PANELMAX"};

// Indexed by DeviceOption, so both orders must agree. The first panelOptions entries must be those
// that the scanner's panel has, too: IsAtPanel and ReadDevice go by the position. An entry too few
// would compile and leave 0 at the end.
constexpr ParvexValue deviceValues[deviceOptions] = {SD_INPUTMODE,
                                                     SD_ULTRASONIC,
                                                     SD_FEEDERADJUST,
                                                     SD_IGNORE_PAPERSTATUS_TIMEOUT,
                                                     SD_LENGTHCONTROL,
                                                     SD_FRAME,
                                                     SD_ERROR_HANDLING,
                                                     SD_IA_RECALL_MODE,
                                                     SD_SCANNERBUFFER,
                                                     SD_IA_ON_OFF,
                                                     SD_INTERLEAVED_SCAN_COMMANDS,
                                                     SD_TESTMODE};

}  // namespace

const char* NameOf(ParvexValue value) {
    const auto* row = std::ranges::find(names, value, [](const auto& each) { return each.value; });
    return row == std::end(names) ? "" : row->name;
}

const char* NameOf(ParvexOperation operation) {
    return operation >= SET_VAL && operation <= GET_PANELMAX ? operationNames[operation] : "";
}

ParvexValue ValueOf(DeviceOption option) {
    return deviceValues[option];
}

// Made at the first call and shared by all callers from then on.
ebvLog& LibraryLog() {
    static ebvLog log;
    return log;
}

// --- One value ---

namespace {

bool IsAtPanel(ParvexValue value) {
    return std::find(deviceValues, deviceValues + panelOptions, value) != deviceValues + panelOptions;
}

// Setting SD_INPUTMODE is "SET_VAL SD_INPUTMODE", reading it "SD_INPUTMODE(V)" and reading its
// panel mode "SD_INPUTMODE(PM)". A value that the panel doesn't have, such as SD_TESTMODE, is read
// under its bare name, as there is nothing to tell it from.
std::string StoredName(ParvexValue value, ParvexOperation operation) {
    if (operation == SET_VAL || operation == SET_PANELMODE)
        return std::string(operation == SET_VAL ? "SET_VAL " : "SET_PMD ") + NameOf(value);
    if (value == SD_FRAME) return "SD_FRAME(Crop)";
    const char* const kind = operation == GET_PANELMODE ? "(PM)" : IsAtPanel(value) ? "(V)" : "";
    return NameOf(value) + std::string(kind);
}

std::string NameOnPage(ParvexValue value, ParvexOperation operation) {
    // SetDevice sets just the panel mode of the endorser, so its name needs no ending.
    if (value == SD_ENDORSER_ONOFF) return NameOf(value);
    return std::string(value == SD_FRAME ? "SD_FRAME_CROP" : NameOf(value)) +
           (operation == SET_PANELMODE ? " (PMD)" : " (VAL)");
}

}  // namespace

void Driver::Tell(ParvexValue value, ParvexOperation operation, LONG number, LONG result) const {
    const bool isSet = operation == SET_VAL || operation == SET_PANELMODE;
    switch (told_) {
        case Told::Not: return;
        case Told::OfStores:
            // Settings go to the level for values, mere reads to the one for stores. The test mode
            // is written in hexadecimal when it is set.
            log_.Write(isSet ? valueLines : storeLines,
                       isSet && value == SD_TESTMODE ? "%-32s   0x%08x <%ld>" : "%-32s   %8ld <%ld>",
                       {StoredName(value, operation), number, result});
            return;
        case Told::OfPages:
            log_.Write(valueLines | pageLines, "%-36s 0x%08X <%ld>",
                       {NameOnPage(value, operation), number, result});
            return;
        case Told::OfButtons:
            log_.Write(valueLines | storeLines,
                       operation == SET_PANELMODE ? "SET_PMD  %s %ld, <%ld>" : "SET_VAL %s %ld, <%ld>",
                       {NameOf(value), number, result});
            return;
        case Told::OfPreview:
            log_.Write(valueLines, "%-36s   %8d <%ld>",
                       {NameOf(value) + std::string(isSet ? " (SET)" : " (GET)"), number, result});
    }
}

// Stands in the log for a Set that was left out because the host has the value already. It sends
// nothing, and unlike Tell it also writes under Told::Not.
void Driver::TellUnchanged(ParvexValue value, LONG number) const {
    const bool isOfPages = told_ == Told::OfPages;
    log_.Write(valueLines | (isOfPages ? pageLines : 0),
               isOfPages ? "%-36s Not set, unchanged %ld" : "%-32s   Not set, unchanged %ld",
               {NameOf(value), number});
}

LONG Driver::Exchange(ParvexValue value, LONG side, ParvexOperation operation, void* data) const {
    constexpr LONG nobodyThere = -1;  // a host may start again without one while pages are open
    return exchange_ ? exchange_(value, side, operation, data) : nobodyThere;
}

// The number starts as 0 and stays so if the host doesn't fill it, as when there is no host.
// Callers can't tell that from a real 0; the result is only in the log. Of a frame, which is asked
// for on side 1, just the crop counts.
LONG Driver::Get(ParvexValue value, ParvexOperation operation) const {
    LONG number = 0, result = 0;
    if (value == SD_FRAME) {
        ParvexFrame frame;
        result = Exchange(value, 1, operation, &frame);
        number = frame.crop;
    } else {
        result = Exchange(value, 0, operation, &number);
    }
    Tell(value, operation, number, result);
    return number;
}

// The host may replace the number; the replacement shows in the log but doesn't reach the caller.
// For a frame the log has the number that was asked for.
void Driver::Set(ParvexValue value, LONG number, ParvexOperation operation) const {
    LONG result = 0;
    if (value == SD_FRAME) {
        ParvexFrame frame;
        // The host takes a frame as a whole. Reading it first sends the other bytes back as they
        // were; a fresh frame would set them to 0.
        Exchange(value, 1, GET_VAL, &frame);
        frame.crop = number;
        result = Exchange(value, 1, operation, &frame);
    } else {
        result = Exchange(value, 0, operation, &number);
    }
    Tell(value, operation, number, result);
}

// --- Options of the whole scanner ---

bool DeviceAbilities::Has(int option) const {
    const Range& range = ranges[static_cast<std::size_t>(option)];
    if (option == IndexMode) return range.largest > 0;
    if (option == ScannerBuffer && range.smallest < 0) return false;
    return range.smallest < range.largest;
}

bool DeviceAbilities::HasAny() const {
    for (int option = 0; option < deviceOptions; ++option)
        if (Has(option)) return true;
    return false;
}

DeviceAbilities FindAbilities(const Driver& driver) {
    DeviceAbilities abilities;
    for (std::size_t i = 0; i < deviceOptions; ++i)
        abilities.ranges[i] = {driver.Get(deviceValues[i], GET_MIN), driver.Get(deviceValues[i], GET_MAX)};
    return abilities;
}

void ReadDevice(const Driver& driver, const DeviceAbilities& abilities, ParvexOperation operation,
                DeviceOptions& options) {
    for (std::size_t i = 0; i < deviceOptions; ++i) {
        const LONG value = driver.Get(deviceValues[i], operation);
        // An index mode that the scanner doesn't know is dropped and the earlier one stays.
        // setsIndexMode isn't touched here, so the caller has to see to it.
        if (i != IndexMode || abilities.IsIndexMode(value)) options.values[i] = value;
        // The panel mode is the current one whatever the operation is: with GET_DEFAULT the values
        // become the defaults, but the modes don't.
        if (i < panelOptions) options.panelModes[i] = driver.Get(deviceValues[i], GET_PANELMODE);
    }
}

// The mode goes first, then the value, which is left out if the panel decides, since it wouldn't
// count. Under PanelShows both are sent.
void SetWithPanelMode(const Driver& driver, const DeviceOptions& options, DeviceOption option) {
    const LONG mode = options.panelModes[option];
    driver.Set(ValueOf(option), mode, SET_PANELMODE);
    if (mode != PanelDecides) driver.Set(ValueOf(option), options[option]);
}

void SetDevice(const Driver& driver, const DeviceOptions& options) {
    const auto set = [&](std::initializer_list<DeviceOption> some) {
        for (const DeviceOption option : some) driver.Set(ValueOf(option), options[option]);
    };
    for (const DeviceOption option : {InputMode, DoubleFeed, Thickness})
        SetWithPanelMode(driver, options, option);
    set({LengthControl, CropOnUnderlength, PaperTimeout, ImageHeader});

    // The index mode prints on the paper by itself.
    driver.Set(SD_ENDORSER_ONOFF, options.setsIndexMode ? PanelDecides : PanelSets, SET_PANELMODE);
    // Without setsIndexMode the host keeps its index mode, whatever the options hold.
    if (options.setsIndexMode) {
        // Reads the current mode first, so that an equal one isn't sent again. The read goes
        // through Told::Not to keep it out of the log, where just the outcome appears.
        const bool isSet = driver.TellingAs(Told::Not).Get(SD_IA_RECALL_MODE) == options[IndexMode];
        isSet ? driver.TellUnchanged(SD_IA_RECALL_MODE, options[IndexMode]) : set({IndexMode});
    }
    set({InterleavedCommands, TestMode, ErrorHandling, ScannerBuffer});
}
