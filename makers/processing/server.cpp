/*
 * Gathers the COM classes this server offers into one table, which is built during static
 * initialization: the bitonal filters come first, then the chain, page, dialog, detectors and
 * geometry filters.
 */
#include "platform/com/server.h"

#include "makers/processing/bitonal_filters.h"
#include "makers/processing/chain.h"
#include "makers/processing/detectors.h"
#include "makers/processing/geometry_filters.h"
#include "makers/processing/page_image.h"
#include "makers/processing/settings_dialog.h"

static std::vector<ServerClass> AllClasses() {
    std::vector<ServerClass> classes = BitonalFilters();
    // These three get their id and name here; the engines after them are entered by type alone. A
    // new class must be added to this list to be in the server's table.
    classes.insert(classes.end(), {EngineClass<FilterChain>(filterChain, "Image filter chain"),
                                   EngineClass<PageImage>(pageImage, "Page image"),
                                   EngineClass<SettingsDialog>(filterDialog, "Image filter settings"),
                                   EngineClass<BarcodeDetection>(), EngineClass<BarcodeDetection2>(),
                                   EngineClass<PatchcodeDetection>(), EngineClass<Deskew>(),
                                   EngineClass<BlackOverscanRemoval>(), EngineClass<Crop>()});
    return classes;
}

const ComServer comServer{.classes = AllClasses()};
