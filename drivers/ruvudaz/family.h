// What a driver of the family hands in: its models, and where its scanners differ from the others. What is left out is
// as the TK-37 has it.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <string_view>

#include "drivers/ruvudaz/device.h"
#include "kit/settings/capability_table.h"
#include "kit/settings/setting.h"

// A scanner that can be connected, by the beginning of its product name. Scanners with one number exclude each other.
struct ConnectedModel {
    std::string_view product;
    int number;
};

// 1/1200 inch.
struct Measures {
    int width = 0;
    int length = 0;
};

// A model that the user can choose. The first row also counts while none is chosen.
struct ScannerModel {
    int number;  // of its name in the string table
    std::string_view product;
    int inquiryLength = 104;  // of the vendor's page
    // Of the feeder and the flatbed, 1/1200 inch
    int windowWidth = 10624;
    int paperWidth = 10624;
    int flatbedWidth = 10200;
    Measures overscan{};  // both edges together; nothing: as the scanner tells
    bool hasFlatbed = false;
    bool hasOneWindow = false;  // both sides are always set together
    bool hasBackTone = false;   // a tone table and a threshold for each side
    bool hasPrePick = false;
    bool hasNarrowFont = false;  // of the imprinter
};

// After how many sheets the user is asked to change a roller.
struct RollerLimits {
    const char* section = nullptr;  // in setscan.ini; null: nobody counts
    int pick = 0;
    int brake = 0;
};

// Libraries that need not be there. Those that a driver doesn't use are not looked for.
enum ImageLibrary : unsigned { Processing = 1, AdvancedThreshold = 2, Skew = 4, Dropout = 8 };

// Mode pages that some scanners refuse.
enum OptionalModePage : unsigned { DoubleFeedPage = 1, BackingPage = 2, ScanAheadPage = 4 };

// How the host's part in pages differs between the drivers (imaging/).
struct HostImaging {
    DWORD requestKind = 3;                                // for the image-processing library
    const char* dropoutMethod = "GANNET Dropout Method";  // in [Scanner] of setscan.ini
    bool isAlwaysBacked = false;                          // with black, as "Backing" 3 has it elsewhere
    bool binarisesAllPages = false;  // all black and white ones, not only those that are cropped
};

CapabilityTable FamilyCapabilities();  // of all models (capabilities.cpp)

// Takes sheets, reads both sides or the back alone, and tells when it is empty.
inline constexpr unsigned sheetFeeder =
    feeder::Feeder | 0x10 | feeder::TellsPaper | feeder::Duplex | feeder::BackOnly | feeder::StopsByItself;

struct FamilyTables {
    CapabilityTable (*capabilities)();
    std::span<const Setting> settings;
    DeviceHabits device;
    std::span<const ConnectedModel> scanners;
    std::span<const ScannerModel> models;
    // Of the connection "None"
    const char* simulatedProduct;
    const char* simulatedFirmware = "0J00s";
    std::size_t simulatedRead = 65280;  // a band of the test pattern, bytes

    RollerLimits rollers{};
    HostImaging imaging{};
    unsigned libraries = Processing | AdvancedThreshold | Skew | Dropout;
    // Values of "DTCSelection" for which the host makes the black and white image.
    unsigned hostModes = 0x7F0;
    std::size_t smallRead = 65280;   // bytes of a page at once
    std::size_t largeRead = 524286;  // where the connection takes more at once
    bool staysWithSide = false;      // asks for it until it comes, while others take the other side meanwhile
    unsigned modePages = DoubleFeedPage | BackingPage | ScanAheadPage;
    // By "ColorDropout"; four bits for the back and four for the front.
    std::array<std::uint8_t, 5> dropoutCodes{0x00, 0x99, 0xAA, 0xBB, 0xCC};
    int toneThreshold = 0;             // of black and white pages with a tone curve; 0: the scanner's
    bool movesColourEmphasis = false;  // windows of colour pages have it elsewhere
    int shortCounterBase = 100000;     // added to an imprinter's counter of 5 digits
    int pagesAhead = 0;                // that the scanner can hold; 0: it says nothing of that
};
