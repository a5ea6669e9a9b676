#include "installer/setup/wizard/edit_mask.h"

namespace installer {

EditMask::EditMask(std::string_view text) {
    const std::u16string mask = Widen(text);
    const std::size_t end = mask.find(';');
    if (end != mask.npos) keepsSigns_ = mask.substr(end + 1, 1) != u"0";
    int letters = 0;
    for (std::size_t i = 0; i < mask.size() && i != end; ++i) {
        switch (const WCHAR sign = mask[i]) {
            case '!': break;
            case '>': letters = 1; break;
            case '<': letters = letters == 1 && i > 0 && mask[i - 1] == '<' ? 0 : -1; break;
            case 'L':
            case 'l': places_.push_back({'L', 0, letters}); break;
            case 'A':
            case 'a': places_.push_back({'A', 0, letters}); break;
            case 'C':
            case 'c': places_.push_back({'C', 0, letters}); break;
            case '0':
            case '9':
            case '#': places_.push_back({'0'}); break;
            case '\\':
                if (i + 1 < mask.size()) places_.push_back({0, mask[++i]});
                break;
            default: places_.push_back({0, sign});
        }
    }
}

static bool Takes(char kind, const std::string& letter) {
    WORD types[4] = {};  // one for each byte
    GetStringType(LOCALE_USER_DEFAULT, CT_CTYPE1, letter.c_str(), static_cast<int>(letter.size()), types);
    const WORD type = types[0];
    switch (kind) {
        case 'L': return type & C1_ALPHA;
        case 'A': return type & (C1_ALPHA | C1_DIGIT);
        case '0': return type & C1_DIGIT;
        default: return true;
    }
}

std::string EditMask::Fit(std::string_view text) const {
    if (places_.empty()) return std::string(text);
    std::string fitting;
    std::size_t place = 0;
    for (const WCHAR letter : Widen(text)) {
        std::u16string signs;
        std::size_t next = place;
        while (next < places_.size() && !places_[next].kind && places_[next].sign != letter)
            signs += places_[next++].sign;
        if (next == places_.size()) break;
        const std::string typed = Narrow({&letter, 1});
        const auto [kind, sign, letters] = places_[next];
        if (kind && !Takes(kind, typed)) continue;
        fitting += Narrow(signs) + (letters > 0 ? ToUpper(typed) : letters < 0 ? ToLower(typed) : typed);
        place = next + 1;
    }
    return fitting;
}

std::string EditMask::Value(std::string_view text) const {
    if (keepsSigns_ || places_.empty()) return std::string(text);
    const std::u16string whole = Widen(text);
    std::u16string value;
    for (std::size_t i = 0; i < whole.size() && i < places_.size(); ++i)
        if (places_[i].kind) value += whole[i];
    return Narrow(value);
}

}  // namespace installer
