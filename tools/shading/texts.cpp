/*
 * Looks up English texts in a language file and fills in their values. Tabs and quotes are turned
 * into the file's marks before the search and back again in what is found. Without a file, an
 * entry or a translation that isn't empty, the English text is used.
 */
#include "tools/shading/texts.h"

#include <optional>

#include "platform/system/language_file.h"
#include "platform/system/locale.h"
#include "platform/system/module.h"
#include "platform/system/paths.h"

namespace {

LANGID language = GetUserDefaultLangID();

// Beside line breaks, which the file's reader knows.
constexpr struct { char letter, meaning; } marks[] = {{'t', '\t'}, {'"', '"'}};

std::string WithMarks(const std::string& text) {
    std::string result;
    for (const char letter : text) {
        const char* mark = nullptr;
        for (const auto& row : marks)
            if (row.meaning == letter) mark = &row.letter;
        if (mark) result += '\\';
        result += mark ? *mark : letter;
    }
    return result;
}

std::string WithoutMarks(const std::string& text) {
    std::string result;
    for (std::size_t i = 0; i < text.size(); ++i) {
        char letter = text[i];
        if (letter == '\\' && i + 1 < text.size()) {
            for (const auto& row : marks)
                if (row.letter == text[i + 1]) letter = row.meaning;
            // Still a backslash means that no mark matched: it is kept and the next letter is read
            // as usual. "\t" becomes a tab, "\x" stays as it is.
            if (letter != '\\') ++i;
        }
        result += letter;
    }
    return result;
}

// Where the maker puts them, then beside the program.
std::optional<LanguageFile> FindFile() {
    for (const std::string& path :
         {std::string(".\\Shading.LOC"), std::string(".\\KT41.LOC"), WindowsFolder() + "\\ORRINLT\\KT41.LOC",
          FolderOf(ModulePath(0)) + "KT41.LOC"}) {
        if (auto file = LanguageFile::Read(path)) return file;
    }
    return std::nullopt;
}

}  // namespace

void SetLanguage(LANGID chosen) {
    language = chosen;
}

std::string Translated(const std::string& english, std::initializer_list<TextValue> values) {
    // Searched for once, at the first text, and a miss is remembered too. The language is read at
    // each call, so it can change later.
    static const std::optional<LanguageFile> file = FindFile();
    const std::string* translation = file ? file->Find(WithMarks(english), language) : nullptr;
    return FillIn(translation && !translation->empty() ? WithoutMarks(*translation) : english, values);
}
