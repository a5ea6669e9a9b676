// The line of magnetic ink on cheques, and the pocket that a cheque goes to by it.
#include <algorithm>

#include "drivers/brisca/plover/driver.h"

using namespace brisca;

namespace {

// Values of the BarType tag. anyFont switches on both readers in DefineChequeReader, and
// SendChequeLine then has to tell from the text which font it was.
constexpr TagLong anyFont = 0, e13b = 19, cmc7 = 20;
// The order counts: for a rule with ranges, the first two are one pair of bounds and the last two
// the other.
constexpr const char* sorterTexts[] = {"FlapperControlString1", "FlapperControlString2",
                                       "FlapperControlString3", "FlapperControlString4"};

}  // namespace

bool PloverDriverC::ReadsChequeLine() {
    return GetTagLong(tag::Barcode) && (GetTagLong("BarAutoReadFront") || GetTagLong("BarAutoReadBack"));
}

// One of the three is enough, as each of them can send a sheet to a pocket of its own.
bool PloverDriverC::Sorts() {
    return GetTagLong("FlapperControlEnable") || GetTagLong("MICRReadErrorEnable") ||
           GetTagLong("MICRDigitCheckEnable");
}

void PloverDriverC::DefineChequeReader() {
    const auto units = [&](const char* name) {
        return static_cast<std::uint32_t>(Dots(GetTagLong(name), unitsPerInch));
    };
    // BarType may hold several fonts, so the whole list is searched and not just its first entry.
    const std::vector<TagLong> fonts = GetTag(tag::BarType).GetLongs();
    const auto reads = [&](TagLong font) {
        return std::ranges::count(fonts, font) != 0 || std::ranges::count(fonts, anyFont) != 0;
    };
    DefineScanModeDataMICR page;
    // 0 reads the front and 1 the back. When both sides are switched on, the front wins.
    page.FrontBack = !GetTagLong("BarAutoReadFront");
    page.MICRSpace = GetTagLong("BarSpaceEnable") != 0;
    page.E13B = reads(e13b);
    page.CMC7 = reads(cmc7);
    // The two flags add up to 0, 1 or 2.
    page.NumberCodes = page.E13B + page.CMC7;
    // Without a search area the page keeps the positions it was constructed with, and AreaValid
    // isn't set.
    if (GetTagLong("BarSearchArea")) {
        page.AreaValid = 1;
        page.DecodeStartPositionXaxis = units("BarSearchX");
        page.DecodeEndPositionXaxis = units("BarSearchXEnd");
        page.DecodeStartPositionYaxis = units("BarSearchY");
        page.DecodeEndPositionYaxis = units("BarSearchYEnd");
    }
    device_.DefineScanMode(page);
}

void PloverDriverC::DefineSorter() {
    const auto get = [&](const char* name) { return static_cast<std::uint32_t>(GetTagLong(name)); };
    DefineScanModeDataFlapperControl page;
    page.ToPocket = 1;
    if (get("MICRReadErrorEnable")) {
        page.ReadErrorEnable = 1;
        page.ReadErrorPocket = get("MICRReadErrorPocket");
    }
    if (get("MICRDigitCheckEnable")) {
        page.DigitCheckEnable = 1;
        page.DigitCheckPocket = get("MICRDigitCheckPocket");
        page.DigitCheckStartChar = get("MICRDigitCheckStartChar");
        page.DigitCheckEndChar = get("MICRDigitCheckEndChar");
        page.DigitCheckEndPos = get("MICRDigitCheckNum");
    }
    if (get("FlapperControlEnable")) {
        page.RuleEnable = 1;
        page.RulePocket = get("FlapperOutputPocket");
        // Sheets that the rule doesn't pick need the other pocket: a rule for pocket 2 leaves them
        // pocket 1, and a rule for pocket 1 sends them to 2.
        page.ToPocket = page.RulePocket == 1 ? 2 : 1;
        page.ConfigValue = get("FlapperControl");
        page.RuleStartPosSel = get("FlapperControlStartSel");
        page.RuleStartPos = get("FlapperControlStartPosition");
        page.RuleStartChar = get("FlapperControlStartPosChar");
        page.RuleEndPosSel = get("FlapperControlEndSel");
        page.RuleEndLen = GetComparedLength();
        page.RuleEndChar = get("FlapperControlEndPosChar");
        // The size of the field is the limit, so texts that don't fit end in an error and aren't
        // cut.
        page.Str = GetSorterTexts(page.Str.size());
    }
    device_.DefineScanMode(page);
}

