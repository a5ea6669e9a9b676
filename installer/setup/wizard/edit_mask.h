// What may be typed into a field, place by place: ">AAAA-9999;0;_" takes four letters or digits as capitals,
// a dash and four digits.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "platform/system/text.h"

namespace installer {

class EditMask {
  public:
    explicit EditMask(std::string_view mask);

    std::string Fit(std::string_view text) const;    // as far as it goes, with the fixed signs in between
    std::string Value(std::string_view text) const;  // without them, when the mask says so
    bool IsFull(std::string_view text) const {
        return !places_.empty() && Widen(text).size() >= places_.size();
    }

  private:
    struct Place {
        // 'L' a letter, 'A' a letter or digit, '0' a digit, '#' a digit or its sign, 'C' anything; 0: `sign` itself
        char kind;
        WCHAR sign = 0;
        int letters = 0;          // 1: capitals, -1: small ones
        bool mayBeEmpty = false;  // who types the next sign goes on behind it
    };
    struct Typed {
        const Place* place;
        std::u16string text;
    };
    std::vector<Typed> Sort(std::string_view text) const;

    std::vector<Place> places_;  // none: anything goes
    bool keepsSigns_ = true;
};

}  // namespace installer
