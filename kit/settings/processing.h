// Image processing as settings: filters, barcodes, patch codes and the correction of skewed pages and black
// borders.
//
// The engines behind them keep their parameters as texts of their own. A ProcessingSetup is what travels
// between the settings and the engines, for a dialog or for a scan.
#pragma once

#include <array>
#include <optional>
#include <string>
#include <vector>

#include "kit/settings/setting_owner.h"

struct BarcodeType {
    int type;      // in the setting "BarType"
    unsigned bit;  // in the mask that the engines use
};
inline constexpr int patchcodeType = 8;

// Those that the scanner's barcode engine reads, in their order everywhere.
std::span<const BarcodeType> GetBarcodeTypes(const Capabilities& can);

struct ProcessingSetup {
    std::optional<std::string> filters;  // parameters; nothing: off
    std::optional<std::string> barcodes;
    std::optional<std::string> patchcodes;  // "": on, with the engine's own parameters
    std::vector<int> barcodeTypes;

    // Deskew, its fill colour and direction; black border removal, its thresholds and contrasts
    std::array<int, 8> geometry{0, 0, 0, 0, 97, 100, 70, 100};
    bool ChangesShape() const { return geometry[0] != 0 || geometry[3] != 0; }
};

// From the settings; a scan thread gets those of its scan.
ProcessingSetup GetProcessing(SettingOwner& driver);

// What the user is shown of it (CIPManager::Configure).
enum ProcessingDialog : int {
    AllFilters = 0,
    PlainFilters = 1,      // without codes
    Barcodes = 2,          // only these
    AllButGeometry = 3,    // for drivers that have controls of their own for deskewing and black borders
    PlainButGeometry = 4,  // ... without codes
};

// What of it suits the pages that are scanned now and is kept by the driver's settings.
struct FilterOffer {
    bool bitonal = false;  // filters for black and white, geometry among them
    bool deskew = false;   // as settings of their own, for all kinds of pages
    bool borders = false;
    bool barcodes = false;
    bool patchcodes = false;
    explicit operator bool() const { return bitonal || deskew || borders || barcodes || patchcodes; }
};
FilterOffer GetFilterOffer(SettingOwner& driver, ProcessingDialog dialog);

enum ProcessingPart : unsigned { FilterPart = 1, BarcodePart = 2, PatchcodePart = 4, GeometryPart = 8 };
// Into the settings. What is in the setup is switched on; what isn't is switched off, if its part is in
// `switchedOff`.
void SetProcessing(SettingOwner& driver, const ProcessingSetup& setup, unsigned parts, unsigned switchedOff);
