/*
 * Cuts a line of magnetic ink into account, routing, check and amount, and returns them behind the
 * whole line, in the same order for both fonts. A field is found by counting marks and then
 * reading on while the characters are allowed. A missing mark or field gives an empty value, not a
 * failure.
 */
#include "scanengine/lynx/micr.h"

#include <algorithm>

#include "platform/system/ini_file.h"

namespace {

constexpr char digits[] = "0123456789";
constexpr char numberCharacters[] = " 0123456789";
constexpr char accountCharacters[] = " -=0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZ";

// What follows the `count`-th mark, as far as it consists of the allowed characters.
std::string Field(const std::string& text, char mark, int count, const char* allowed = numberCharacters) {
    std::size_t start = 0;
    for (; count > 0; --count) {
        start = text.find(mark, start);
        if (start == text.npos) return {};
        ++start;
    }
    // When all the rest is allowed, the search gives npos, and the huge length takes everything up
    // to the end.
    return std::string(TrimBlanks(text.substr(start, text.find_first_not_of(allowed, start) - start)));
}

// The line has it in cents.
std::string Amount(std::string cents) {
    if (cents.empty()) return cents;
    // "0000031200" becomes "31200" and then "312.00"; "0000000007" becomes "7", "007" and "0.07".
    // Zeros alone are erased completely and end as "0.00".
    cents.erase(0, std::min(cents.find_first_not_of('0'), cents.size()));
    if (cents.size() < 3) cents.insert(0, 3 - cents.size(), '0');
    return cents.insert(cents.size() - 2, ".");
}

}  // namespace

// E-13B:  <check< :routing: account< ;amount;
// CMC-7:  check:routing;account<amount
std::vector<MicrToken> SplitMicrLine(const MicrLine& line) {
    const std::string& text = line.text;
    if (line.isE13b) {
        return {{TEXT_MICR, text},
                {TEXT_ACCOUNT, Field(text, ':', 2, accountCharacters)},
                {TEXT_ROUTING, Field(text, ':', 1)},
                {TEXT_CHECK, Field(text, '<', 1)},
                {TEXT_AMOUNT, Amount(Field(text, ';', 1))}};
    }
    // The check number has no mark before it, so its count of 0 reads from the start.
    return {{TEXT_MICR, text},
            {TEXT_ACCOUNT, Field(text, ';', 1, accountCharacters)},
            {TEXT_ROUTING, Field(text, ':', 1)},
            {TEXT_CHECK, Field(text, ':', 0)},
            {TEXT_AMOUNT, Amount(Field(text, '<', 1, digits))}};
}
