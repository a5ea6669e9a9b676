// All that is said of a model stands in its row. Each driver has its own in models.cpp.
#pragma once

#include <span>
#include <string_view>

#include "kit/settings/capability_table.h"

// 1/1200 inch.
struct Measures {
    int width = 0;
    int length = 0;
};

// A model that the user can choose. The first row also counts while none is chosen.
struct ScannerModel {
    int number;               // of its name in the string table
    std::string_view name;    // how Still Image's names for such scanners begin
    const char* product;      // what the scanner says that it is (Capability::Product)
    int claim;                // scanners with one number exclude each other
    int claimOfA = -1;        // ... of those that say that they are a "TK-72a"; -1: the same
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
    CapabilityTable more{};      // what else it can do otherwise than the family's other models

    int GetClaim(bool isA) const { return isA && claimOfA != -1 ? claimOfA : claim; }
};
