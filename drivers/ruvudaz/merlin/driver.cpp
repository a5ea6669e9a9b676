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
    static const FamilyTables merlin{
        .settings = MerlinSettings(),
        .device = {.models = MerlinModels(),
                   .guidanceWindow = "HnErrorGuidance",
                   .guidesBySense = true,
                   .sense = FamilySense(),
                   .imprinterFaults = AllImprinterFaults()},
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
