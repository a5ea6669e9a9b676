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

struct ImageOptions {
    DWORD images = 0;  // ParvexImages
    std::array<SideOptions, 2> sides;

    // SET_VAL sends it, all others fill it. Names of filter files and the threshold's type stay.
    void Exchange(const Driver& driver, ParvexOperation operation, ebvLog& log);
    void TakeGamma(const GammaConfiguration& gamma);
    void GiveGamma(GammaConfiguration& gamma) const;

  private:
    void Normalize();
};

// --- One value of a side ---

using SideField =
    std::variant<LONG SideOptions::*, std::string SideOptions::*, BYTE DeskewOptions::*,
                 WORD DeskewOptions::*, DWORD DeskewOptions::*, BYTE ThresholdOptions::*, BYTE KFactors::*>;
using SideValue = std::variant<LONG*, DWORD*, WORD*, BYTE*, std::string*>;
SideValue FindValue(SideOptions& side, const SideField& field);
LONG GetNumber(const SideValue& value);  // 0 for texts
void SetNumber(const SideValue& value, LONG number);

// --- Names in stores ---

using VisitSideValue = std::function<void(const char* name, SideValue value)>;
// In the order of stores. With `largest` only those that the scanner has.
void VisitSide(SideOptions& side, const SideOptions* largest, const VisitSideValue& visit);

// --- Filters: files with what becomes of each colour ---

enum FilterKind : BYTE { GreyFilter = 1, ColourFilter = 2 };
std::vector<std::string> ListFilters(const std::string& folder, FilterKind kind);
// False when there is no such filter in the folder.
bool ReadFilter(const std::string& folder, const std::string& name, FilterKind kind, SideOptions& side);
