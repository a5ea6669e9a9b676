// The driver starts: in which form was this scanner built, what is its number, and does it know what time it is?
#include <algorithm>

#include "drivers/ostrel/godwit/driver.h"
#include "drivers/ostrel/godwit/settings.h"
#include "kit/module/catch_error.h"
#include "platform/system/fill_in.h"

using namespace godwit;

namespace {

constexpr int unitsPerInch = 1200;

constexpr ColourTableFolder colourTables[] = {{150, "65", 65}};

// The scanner's own date has the month first; others are made of day, month and year.
constexpr ImprintPlaces imprintPlaces{'S', {"Y", "ABC", "CBA"}, 'T', ' ',
                                      "1", longestImprint,      19,  printedPage};

const std::vector<ColdLamp> warmUps = {
    {error::SavesEnergy, 507}, {error::LampsAreCold, 507}, {error::LampsUnsteady, 511}};

const OstrelTables& Tables() {
    static const OstrelTables tables{
        .models = GodwitModels,
        .settings = GodwitSettings(),
        .device = {.stillImage = {.name = StiName::Place}, .sense = GodwitSense(), .tellsBySenseOnly = true},
        .cropping = {.fixed = 0, .automatic = 1, .aggressive = 2, .relative = 3, .fixedIsOne = false},
        .colourTables = colourTables,
        .imprint = &imprintPlaces};
    return tables;
}

// The forms, by "ScannerType". The last two have less memory for their pictures.
enum Form { OneSided, TwoSided, LongDocuments, Small, SmallToo };

// In setscan.ini forms have other numbers.
int SimulatedForm() {
    constexpr int forms[] = {150, 151, 152, -1, -2};
    const auto* form = std::ranges::find(forms, ReadSimulated("s755Model", 152));
    return form == std::end(forms) ? LongDocuments : static_cast<int>(form - forms);
}

// What "Simulate" in setscan.ini says of a scanner that isn't there.
void Simulate(InquiryData& scanner) {
    const int form = SimulatedForm();
    scanner.ScannerType = static_cast<std::uint32_t>(form);
    const auto read = [](const char* key, SDKCmdC::Bits& field, int usual) {
        field = static_cast<std::uint32_t>(ReadSimulated(key, usual));
    };
    scanner.PlatenType = scanner.DP1 = 0;
    if (form == OneSided) read("FlatBed", scanner.PlatenType, 0);
    if (form < Small) read("Imprinter", scanner.DP1, 1);
    read("RAM", scanner.MemoryType, 3);
    read("RearSimplex", scanner.RS, 0);
    read("SpecialDocumentMode", scanner.SDM, 0);
    read("ExtendedGapMode", scanner.EGM, 0);
    read("ContinuousCrop", scanner.CDM, 0);
    if (form >= LongDocuments) read("LongDocument", scanner.LD, 0);
}

// Cameras that can be told to be others, for trying things out.
void ReplaceCameras(InquiryData& scanner) {
    if (scanner.ScannerType < LongDocuments) return;
    const int always = scanner.ScannerType >= Small ? 8 : 1, missing = -1;
    const auto replace = [&](const char* key, SDKCmdC::Byte& output) {
        const int wanted = ReadSimulated(key, missing);
        if (wanted != missing) output = static_cast<std::uint32_t>(wanted | always);
    };
    replace("FrontCamera", scanner.FrontCameraOutput);
    if (scanner.ScannerType != Small) replace("RearCamera", scanner.BackCameraOutput);
}

// 1/1200 inch. The scanner keeps whole pictures.
int LongestDocument(const InquiryData& scanner) {
    const std::uint32_t memory = scanner.MemoryType, told = scanner.MaxImageLength;
    const int longest = told ? static_cast<int>(told) : 32 * unitsPerInch;
    const bool isSmall = scanner.ScannerType >= Small;
    if (memory <= 1 || (isSmall && memory == 2)) return 17 * unitsPerInch;
    if (memory > 2 && scanner.LD) return longest;
    return (isSmall ? 17 : 26) * unitsPerInch;
}

}  // namespace

GodwitDriverC::GodwitDriverC()
    : OstrelFeederC(Tables(), {.headerLength = ImageHeader().GetLength(),
                               .warmUps = warmUps,
                               .calibrating = "Calibrating...",
                               .calibrationFailed = 523,
                               .calibrationComplete = 524,
                               .printQuestion = 510}) {}

CapabilityTable GodwitDriverC::GetCapabilityTable() const {
    return models_.empty() ? GodwitModels() : CapabilityTable(models_);
}

