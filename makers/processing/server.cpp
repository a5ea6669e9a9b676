#include "platform/com/server.h"

#include "makers/processing/bitonal_filters.h"
#include "makers/processing/chain.h"
#include "makers/processing/detectors.h"
#include "makers/processing/geometry_filters.h"
#include "makers/processing/page_image.h"
#include "makers/processing/settings_dialog.h"

template <typename Class>
static ServerClass Row(REFCLSID id, const char* description) {
    return {.id = id, .description = description, .threadingModel = "Both", .create = CreateInstance<Class>};
}

template <typename Class>
static ServerClass Filter() {
    return Row<Class>(Class::id, Class::name);
}

const ComServer comServer{
    .classes = {Row<FilterChain>(filterChain, "Image filter chain"), Row<PageImage>(pageImage, "Page image"),
                Row<SettingsDialog>(filterDialog, "Image filter settings"), Filter<BarcodeDetection>(),
                Filter<BarcodeDetection2>(), Filter<PatchcodeDetection>(), Filter<Deskew>(),
                Filter<BlackOverscanRemoval>(), Filter<InvertImage>(), Filter<Dilation>(), Filter<Erosion>(),
                Filter<NoiseRemoval>(), Filter<BorderRemoval>()},
};
