// The line that the imprinter prints on each document, as the settings say it. The scanner makes it by itself, from a template
// with a place for each part and from the texts in it; the host makes the same line for who wants to see it before.
#pragma once

#include <array>
#include <string>
#include <string_view>
#include <vector>

#include "drivers/ostrel/driver.h"
#include "kit/device/imprint_text.h"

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
    UINT codePage = 0;           // whose characters can be printed; 0: all
};

struct ImprintTemplate {
    std::string places{};
    std::vector<std::u16string> messages{};
    int digits = 0;  // of the counter
};

// The first line is that of the next sheet.
class SheetImprint : public ImprintText {
  public:
    explicit SheetImprint(OstrelDriverC& driver);  // of "ImprinterFormat"
    SheetImprint(OstrelDriverC& driver, const std::string& format);

    ImprintTemplate Compile();  // throws what is wrong with the text, error::InvalidImprint and so on
    void Check();               // the same for who is writing it: above all he hears that the line is too long
    std::string Preview();      // the first five lines, or what is wrong with them

    // What the text says by itself goes into the settings, which can't be changed then.
    void AdoptFormat();

  private:
    bool Accepts(Item& item, char letter) override;
    std::string Line();
    void CheckLength();
    void AddText(std::u16string_view text, ImprintTemplate& result) const;
    void AddPlace(char place, ImprintTemplate& result) const;

    OstrelDriverC& driver_;
    const ImprintPlaces& places_;
    bool isValid_ = false;

    // What the text says; 0: nothing.
    int writtenDigits_ = 0;
    bool writesZeros_ = false;
    int writtenDelimiter_ = 0;
    int writtenDate_ = 0;
};
