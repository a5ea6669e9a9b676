// The driver of the models TK-72 and TK-74, which take sheets up to A3. The TK-74 can print before the scan, too.
#include "drivers/ruvudaz/merlin/driver.h"

#include "kit/entry.h"
#include "platform/system/ini.h"

namespace {

class MerlinDriverC final : public RuvudazDriverC {
  public:
    using RuvudazDriverC::RuvudazDriverC;

  private:
    void NoteFeatures(const ruvudaz::VendorUniqueData& data) override {
        constexpr int lastWithoutFonts = 0x900;  // 0J00
        const bool isWide = Model().number == wideModel;
        features_.hasFontChoice = isWide || FirmwareLevel(features_.firmware) > lastWithoutFonts;
        features_.hasFrontImprinter = isWide && data.ImprinterFront;
        const std::string key = SDKGetModuleBaseName() + ".Overscan";
        const auto overscan = GetPrivateProfileInt("Simulate", key.c_str(), 0, settingsFile);
        features_.isOverscanGiven = overscan != 0;
        if (overscan) features_.overscan = static_cast<int>(overscan);
    }
};

}  // namespace

std::unique_ptr<SDKDriverBaseC> CreateDriver() {
    static constexpr std::string_view products[] = {"TK-72", "TK-74"};
    static constexpr ConnectedModel scanners[] = {{"TK-72m", 34}, {"TK-72a", 35}, {"TK-74m", 36},
                                                  {"TK-74a", 37}, {"TK-72", 34},  {"TK-74", 36}};
    static constexpr ScannerModel models[] = {
        {.number = 151,
         .product = "TK-72",
         .inquiryLength = 100,
         .windowWidth = 14592,
         .paperWidth = 14592,
         .overscan = {1056, 1056},
         .hasOneWindow = true,
         .hasNarrowFont = true},
        {.number = wideModel,
         .product = "TK-74",
         .windowWidth = 14784,
         .paperWidth = 14984,
         .hasBackTone = true,
         .hasNarrowFont = true},
    };
    static const FamilyTables merlin{
        .capabilities = MerlinCapabilities,
        .settings = MerlinSettings(),
        .device = {.products = products,
                   .guidanceWindow = "HnErrorGuidance",
                   .guidesBySense = true,
                   .sense = FamilySense(),
                   .imprinterFaults = AllImprinterFaults()},
        .scanners = scanners,
        .models = models,
        .simulatedProduct = "TK-72a",
        .simulatedRead = 524280,
        .rollers = {.section = "TKN72 Counters", .pick = 95000, .brake = 45000},
        .smallRead = 65520,
        .largeRead = 524280,
        .staysWithSide = true,
    };
    return std::make_unique<MerlinDriverC>(merlin);
}

ExportTable ModuleExports() {
    return {KitExports(), RuvudazDialogs()};
}
