// Standard settings of image processing: filters, barcodes and patch codes.
#include "kit/settings/processing.h"

#include <algorithm>

#include "kit/settings/rules.h"
#include "kit/settings/standard_settings.h"

using namespace choice;

namespace {

// The order matters: GetBarcodeTypes cuts the limited selection off the front, so rows can't be
// sorted or inserted freely. The bits aren't consecutive either; they go from 11 to 22.
constexpr BarcodeType barcodeTypes[] = {
    {4, 1u << 0},   {3, 1u << 1},   {15, 1u << 2},  {12, 1u << 3},  {18, 1u << 4},
    {1, 1u << 5},   {14, 1u << 6},  {13, 1u << 7},  {2, 1u << 8},   {21, 1u << 9},
    {22, 1u << 10}, {31, 1u << 11}, {33, 1u << 22}, {17, 1u << 23}, {6, 1u << 24},
    {34, 1u << 25}, {35, 1u << 26}, {5, 1u << 27},  {36, 1u << 28}, {32, 1u << 29},
};
// Counts rows from the front of the table, so the last type of a limited engine is 22, and 31 is
// the first one it goes without.
constexpr std::size_t limitedTypes = 11;

// In the order of ProcessingSetup::geometry, as both directions pair them by index. ChangesShape
// relies on 0 being "Deskew" and 3 being "BlackBorderRemoval".
constexpr const char* geometryTags[] = {"Deskew",
                                        "DeskewFillColor",
                                        "DeskewDirection",
                                        "BlackBorderRemoval",
                                        "BlackBorderColorThreshold",
                                        "BlackBorderColorContrast",
                                        "BlackBorderGreyThreshold",
                                        "BlackBorderGreyContrast"};

constexpr int shortestFilterText = 55;  // less holds no filter

// Where this is false, GetProcessing leaves the geometry at its defaults and SetProcessing drops
// the geometry part, so the driver's own values are neither read nor overwritten.
bool HasGeometryFilters(const SettingOwner& driver) {
    return driver.GetGeometryFilters() != GeometryFilters::OfDriver;
}

// Only InFilterDialog gets the full dialog; every other value, OfDriver included, gets the one
// without geometry.
ProcessingDialog DialogFor(const SettingOwner& driver, ProcessingDialog full,
                           ProcessingDialog withoutGeometry) {
    return driver.GetGeometryFilters() == GeometryFilters::InFilterDialog ? full : withoutGeometry;
}
ProcessingDialog FilterDialog(const SettingOwner& driver) {
    return DialogFor(driver, PlainFilters, PlainButGeometry);
}
ProcessingDialog AnyFilterDialog(const SettingOwner& driver) {
    return DialogFor(driver, AllFilters, AllButGeometry);
}

// Drivers needn't have every setting; one that is missing is passed over silently.
void SetIfThere(SettingOwner& driver, const char* name, TagLong value) {
    if (SDKTagBaseC* tag = driver.FindTagByName(name)) tag->SetLong(0, value);
}

// Off is nullopt. On without a parameter setting is an empty text, which must stay distinct from
// off: it means the engine's own parameters.
std::optional<std::string> ParametersIfOn(SettingOwner& driver, const char* enabled, const char* parameters) {
    if (!driver.FindTagLong(enabled)) return std::nullopt;
    SDKTagBaseC* tag = driver.FindTagByName(parameters);
    return tag ? tag->GetAscii() : std::string();
}

void Switch(SettingOwner& driver, const std::optional<std::string>& text, bool canSwitchOff,
            const char* enabled, const char* parameters) {
    // No text means off, but a caller whose dialog didn't show this part must not switch it off by
    // accident, so the setting is left as it is.
    if (!text && !canSwitchOff) return;
    SDKTagBaseC* tag = driver.FindTagByName(parameters);
    // The parameters go in before the switch, because StoreFilters checks their length when
    // "FilterEnabled" becomes 1 and would show the dialog if they were still short. Switching off
    // leaves the old parameters in place for the next time.
    if (text && tag) tag->SetAscii(*text);
    SetIfThere(driver, enabled, text.has_value());
}

// ---- Barcode types: one setting holds them all, a flag each shows them in dialogs

SDKTagBaseC* FindBarTypes(SDKTagBaseC& tag) {
    // Null for an unrestricted tag as well as for a driver without the setting; the callers then
    // work with the tag's own cell and leave the list alone.
    return IsUnrestricted(tag) ? nullptr : tag.GetDriver().FindTag(tag::BarType);
}

std::span<const BarcodeType> TypesOf(SDKTagBaseC& tag) {
    return GetBarcodeTypes(tag.GetDriver().GetCapabilities());
}

// The patch code has no row in the table and is added by hand. For a limited engine that makes 11
// types and the patch code, so 12 elements; the 0 is a permitted value but isn't counted.
SDKChoiceBaseC BarTypes(SDKTagBaseC& tag) {
    SDKChoiceBaseC types = One(0);
    for (const BarcodeType& row : TypesOf(tag)) types.Add(row.type);
    types.Add(patchcodeType);
    return types.Elements(static_cast<int>(TypesOf(tag).size()) + 1);
}

template <int type>
void StoreBarcodeFlag(SDKTagBaseC& tag, int element, TagLong value) {
    // The cell is written in any case, since FetchBarcodeFlag falls back on it when there is no
    // list of types.
    tag.SetCellLong(element, value);
    SDKTagBaseC* types = FindBarTypes(tag);
    if (!types) return;
    if (value)
        types->AddLongValue(type);
    else
        types->RemoveLongValue(type);
}

template <int type>
TagLong FetchBarcodeFlag(SDKTagBaseC& tag, int element) {
    SDKTagBaseC* types = tag.GetDriver().FindTag(tag::BarType);
    // Three cases: without a list the cell decides, an unrestricted tag reads as 1, and otherwise
    // the flag is on if its type is in the list. FindBarTypes wouldn't do here, as it returns null
    // for both of the first two.
    return !types ? tag.GetCellLong(element) : IsUnrestricted(tag) || types->HasLongValue(type);
}

template <int type>
Setting BarcodeFlag(const char* name) {
    return {.name = name,
            .choice = List({0, 1}),
            .fetch = FetchBarcodeFlag<type>,
            .store = StoreBarcodeFlag<type>};
}

// Derived from the list: on if it holds at least one type that the engine reads. With {8} alone,
// the patch code, this is 0; with {8, 3} it is 1. With a limited engine {31} gives 0 too.
TagLong FetchBarcodes(SDKTagBaseC& tag, int element) {
    SDKTagBaseC* types = FindBarTypes(tag);
    if (!types) return tag.GetCellLong(element);
    const std::vector<TagLong> wanted = types->GetLongs();
    // The two calls of TypesOf give spans over the same static table, so the iterator of one may
    // be compared with the end of the other.
    return std::ranges::find_first_of(TypesOf(tag), wanted, {}, &BarcodeType::type) != TypesOf(tag).end();
}

void StoreBarcodes(SDKTagBaseC& tag, int element, TagLong value) {
    const bool wasOn = FetchBarcodes(tag, element) != 0;
    tag.SetCellLong(element, value);
    SDKTagBaseC* types = FindBarTypes(tag);
    // Switching on what is on already must keep the user's selection: {3} stays {3}. Only from off
    // does 1 add every type the engine reads. Storing 0 removes them all but leaves the patch
    // code, so {3, 8} becomes {8}.
    if (!types || (value && wasOn)) return;
    for (const BarcodeType& row : TypesOf(tag)) {
        if (value)
            types->AddLongValue(row.type);
        else
            types->RemoveLongValue(row.type);
    }
}

bool DetectsCodes(SDKTagBaseC& tag) {
    return tag.GetDriver().FindTagLong("BarcodeEnabled") || tag.GetDriver().FindTagLong("PatchcodeEnabled");
}

void StoreCodeDetection(SDKTagBaseC& tag, int element, TagLong value) {
    tag.SetCellLong(element, value);
    if (IsUnrestricted(tag)) return;
    // Off clears both kinds of codes. On changes nothing if either is on, so patch codes alone
    // stay alone; if neither is, barcodes are chosen.
    if (value == 0) {
        SetIfThere(tag.GetDriver(), "BarcodeEnabled", 0);
        SetIfThere(tag.GetDriver(), "PatchcodeEnabled", 0);
    } else if (!DetectsCodes(tag)) {
        SetIfThere(tag.GetDriver(), "BarcodeEnabled", 1);
    }
}

TagLong FetchCodeDetection(SDKTagBaseC& tag, int element) {
    return IsUnrestricted(tag) ? tag.GetCellLong(element) : DetectsCodes(tag);
}

// ---- Filters

void StoreFilters(SDKTagBaseC& tag, int element, TagLong value) {
    // Without usable parameters, 1 shows the dialog instead of being stored; 55 itself still
    // counts as too short. The dialog's result comes back through SetProcessing, which sets this
    // setting again, to 0 if no filter was chosen.
    if (value == 1 && !IsUnrestricted(tag) && tag.Other("FilterParameters").GetCount() <= shortestFilterText)
        return tag.Other("FilterConfigureDlg").SetLong(0, 1);  // the user chooses some
    tag.SetCellLong(element, value);
}

void StoreAnyFilter(SDKTagBaseC& tag, int element, TagLong value) {
    if (IsUnrestricted(tag)) return tag.SetCellLong(element, value);
    // Storing 1 always shows the dialog, even if something is on already. Storing 0 switches off
    // filters and both kinds of codes, but not deskewing or border removal.
    if (value == 1) return tag.Other("AnyFilterConfigureDlg").SetLong(0, 1);
    for (const char* name : {"BarcodeEnabled", "PatchcodeEnabled", "FilterEnabled"})
        SetIfThere(tag.GetDriver(), name, 0);
    tag.SetCellLong(element, value);
}

// Geometry doesn't count: with only "Deskew" on, this is 0.
TagLong FetchAnyFilter(SDKTagBaseC& tag, int) {
    return DetectsCodes(tag) || tag.GetDriver().FindTagLong("FilterEnabled");
}

// ---- Dialogs: storing 1 shows them, nothing is kept

void Configure(SettingOwner& driver, ProcessingDialog dialog, unsigned parts, unsigned switchedOff) {
    // The dialog starts from the current settings, and the same setup is then written back,
    // limited to `parts`.
    ProcessingSetup setup = GetProcessing(driver);
    driver.ConfigureProcessing(dialog, setup);
    SetProcessing(driver, setup, parts, switchedOff);
}

// The codes are written back if the setup has them but can't be switched off here, because neither
// of the dialogs that FilterDialog picks shows them.
void ConfigureFilters(SDKTagBaseC& tag, int, TagLong value) {
    SettingOwner& driver = tag.GetDriver();
    if (value == 1)
        Configure(driver, FilterDialog(driver), FilterPart | BarcodePart | PatchcodePart, FilterPart);
}

void ConfigureAnyFilter(SDKTagBaseC& tag, int, TagLong value) {
    // These dialogs cover the codes too, so whatever is missing from the setup afterwards is
    // switched off. For geometry the values themselves say so, with 0 for off.
    constexpr unsigned all = FilterPart | BarcodePart | PatchcodePart | GeometryPart;
    SettingOwner& driver = tag.GetDriver();
    if (value == 1) Configure(driver, AnyFilterDialog(driver), all, all);
}

// Patch codes aren't among the parts, so they keep their state whatever the dialog does.
void ConfigureBarcodes(SDKTagBaseC& tag, int, TagLong value) {
    if (value == 1) Configure(tag.GetDriver(), Barcodes, BarcodePart, BarcodePart);
}

template <ProcessingDialog (*dialog)(const SettingOwner&)>
bool HasFiltersToOffer(SDKTagBaseC& tag) {
    // Takes the same dialog function as the store handler, so that a dialog is enabled by what it
    // would really show. The cast is needed as the offer's conversion to bool is explicit.
    return static_cast<bool>(GetFilterOffer(tag.GetDriver(), dialog(tag.GetDriver())));
}

}  // namespace

