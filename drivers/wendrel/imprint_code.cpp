/*
 * Translates the user's text into the code that the scanner gets, and such code back into the
 * printed line. The encoder walks once through the text, puts escape sequences in place of
 * counters, dates and times, and adds up the columns they will take. Whatever doesn't fit ends in
 * error::ImprintInvalid. ReadImprint relies on the exact layout that PutClock and PutCounter
 * write, so they have to change together.
 */
#include "drivers/wendrel/imprint_code.h"

#include <algorithm>
#include <cstdio>
#include <utility>

#include "drivers/wendrel/device.h"

namespace {

constexpr int columns = 72, mostItems = 3, mostDigits = 7;
constexpr std::size_t longestCode = 77;
constexpr char escape = 0x1B;

// The letter and digit that the user writes, the byte behind the escape, and the columns in print.
// The width has to match what ReadImprint prints: 0x13 is a date of 10 characters and 3 spaces, so
// 13.
struct Item {
    char letter;
    int selector;
    char code;
    int width;
};
constexpr Item items[] = {{'D', 1, 0x10, 8},  {'D', 2, 0x11, 10}, {'D', 3, 0x12, 8},
                          {'D', 4, 0x13, 13}, {'T', 1, 0x20, 5},  {'T', 2, 0x21, 8}};

class Encoder {
  public:
    Encoder(std::string_view text, const ImprintCounter& counter) : rest_(text), counter_(counter) {}

    ImprintCode Run() {
        while (!rest_.empty()) {
            const char letter = Take();
            // Only the first plain "#" counts. Behind any counter it is an ordinary character.
            if (letter == '#' && !hasCounter_)
                PutCounter(0, false);
            else if (letter == '%')
                PutField();
            else
                Put(letter);
        }
        // Columns don't limit this: 71 letters and "%1#" fill 72 columns, but the counter takes 10
        // bytes, which makes 81.
        Check(code_.text.size() <= longestCode);
        return code_;
    }

  private:
    static void Check(bool isValid) {
        if (!isValid) throw error::ImprintInvalid;
    }

    char Take() {
        Check(!rest_.empty());
        const char letter = rest_.front();
        rest_.remove_prefix(1);
        return letter;
    }

    void Widen(int width) { Check((width_ += width) <= columns); }

    void Put(char letter) {
        // Control characters are refused, so an escape in the code can't come from the user's
        // text. Bytes from 0x80 fail too, whether char is signed or not.
        Check(letter >= 0x20 && letter != 0x60 && letter < 0x7F);
        Widen(1);
        code_.text += letter;
    }

    void PutField() {
        char letter = Take();
        if (letter == '%') return Put('%');
        const bool hasZeros = letter == '0';
        if (hasZeros) letter = Take();
        int number = -1;
        if (letter >= '0' && letter <= '9') {
            number = letter - '0';
            letter = Take();
        }
        if (letter == '#') {
            // "%0#" and "%00#" mean all seven digits with zeros. "%#" and "%8#" are refused.
            Check(number <= mostDigits && (number >= 0 || hasZeros));
            Check(number <= 0 || counter_.hasDigits);
            return PutCounter(number, hasZeros);
        }
        Check(!hasZeros);
        // Without a digit the number is -1, which no row has, so "%D" is refused.
        for (const Item& item : items)
            if (item.letter == letter && item.selector == number) return PutClock(item);
        Check(false);
    }

    void PutClock(const Item& item) {
        Check(++count_ <= mostItems);
        Widen(item.width);
        code_.text += {escape, item.code};
        code_.hasClock = true;
    }

    // A second counter is told apart by a "#" before it.
    void PutCounter(int digits, bool hasZeros) {
        Check(++count_ <= mostItems);
        if (std::exchange(hasCounter_, true)) Put('#');
        code_.digits = digits <= 0 ? mostDigits : digits;
        Widen(code_.digits);
        // The scanner gets seven digits however few are printed: 42 becomes "0000042", and
        // 12345678 loses its first digit.
        const std::string value = std::string(mostDigits, '0') + std::to_string(counter_.start);
        code_.text += {escape, static_cast<char>(hasZeros)};
        code_.text += value.substr(value.size() - mostDigits);
        code_.text += static_cast<char>('0' + counter_.step);
    }

    std::string_view rest_;
    const ImprintCounter counter_;
    ImprintCode code_;
    int width_ = 0;  // in print
    int count_ = 0;  // of counters, dates and times
    bool hasCounter_ = false;
};

}  // namespace

ImprintCode EncodeImprint(std::string_view text, const ImprintCounter& counter) {
    return Encoder(text, counter).Run();
}

std::string ReadImprint(const ImprintCode& code, const SYSTEMTIME& time) {
    std::string line;
    const auto print = [&](const char* format, auto... numbers) {
        char text[24];
        std::snprintf(text, sizeof text, format, static_cast<unsigned>(numbers)...);
        line += text;
    };
    for (std::size_t at = 0; at < code.text.size(); ++at) {
        if (code.text[at] != escape) {
            line += code.text[at];
            continue;
        }
        const char kind = code.text[++at];
        switch (kind) {
            case 0x10: print("%02u/%02u/%02u", time.wMonth, time.wDay, time.wYear % 100); break;
            case 0x11: print("%02u/%02u/%u", time.wMonth, time.wDay, time.wYear); break;
            case 0x12: print("%02u/%02u/%02u", time.wYear % 100, time.wMonth, time.wDay); break;
            case 0x13: print("%u-%02u-%02u   ", time.wYear, time.wMonth, time.wDay); break;
            case 0x20: print("%02u:%02u", time.wHour, time.wMinute); break;
            case 0x21: print("%02u:%02u:%02u", time.wHour, time.wMinute, time.wSecond); break;
            default: {  // the counter, and how it goes on
                std::string number = code.text.substr(at + 1, mostDigits);
                // Now at the step, which the loop then passes.
                at += mostDigits + 1;
                number.erase(0, static_cast<std::size_t>(mostDigits - code.digits));
                // With 5 digits "0000042" has become "00042", printed as "   42" unless zeros are
                // wanted. The last digit is spared, so a counter of 0 still shows "0".
                const std::size_t zeros = std::min(number.find_first_not_of('0'), number.size() - 1);
                if (kind == 0) std::fill_n(number.begin(), zeros, ' ');
                line += number;
            }
        }
    }
    return line;
}
