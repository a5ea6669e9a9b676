#include "sim/codes.h"

#include <array>
#include <string_view>

#include "imaging/patch_codes.h"

namespace sim {

namespace {

// Each character is five bars with four gaps. Of the bars two are wide, in the pattern of its column; of the
// gaps one, by its row. The last four characters have three wide gaps and no wide bar.
constexpr std::array<std::string_view, 10> barPatterns = {"10001", "01001", "11000", "00101", "10100",
                                                          "01100", "00011", "10010", "01010", "00110"};
constexpr std::array<std::string_view, 4> rows = {"1234567890", "ABCDEFGHIJ", "KLMNOPQRST", "UVWXYZ-. *"};
constexpr std::array<std::string_view, 4> rowGaps = {"0100", "0010", "0001", "1000"};
constexpr std::string_view signs = "$/+%";
constexpr std::array<std::string_view, 4> signGaps = {"1110", "1101", "1011", "0111"};

void Append(std::vector<Bar>& code, std::string_view bars, std::string_view gaps) {
    for (std::size_t i = 0; i < bars.size(); ++i) {
        code.push_back({true, bars[i] == '1'});
        code.push_back({false, i < gaps.size() && gaps[i] == '1'});  // the last one parts the characters
    }
}

}  // namespace

std::vector<Bar> Code39(const std::string& text) {
    std::vector<Bar> code;
    for (const char character : '*' + text + '*') {
        for (std::size_t row = 0; row < rows.size(); ++row)
            if (const auto column = rows[row].find(character); column != std::string_view::npos)
                Append(code, barPatterns[column], rowGaps[row]);
        if (const auto sign = signs.find(character); sign != std::string_view::npos)
            Append(code, "00000", signGaps[sign]);
    }
    return code;
}

std::vector<Bar> PatchCode(const std::string& kind) {
    std::vector<Bar> code;
    for (const PatchPattern& pattern : patchPatterns)
        if (kind == std::string(1, pattern.letter)) Append(code, pattern.wideBars, "");
    return code;
}

}  // namespace sim
