// The driver starts: which scanner is it, and what can it do?

#include "drivers/ostrel/fulmar/driver.h"
#include "platform/system/fill_in.h"
#include "platform/system/trimmed.h"

namespace {

constexpr std::string_view names[] = {"Ostrel Scanner s85", "Ostrel Scanner s95", "Ostrel Scanner s00",
                                      "Ostrel Scanner s10"};

// Two models share a folder: 150 and 151 both find their tables under s85s95.
constexpr ColourTableFolder colourTables[] = {
    {150, "s85s95", 40}, {151, "s85s95", 40}, {152, "s00s10", 55}, {153, "s00s10", 55}};

// Built at the first call, so the settings and sense rows are asked for then and not while the
// program loads. The reference stays good until the program ends.
const OstrelTables& Tables() {
    static const OstrelTables tables{
        .models = FulmarModels,
        .settings = FulmarSettings(),
        .device = {.names = names,
                   .stillImage = {.name = StiName::EndOfInternalName, .asksForModel = true},
                   .sense = FulmarSense(),
                   .explainsShortReads = true},
        .cropping = {.fixed = 0, .automatic = 1, .aggressive = 2, .relative = 3, .fixedIsOne = false},
        .colourTables = colourTables,
        .lampsPatience = 4000};
    return tables;
}

}  // namespace

FulmarDriverC::FulmarDriverC() : OstrelDriverC(Tables()) {}

// Until TakeOverAbilities has filled models_, the usual table answers, as it does without a
// device.
CapabilityTable FulmarDriverC::GetCapabilityTable() const {
    return models_.empty() ? FulmarModels() : CapabilityTable(models_);
}

// What the scanner has told counts before what its model usually has.
void FulmarDriverC::TakeOverAbilities() {
    using namespace Capability;
    const CapabilityTable usual = FulmarModels();
    const auto word = static_cast<unsigned>(SDKKeyTableC(usual, State().model).GetLong(FeederWord, 0));
    // Bits are only taken away: a scanner that reports a flatbed its model's word lacks doesn't
    // gain one here.
    const unsigned missing = (scanner_.Ex5_DuplexScan ? 0 : feeder::BackSide) |
                             (scanner_.FB ? 0 : feeder::Flatbed | feeder::EitherSource);
    // Units are 300ths of an inch. The whole-number division by 3 drops the rest first: 2558 gives
    // 852, then 8.52, where 8.527 would have been rounded up to 8.53.
    const auto inches = [](std::uint32_t units) {
        return FillIn("%.2f", {units / 3 / 100.0});
    };  // rounded down
    // Members, not locals: the rows below take pointers into these texts, so the texts have to be
    // set before the rows are made.
    widest_ = inches(scanner_.ADFMaxWidth);
    longest_ = inches(scanner_.ADFMaxLength);
    models_ = {{ModelSection, State().model},
               {FeederWord, static_cast<int>(word & ~missing)},
               {MaximumWidth, widest_.c_str()},
               {MaximumLength, longest_.c_str()}};
    models_.insert(models_.end(), usual.begin(), usual.end());
}

// The host library comes first, even without a device. Then the order matters: Inquire fills
// scanner_, from which TakeOverAbilities and the features below are worked out.
OstrelFeatures FulmarDriverC::Identify() {
    if (!library_ || library_.Init() != HipDone) throw error::NoHostLibrary;
    if (device_.IsNoDevice()) {
        scanner_.Revision = "0000";
    } else {
        AskWhetherReady();
        device_.Inquire(scanner_);
        engine::MemoryData memory;
        isStamped_ = false;
        device_.Understands([&] { ReadMemory(memory); });  // one that has none scans all the same
        TakeOverAbilities();
        const std::string_view number = memory.SN.Text();
        // The text ends at its first zero byte. Without one, find gives npos and substr keeps it
        // whole.
        serialNumber_ = Trimmed(number.substr(0, number.find('\0')));
    }
    firmware_ = scanner_.Revision.Text();
    const bool hasColour = scanner_.ColorMode != 0;
    const auto inches = [](std::uint32_t units) { return SDKRatC(static_cast<int>(units), 300); };
    // Models 152 and 153, the s00 and s10, start in black and white.
    constexpr int firstWithGlass = 152;
    return {.seesFrontInColour = hasColour,
            .seesBackInColour = hasColour && scanner_.Ex5_DuplexScan,
            .beginsBitonal = State().model >= firstWithGlass,
            .flatbedWidth = inches(scanner_.FlatbedMaxWidth),
            .flatbedLength = inches(scanner_.FlatbedMaxLength)};
}

void FulmarDriverC::TellEnergySaver(int minutes) {
    // High byte first: 30 minutes become 0 and 30, 300 become 1 and 44.
    const std::uint8_t delay[] = {static_cast<std::uint8_t>(minutes >> 8),
                                  static_cast<std::uint8_t>(minutes)};
    device_.SendCmdWrite(engine::SendCDB(engine::Send::PowerSaver, std::size(delay)), delay);
}

void FulmarDriverC::AddStages(PageStages& stages) {
    AddHostImages(stages, *this, library_, controlLines_);
}
