/*
 * Converts between UTF-8 and code page 1252, taking as UTF-8 whatever a round trip through UTF-16
 * leaves unchanged.
 */
#include "platform/system/western_text.h"

#include "platform/system/text.h"

std::string ToWestern(std::string_view text) {
    return Narrow(Widen(text), westernCodePage);
}

std::string FromWestern(std::string_view text) {
    return Narrow(Widen(text)) == text ? std::string(text) : Narrow(Widen(text, westernCodePage));
}

std::string ToWesternStore(std::string_view text) {
    const std::string western = ToWestern(text);
    // "Ã©" becomes the bytes C3 A9, which read back as a UTF-8 "é", so such a text is stored as
    // UTF-8.
    return FromWestern(western) == text ? western : std::string(text);
}
