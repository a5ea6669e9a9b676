// What a driver sends before it scans: windows, tables and a page for each subject.
#include <algorithm>

#include "sim/profiles/brisca.h"

namespace sim {

namespace {

// Four zero bytes, the page's code and its length.
constexpr std::size_t pageHeader = 6;

constexpr int frontTones = 0x8200, backTones = 0xC200;

// True for an empty stretch as well, which CheckImprint relies on when the text fills its whole
// field.
bool IsZero(std::span<const std::uint8_t> bytes) {
    return std::ranges::all_of(bytes, [](int byte) { return byte == 0; });
}

}  // namespace

void BriscaScanner::SetWindow(Command& command) {
    constexpr std::size_t length = 52;
    command.ExpectData(command.ThreeBytes(6), length);
    const Fields& data = command.sent;
    // The 52 bytes are a header of eight and one window of 44. The places used here count from the
    // start of the header.
    Require(data.Word(6) == 44, "a window has 44 bytes");
    InRange("the window", data.Byte(8), 0, 1);
    OneOf("the resolution", data.Word(10), {100, 150, 200, 240, 300, 400, 600});
    Require(data.Word(12) == data.Word(10), "the resolutions differ");
    OneOf("the image composition", data.Byte(33), {2, 5});
    Require(data.Byte(34) == 8, "a sample has 8 bits");
    Require(IsZero(data.Bytes().subspan(30, 3)) && IsZero(data.Bytes().subspan(35)),
            "tone, halftone and compression aren't the scanner's");

    // From the host's unit to the simulator's: 600 with a unit of 300 is two inches. The product
    // is made in 64 bits because it can exceed 32. As this happens now, a later MODE SELECT leaves
    // the window as it is.
    const auto measure = [&](std::size_t at) {
        return static_cast<int>(std::int64_t{data.Dword(at)} * unitsPerInch / unit_);
    };
    Window window{.xResolution = data.Word(10),
                  .yResolution = data.Word(12),
                  .left = measure(14),
                  .top = measure(18),
                  .width = measure(22),
                  .length = measure(26),
                  .kind = data.Byte(33) == 5 ? ImageKind::Colour : ImageKind::Grey};
    InRange("the right edge", window.left + window.width, 1, model_.widest);
    InRange("the lower edge", window.top + window.length, 1, model_.longest);
    // Stored after the checks, so a refused window leaves the one before in place.
    windows_[data.Byte(8)] = window;
}

// --- A page for each subject ---

void BriscaScanner::DefineScanMode(Command& command) {
    if (command.Byte(1) != 0x10) Refuse(sense::InvalidCommandField, "DEFINE SCAN MODE wants the PF bit");
    const Fields& data = command.sent;
    // Whole lengths, with the header. The page itself tells its length without it, so the sorter's
    // 168 bytes announce 162.
    static constexpr struct {
        int code;
        std::size_t length;
    } pages[] = {{Addons, 20}, {Batch, 20},  {Imprint, 90}, {Colours, 20},
                 {Clock, 20},  {Cheque, 24}, {Sorter, 168}};
    const auto* page = std::ranges::find(pages, data.Byte(4), [](auto& row) { return row.code; });
    if (page == std::end(pages))
        Refuse(sense::InvalidParameter, "there is no scan mode page " + std::to_string(data.Byte(4)));
    command.ExpectData(command.Byte(4), page->length);
    Require(data.Dword(0) == 0, "the header isn't zero");
    Require(data.Byte(5) == static_cast<int>(page->length - pageHeader), "the page length is wrong");
    CheckScanMode(page->code, data);
    // Kept only after CheckScanMode has passed it. The methods that scan and sort take their bytes
    // from here without checking them again.
    modes_[page->code].assign(data.Bytes().begin(), data.Bytes().end());
    // A new batch page ends the stop, and Position loads sheets again.
    if (page->code == Batch) isStopped_ = false;
}

void BriscaScanner::CheckScanMode(int page, const Fields& data) {
    switch (page) {
        case Addons: {
            // One mask for each byte of the page. Behind the header, bytes 6 to 9 have bits to
            // set: imprinter, double feeds, reader and sorter.
            constexpr std::uint8_t masks[] = {0, 0, 0, 0, 0xFF, 0xFF, 0x01, 0x03, 0x04, 0x01,
                                              0, 0, 0, 0, 0,    0,    0,    0,    0,    0};
            CheckBits(data, masks, sense::InvalidParameter, "the add-on page");
            Require(!data.Byte(6) || hasImprinter_, "there is no imprinter");
            return Require(!data.Byte(9) || data.Byte(8), "sheets are sorted by a line that nobody reads");
        }
        case Batch:
            OneOf("the scan side", data.Byte(6), {0, 2});
            Require(data.Byte(7) == 1, "byte 7 of the scan page is 1");
            CheckBits(data.Bytes().subspan(10, 2), std::array<std::uint8_t, 2>{0xE0, 0},
                      sense::InvalidParameter, "the scan page");
            // At most one inch, in the unit that is set at this moment.
            return InRange("the margin", data.Word(15), 0, unit_);
        case Colours:
            InRange("the edge emphasis", data.Byte(7), 0, 5);
            // The first of each pair is for the front, the second for the back, as Photograph
            // reads them.
            for (const std::size_t colour : {11, 12, 13, 14}) InRange("the colour", data.Byte(colour), 0, 3);
            for (const std::size_t filter : {15, 16}) InRange("the filter", data.Byte(filter), 0, 1);
            for (const std::size_t side : {0, 1})
                Require(!data.Byte(11 + side) || !data.Byte(13 + side), "a colour is dropped and emphasised");
            return;
        case Clock:
            InRange("the year", data.Word(6), 2000, 2099);
            InRange("the month", data.Byte(8), 1, 12);
            InRange("the day", data.Byte(9), 1, 31);
            InRange("the hour", data.Byte(10), 0, 23);
            InRange("the minute", data.Byte(11), 0, 59);
            // 60 allows for a leap second.
            return InRange("the second", data.Byte(12), 0, 60);
        case Imprint: return CheckImprint(data);
        case Cheque: return CheckChequeLine(data);
        case Sorter: return CheckSorter(data);
    }
}

void BriscaScanner::CheckImprint(const Fields& data) {
    Require(hasImprinter_, "there is no imprinter");
    const auto text = data.Bytes().subspan(pageHeader, 64);
    const auto end = std::ranges::find(text, 0);
    // Printing stops at the first zero, so anything behind it would be lost without a word.
    Require(IsZero({end, text.end()}), "something stands behind the end of the imprint");
    int brackets = 0;
    for (auto at = text.begin(); at != end; ++at) {
        // Steps on to the letter behind the backslash, which then has to pass the check of letters
        // too. Print takes that letter without looking for the end.
        if (*at == '\\' && ++at == end) Refuse(sense::InvalidParameter, "the imprint ends with a backslash");
        if (*at == '[' && at[-1] != '\\') ++brackets;
        Require(*at >= 0x1C && *at < 0x80, "the imprinter has no such letter");
    }
    Require(brackets <= 1, "there is one counter only");
    InRange("the place of the imprint", data.Word(70), 0, model_.widest);
    InRange("the place of the imprint", data.Word(72), 0, model_.longest);
    InRange("the turn of the letters", data.Byte(75) & 15, 0, 3);
    OneOf("the order of the letters", data.Byte(76), {0, 1});
    OneOf("when to count", data.Byte(77), {0, 1});
    InRange("the step of the counter", data.Byte(78), 0, 99);
}

void BriscaScanner::CheckChequeLine(const Fields& data) {
    const int fonts = (data.Byte(20) != 0) + (data.Byte(22) != 0);
    // One font or two, and byte 19 must say the same number.
    Require(data.Byte(19) == fonts && fonts > 0, "the count of fonts is wrong");
    // Without this bit no area is given and its bounds aren't looked at.
    if (!(data.Byte(6) & 0x02)) return;
    Require(data.Word(8) < data.Word(10) && data.Word(12) < data.Word(14), "the area to read is empty");
}

void BriscaScanner::CheckSorter(const Fields& data) {
    const auto pocket = [&](std::size_t at) { InRange("the pocket", data.Byte(at), 1, 2); };
    Require(data.Byte(6) == 2, "the sorter has the mode 2");
    pocket(8);
    // Bytes 10, 12 and 22 are switches. What belongs to one is checked only if it is on, just as
    // ChoosePocket uses it only then.
    if (data.Byte(10)) pocket(11);
    if (data.Byte(12)) pocket(13);
    if (!data.Byte(22)) return;
    pocket(23);
    InRange("the rule", data.Byte(24) & 15, 1, 4);
    InRange("how the stretch begins", data.Byte(25), 0, 1);
    InRange("how the stretch ends", data.Byte(29), 0, 1);
    InRange("where the stretch begins", data.Word(27), 0, 69);
    // A length counts only if the stretch isn't ended by a mark.
    if (!data.Byte(29)) InRange("the length of the stretch", data.Word(31), 1, 70);
    // The first text begins at byte 34. Greater and Less compare with this one alone, so it can't
    // be empty.
    Require(data.Byte(34) != 0, "there is nothing to compare with");
    Require(data.Byte(167) == 0, "the last text has no end");
}

void BriscaScanner::GetScanMode(Command& command) {
    if (command.Byte(2) != Imprint) Refuse(sense::InvalidCommandField, "only the imprint can be read back");
    const auto sent = modes_.find(Imprint);
    if (sent == modes_.end()) Refuse(sense::WrongOrder, "there is no imprint yet");
    // A copy, because byte 0 gets the length for the reply only: 89 for the page of 90 bytes. The
    // text holds the counter as Print has left it.
    std::vector<std::uint8_t> page = sent->second;
    page[0] = static_cast<std::uint8_t>(page.size() - 1);
    command.Give(page, command.Byte(4));
}

// --- Tables ---

void BriscaScanner::Send(Command& command) {
    constexpr int tones = 0x03, panel = 0x84, service = 0x8C;
    const std::size_t announced = command.ThreeBytes(6);
    // Matters for the tone tables only, where it tells the side.
    const int whose = command.Word(4);
    switch (command.Byte(2)) {
        case tones:
            // One entry for each value that a sample of 8 bits can have.
            command.ExpectData(announced, 256);
            if (whose != frontTones && whose != backTones)
                Refuse(sense::InvalidCommandField, "there is a tone table for each side only");
            tones_[whose == backTones].assign(command.sent.Bytes().begin(), command.sent.Bytes().end());
            return;
        case panel: command.ExpectData(announced, panel_.size()); return TakePanel(command.sent);
        case service: command.ExpectData(announced, service_.size()); return TakeService(command.sent);
        default: Refuse(sense::InvalidCommandField, "there is no such data to be sent");
    }
}

}  // namespace sim
