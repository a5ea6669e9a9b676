// What is printed on each document: a text in the scanner's own letters, or a bitmap of 24 dots across.
#include <cstring>

#include "engines/badger/korvel.h"
#include "platform/drawing/gdi.h"
#include "platform/system/files.h"
#include "platform/system/resources.h"

using namespace korvel;

namespace {

constexpr std::size_t mostPrint = 8192, headerBytes = 4, columnBytes = 3;
enum PrintKind { PrintBitmap = 0, PrintText = 5 };

// The letters stand side by side in font.png, so many columns each.
constexpr char letters[] = "0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZ";
constexpr std::uint8_t columns[] = {12, 8,  11, 11, 11, 11, 11, 11, 11, 11, 17, 17, 20, 18, 17, 17, 20, 17,
                                    2,  14, 18, 15, 20, 18, 21, 18, 21, 19, 18, 20, 17, 19, 24, 21, 20, 18};
static_assert(std::size(letters) == std::size(columns) + 1);
constexpr std::size_t blankColumns = 14;

// The lowest bit of a column's first byte is its uppermost dot.
std::vector<std::uint8_t> DrawLetter(char letter) {
    if (letter == ' ') return std::vector<std::uint8_t>(blankColumns * columnBytes);
    const char* found = letter ? std::strchr(letters, letter) : nullptr;
    const auto font = FindPicture(ModuleFromAddress(&scanner), RT_BITMAP, "IMPRINT_FONT");
    if (!found || !font) return {};
    const auto number = found - letters;
    const std::size_t first = std::accumulate(columns, columns + number, std::size_t{0});
    std::vector<std::uint8_t> dots(columns[number] * columnBytes);
    for (std::size_t x = 0; x < columns[number]; ++x) {
        for (std::size_t y = 0; y < 8 * columnBytes; ++y) {
            const std::uint32_t pixel = font->pixels[y * static_cast<std::size_t>(font->width) + first + x];
            if ((pixel & 0xFF) < 128) dots[x * columnBytes + y / 8] |= static_cast<std::uint8_t>(1 << y % 8);
        }
    }
    return dots;
}

std::vector<std::uint8_t> DrawText(const std::string& text) {
    constexpr std::size_t start = 84;
    std::vector<std::uint8_t> print(start);
    for (const char letter : text) {
        const std::vector<std::uint8_t> dots = DrawLetter(letter);
        if (print.size() + dots.size() > mostPrint) break;
        print.insert(print.end(), dots.begin(), dots.end());
    }
    SetWord(print, 0, PrintText);
    SetWord(print, 2, static_cast<int>(print.size()));
    print.resize(print.size() + headerBytes);
    return print;
}

std::uint8_t Reversed(std::uint8_t byte) {
    int result = 0;
    for (int bit = 0; bit < 8; ++bit) result = result << 1 | (byte >> bit & 1);
    return static_cast<std::uint8_t>(result);
}

// Each row of the bitmap is a column of the print; its fourth byte only fills it up.
std::vector<std::uint8_t> ReadBitmap(const std::string& file) {
    constexpr std::size_t header = 62, rowBytes = 4;
    const auto content = file.empty() ? std::nullopt : ReadWholeFile(file);
    if (!content || content->size() < header) throw Failure{FileProblem};
    BITMAPFILEHEADER description;
    std::memcpy(&description, content->data(), sizeof description);
    if (description.bfType != BITMAPFILEHEADER().bfType || description.bfOffBits > content->size())
        throw Failure{FileProblem};
    std::vector<std::uint8_t> print(headerBytes);
    const std::string dots = content->substr(description.bfOffBits, mostPrint);
    for (std::size_t i = 0; i < dots.size(); ++i)
        if (i % rowBytes != rowBytes - 1) print.push_back(Reversed(static_cast<std::uint8_t>(dots[i])));
    SetWord(print, 0, PrintBitmap);
    SetWord(print, 2, static_cast<int>(print.size() - headerBytes));
    return print;
}

}  // namespace

// Until told otherwise, this holds for all scans to come, whatever the profile says.
void Korvel::SetImprint(std::optional<std::string> text) {
    hasOwnImprint_ = true;
    imprintText_ = std::move(text);
}

void Korvel::PrepareImprinter() {
    device.Send(WakeImprinter, {}, WakeImprinterFailed);
    device.WaitUntilReady();
    if (device.ReadStatus().states & ImprinterNotReady) throw Failure{ImprinterIsNotReady};
    std::optional<std::string> text = imprintText_;
    if (!hasOwnImprint_ && setup_.Get(Acquisition::PrintsText)) text = setup_.printText;
    device.Send(korvel::SetImprint, text ? DrawText(*text) : ReadBitmap(setup_.printFile), ImprintFailed);
    device.WaitUntilReady();
}
