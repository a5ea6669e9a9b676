// What is printed on each sheet. Users write "Paid <MDY> No. <C5>"; the scanner wants "Paid \MDY No. [00123]" and counts
// on by itself what stands in brackets.
#include <algorithm>

#include "drivers/brisca/plover/driver.h"
#include "kit/module/text.h"
#include "platform/system/text.h"
#include "platform/system/time.h"
#include "platform/window/dialog.h"
#include "runtime/lw1.h"

using namespace brisca;

namespace {

constexpr TagLong countsEachPage = 3;

struct Token {
    std::string_view name, text;
    int width;  // in print
};
constexpr Token tokens[] = {
    {"TIME", "\\TIME", 8}, {"MDY", "\\MDY", 10}, {"DMY", "\\DMY", 10}, {"YMD", "\\YMD", 10},
    {"U", "\x1C", 1},      {"D", "\x1D", 1},     {"R", "\x1E", 1},     {"L", "\x1F", 1},
};

// "C5": a counter of five digits. 0: it is none.
int CounterDigits(std::string_view token) {
    if (token == "C") return 9;
    const bool isCounter = token.size() == 2 && token[0] == 'C' && token[1] >= '1' && token[1] <= '9';
    return isCounter ? token[1] - '0' : 0;
}

std::string LastDigits(TagLong counter, int digits) {
    const std::string text = std::string(9, '0') + std::to_string(counter);
    return text.substr(text.size() - static_cast<std::size_t>(digits));
}

}  // namespace

bool PloverDriverC::Prints() {
    return features_.hasImprinter && GetTagLong("EndorserPrintType") &&
           !GetTag(tag::ImprintText).GetAscii().empty();
}

PloverDriverC::Imprint PloverDriverC::MakeImprint(const std::string& text, TagLong counter) {
    constexpr std::size_t longestText = 64;
    constexpr int japanese = 0x11, primaryLanguage = 0x3FF;
    const TagLong letters = GetTagLong("EndorserBackSlashChar");
    const bool hasYen = letters == 2 || (letters == 0 && (LW1_GetLanguageId() & primaryLanguage) == japanese);
    Imprint imprint;
    int width = 0, counters = 0;
    bool isWrong = false;
    for (std::size_t i = 0; i < text.size(); ++i) {
        const auto letter = static_cast<unsigned char>(text[i]);
        if (letter < 32 || letter >= 127) {
            isWrong = true;
            continue;
        }
        const std::size_t end = letter == '<' ? text.find('>', i) : std::string::npos;
        const std::string_view name =
            end == std::string::npos ? "" : std::string_view(text).substr(i + 1, end - i - 1);
        const auto* token = std::ranges::find(tokens, name, &Token::name);
        if (const int digits = CounterDigits(name)) {
            imprint.text += '[' + LastDigits(counter, digits) + ']';
            width += digits;
            isWrong = isWrong || ++counters > 1;
            i = end;
        } else if (token != std::end(tokens)) {
            imprint.text += token->text;
            width += token->width;
            i = end;
        } else {
            if (letter == '\\')
                imprint.text += hasYen ? "\x7F" : "\\\\";
            else
                imprint.text +=
                    letter == '[' || letter == ']' ? std::string{'\\', text[i]} : std::string(1, text[i]);
            ++width;
        }
    }
    const int widest = GetTagLong("EndorserSmallFont") ? 48 : 32;
    if (isWrong)
        imprint.fault = Imprint::WrongFormat;
    else if (width > widest || imprint.text.size() > longestText)
        imprint.fault = Imprint::TooLong;
    return imprint;
}

bool PloverDriverC::CheckImprint(const std::string& text, HWND owner) {
    const Imprint imprint = MakeImprint(text, GetTagLong(tag::ImprintCounter));
    if (imprint.fault == Imprint::None) return true;
    const char* fault = imprint.fault == Imprint::WrongFormat ? "Wrong Format" : "String too long";
    MessageBox(owner, Localised(fault).c_str(), "", MB_OK | MB_ICONWARNING);
    return false;
}

void PloverDriverC::DefineImprint(TagLong counter) {
    const auto get = [&](const char* name) { return static_cast<std::uint32_t>(GetTagLong(name)); };
    const auto units = [&](const char* name) {
        return get(name) * unitsPerInch * 10 / 254;
    };  // from millimetres
    SYSTEMTIME now;
    GetLocalTime(&now);
    DefineScanModeDateData clock;
    clock.Year = now.wYear;
    clock.Month = now.wMonth;
    clock.Day = now.wDay;
    clock.Hour = now.wHour;
    clock.Minute = now.wMinute;
    clock.Second = now.wSecond;
    device_.DefineScanMode(clock);

    DefineScanModeDataAddonImprinter page;
    page.String = MakeImprint(GetTag(tag::ImprintText).GetAscii(), counter).text;
    page.XoffsetPrintPosition = units("EndorserXOffset");
    page.YoffsetPrintPosition = units("EndorserYOffset");
    page.Font = get("EndorserSmallFont");
    page.Format = get("EndorserAddonType");
    page.CharacterRotation = get("EndorserOrientation") - 1;
    page.PrintOrderStrings = get("EndorserCharacterOrder");
    page.CountupTimingCounter = get("EndorserIncReason") != countsEachPage;
    page.CountupAmountCounter = get("EndorserIncStep");
    device_.DefineScanMode(page);
}

// What now stands on the sheet.
void PloverDriverC::SendImprint() {
    if (!Prints()) return;
    ImprinterReadCDBData printed;
    device_.SendCmdReadBlock(scsi::ReadCDB(ImprintedText, static_cast<int>(printed.GetLength())), printed);
    PutTag(tag::LastImprint, std::string(printed.String.Text().substr(0, printed.String.Text().find('\0'))));

    const TagLong step =
        GetTagLong("EndorserIncReason") == countsEachPage ? GetTagLong("EndorserIncStep") : 0;
    const TagLong now = nextImprint_ >= 0 ? nextImprint_.load() : GetTagLong(tag::ImprintCounter);
    nextImprint_ = (now + step) % 1'000'000'000;
}