void GodwitDriverC::TakeOverAbilities() {
    using namespace Capability;
    longestUnits_ = LongestDocument(scanner_);
    longest_ = FillIn("%.2f", {longestUnits_ / 12 / 100.0});  // rounded down
    unsigned sources = feeder::Feeder | feeder::StopsByItself;
    if (scanner_.ScannerType != OneSided)
        sources |= feeder::Duplex | feeder::BackOnly;
    else if (scanner_.PlatenType)
        sources |= feeder::Flatbed | feeder::EitherSource | feeder::TriesFeederFirst;
    models_ = {{ModelSection, 150},
               {Colour, !(scanner_.FrontCameraOutput & camera::GreyOnly)},
               {FeederWord, static_cast<int>(sources)},
               {MaximumLength, longest_.c_str()}};
    const CapabilityTable usual = GodwitModels();
    models_.insert(models_.end(), usual.begin() + 1, usual.end());
}

std::string UsualUnits(const OstrelDriverC& driver) {
    return driver.MeasuresInInches() ? "0" : "1";
}

// Units are kept beside the page size: both stay when the user's language changes.
void GodwitDriverC::OnOpen() {
    if (KnowsUserCountry() && ReadDriverSetting("DefaultPageSize").empty())
        CatchError([&] { WriteDriverSetting("DefaultUnits", UsualUnits(*this)); });
    OstrelFeederC::OnOpen();
}

OstrelFeatures GodwitDriverC::Identify() {
    if (device_.IsNoDevice())
        Simulate(scanner_);
    else
        Inquire(scanner_, scanner_.GetLength());
    ReplaceCameras(scanner_);
    TakeOverAbilities();
    const std::string revision(scanner_.Revision.Text());
    firmware_ = revision.substr(0, 2) + "." + revision.substr(2) + "." + std::string(scanner_.Build.Text());

    const std::uint32_t front = scanner_.FrontCameraOutput, back = scanner_.BackCameraOutput;
    const bool isSmall = scanner_.ScannerType >= Small,
               goesWithDocuments = scanner_.ScannerType >= LongDocuments;
    constexpr int glassLength = 17;
    return {.seesFrontInColour = !(front & camera::GreyOnly),
            .seesBackInColour = !(back & camera::GreyOnly),
            .flatbedWidth = scanner_.PlatenType ? 12 : 0,
            .flatbedLength = scanner_.PlatenType ? glassLength : 0,
            .measuresThickness = true,
            .cropsLongPaper = scanner_.CDM && goesWithDocuments,
            .scansSpecialDocuments = scanner_.SDM != 0,
            .readsPatchesInFront = (front & camera::ReadsPatches) != 0,
            .readsPatchesBehind = (back & camera::ReadsPatches) != 0,
            .hasWhiteBackground = ((front | back) & camera::BeforeWhite) != 0,
            .hasImprinter = scanner_.DP1 != 0,
            .isSmall = isSmall,
            .cropsToDocument = goesWithDocuments,
            .givesGreyToo = isSmall && (front & camera::GreyToo),
            .thresholdsNearby = scanner_.ScannerType <= TwoSided};
}

// What it doesn't want to say isn't needed.
void GodwitDriverC::OnStart() {
    OstrelFeederC::OnStart();
    if (device_.IsNoDevice()) return;
    CatchError([&] {
        ostrel::ItemLength clock;
        items_.Read("LC", clock);
        clockLength_ = clock.Size;
        SetClock();
    });
    CatchError([&] {
        constexpr std::size_t length = 20, longest = 16;
        const std::vector<std::uint8_t> number = items_.Read("SN", length);
        serialNumber_.assign(number.begin(), std::find(number.begin(), number.begin() + longest, 0));
    });
}

std::vector<ScannerFact> GodwitDriverC::Describe() {
    const bool hasBack = scanner_.ScannerType != OneSided;
    const auto installed = [](bool isThere) { return isThere ? "Installed" : "<<Not installed>>"; };
    std::vector<ScannerFact> facts = {
        {"S/N", serialNumber_.empty() ? "<<Simulated>>" : serialNumber_},
        {"Firmware", firmware_},
        {"Host Interface", library_ ? library_.VersionText() : "<DRUMLIN library not found>"},
        {"Simplex/Duplex", hasBack ? "Duplex" : "Simplex"},
        {"RAM", FillIn("%d MB", {scanner_.MemoryType ? 32 << scanner_.MemoryType : 0})},
        {"Imprinter", installed(scanner_.DP1)},
        {"Platen", installed(scanner_.PlatenType)}};
    const auto addOfCameras = [&](const char* item, std::uint32_t bit, const char* with,
                                  const char* without) {
        const auto text = [&](std::uint32_t output) { return Localised(output & bit ? with : without); };
        facts.push_back({item, FillIn(Localised("Front: %s"), {text(scanner_.FrontCameraOutput)})});
        if (hasBack) facts.push_back({"", FillIn(Localised("Back: %s"), {text(scanner_.BackCameraOutput)})});
    };
    addOfCameras("Toggle Patch", camera::ReadsPatches, "Supported", "<<Not supported>>");
    addOfCameras("Background", camera::BeforeWhite, "White", "Black");
    return facts;
}

void GodwitDriverC::AddStages(PageStages& stages) {
    AddHostImages(stages, *this, library_, controlLines_);
}
