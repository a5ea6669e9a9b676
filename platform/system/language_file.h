// Files that translate English texts. Lines of any of
//
//     1033=English            first block: the languages, by number and name
//     1031=German
//                             an empty line ends a block
//     English=None            one block a text
//     German=Ohne
//     German (once)=Nichts    never shown, but known: users' files may have it from before
//
// in UTF-8, Western letters of one byte or, with a byte-order mark, UTF-16. A "\n" in a text is a line break. Lines that
// begin with ' or ; are comments.
#pragma once

#include <map>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "platform/types.h"

class LanguageFile {
  public:
    static std::optional<LanguageFile> Read(std::string_view path);

    // Null when the text isn't translated into the language or its main form ("German" for "German
    // (Austria)").
    const std::string* Find(std::string_view english, LANGID language) const;
    // The other way round, from any language; null for a text that isn't there.
    const std::string* FindEnglish(std::string_view translation) const;
    std::vector<std::string> TextsIn(LANGID language) const;
    std::set<LANGID> Languages() const;

  private:
    using Translations = std::map<std::string, std::string, std::less<>>;  // by the language's name

    explicit LanguageFile(std::string_view text);
    std::string_view NameOf(LANGID language) const;

    std::vector<std::pair<LANGID, std::string>> languages_;  // in the file's order
    std::map<std::string, Translations, std::less<>> texts_;
};
