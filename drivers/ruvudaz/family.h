// What a driver of the family hands in: its models, and where its scanners differ from the others. What is left out is
// as the TK-37 has it.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <vector>

#include "drivers/ruvudaz/device.h"
#include "kit/settings/setting.h"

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

std::vector<CapabilityRow> CapabilitiesOf(std::span<const ScannerModel> models);  // capabilities.cpp

// Of the RM-93, RM-84, TK-36 and TK-39.
inline constexpr int oldestClaims[] = {35, 30, 0, 1};

struct FamilyTables {
    std::span<const Setting> settings;
    DeviceHabits device;
    std::span<const int> otherClaims{};  // of other drivers' scanners that exclude ours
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
