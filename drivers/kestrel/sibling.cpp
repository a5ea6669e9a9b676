// A sibling of kestrel, as small as one can be, for the tests: its own tables where it differs. Its scanners
// find the sheets that separate jobs, and call a cover that stands open a fault of their own.
#include "drivers/kestrel/kestrel.h"
#include "drivers/ruvudaz/callbacks.h"
#include "drivers/ruvudaz/settings.h"
#include "kit/entry.h"
#include "kit/settings/variant.h"

std::unique_ptr<SDKDriverBaseC> CreateDriver() {
    static constexpr std::string_view products[] = {"TK-37"};
    static constexpr ConnectedModel scanners[] = {{"TK-37", 25}};
    static constexpr ChosenModel models[] = {{.number = 150, .product = "TK-37"}};
    static const Setting changes[] = {{.name = "DetectJobSep", .choice = choice::Range(0, 6)}};
    static const std::vector<Setting> settings = Vary(FamilySettings(), changes);
    static const auto sense =
        OwnRowsFirst<RuvudazDeviceC>({{0x2, 0x80, 0x01, error::ScannerFault}}, FamilySense());
    static const FamilyTables sibling{
        .capabilities = KestrelCapabilities,
        .settings = settings,
        .device = {.products = products, .guidanceWindow = "HnErrorGuidance", .sense = sense},
        .scanners = scanners,
        .models = models,
        .simulatedProduct = "TK-37",
    };
    return std::make_unique<RuvudazDriverC>(sibling);
}

const ModuleExport moduleExports[] = {KIT_EXPORTS, RUVUDAZ_DIALOG_EXPORTS};
const std::size_t moduleExportCount = std::size(moduleExports);
