// The driver starts: what can the scanner do, what is its number, and does it know what time it is?
#include "drivers/ostrel/dunlin/driver.h"
#include "drivers/ostrel/dunlin/settings.h"
#include "platform/system/time.h"

using namespace dunlin;

namespace {

constexpr ColourTableFolder colourTables[] = {{150, "94", 94}, {151, "94", 94}, {152, "94", 94}};

constexpr ImprintPlaces imprintPlaces{'C', {"D", "E", "F"}, 'T', 'B', "S23456", 20, 20};

// These errors mean that the scanner needs time, not that it has failed. ChangeConfiguration hands
// the list to AwaitLamps, which is why a sleeping scanner can still be told a new setting. Cold
// lamps and a reset share the number 507.
const std::vector<ColdLamp> warmUps = {{error::WarmsForCalibration, 514},
                                       {error::LampsAreCold, 507},
                                       {error::SavesEnergy, 508},
                                       {error::WasReset, 507}};

// The tables are made at the first call and live until the program ends. They point to
// imprintPlaces instead of holding it, so that has to stay a constant of the whole file.
const OstrelTables& Tables() {
    static const OstrelTables tables{
        .models = DunlinModels,
        .settings = DunlinSettings(),
        .device = {.stillImage = {.name = StiName::Place}, .sense = DunlinSense()},
        .cropping = {.fixed = 2, .automatic = 0, .aggressive = 1, .relative = 3, .fixedIsOne = true},
        .sidesHaveOneArea = true,
        .colourTables = colourTables,
        .skipsDamagedTables = false,
        .imprint = &imprintPlaces};
    return tables;
}

}  // namespace

DunlinDriverC::DunlinDriverC()
    : OstrelFeederC(Tables(), {.headerLength = ImageHeader().GetLength(),
                               .ordersAnnounce = ItemCDB(ItemCDB::Send, "GX", 0).GetLength(),
                               .warmUps = warmUps,
                               .calibrating = "Please wait for calibration...",
                               .calibrationFailed = 511,
                               .calibrationComplete = 512,
                               .printQuestion = 521}) {}

CapabilityTable DunlinDriverC::GetCapabilityTable() const {
    // models_ stays empty for a scanner that sees both sides, and also before Identify has run. In
    // both cases the usual table holds.
    return models_.empty() ? DunlinModels() : CapabilityTable(models_);
}

bool DunlinDriverC::SeesColour() {
    return SDKKeyTableC(DunlinModels(), State().model).GetLong(Capability::Colour, 0) != 0;
}