std::span<const BarcodeType> GetBarcodeTypes(const Capabilities& can) {
    // The limit counts only if the scanner reports filters or barcodes at all; otherwise the whole
    // table of 20 is given.
    const bool limited = (can.filters || can.barcodes) && can.barcodeTypesLimited == 1;
    return std::span(barcodeTypes).first(limited ? limitedTypes : std::size(barcodeTypes));
}

FilterOffer GetFilterOffer(SettingOwner& driver, ProcessingDialog dialog) {
    const Capabilities& can = driver.GetCapabilities();
    const bool isBitonal = driver.IsImageType(BitonalImage), takesTones = can.filters & 2;
    // A setting with a single permitted value can't be changed by the user, so it isn't offered.
    const auto keeps = [&](const char* name) {
        SDKTagBaseC* tag = driver.FindTagByName(name);
        return tag && tag->IsEnabled() && tag->GetChoice().GetCount() > 1;
    };
    FilterOffer offer{.bitonal = isBitonal};
    if (dialog == AllFilters && can.filters & 1) {  // whatever the kind of pages: all are straightened
        offer.deskew = HasGeometryFilters(driver) && keeps("Deskew");
        offer.borders = HasGeometryFilters(driver) && keeps("BlackBorderRemoval");
    }
    // Pages that aren't black and white need both bit 1 of `barcodes` and bit 2 of `filters`: with
    // barcodes 1, filters 1 isn't enough, but 3 is. For such pages the plain dialogs offer
    // nothing, which disables "FilterConfigureDlg".
    const bool readsCodes = isBitonal || (can.barcodes & 1 && takesTones);
    if ((dialog == AllFilters || dialog == AllButGeometry) && readsCodes) {
        offer.barcodes = keeps("BarcodeEnabled");
        offer.patchcodes = keeps("PatchcodeEnabled");
    }
    return offer;
}

