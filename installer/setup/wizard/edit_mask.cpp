/*
 * Turns an edit mask into a row of places and fits typed text to it. The constructor reads the
 * mask once; Fit and Value then run the text through Sort, which pairs letters with places. Fit
 * joins what Sort returns, Value leaves out the fixed signs if the mask asks for that. What Sort
 * returns points into places_, so it must not outlive the mask.
 */
#include "installer/setup/wizard/edit_mask.h"

namespace installer {

EditMask::EditMask(std::string_view text) {
    const std::u16string mask = Widen(text);
    const std::size_t end = mask.find(';');
    // Behind the first semicolon a 0 drops the fixed signs from the value. With another sign
    // there, or none, they stay.
    if (end != mask.npos) keepsSigns_ = mask.substr(end + 1, 1) != u"0";
    int letters = 0;
    for (std::size_t i = 0; i < mask.size() && i != end; ++i) {
        switch (const WCHAR sign = mask[i]) {
            case '!': break;
            case '>': letters = 1; break;
            case '<': letters = letters == 1 && i > 0 && mask[i - 1] == '<' ? 0 : -1; break;
            case 'L':
            case 'l': places_.push_back({'L', 0, letters, sign == 'l'}); break;
            case 'A':
            case 'a': places_.push_back({'A', 0, letters, sign == 'a'}); break;
            case 'C':
            case 'c': places_.push_back({'C', 0, letters, sign == 'c'}); break;
            case '0':
            case '9': places_.push_back({'0', 0, 0, sign == '9'}); break;
            case '#': places_.push_back({'#', 0, 0, true}); break;
            case '\\':
                // The next sign stands for itself, even if it would be a kind of place: "\A" is a
                // fixed A. A backslash at the very end adds nothing.
                if (i + 1 < mask.size()) places_.push_back({0, mask[++i]});
                break;
            default: places_.push_back({0, sign});
        }
    }
}

// The letter is a single sign, so the first type decides. 'C' has no case of its own and takes
// anything.
static bool Takes(char kind, const std::string& letter) {
    WORD types[4] = {};  // one for each byte
    GetStringType(LOCALE_USER_DEFAULT, CT_CTYPE1, letter.c_str(), static_cast<int>(letter.size()), types);
    const WORD type = types[0];
    switch (kind) {
        case 'L': return type & C1_ALPHA;
        case 'A': return type & (C1_ALPHA | C1_DIGIT);
        case '0': return type & C1_DIGIT;
        case '#': return type & C1_DIGIT || letter == "-" || letter == "+";
        default: return true;
    }
}

// Each letter in the first place that takes it, with the fixed signs on the way there. What fits nowhere is left out.
std::vector<EditMask::Typed> EditMask::Sort(std::string_view text) const {
    std::vector<Typed> sorted;
    auto place = places_.begin();
    for (const WCHAR letter : Widen(text)) {
        const std::string typed = Narrow({&letter, 1});
        std::vector<Typed> signs;
        auto next = place;
        // With ">AAAA-9999;0;_" the text "ab1c2" fills four places as "AB1C". The 2 then passes
        // the dash, which waits in signs, and lands behind it: "AB1C-2".
        for (; next != places_.end(); ++next) {
            if (next->kind ? Takes(next->kind, typed) : next->sign == letter) break;
            if (!next->kind) signs.push_back({&*next, {next->sign}});
            // The last place plus the loop's own step ends the search, so the letter is dropped.
            // Places that may be empty are passed instead: in "99/99" the slash of "1/2" skips the
            // second digit.
            if (next->kind && !next->mayBeEmpty) next = places_.end() - 1;  // has to be filled first
        }
        // The place stays where it was, so the next letter tries there again. The signs passed are
        // forgotten too: a dash appears once something stands behind it.
        if (next == places_.end()) continue;
        const std::string cased = next->letters > 0   ? ToUpper(typed)
                                  : next->letters < 0 ? ToLower(typed)
                                                      : typed;
        sorted.insert(sorted.end(), signs.begin(), signs.end());
        sorted.push_back({&*next, Widen(cased)});
        place = next + 1;
    }
    return sorted;
}

std::string EditMask::Fit(std::string_view text) const {
    if (places_.empty()) return std::string(text);
    std::u16string fitting;
    for (const auto& [place, letter] : Sort(text)) fitting += letter;
    return Narrow(fitting);
}

// Takes text with or without its fixed signs, as Sort matches those that were typed: "AB1C-2"
// gives "AB1C2".
std::string EditMask::Value(std::string_view text) const {
    if (keepsSigns_ || places_.empty()) return std::string(text);
    std::u16string value;
    for (const auto& [place, letter] : Sort(text))
        if (place->kind) value += letter;
    return Narrow(value);
}

}  // namespace installer
