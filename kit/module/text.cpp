/*
 * Translates texts in the name of this driver and fills values into them. Each lookup runs under a
 * context guard, which tells the runtime whose localisation file to use.
 */
#include "kit/module/text.h"

#include <algorithm>
#include <cstring>

#include "kit/module/module.h"
#include "platform/system/locale.h"
#include "platform/system/text.h"
#include "runtime/lw1.h"

namespace {

// Only the outermost guard of a thread sets and clears the active module, so an inner one can end
// without taking the context from the outer.
thread_local int contextDepth = 0;

const std::string& ModuleNameInCapitals() {
    static const std::string name = ToUpper(SDKGetModuleBaseName());
    return name;
}

}  // namespace

SDKContextGuardC::SDKContextGuardC() {
    if (contextDepth++ == 0) LW1_SetActiveModule(ModuleNameInCapitals().c_str());
}

SDKContextGuardC::~SDKContextGuardC() {
    if (--contextDepth == 0) LW1_SetActiveModule(nullptr);
}

std::string Localised(const std::string& text) {
    const SDKContextGuardC context;
    return Translated(text);
}

// Fractions have the decimal sign of the language.
std::string Localised(const std::string& text, std::initializer_list<TextValue> values) {
    std::string filled = FillIn(Localised(text), values);
    char sign[5] = ".";
    if (std::ranges::any_of(values, [](const TextValue& value) { return value.index() == 1; }))
        GetLocaleInfo(LW1_GetLanguageId(), LOCALE_SDECIMAL, sign, sizeof(sign));
    const auto isDigit = [&](std::size_t at) {
        return at < filled.size() && '0' <= filled[at] && filled[at] <= '9';
    };
    // Starts at 1 because the character before is looked at. With "," as the sign, "2.5 mm."
    // becomes "2,5 mm.": the last point has no digit after it.
    for (std::size_t at = 1; *sign != '.' && at < filled.size(); ++at)
        if (filled[at] == '.' && isDigit(at - 1) && isDigit(at + 1)) filled.replace(at, 1, sign);
    return filled;
}

std::string LocalisedText(int number, std::initializer_list<TextValue> values) {
    return Localised(ModuleText(number).value_or(""), values);
}

void SDKSafeStrCopy(char* destination, const char* source, std::size_t size) {
    if (size == 0) return;
    std::size_t length = std::strlen(source);
    if (length >= size) {
        // source[length] is the first byte left out. If it continues a UTF-8 character, the cut
        // moves back to where that character starts: "é" into 2 bytes gives an empty text, not
        // half a letter.
        length = size - 1;
        while (length > 0 && (source[length] & 0xC0) == 0x80) --length;
    }
    std::memcpy(destination, source, length);
    destination[length] = '\0';
}
