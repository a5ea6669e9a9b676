/*
 * Reads texts from ini files, with the language as the section, for which LanguageOf gives a name.
 */
#include "twain/texts.h"

#include "platform/system/ini.h"
#include "platform/system/locale.h"

namespace twain {

std::string LanguageOf(const std::string& privateFile) {
    constexpr int german = 0x07, mainLanguage = 0x3FF;
    // Sublanguages lie above the mask: 0x0807 & 0x3FF is 0x07, so Swiss German counts as German.
    const char* const own = (GetUserDefaultLangID() & mainLanguage) == german ? "German" : "English";
    return ReadIniText("LANGUAGE", "LANGUAGE", own, privateFile.c_str());
}

std::string ReadText(const std::string& file, const std::string& language, const std::string& key,
                     const std::string& fallback) {
    return ReadIniText(language.c_str(), key.c_str(), fallback, file.c_str());
}

}  // namespace twain
