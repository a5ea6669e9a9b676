// The driver of the TK-27, on USB. It knows neither double feeds nor an imprinter, and the computer makes its black and
// white pages of grey ones.
#include "drivers/ruvudaz/bunting/driver.h"

#include "kit/entry.h"

namespace {

class BuntingDriverC final : public RuvudazDriverC {
  public:
    using RuvudazDriverC::RuvudazDriverC;

  private:
    void NoteFeatures(const ruvudaz::VendorUniqueData&) override {
        features_.takesDither = true;  // whatever the scanner says
        features_.hasEndorser = false;
    }
};

}  // namespace

std::unique_ptr<SDKDriverBaseC> CreateDriver() {
    // It has no button to cancel a scan.
    static const auto sense =
        OwnRowsFirst<RuvudazDeviceC>({{0x3, sense::any, 0x80, sense::unknownError}}, FamilySense());
    static const FamilyTables bunting{
        .settings = BuntingSettings(),
        .device = {.models = BuntingModels(),
                   .guidanceWindow = "HnErrorGuidance",
                   .sense = sense,
                   .stillImage = {.name = StiName::EndOfInternalName,
                                  .listsBusyScanners = false,
                                  .launchingOnly = true,
                                  .localOnly = true}},
        .otherClaims = oldestClaims,
        .simulatedProduct = "TK-27",
        .rollers = {.section = "TKN36 Counters", .pick = 95000, .brake = 45000},
        .imaging = {.requestKind = 5, .isAlwaysBacked = true, .binarisesAllPages = true},
        .libraries = Processing | Skew | Dropout,
        .hostModes = 0x3F0,
        .largeRead = 0x80000,
        .modePages = 0,
        .dropoutCodes = {0x00, 0x99, 0x88, 0xBB},
        .toneThreshold = 128,
        .movesColourEmphasis = true,
    };
    return std::make_unique<BuntingDriverC>(bunting);
}

ExportTable ModuleExports() {
    return {
        {"PreviewReset", ProcessingReset},  // in place of the family's
        KitExports(),
        RuvudazDialogs(),
    };
}
