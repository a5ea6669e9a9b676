// Colour tables: tone curves that the scanner or the host applies, a file each (*.TVRLUT). A driver has some beside it, and
// users may add theirs below the Windows folder in orrinlt\colortbl\FOLDER: one of the same name takes the other's place.
// Applications choose a table by its name, which the file has in ten languages.
#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <vector>

#include "kit/settings/choice.h"

struct ColourTableFolder {
    int model;  // number of the model's name
    const char* folder;
    int family;  // which the files have to name, too
};

struct ColourTable {
    static constexpr std::size_t size = 3 * 256;  // a curve for each colour

    std::string name;                               // English
    int id = 0;                                     // by which the scanner knows it
    std::vector<std::uint8_t> data;                 // for the host; empty: it leaves colours as they are
    std::vector<std::vector<std::uint8_t>> blocks;  // for the scanner
    std::array<std::uint8_t, 16> checksum{};        // by which that knows them again
};

class ColourTables {
  public:
    // Gives their names to the runtime, too, so that users read them in their language. A damaged file is skipped, or
    // ends the search.
    void Load(const ColourTableFolder& folder, bool skipsDamaged);

    const std::vector<ColourTable>& All() const { return tables_; }
    const ColourTable* Find(const std::string& name) const;  // null: there is none

  private:
    bool Add(const std::string& path, int family, std::u16string& translations);  // false: it is damaged

    std::vector<ColourTable> tables_;
};
