#include "twain/texts.h"

#include "platform/system/ini.h"
#include "platform/system/locale.h"

namespace twain {

std::string ReadText(const std::string& file, const std::string& key, const std::string& fallback) {
    constexpr int german = 0x07, mainLanguage = 0x3FF;
    const char* const own = (GetUserDefaultLangID() & mainLanguage) == german ? "German" : "English";
    const std::string language = ReadIniText("LANGUAGE", "LANGUAGE", own, file.c_str());
    return ReadIniText(language.c_str(), key.c_str(), fallback, file.c_str());
}

}  // namespace twain
