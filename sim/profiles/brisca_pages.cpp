// The way of a sheet: fed, photographed and read, printed on, sorted.
#include <algorithm>
#include <charconv>
#include <cstring>

#include "platform/system/time.h"
#include "sim/profiles/brisca.h"

namespace sim {

namespace {

// Places in the stored pages, header included. The texts to sort by fill bytes 34 to 167, the end
// of a page of 168.
constexpr int imprintText = 6, imprintLength = 64, sortTexts = 34, sortTextsLength = 134;

// Ends at the first zero or after the given length. Data that is too short, such as a page never
// sent, gives an empty text.
std::string TextAt(std::span<const std::uint8_t> data, std::size_t at, std::size_t length) {
    if (data.size() < at + length) return {};
    const auto* text = reinterpret_cast<const char*>(data.data() + at);
    return {text, strnlen(text, length)};
}

// E-13B has its marks first, CMC-7 ends a number with them.
bool IsE13b(const std::string& line) {
    // The cast is needed because std::isdigit is undefined for negative values, which a plain char
    // can have.
    return !line.empty() && !std::isdigit(static_cast<unsigned char>(line.front()));
}

// Numbers by their value, other texts by their letters.
int Compare(std::string a, std::string b) {
    // The shorter number gets zeros in front, so that 7 against 10 is compared as "07" and "10";
    // as plain text 7 would be the greater. Nothing is converted to an integer, so long lines
    // can't overflow. An empty text is no number.
    const auto isNumber = [](const std::string& text) {
        return !text.empty() && text.find_first_not_of("0123456789") == std::string::npos;
    };
    if (isNumber(a) && isNumber(b)) {
        const std::size_t length = std::max(a.size(), b.size());
        a.insert(0, length - a.size(), '0');
        b.insert(0, length - b.size(), '0');
    }
    return a.compare(b);
}

// 7 gives "07"; of a number above 99 only the last two digits remain.
std::string TwoDigits(int number) {
    return {static_cast<char>('0' + number / 10 % 10), static_cast<char>('0' + number % 10)};
}

}  // namespace

void BriscaScanner::Position(Command& command) {
    constexpr int unload = 0, load = 1;
    switch (command.Byte(1) & 7) {
        case unload:
            // A sheet that was scanned is read, printed on, counted and sorted on its way out. One
            // that was loaded but not scanned just goes.
            if (isScanning_) SheetLeaves();
            return Eject();
        case load: break;
        default: Refuse(sense::InvalidCommandField, "sheets can only be loaded and unloaded");
    }
    // Asked before anything moves, so a refused load leaves a scanned sheet where it is. Unloading
    // still works after a stop.
    if (isStopped_) Refuse(sense::WrongOrder, "a sheet is to be fed after the batch was stopped");
    if (isScanning_) SheetLeaves();
    // Has to follow SheetLeaves, which stores the line of the sheet before. From here on
    // GiveChequeLine refuses until the new sheet has passed.
    chequeLine_.reset();
    Feed();
}

// A double feed stops the scanner only if byte 7 of the add-on page asks for it; other troubles
// stop it regardless.
bool BriscaScanner::StopsFor(Trouble trouble) {
    return trouble != Trouble::DoubleFeed || Mode(Addons).Byte(7) != 0;
}

// --- Scanning ---

void BriscaScanner::Scan(Command& command) {
    const std::span<const std::uint8_t> wanted = command.sent.Bytes();
    command.ExpectData(command.Byte(4), wanted.size());
    // The data is a list of window numbers: 0 for the front alone, or 0 and 1 in this order.
    const bool duplex = wanted.size() == 2 && wanted[0] == 0 && wanted[1] == 1;
    if (!duplex && !(wanted.size() == 1 && wanted[0] == 0))
        Refuse(sense::InvalidParameter, "SCAN wants the window 0, or 0 and 1");
    if (!isReady_) Refuse(sense::WrongOrder, "nobody has asked whether the scanner is ready");
    if (!modes_.contains(Batch)) Refuse(sense::WrongOrder, "the scan mode was never defined");
    // CheckScanMode lets byte 6 be 0 or 2, and 2 stands for both sides. The list of windows has to
    // agree with it.
    if (duplex != (Mode(Batch).Byte(6) == 2)) Refuse(sense::WrongOrder, "the scan mode has other sides");
    if (!Loaded() || isScanning_) Refuse(sense::WrongOrder, "no sheet was loaded");

    std::vector<SheetSide> sides{SheetSide::Front};
    if (duplex) sides.push_back(SheetSide::Back);
    for (const SheetSide side : sides) {
        // The comparison serves as index: 0 for the front, 1 for the back. The front comes first,
        // so windows_[0] is known to be set when the back is compared with it.
        const auto& window = windows_[side == SheetSide::Back];
        if (!window) Refuse(sense::WrongOrder, "a window was never set");
        if (window->width != windows_[0]->width || window->length != windows_[0]->length ||
            window->xResolution != windows_[0]->xResolution || window->kind != windows_[0]->kind)
            Refuse(sense::WrongOrder, "both sides come line by line, so they have one size and kind");
    }
    Deliver(sides);
    // Set last, so that if taking the pictures throws, the sheet doesn't count as scanned.
    isScanning_ = true;
}

// What the driver has set for this side, as the simulator's camera wants it. Paper goes along the guide at the left.
Window BriscaScanner::Photograph(const Sheet& sheet, SheetSide side) const {
    const bool isBack = side == SheetSide::Back;
    Window window = *windows_[isBack];
    window.tones = tones_[isBack];
    // Settings for the two sides lie next to each other, the front's first: bytes 11 and 12, 13
    // and 14, 15 and 16.
    const auto colour = [&](std::size_t front) { return Mode(Colours).Byte(front + isBack); };
    window.dropOut = static_cast<DropOut>(colour(11));
    // CheckScanMode refuses a side that has both a dropped and an emphasised colour, so this
    // replaces nothing but a zero.
    if (const int stronger = colour(13)) window.dropOut = stronger == 2 ? DropOut::Red : DropOut::Green;
    // The filter wins over the edge emphasis. Without it the steps 0 to 5 become 0 to 100, so 3
    // gives 60.
    window.emphasis = colour(15) ? -40 : Mode(Colours).Byte(7) * 20;

    // The margin comes in the host's unit: 50 with a unit of 100 is half an inch. Moving the
    // window out by it puts the sheet's corner that far inside the picture.
    const int margin = Mode(Batch).Word(15) * unitsPerInch / unit_;
    window.left -= margin;
    window.top -= margin;
    if (!(Mode(Batch).Byte(10) & 0x20)) return window;

    // To find the sheet's size, it is shown before the black roller.
    window.backing = 0;
    // A margin above and one below the sheet. The window is only ever shortened, and equally for
    // both sides, because Deliver takes the number of rows from the first picture.
    window.length = std::min(window.length, sheet.length + 2 * margin);
    return window;
}

// Line by line, a part for each colour of each side, padded to four bytes.
void BriscaScanner::Deliver(const std::vector<SheetSide>& sides) {
    std::vector<std::shared_ptr<const Picture>> pictures;
    for (const SheetSide side : sides)
        pictures.push_back(TakePicture(*Loaded(), side, Photograph(*Loaded(), side)));
    const Picture& first = *pictures.front();
    // The width is rounded up to a multiple of four, so 1001 dots take 1004 bytes. A row in colour
    // from both sides then has 1004 * 3 * 2 = 6024 bytes. The zeros put in by assign remain as
    // padding.
    const std::size_t colours = first.bitsPerPixel / 8, part = (first.width + 3) / 4 * 4;
    stream_.assign(part * colours * pictures.size() * first.rows, 0);
    std::uint8_t* to = stream_.data();
    for (int row = 0; row < first.rows; ++row) {
        for (std::size_t colour = 0; colour < colours; ++colour) {
            for (const auto& picture : pictures) {
                // A picture has the colours of a dot side by side. Starting at the colour and
                // stepping by their number picks out one of them.
                const std::uint8_t* from = picture->Row(row).data() + colour;
                for (int x = 0; x < first.width; ++x) to[x] = from[x * colours];
                to += part;
            }
        }
    }
    // Taken after the stream is filled, since assign may move its memory.
    left_ = stream_;
}

void BriscaScanner::Read(Command& command) {
    constexpr int image = 0x00, panel = 0x84, line = 0x86, paper = 0x8B, service = 0x8C, print = 0x8E;
    const std::size_t asked = command.ThreeBytes(6);
    switch (command.Byte(2)) {
        case image: break;
        case panel: return GivePanel(command);
        case line: return GiveChequeLine(command);
        case paper: return command.Give(Reply(1).Byte(0, HasPaper()), asked);
        case service: return command.Give(service_, asked);
        case print:
            return command.Give(
                Reply(82).Word(0, static_cast<int>(imprint_.size())).Text(2, imprint_.size(), imprint_),
                asked);
        default: Refuse(sense::InvalidCommandField, "there is no such data to be read");
    }
    // This is for the image only; the other kinds of data were answered above and need no sheet
    // under way.
    if (!isScanning_) Refuse(sense::WrongOrder, "no sheet was scanned");
    try {
        GiveImage(command, left_, asked);
    } catch (const Sense&) {
        // When GiveImage ends with a sense, the sheet goes before that sense is passed on. The
        // host can then ask for the cheque line and the imprint at once.
        SheetLeaves();
        throw;
    }
}

// --- Behind the cameras ---

void BriscaScanner::SheetLeaves() {
    // The line is read while the sheet is still loaded, so Eject has to come last.
    isScanning_ = false;
    const std::string line = ReadChequeLine(*Loaded());
    chequeLine_ = line;
    // Print moves the counter on, so it is to be called once for a sheet.
    imprint_ = Mode(Addons).Byte(6) & 1 ? Print() : "";
    // Gets an entry even if nothing was printed, so that printed_ and pockets_ have the same sheet
    // at the same index.
    printed_.push_back(imprint_);
    pockets_.push_back(ChoosePocket(line));

    constexpr std::size_t countedAt = 4;
    // The count stands in bytes 4 to 7, highest byte first. The loop fills them from the last to
    // the first: 00 00 00 FF becomes 00 00 01 00. After the highest value it starts again at 0.
    std::uint32_t count = Fields(service_).Dword(countedAt) + 1;
    for (std::size_t i = countedAt + 4; i-- > countedAt; count >>= 8)
        service_[i] = static_cast<std::uint8_t>(count);
    KeepService();
    Eject();
}

std::vector<std::string> BriscaScanner::Printed() const {
    const auto lock = Lock();
    return printed_;
}

std::vector<int> BriscaScanner::Pockets() const {
    const auto lock = Lock();
    return pockets_;
}

// Empty if the reader is off, the sheet has no line, the wrong side is read or the line's font
// isn't switched on. ChoosePocket treats these cases alike.
std::string BriscaScanner::ReadChequeLine(const Sheet& sheet) const {
    const Fields reader = Mode(Cheque);
    const bool readsBack = reader.Byte(6) & 1;
    if (!(Mode(Addons).Byte(8) & 0x04) || sheet.chequeLine.empty() || readsBack) return {};
    const bool knowsFont = reader.Byte(IsE13b(sheet.chequeLine) ? 20 : 22) & 0x80;
    if (!knowsFont) return {};
    std::string line = sheet.chequeLine;
    // Positions and lengths in the sorter's rules count the line as it is after this, with or
    // without its spaces.
    if (!(reader.Byte(16) & 1)) std::erase(line, ' ');
    return line;
}

void BriscaScanner::GiveChequeLine(Command& command) {
    constexpr std::size_t longest = 71;
    if (!(Mode(Addons).Byte(8) & 0x04)) Refuse(sense::WrongOrder, "the reader is off");
    // No value means that no sheet has passed since the last load; an empty text means that one
    // has, but gave no line. The latter is answered with 0 in byte 0.
    if (!chequeLine_) Refuse(sense::WrongOrder, "the sheet hasn't passed yet");
    // Longer lines are cut in the reply, which has 76 bytes whatever the length. The sorter gets
    // the whole line.
    const std::size_t length = std::min(chequeLine_->size(), longest);
    Reply reply(5 + longest);
    reply.Byte(0, length != 0).Byte(4, static_cast<int>(length)).Text(5, length, *chequeLine_);
    command.Give(reply, command.ThreeBytes(6));
}

int BriscaScanner::ChoosePocket(const std::string& line) const {
    const Fields sorter = Mode(Sorter);
    if (!(Mode(Addons).Byte(9) & 1)) return 1;
    // Byte 10 says whether sheets without a line have a pocket of their own; otherwise they go
    // where sheets go that no rule picks.
    if (line.empty()) return sorter.Byte(10) ? sorter.Byte(11) : sorter.Byte(8);
    if (sorter.Byte(12)) {  // as many characters as there should be between two marks?
        const char start = static_cast<char>(sorter.Byte(15)), end = static_cast<char>(sorter.Byte(19));
        // If the mark is missing, npos + 1 wraps to 0, which is why 0 is taken as not found below.
        // A mark of 0 means the start or the end of the line. With ':' for both, ":12345:67" gives
        // from 1 and to 6, five characters to compare with bytes 20 and 21.
        const std::size_t from = start ? line.find(start) + 1 : 0;
        const std::size_t to = end ? line.find(end, from) : line.size();
        const bool isFound = (!start || from != 0) && to != std::string::npos;
        if (!isFound || to - from != static_cast<std::size_t>(sorter.Word(20))) return sorter.Byte(13);
    }
    return sorter.Byte(22) && FollowsRule(line) ? sorter.Byte(23) : sorter.Byte(8);
}

// A stretch of the line is compared with up to four texts.
bool BriscaScanner::FollowsRule(const std::string& line) const {
    enum Rule { Equal = 1, Greater, Less, Between };
    const Fields sorter = Mode(Sorter);
    std::size_t from = static_cast<std::size_t>(sorter.Word(27));
    // The stretch begins behind a mark instead of at a fixed place. Without a mark it begins with
    // the line, and a mark that isn't there means the rule isn't met.
    if (sorter.Byte(25) & 1) {
        const char mark = static_cast<char>(sorter.Byte(26));
        from = mark ? line.find(mark) : 0;
        if (from == std::string::npos) return false;
        from += mark != 0;
    }
    if (from >= line.size()) return false;
    std::string stretch = line.substr(from);
    if (sorter.Byte(29) & 1) {
        const char mark = static_cast<char>(sorter.Byte(30));
        // If the mark isn't found, npos keeps the stretch up to the end of the line.
        if (mark) stretch = stretch.substr(0, stretch.find(mark));
    } else {
        stretch = stretch.substr(0, static_cast<std::size_t>(sorter.Word(31)));
    }

    std::array<std::string, 4> texts;
    // The texts stand one behind the other, each ended by a zero: with "10" at 34, the next begins
    // at 37. Those not sent stay empty.
    for (std::size_t i = 0, at = sortTexts; i < texts.size() && at < sortTexts + sortTextsLength; ++i) {
        texts[i] = TextAt(sorter.Bytes(), at, sortTexts + sortTextsLength - at);
        at += texts[i].size() + 1;
    }
    // Both bounds belong to the range, and a pair with an empty text matches nothing.
    const auto isBetween = [&](const std::string& low, const std::string& high) {
        return !low.empty() && !high.empty() && Compare(low, stretch) <= 0 && Compare(stretch, high) <= 0;
    };
    switch (sorter.Byte(24) & 15) {
        case Equal:
            // The beginning is enough: the text "123" matches the stretch "12345".
            return std::ranges::any_of(
                texts, [&](const std::string& text) { return !text.empty() && stretch.starts_with(text); });
        case Greater: return Compare(stretch, texts[0]) > 0;
        case Less: return Compare(stretch, texts[0]) < 0;
        case Between: return isBetween(texts[0], texts[1]) || isBetween(texts[2], texts[3]);
        default: return false;
    }
}

// --- The imprinter ---

// Carries out what stands behind backslashes, and counts on what stands in brackets.
std::string BriscaScanner::Print() {
    const Fields clock = Mode(Clock);
    const std::string day = TwoDigits(clock.Byte(9)), month = TwoDigits(clock.Byte(8)),
                      year = std::to_string(clock.Word(6));
    const std::pair<std::string_view, std::string> values[] = {
        {"TIME",
         TwoDigits(clock.Byte(10)) + ':' + TwoDigits(clock.Byte(11)) + ':' + TwoDigits(clock.Byte(12))},
        {"MDY", month + '/' + day + '/' + year},
        {"DMY", day + '/' + month + '/' + year},
        {"YMD", year + '/' + month + '/' + day},
    };
    // Looked up here and not through Mode, because the counter is written back into the page. The
    // text below is a copy, so that doesn't disturb the loop.
    const auto page = modes_.find(Imprint);
    if (page == modes_.end()) return {};
    std::string text = TextAt(page->second, imprintText, imprintLength), printed;
    for (std::size_t i = 0; i < text.size(); ++i) {
        if (text[i] == '\\') {
            const std::string_view rest = std::string_view(text).substr(i + 1);
            const auto value =
                std::ranges::find_if(values, [&](auto& row) { return rest.starts_with(row.first); });
            // Behind a backslash stands a name from the table or a letter to be printed as it is,
            // so "\[" prints a bracket and starts no counter. CheckImprint has refused a backslash
            // at the end, so there is a letter to take.
            printed += value == std::end(values) ? std::string(1, text[++i]) : value->second;
            if (value != std::end(values)) i += value->first.size();
        } else if (text[i] == '[') {
            const std::size_t end = text.find(']', i), digits = end - i - 1;
            const std::string now = text.substr(i + 1, digits);
            printed += now;
            // The old value is printed and the next one stored. With a step of 1, "[0099]" prints
            // 0099 and leaves 0100. Anything but 0 in byte 77 holds the counter still.
            std::string next = std::to_string(std::stoll(now) + (page->second[77] ? 0 : page->second[78]));
            next.insert(0, digits, '0');
            // Keeping the last digits leaves the width as it was, so 9999 is followed by 0000. The
            // new digits go into the page, where GetScanMode finds them.
            std::ranges::copy(next.substr(next.size() - digits),
                              page->second.begin() + imprintText + static_cast<std::ptrdiff_t>(i) + 1);
            i = end;
        } else {
            printed += text[i];
        }
    }
    return printed;
}

}  // namespace sim
