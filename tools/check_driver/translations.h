// Whether a driver speaks its user's language: check_driver names the texts that don't. Each is named once.
#pragma once

#include <optional>
#include <set>
#include <string>
#include <vector>

#include "platform/system/language_file.h"

class Translations {
  public:
    // Of the driver's own file. Without one, and in English, nothing is ever missing.
    // While somebody still writes them, what is missing is printed and counts as no fault.
    Translations(const std::string& driver, bool isFinished);

    void AddLoaded();  // what the driver has loaded by now: its file, the names of its colour tables
    void AddName(const std::string& name) { known_.push_back({name}); }  // the same in all languages

    // English texts without a translation.
    std::vector<std::string> FindMissing(const std::vector<std::string>& english);
    // Their translations that don't fit where they are shown.
    std::vector<std::string> FindLonger(const std::vector<std::string>& english, std::size_t most) const;
    // Texts as somebody reads them that no translation gives. Numbers, measures and names in capitals need none: "JPEG",
    // "A4 - 210 x 297 mm". Other words that are the same in both languages stand in the file.
    std::vector<std::string> FindForeign(const std::vector<std::string>& shown);

  private:
    using Pieces = std::vector<std::string>;  // "Page %d of %s": "Page ", " of ", ""

    bool IsKnown(const std::string& shown) const;
    std::vector<std::string> Tell(const std::vector<std::string>& texts, auto isMissing);

    const std::string driver_;
    const bool isFinished_;
    const LANGID language_;
    std::optional<LanguageFile> file_;
    std::vector<Pieces> known_;
    std::set<std::string> told_;
};