// What shall be equal to a value has its length.
std::uint32_t PloverDriverC::GetComparedLength() {
    constexpr TagLong equalTo = 1;
    if (GetTagLong("FlapperControl") != equalTo)
        return static_cast<std::uint32_t>(GetTagLong("FlapperControlLength"));
    // Starts at 1, so that the length isn't 0 even when no text is set. "103" and "1060" give 4.
    std::size_t longest = 1;
    for (const char* text : sorterTexts) longest = std::max(longest, GetTagByName(text).GetAscii().size());
    return static_cast<std::uint32_t>(longest);
}

// Those that the rule compares with, one after the other, each with its end.
std::string PloverDriverC::GetSorterTexts(std::size_t longest) {
    // Greater and Less aren't named in the switch below: they take its default branch and compare
    // with the first text alone.
    enum Rule { EqualToAny = 1, Greater, Less, Between };  // the last one has two pairs
    std::vector<std::string> values;
    for (const char* text : sorterTexts) values.push_back(GetTagByName(text).GetAscii());
    const auto isPair = [&](std::size_t first) {
        return !values[first].empty() && !values[first + 1].empty();
    };
    switch (GetTagLong("FlapperControl")) {
        // Closes the gaps, so that "", "12", "", "7" becomes "12", "7".
        case EqualToAny: std::erase(values, ""); break;
        case Between:
            // The second pair has to be looked at first, because dropping the first one moves it
            // to the front. If only the second is complete, it ends up at 0 and 1. If neither is,
            // nothing remains and the check below throws.
            if (!isPair(2)) values.resize(2);
            if (!isPair(0)) values.erase(values.begin(), values.begin() + 2);
            break;
        default: values.resize(1);
    }
    if (values.empty() || values.front().empty()) throw error::NothingToSortBy;
    // Four texts are sent whatever the rule, the unused ones empty. "103" and "106" make 4 + 4 + 1
    // + 1 = 10 bytes with their ends, and it is this sum that must fit.
    values.resize(std::size(sorterTexts));
    std::string texts;
    for (const std::string& value : values) texts += value + '\0';
    if (texts.size() > longest) throw error::SorterTextsTooLong;
    return texts;
}

// Applications look for it under both numbers. A page that has none says so, or it would have that of the one before.
void PloverDriverC::SendChequeLine(bool isFront) {
    std::string line;
    if (isFront && ReadsChequeLine()) {
        MICRreadCDBData data;
        device_.ReadData(ChequeLine, data);
        // Cut to the length that the scanner reports; a length beyond the end of the text just
        // takes all of it.
        if (data.MICR) line = data.String.Text().substr(0, data.Length);
        LogChequeLine(line);
    }
    // Written for backs and unread fronts as well, with an empty line. The type below is set only
    // when there is a line.
    PutTag(tag::ChequeLine, line);
    PutTag(tag::BarcodeText, line);
    if (line.empty()) return;
    const TagLong font = GetTagLong(tag::BarType);
    // With any font allowed, a '>' in the line settles it as CMC7. Without one, the type is
    // reported as anyFont and not as E13B.
    const bool isKnownByItsMarks = font == anyFont && line.find('>') != std::string::npos;  // E13B has none
    PutTag(tag::BarcodeType, static_cast<LONG>(isKnownByItsMarks ? cmc7 : font));
}
