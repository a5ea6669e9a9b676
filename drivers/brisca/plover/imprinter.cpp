// What is printed on each sheet. Users write "Paid <MDY> No. <C5>"; the scanner wants "Paid \MDY No. [00123]" and counts
// on by itself what stands in brackets.
#include <algorithm>

#include "drivers/brisca/plover/driver.h"
#include "kit/module/text.h"
#include "platform/system/time.h"
#include "platform/window/dialog.h"
#include "runtime/lw1.h"

using namespace brisca;

namespace {

// The value of EndorserIncReason at which the number moves on with each sheet. DefineImprint tells
// the scanner so and OnSheetFed keeps the stored number in step, so both have to test the same
// value.
constexpr TagLong countsEachPage = 3;
constexpr char yen = 0x7F;  // in place of the backslash

// One thing of a text, as the scanner wants it: a letter, the counter, a date.
struct Item {
    std::size_t typed = 1;  // characters that stand for it
    std::string text{};     // empty: the imprinter can't print it
    int width = 1;          // in print
    int digits = 0;         // of the counter; 0: it is none
};

const struct {
    std::string_view typed;
    const char* text;
    int width;
} tokens[] = {
    {"<TIME>", "\\TIME", 8}, {"<MDY>", "\\MDY", 10}, {"<DMY>", "\\DMY", 10}, {"<YMD>", "\\YMD", 10},
    {"<U>", "\x1C", 1},      {"<D>", "\x1D", 1},     {"<R>", "\x1E", 1},     {"<L>", "\x1F", 1},
};

// "<C5>" has five digits, "<C>" all that there are.
int CounterDigits(std::string_view rest) {
    // Nine is also the number of zeros that LastDigits puts in front, so no answer from here asks
    // it for more than it has.
    if (rest.starts_with("<C>")) return 9;
    // The size is tested first because rest[3] is read. "<C0>", "<C12>" and an unfinished "<C" are
    // no counters: they give 0 and are printed letter by letter.
    const bool isCounter =
        rest.size() > 3 && rest.starts_with("<C") && rest[2] >= '1' && rest[2] <= '9' && rest[3] == '>';
    return isCounter ? rest[2] - '0' : 0;
}

std::string LastDigits(TagLong counter, int digits) {
    // With nine zeros in front there is enough to cut from: 42 with five digits becomes
    // "00000000042" and then "00042". A longer number keeps its end, so 123456 becomes "23456".
    const std::string text = std::string(9, '0') + std::to_string(counter);
    return text.substr(text.size() - static_cast<std::size_t>(digits));
}

// What the text begins with.
Item ReadItem(std::string_view rest, TagLong counter, bool hasYen) {
    // The brackets are for the scanner and aren't printed, so "<C5>" with 100 gives the text
    // "[00100]" but a width of 5.
    if (const int digits = CounterDigits(rest))
        return {rest.find('>') + 1, '[' + LastDigits(counter, digits) + ']', digits, digits};
    for (const auto& [typed, text, width] : tokens)
        if (rest.starts_with(typed)) return {typed.size(), text, width};
    // A text that only resembles a token, such as "<X", ends here and goes on as single letters.
    // The rest mustn't be empty, which the loop in MakeImprint sees to.
    switch (const char letter = rest.front()) {
        case '\\': return {.text = hasYen ? std::string(1, yen) : "\\\\"};
        case '[':
        case ']': return {.text = {'\\', letter}};
        // An empty text marks what can't be printed. A letter outside ASCII fails at each of its
        // bytes, and as typed stays 1 the caller still moves on.
        default: return {.text = letter >= ' ' && letter <= '~' ? std::string(1, letter) : ""};
    }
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
    // 2 asks for the yen sign, 0 leaves it to the language, other values keep the backslash. The
    // mask drops the sublanguage: 0x411 & 0x3FF is 0x11.
    const bool hasYen = letters == 2 || (letters == 0 && (LW1_GetLanguageId() & primaryLanguage) == japanese);
    Imprint imprint;
    int width = 0, counters = 0;
    bool isWrong = false;
    for (std::string_view rest = text; !rest.empty();) {
        const Item item = ReadItem(rest, counter, hasYen);
        rest.remove_prefix(item.typed);
        imprint.text += item.text;
        isWrong = isWrong || item.text.empty();
        if (!item.text.empty()) width += item.width;
        if (item.digits == 0) continue;
        isWrong = isWrong || ++counters > 1;
        // This alone is no fault. CheckImprint warns the user of it, while DefineImprint goes on
        // and prints the last digits.
        imprint.losesDigits = std::to_string(counter).size() > static_cast<std::size_t>(item.digits);
    }
    // Two limits hold: the width counts what is seen on paper, longestText what is sent. 33
    // opening brackets in the small font are 33 wide, but as 66 characters they are too long.
    const int widest = GetTagLong("EndorserSmallFont") ? 48 : 32;
    if (isWrong)
        imprint.fault = error::WrongImprint;
    else if (width > widest || imprint.text.size() > longestText)
        imprint.fault = error::ImprintTooLong;
    return imprint;
}

bool PloverDriverC::CheckImprint(const std::string& text, HWND owner) {
    const Imprint imprint = MakeImprint(text, GetTagLong(tag::NextNumber));
    // An empty text has no fault in MakeImprint, so it is asked for first.
    const char* fault = text.empty()                             ? "There is nothing to print. Type a text."
                        : imprint.fault == error::WrongImprint   ? "Wrong Format"
                        : imprint.fault == error::ImprintTooLong ? "String too long"
                        : imprint.losesDigits                    ? "The next number has more digits than are printed."
                                                                 : nullptr;
    if (fault) MessageBox(owner, Localised(fault).c_str(), "", MB_OK | MB_ICONWARNING);
    return !fault;
}

void PloverDriverC::DefineImprint(TagLong counter) {
    const auto get = [&](const char* name) { return static_cast<std::uint32_t>(GetTagLong(name)); };
    const auto units = [&](const char* name) {
        return static_cast<std::uint32_t>(Dots(GetTagLong(name), unitsPerInch));
    };
    const Imprint imprint = MakeImprint(GetTag(tag::ImprintText).GetAscii(), counter);
    if (imprint.fault) throw imprint.fault;  // before paper moves
    SYSTEMTIME now;
    GetLocalTime(&now);
    // The date and time tokens go out as names that the scanner fills in, so it gets the local
    // time along with the text.
    DefineScanModeDateData clock;
    clock.Year = now.wYear;
    clock.Month = now.wMonth;
    clock.Day = now.wDay;
    clock.Hour = now.wHour;
    clock.Minute = now.wMinute;
    clock.Second = now.wSecond;
    device_.DefineScanMode(clock);

    DefineScanModeDataAddonImprinter page;
    page.String = imprint.text;
    page.XoffsetPrintPosition = units("EndorserXOffset");
    page.YoffsetPrintPosition = units("EndorserYOffset");
    page.Font = get("EndorserSmallFont");
    page.Format = get("EndorserAddonType");
    // The setting counts from 1, the scanner from 0.
    page.CharacterRotation = get("EndorserOrientation") - 1;
    page.PrintOrderStrings = get("EndorserCharacterOrder");
    page.CountupTimingCounter = get("EndorserIncReason") != countsEachPage;
    page.CountupAmountCounter = get("EndorserIncStep");
    device_.DefineScanMode(page);
}

// What now stands on the sheet.
void PloverDriverC::ReadImprint() {
    // Cleared first, so that a sheet without an imprint doesn't show the text of the one before.
    printed_.clear();
    if (!Prints()) return;
    ImprinterReadCDBData printed;
    try {
        device_.ReadData(ImprintedText, printed);
    } catch (int) {
        Log("SCSI READ Command ERROR!!!!  -->>  ImprinterDataReadCDB");
        throw;
    }
    // What follows the first NUL is filling. Without a NUL, find gives npos and the whole text
    // stays.
    printed_ = printed.String.Text().substr(0, printed.String.Text().find('\0'));
    std::ranges::replace(printed_, yen, '\\');
}

// Its number is used up, whatever becomes of it, of the scan and of this program.
void PloverDriverC::OnSheetFed() {
    if (!Prints() || GetTagLong("EndorserIncReason") != countsEachPage) return;
    // Nine digits are the most that a counter prints, so it starts again behind 999999999:
    // 999999998 and a step of 5 give 3.
    Numbers().Use((GetTagLong("EndorserIncStart") + GetTagLong("EndorserIncStep")) % 1'000'000'000);
}