ProcessingSetup GetProcessing(SettingOwner& driver) {
    ProcessingSetup setup;
    setup.filters = ParametersIfOn(driver, "FilterEnabled", "FilterParameters");
    setup.barcodes = ParametersIfOn(driver, "BarcodeEnabled", "BarcodeParameters");
    setup.patchcodes = ParametersIfOn(driver, "PatchcodeEnabled", "PatchcodeParameters");
    // The defaults of the setup also serve as fallback for each setting that the driver lacks.
    for (std::size_t i = 0; i < setup.geometry.size() && HasGeometryFilters(driver); ++i)
        setup.geometry[i] = static_cast<int>(driver.FindTagLong(geometryTags[i], setup.geometry[i]));

    if (SDKTagBaseC* types = setup.barcodes ? driver.FindTag(tag::BarType) : nullptr) {
        // 0 stands for no type, and the patch code travels in `patchcodes`, so {0, 8, 3} becomes
        // {3}.
        for (const TagLong type : types->GetLongs())
            if (type != 0 && type != patchcodeType) setup.barcodeTypes.push_back(static_cast<int>(type));
    }
    return setup;
}

void SetProcessing(SettingOwner& driver, const ProcessingSetup& setup, unsigned parts, unsigned switchedOff) {
    if (parts & FilterPart)
        Switch(driver, setup.filters, switchedOff & FilterPart, "FilterEnabled", "FilterParameters");
    if (parts & BarcodePart)
        Switch(driver, setup.barcodes, switchedOff & BarcodePart, "BarcodeEnabled", "BarcodeParameters");
    if (parts & PatchcodePart)
        Switch(driver, setup.patchcodes, switchedOff & PatchcodePart, "PatchcodeEnabled",
               "PatchcodeParameters");
    // `parts` is a copy, so this affects only the loop below.
    if (!HasGeometryFilters(driver)) parts &= ~GeometryPart;
    for (std::size_t i = 0; i < setup.geometry.size() && parts & GeometryPart; ++i)
        SetIfThere(driver, geometryTags[i], setup.geometry[i]);

    // Must come after the switch above: turning barcodes on from off adds every type, and this
    // loop then narrows the list to those of the setup. With none in the setup the list loses them
    // all, and "BarcodeEnabled" reads 0 again.
    SDKTagBaseC* types = parts & BarcodePart && setup.barcodes ? driver.FindTag(tag::BarType) : nullptr;
    if (!types) return;
    // Goes through the engine's types only, so the patch code in the list stays as
    // "PatchcodeEnabled" left it.
    for (const BarcodeType& row : GetBarcodeTypes(driver.GetCapabilities())) {
        if (std::ranges::find(setup.barcodeTypes, row.type) != setup.barcodeTypes.end())
            types->AddLongValue(row.type);
        else
            types->RemoveLongValue(row.type);
    }
}

