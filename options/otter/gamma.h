// Gamma tables: which level a scanned level becomes, for each side and colour.
#pragma once

#include <array>
#include <functional>
#include <string>
#include <string_view>

#include "options/shared/profile.h"
#include "platform/types.h"

// A value of a store by its key; false when it isn't there.
using ReadOption = std::function<bool(const std::string& key, std::string& text)>;
using WriteOption = std::function<void(const std::string& key, const std::string& text)>;

enum GammaTableType : LONG { UserTable, FileTable, FunctionTable, LinearTable, InvertedTable, ZeroTable };

enum class GammaImages { Colour, Grey };  // what a table is for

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
    bool Save();  // false when nothing was modified, or it can't be written
    std::string ToText() const;
    bool FromText(std::string_view text);
    DWORD Checksum() const;

    // In pieces, for stores with short lines. What is there already isn't read again.
    void WriteOptions(const WriteOption& write) const;
    bool ReadOptions(const ReadOption& read);

    // With the other's tables in place of these, as far as it has them.
    GammaConfiguration Merge(const GammaConfiguration& other) const;

    std::string path, name, description;
    BYTE mask = 0xFF;  // the tables in use, the front's first
    LONG syncSides = 1;
    std::array<Side, 2> sides;
    bool modified = false;  // since it was saved
};
