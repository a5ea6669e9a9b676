// Gamma tables: which level a scanned level becomes, for each side and colour.
#pragma once

#include <array>
#include <string>
#include <string_view>

#include "options/shared/profile.h"
#include "platform/types.h"

enum GammaTableType : LONG { UserTable, FileTable, FunctionTable, LinearTable, InvertedTable, ZeroTable };

class GammaTable {
  public:
    GammaTable() { SetLinear(), type = UserTable; }

    void SetLinear();
    void SetInverted();
    void SetZero();
    // The black level is given in scanned levels; `variant` says what becomes of those below: 1 nothing, 2 they are black,
    // 3 all are darker by it, 4 the others are stretched. False when a number is out of its range.
    bool ComputeFunction(double gamma, double blackLevel, LONG variant);

    bool ReadSection(const CProfile& profile);
    void WriteSection(CProfile& profile) const;
    std::string ToText() const;
    bool FromText(std::string_view text);  // false: it's as it was

    std::array<BYTE, 256> entries;
    LONG type;
    std::string fileName = "Default.GTB";
    double gamma = 1;
    double blackLevel = 0;
    LONG variant = 0;
    std::string name;
};

class GammaConfiguration {
  public:
    static constexpr LONG currentVersion = 1105;
    enum Colour { All, Red, Green, Blue, colours };

    struct Side {
        LONG sourceType = UserTable;
        LONG splitColours = 1;
        std::array<GammaTable, colours> tables;
    };

    // The file that `path` names. False when it's missing or of another version; then everything stays as it was.
    bool Load();
    bool Save();  // false when it can't be written
    std::string ToText() const;
    bool FromText(std::string_view text);
    DWORD Checksum() const;

    std::string path, name, description;
    BYTE mask = 0xFF;  // the tables in use, the front's first
    LONG syncSides = 1;
    std::array<Side, 2> sides;
};