// The table is static because the returned span only points to it. Each type in barcodeTypes has a
// BarcodeFlag here, whose number must match the row; a new type needs both.
std::span<const Setting> standard::ProcessingSettings() {
    // clang-format off
    static const Setting settings[] = {
        {.id = tag::FilterEnabled, .name = "FilterEnabled", .choice = List({0, 1}), .store = StoreFilters},
        {.id = tag::FilterParameters, .name = "FilterParameters", .type = TypeAscii, .choice = Any()},
        {.id = tag::FilterConfigure, .name = "FilterConfigureDlg", .choice = List({0, 1}),
         .enabled = HasFiltersToOffer<FilterDialog>, .saved = false, .store = ConfigureFilters},
        {.name = "AnyFilterEnabled", .choice = List({0, 1}), .saved = true, .fetch = FetchAnyFilter,
         .store = StoreAnyFilter},
        {.name = "AnyFilterConfigureDlg", .choice = List({0, 1}), .enabled = HasFiltersToOffer<AnyFilterDialog>,
         .store = ConfigureAnyFilter},

        {.id = tag::Barcode, .name = "BarcodeOSKA", .choice = List({0, 1}), .saved = false, .fetch = FetchCodeDetection,
         .store = StoreCodeDetection, .viewOf = {"BarType", "BarcodeEnabled", "PatchcodeEnabled"}},
        {.id = tag::BarType, .name = "BarType", .choice = BarTypes, .reported = false},
        {.name = "BarcodeEnabled", .choice = List({0, 1}), .saved = true, .fetch = FetchBarcodes, .store = StoreBarcodes},
        {.name = "BarcodeParameters", .type = TypeAscii, .choice = Any(), .saved = true},
        {.name = "BarcodeConfigureDlg", .choice = List({0, 1}), .store = ConfigureBarcodes},
        BarcodeFlag<patchcodeType>("PatchcodeEnabled"),
        {.name = "PatchcodeParameters", .type = TypeAscii, .choice = Any(), .saved = true},

        // What was read of the last code, for applications.
        {.id = 1730, .name = "BarDataType", .choice = Any(), .saved = false},
        {.id = 1731, .name = "BarDataXPosition", .choice = Any(), .saved = false},
        {.id = 1732, .name = "BarDataYPosition", .choice = Any(), .saved = false},
        {.id = 1735, .name = "BarDataText", .type = TypeAscii, .choice = Any(), .saved = false},
        {.id = 1728, .name = "BarAutoReadFront", .choice = One(1)},
        {.id = 1729, .name = "BarAutoReadBack", .choice = One(1)},

        BarcodeFlag<4>("Barcode25"),
        BarcodeFlag<3>("Barcode39"),
        BarcodeFlag<15>("Barcode128"),
        BarcodeFlag<12>("BarcodeCodabar"),
        BarcodeFlag<18>("BarcodeUpcA"),
        BarcodeFlag<1>("BarcodeEan8"),
        BarcodeFlag<14>("Barcode93"),
        BarcodeFlag<13>("BarcodeUpcE"),
        BarcodeFlag<2>("BarcodeEan13"),
        BarcodeFlag<21>("BarcodeAddon2"),
        BarcodeFlag<22>("BarcodeAddon5"),
        BarcodeFlag<33>("BarcodeCode25Normal"),
        BarcodeFlag<17>("BarcodeCode25Airline"),
        BarcodeFlag<6>("BarcodeCode25Datalogic"),
        BarcodeFlag<34>("BarcodeCode25Invert"),
        BarcodeFlag<35>("BarcodeBCDMatrix"),
        BarcodeFlag<5>("BarcodeCode25Matrix"),
        BarcodeFlag<36>("BarcodeCode32"),
        BarcodeFlag<32>("BarcodeUCC128"),
        BarcodeFlag<31>("BarcodePDF417"),
    };
    // clang-format on
    return settings;
}
