// What becomes of the images of each side. The host has it in pieces; here it is one record.
#pragma once

#include <functional>
#include <variant>
#include <vector>

#include "options/otter/driver.h"
#include "options/otter/gamma.h"

struct SideOptions {
    LONG cameraMode = 0;
    DeskewOptions deskew;
    LONG usesColourGamma = 0;
    std::array<std::array<BYTE, 256>, 3> colourGamma{};  // blue, green, red
    LONG usesColourFilter = 0;
    std::array<WORD, 65536> colourFilter{};
    std::string colourFilterFile;
    LONG correctsColourFilter = 0;
    LONG usesKFactors = 0;
    KFactors kFactors;
    LONG usesGreyFilter = 0;
    std::array<BYTE, 65536> greyFilter{};
    std::string greyFilterFile;
    LONG usesGreyGamma = 0;
    std::array<BYTE, 256> greyGamma{};
    LONG thresholdType = 0;  // only kept
    ThresholdOptions threshold;
};

inline constexpr int backImages = 16;  // bits further
constexpr DWORD OfSide(DWORD frontImages, std::size_t side) {
    return frontImages << (side ? backImages : 0);
}

struct ImageOptions {
    DWORD images = 0;  // ParvexImages
    std::array<SideOptions, 2> sides;
    GammaConfiguration gamma;  // where the sides' tables come from

    // SET_VAL sends it, all others fill it. Names of filter files, the threshold's type and the configuration stay.
    void Exchange(const Driver& driver, ParvexOperation operation, ebvLog& log);
    // What is set now. Tables that aren't in use have never been sent: they stay, too.
    void Update(const Driver& driver, ebvLog& log);
    // One value at once. Which images there can be depends on the cameras: `images` is then what the scanner says.
    void SetImages(const Driver& driver, DWORD wanted, ebvLog& log);
    void SetCamera(const Driver& driver, std::size_t side, LONG camera, ebvLog& log);
    void SendCameras(const Driver& driver, ebvLog& log);  // of both sides, with the images
    bool HasSameCameras(const ImageOptions& other) const;

    bool Has(ParvexImages frontImages, std::size_t side) const { return images & OfSide(frontImages, side); }

    void TakeGammaTables();  // from the configuration
    void GiveGammaTables();  // back

  private:
    void Normalize(ParvexOperation operation);
};

// --- One value of a side ---

using SideField =
    std::variant<LONG SideOptions::*, std::string SideOptions::*, BYTE DeskewOptions::*,
                 WORD DeskewOptions::*, DWORD DeskewOptions::*, BYTE ThresholdOptions::*, BYTE KFactors::*>;
using SideValue = std::variant<LONG*, DWORD*, WORD*, BYTE*, std::string*>;
SideValue FindValue(SideOptions& side, const SideField& field);
LONG GetNumber(const SideValue& value);  // 0 for texts
LONG GetNumber(const SideOptions& side, const SideField& field);
void SetNumber(const SideValue& value, LONG number);

// --- Names in stores ---

using VisitSideValue = std::function<void(const char* name, SideValue value)>;
// In the order of stores. With `largest` only those that the scanner has.
void VisitSide(SideOptions& side, const SideOptions* largest, const VisitSideValue& visit);

// --- Filters: files with what becomes of each colour ---

enum FilterKind : BYTE { GreyFilter = 1, ColourFilter = 2 };
std::vector<std::string> ListFilters(const std::string& folder, FilterKind kind);
// False when there is no such filter in the folder; then the side's own stays.
bool ReadFilter(const std::string& folder, const std::string& name, FilterKind kind, SideOptions& side);
std::string SideOptions::*FilterFile(FilterKind kind);
// Chooses a filter by its name. False when there is none: then the side has the usual one.
bool UseFilter(const std::string& folder, const std::string& name, FilterKind kind, SideOptions& side,
               const SideOptions& usual);