// Asks the scanner what it is and turns the answer into features. Without a device the block keeps
// the values it was made with, so those decide what a simulated scanner can do; a model that can't
// be simulated ends here with NoConfiguration.
OstrelFeatures DunlinDriverC::Identify() {
    InquiryData scanner;
    if (!device_.IsNoDevice())
        Inquire(scanner, InquiryData::allocation);
    else if (!IsSimulatedModel(State().model))
        throw error::NoConfiguration;
    const auto simulated = [](const char* key, SDKCmdC::Bits& bit) { return ReadSimulated(key, bit) != 0; };
    if (simulated("NullMode", scanner.NullMode)) throw error::NotConfigured;
    widest_ = scanner.ImageWidthMax;
    longest_ = scanner.ImageLengthMax;
    const std::string_view revision = scanner.Revision.Text();
    // The serial number stays empty for a real scanner, because OnStart reads it later. Revision
    // and build are joined with a dot, "0104" and "05" to "0104.05"; Describe adds the "v".
    identity_ = {.serialNumber = device_.IsNoDevice() ? "<<Simulated>>" : "",
                 .firmware = std::string(revision) + "." + std::string(scanner.Build.Text()),
                 .bufferMegabytes = static_cast<int>(scanner.ImageBufferSize)};
    const bool seesBack = scanner.DeviceTypeQualifier == InquiryData::bothSides;
    // Cleared first, since a scanner identified before may have seen one side only, and its rows
    // would otherwise remain for one that sees both.
    models_.clear();
    if (!seesBack) {
        const CapabilityTable usual = DunlinModels();
        // A section for just this model goes ahead of a copy of the usual rows. Its feeder word
        // has nothing about two sides, and the settings dialog then offers no back.
        models_ = {{Capability::ModelSection, State().model},
                   {Capability::FeederWord, feeder::Feeder | feeder::StopsByItself}};
        models_.insert(models_.end(), usual.begin(), usual.end());
    }

    // Where it sees no colour, the cameras for that give grey.
    const bool isWhite = simulated("WhiteBackground", scanner.WB);
    return {.seesFrontInColour = true,
            .seesBackInColour = seesBack,
            .beginsBitonal = !SeesColour(),
            .measuresThickness = scanner.UDDDS != 0,
            .choosesSensors = simulated("UDDSSensor", scanner.UDDSSensor),
            .stopsFeederAlone = scanner.MultiFeedPauseAllowed != 0,
            .hasSmallHoppers = scanner.PositionFeeder != 0,
            .readsPatchesInFront = scanner.FrontTogglePatch != 0,
            .readsPatchesBehind = scanner.BackTogglePatch != 0,
            .hasWhiteBackground = isWhite,
            .findsFoldedCorners = simulated("FoldedCorner", scanner.FC) && isWhite,
            .detectsColour = simulated("ACD", scanner.ACD),
            .hasImprinter = ReadSimulated("Imprinter", scanner.FrontDP1 || scanner.BackDP1) != 0};
}

// The order matters: the base class starts first, then the scanner has to be ready before it gets
// any command. The hopper comes last, when the clock is set. A simulated scanner has none of this
// and leaves early.
void DunlinDriverC::OnStart() {
    OstrelFeederC::OnStart();
    if (device_.IsNoDevice()) return;
    WaitUntilReady();
    items_.Order("GX");
    SYSTEMTIME now;
    // This is UTC, not the local time.
    GetSystemTime(&now);
    items_.SetClock("GT", now);
    SetClock();
    items_.Order("CB");
    device_.Understands([&] { ReadSerialNumber(); });  // one that has none scans all the same
    ReadHopper();
}

void DunlinDriverC::ReadSerialNumber() {
    constexpr std::size_t longest = 64;
    const std::vector<std::uint8_t> number = items_.ReadWhole("SN", longest);
    // Only what stands before the first zero belongs to the number: the bytes "51", 0, 0 give
    // "51". If there is no zero, all bytes are taken.
    identity_.serialNumber.assign(number.begin(), std::ranges::find(number, 0));
}

// The tray at the feeder stands as somebody left it.
void DunlinDriverC::ReadHopper() {
    constexpr int sheets[] = {0, 500, 250, 100};  // by the elevator's mode
    ScannerConfig page;
    items_.Read("SC", page);
    const std::size_t mode = page.ElevatorMode;
    // A mode that the table doesn't know leaves the settings as they are.
    if (mode >= std::size(sheets)) return;
    // Mode 0 means feeding by hand and leaves the number of sheets alone. Mode 2, for example,
    // turns ManualFeed off and sets MaxPages to 250.
    GetTagByName("ManualFeed").SetLong(0, mode == 0);
    if (mode != 0) GetTag(tag::MaxPages).SetLong(0, sheets[mode]);
}

std::vector<ScannerFact> DunlinDriverC::Describe() {
    const OstrelFeatures& features = GetFeatures();
    return {{"S/N", identity_.serialNumber.empty() ? "<<Simulated>>" : identity_.serialNumber},
            {"Firmware", "v" + identity_.firmware},
            {"ImageBufferSize", std::to_string(identity_.bufferMegabytes) + " MB"},
            {"MaxDataTransferSize", FillIn("0x%x (%d)", {mostAtOnce, mostAtOnce})},
            {"Imprinter", features.hasImprinter ? "Installed" : "<<Not installed>>"},
            {"Background", features.hasWhiteBackground ? "White" : "Black"}};
}
