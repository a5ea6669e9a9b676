#include "installer/setup/wizard/edit_mask.h"

#include <cctype>

namespace installer {

EditMask::EditMask(std::string_view mask) {
    const std::size_t end = mask.find(';');
    if (end != mask.npos) keepsSigns_ = mask.substr(end + 1, 1) != "0";
    int letters = 0;
    for (std::size_t i = 0; i < mask.size() && i != end; ++i) {
        switch (const char sign = mask[i]) {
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

static bool Takes(char kind, unsigned char letter) {
    switch (kind) {
        case 'L': return std::isalpha(letter);
        case 'A': return std::isalnum(letter);
        case '0': return std::isdigit(letter);
        default: return letter != 0;
    }
}

std::string EditMask::Fit(std::string_view text) const {
    if (places_.empty()) return std::string(text);
    std::string fitting;
    std::size_t place = 0;
    for (const char letter : text) {
        std::string signs;
        std::size_t next = place;
        while (next < places_.size() && !places_[next].kind && places_[next].sign != letter)
            signs += places_[next++].sign;
        if (next == places_.size()) break;
        if (!places_[next].kind) {
            fitting += signs + letter;
        } else if (Takes(places_[next].kind, static_cast<unsigned char>(letter))) {
            const int letters = places_[next].letters;
            fitting += signs + static_cast<char>(letters > 0   ? std::toupper(letter)
                                                 : letters < 0 ? std::tolower(letter)
                                                               : letter);
        } else {
            continue;
        }
        place = next + 1;
    }
    return fitting;
}

std::string EditMask::Value(std::string_view text) const {
    if (keepsSigns_ || places_.empty()) return std::string(text);
    std::string value;
    for (std::size_t i = 0; i < text.size() && i < places_.size(); ++i)
        if (places_[i].kind) value += text[i];
    return value;
}

}  // namespace installer
