// The line that the imprinter prints on each document, as the settings say it. The scanner makes it by itself, from a template
// with a place for each part and from the texts in it; the host makes the same line for who wants to see it before.
#pragma once

#include <array>
#include <string>
#include <string_view>
#include <vector>

#include "drivers/ostrel/driver.h"

namespace error {
inline constexpr int TooManyMessages = -4701;
inline constexpr int TooManyPlaces = -4702;
inline constexpr int MessageTooLong = -4703;
inline constexpr int ImprintTooLong = -4704;
inline constexpr int InvalidImprint = -4705;
}  // namespace error

inline constexpr std::size_t longestImprint = 40;

// How a scanner's templates name the parts of a line.
struct ImprintPlaces {
    char counter;
    std::array<std::string_view, 3> dates;  // by the selector of their element; some have several places
    char time, blank;
    std::string_view messages;   // one for each text that there may be
    std::size_t longestMessage;  // longer texts become several, if there may be several
    std::size_t most;            // places
};

struct ImprintTemplate {
    std::string places;
    std::vector<std::u16string> messages;
};

class SheetImprint : public ImprintText {
  public:
    // What "ImprinterFormat" and the settings beside it say.
    explicit SheetImprint(OstrelDriverC& driver);

    std::string Line() const;  // throws error::InvalidImprint, error::ImprintTooLong
    ImprintTemplate Compile(const ImprintPlaces& places) const;

  private:
    bool isValid_ = false;
};

// What a text says by itself goes into the settings, which can't be changed then.
void AdoptImprintFormat(OstrelDriverC& driver, const std::string& format);

// The next five lines, or what is wrong with them, for who is writing the text.
std::string PreviewImprint(OstrelDriverC& driver, const ImprintPlaces& places);
