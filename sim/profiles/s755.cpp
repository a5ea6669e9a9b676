/*
 * Plays a scanner that is set up by windows and one configuration page and then hands out raw
 * pictures, each behind a header. SetWindow stores an Area for each window number, while Configure
 * keeps the page itself and spreads it over orders_ and a few flags. TakeImages reads these for
 * each sheet, takes the pictures, has MakeImage widen the levels and write the header, and queues
 * the result in images_, from which GiveHeader serves short headers. Start has to run before any
 * of that, because it fills the three windows and the page that the later lookups count on.
 */
#include "sim/profiles/s755.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <numbers>

#include "platform/system/text.h"
#include "sim/profiles.h"

namespace sim {

namespace {

constexpr std::size_t configurationLength = 89, windowLength = 54, headerLength = 256;
// These are 32 inches. The number has to stay below 65536, since Inquiry sends it as a word.
constexpr int longest = 38400;                 // 1/1200 inch
constexpr int front = 3, back = 4, glass = 5;  // windows

// Levels of light as the scanner sends them: two bytes each, the high one first, and a byte of grey behind them if wanted.
std::vector<std::uint8_t> Widened(const Picture& picture, int bits) {
    // Grey pictures pass unchanged. Otherwise the data has to be three bytes a dot, in the order
    // red, green, blue.
    if (bits == 8) return picture.data;
    const std::size_t dots = picture.data.size() / 3, dotBytes = static_cast<std::size_t>(bits / 8);
    // The loop writes eight bytes for a dot that takes only six or seven. The spare room behind
    // the last dot catches the surplus, and the resize at the end cuts it off again.
    std::vector<std::uint8_t> data(dots * dotBytes + sizeof(std::uint64_t));
    const std::uint8_t* from = picture.data.data();
    std::uint8_t* to = data.data();
    for (std::size_t i = 0; i < dots; ++i, from += 3, to += dotBytes) {
        const std::uint64_t red = from[0], green = from[1], blue = from[2];
        // The weights add up to 256, so white stays white: 255 * 256 >> 8 is 255.
        const std::uint64_t grey = (77 * red + 150 * green + 29 * blue) >> 8;
        // Multiplying by 0x0101 puts a level into both of its bytes, so 0x80 becomes 0x8080. Red
        // sits lowest and therefore comes first in memory, which holds on a little-endian machine
        // only. With 48 bits the grey byte is still written, but the next dot or the resize
        // removes it.
        const std::uint64_t dot = red * 0x0101 | green * 0x0101 << 16 | blue * 0x0101 << 32 | grey << 48;
        std::memcpy(to, &dot, sizeof(dot));  // the next dot begins where this one ends
    }
    data.resize(dots * dotBytes);
    return data;
}

// From its highest corner to its lowest.
int HeightOf(const Sheet& sheet) {
    // The skew is in degrees, and leaning left or right makes no difference. A sheet 13200 long
    // and 10200 wide that leans by 2 degrees takes 13191.9 + 355.9, which is cut to 13547.
    const double angle = std::abs(sheet.skew) * std::numbers::pi / 180;
    return static_cast<int>(sheet.length * std::cos(angle) + sheet.width * std::sin(angle));
}

}  // namespace

S755Scanner::S755Scanner(const std::string& name)
    : OstrelScanner(name, {.headerLength = headerLength,
                           .orderLength = 0,
                           .items = {{"SC", configurationLength}, {"SS", 5}, {"LC", 10}, {"ES", 5}},
                           .calibrations = {"IC", "PC", "HC"}}) {
    // A virtual call from the base's constructor would not reach this class, so its own Start is
    // called here, when the members exist.
    Start();
}

int S755Scanner::EnergySaver() const {
    const auto lock = Lock();
    return energySaver_;
}

void S755Scanner::Start() {
    OstrelScanner::Start();
    // The page has the length Configure asks for and says feeder, one side and nine digits. It is
    // stored as it is and doesn't pass through Configure, so orders_ takes nothing from it.
    const Reply page = Reply(configurationLength)
                           .Dword(0, configurationLength)
                           .Byte(4, 1)
                           .Byte(5, 1)
                           .Byte(6, 1)
                           .Byte(13, 0x33)
                           .Byte(26, 9);
    configuration_.assign(page.Bytes().begin(), page.Bytes().end());
    const int bits = Type() >= 3 && Is("GreyToo") ? 56 : 48;
    // Back and glass get an entry even if the settings give the scanner neither, so that
    // areas_.at() finds the numbers 3 to 5 without a check. The frame is 12 by 11 inches.
    for (const int window : {front, back, glass})
        areas_[window] = {.picture = {.xResolution = 200,
                                      .yResolution = 200,
                                      .width = pathWidth,
                                      .length = 13200,
                                      .kind = ImageKind::Colour,
                                      .backing = Backing()},
                          .bits = bits};
    isOnGlass_ = isDuplex_ = false;
    energySaver_ = 15;
}

// ---- How it is

void S755Scanner::Inquiry(Command& command) {
    constexpr std::size_t length = 47;
    int megabytes = std::atoi(Setting("Memory", "256").c_str()), memory = 0;
    // Counts how often the memory can be halved from 64 MB upwards: 64 gives 1, 128 gives 2, 256
    // gives 3, and less than 64 gives 0.
    for (; megabytes >= 64; megabytes /= 2) ++memory;
    const int camera = (Is("WhiteBackground") ? 0x10 : 0) | (Is("GreyToo") ? 0x08 : 0) | 0x05;
    const Reply identity =
        Reply(length)
            .Byte(0, 6)  // a scanner
            .Byte(1, 2)
            .Byte(3, 2)
            .Byte(4, length - 5)
            .Text(8, 30, "OSTREL  s755 Scanner    010405")
            .Byte(38, camera)
            .Byte(39, camera)
            .Word(40, 300)
            .Byte(42, (Is("Flatbed") ? 1 : 0) | (Has("Imprinter") ? 0x40 : 0))
            .Byte(43, memory)
            .Byte(44, Type() | 0x08 | 0x10 | 0x40)  // long documents, endless ones, special ones
            .Word(45, longest);
    command.Give(identity, static_cast<std::size_t>(command.Byte(4)));
}

std::vector<std::uint8_t> S755Scanner::OwnItem(const std::string& item) {
    const auto bytes = [](std::string_view text) {
        return std::vector<std::uint8_t>(text.begin(), text.end());
    };
    // Starts with its own length of 5 in four bytes, the same form in which KeepOwnItem takes it
    // back.
    if (item == "ES") return {0, 0, 0, 5, static_cast<std::uint8_t>(energySaver_)};
    if (item == "FV") return WithLength(bytes("01.04.05"));
    if (item == "SM") return WithLength(bytes("s755"));
    if (item != "SN") return {};
    std::vector<std::uint8_t> number = bytes(Setting("SerialNumber", "75513042"));
    // The field is always 20 bytes long: a shorter number is filled up with zeros, a longer one is
    // cut.
    number.resize(20);
    return number;
}

void S755Scanner::KeepOwnItem(const std::string& item, const Fields& data) {
    if (item != "ES") return;
    // The length counts its own four bytes and the one value behind them. Both checks come before
    // the assignment, so a refused value leaves the old one in place.
    OneOf("the energy saver's length", static_cast<int>(data.Dword(0)), {5});
    InRange("the energy saver", data.Byte(4), 0, 60);
    energySaver_ = data.Byte(4);
}

// ---- What the driver sets

void S755Scanner::GetWindow(Command& command) {
    const int number = command.Byte(5);
    InRange("the window", number, front, glass);
    const Area& area = areas_.at(number);
    const Window& window = area.picture;
    // Both lengths count only what follows them: 52 bytes after the first word, and 46 for the
    // descriptor after the eight bytes of header. SetWindow reads the same layout.
    command.Give(Reply(windowLength)
                     .Word(0, windowLength - 2)
                     .Word(6, windowLength - 8)
                     .Byte(8, number)
                     .Word(10, window.xResolution)
                     .Word(12, window.yResolution)
                     .Dword(14, static_cast<std::uint32_t>(window.left))
                     .Dword(18, static_cast<std::uint32_t>(window.top))
                     .Dword(22, static_cast<std::uint32_t>(window.width))
                     .Dword(26, static_cast<std::uint32_t>(window.length))
                     .Byte(33, 5)
                     .Byte(34, area.bits)
                     .Word(48, area.overscan),
                 static_cast<std::size_t>(command.ThreeBytes(6)));
}

void S755Scanner::SetWindow(Command& command) {
    const Fields& data = command.sent;
    command.ExpectData(static_cast<std::size_t>(command.ThreeBytes(6)), windowLength);
    // TakeImages looks the windows up anew for each sheet, so a change now would give the sheets
    // of one run different frames.
    if (runs_) Refuse(commandFailed, "windows can't be set while sheets are fed");
    OneOf("the descriptor's length", data.Word(6), {static_cast<int>(windowLength) - 8});
    const int number = data.Byte(8);
    InRange("the window's number", number, front, glass);
    if (number == back) Require(Type() > 0, "there is no camera behind the paper");
    if (number == glass) Require(Is("Flatbed"), "there is no glass");

    // The new window is built apart and stored in the last line, so a descriptor that is refused
    // halfway leaves the earlier window whole.
    Area area;
    Window& window = area.picture;
    ReadFrame(data, window, pathWidth, longest, 32);
    OneOf("the resolution", window.xResolution, {150, 200, 300});
    OneOf("the composition", data.Byte(33), {5});
    area.bits = data.Byte(34);
    // Where no grey byte can be added, the list just names 48 twice. The value also decides the
    // kind of picture: 8 means grey, the others colour, which is what Widened relies on.
    OneOf("the bits per pixel", area.bits, {8, 48, Type() >= 3 && Is("GreyToo") ? 56 : 48});
    window.kind = area.bits == 8 ? ImageKind::Grey : ImageKind::Colour;
    OneOf("the compression", data.Byte(40), {0});
    area.overscan = data.Word(48);
    InRange("the overscan", area.overscan, 0, 600);
    window.backing = Backing();
    areas_[number] = area;
}

void S755Scanner::Configure(const Fields& data) {
    enum Method { AsBefore, Feeder, FromGlass };
    enum Mode { OneSide = 1, BothSides };
    constexpr int switchesBoth = 1, switchesSide = 4;
    OneOf("the configuration's length", static_cast<int>(data.Dword(0)), {configurationLength});
    // The low two bits of byte 4 say where sheets are, and bit 0x20 says that the paper is
    // endless, so 0x21 is endless paper from the feeder.
    const int method = data.Byte(4) & 3, mode = data.Byte(5);
    InRange("where sheets are", method, AsBefore, Is("Flatbed") ? FromGlass : Feeder);
    InRange("the sides", mode, OneSide, Type() > 0 ? BothSides : OneSide);
    InRange("the time-out", data.Byte(6), 1, 30);
    InRange("the sensitivity for double feeds", data.Byte(7), 0, 3);
    InRange("the longest sheet", data.Word(8), 0, longest);
    InRange("what double feeds lead to", data.Byte(10), 0, 1);
    // The low four bits make TakeImages treat patch sheets as such, and the high two decide about
    // switching. With 0x81 a patch sheet gives one image without picture data, for the front, and
    // none for the back; bit 0x40 lets the back have one, too.
    OneOf("what patch sheets do", data.Byte(87) & 0x0F, {0, switchesBoth, switchesSide});
    const bool switches = data.Byte(87) & 0xC0;
    isOnGlass_ = method == FromGlass;
    isDuplex_ = mode == BothSides;
    isEndless_ = data.Byte(4) & 0x20;
    // Replaces orders_ as a whole. That also empties the places, which ReadTemplate only appends
    // to. The glass holds one sheet, whatever number the host sends.
    orders_ = {.timeOut = data.Byte(6),
               .thickness = data.Byte(7),
               .longest = data.Word(8),
               .onDoubleFeed = data.Byte(10) ? Orders::GoOn : Orders::StopTransport,
               .sheets = isOnGlass_ ? 1 : data.Word(11),
               .patchesSwitch = switches,
               .patchesSwitchBoth = (data.Byte(87) & 0x40) != 0,
               .delimiter = data.Byte(20),
               .countForm = data.Byte(25),
               .digits = data.Byte(26)};
    // Cuts a fixed field at its first zero. Without a zero the field comes back in full length, by
    // which ReadTemplate notices that a template has no end.
    const auto text = [&](std::size_t at, std::size_t length) {
        const std::string all(data.Bytes().begin() + static_cast<std::ptrdiff_t>(at),
                              data.Bytes().begin() + static_cast<std::ptrdiff_t>(at + length));
        return all.substr(0, all.find('\0'));
    };
    constexpr UINT western = 1252;
    orders_.messages = {Narrow(Widen(text(27, 40), western))};
    ReadTemplate(text(67, 20));
    // The fields for printing count only when the template prints something. A host that doesn't
    // print may leave them zero, though 0 digits would be out of range here.
    if (!orders_.places.empty()) {
        Require(Has("Imprinter"), "there is no imprinter");
        InRange("where printing begins", data.Dword(14), 420, longest);
        InRange("the font", data.Byte(18), 0, 1);
        InRange("the print's direction", data.Byte(19), 0, 1);
        InRange("the delimiter of dates", data.Byte(20), 0, 4);
        InRange("the counter's form", data.Byte(25), 0, 2);
        InRange("the counter's digits", data.Byte(26), 1, 9);
    }
    // The raw page is kept because TakeImages reads byte 87 from it.
    configuration_.assign(data.Bytes().begin(), data.Bytes().end());
    counter_ = data.Dword(21);
}

// The date is "Y", or made of A day, B month and C year.
void S755Scanner::ReadTemplate(const std::string& text) {
    // No entry begins like another, so their order doesn't matter. "ABC #Z" becomes "EB#".
    constexpr std::pair<std::string_view, char> places[] = {{"#Z", '#'},  {"ABC", 'E'}, {"CBA", 'F'},
                                                            {"BAC", 'D'}, {"Y", 'D'},   {"S", 'C'},
                                                            {"T", 'T'},   {" ", 'B'},   {"1", 'S'}};
    Require(text.size() < 20, "the template has no end");
    // Each round takes at least one character off or refuses the template, so the loop ends.
    for (std::string_view rest = text; !rest.empty();) {
        const auto place =
            std::ranges::find_if(places, [&](const auto& one) { return rest.starts_with(one.first); });
        if (place == std::end(places))
            Refuse(sense::InvalidParameter, "the template \"" + text + "\" has unknown places");
        orders_.places += place->second;
        rest.remove_prefix(place->first.size());
    }
}

// ---- Sheets and pictures

// What each column of the sensor sees without paper, before the first sheet.
void S755Scanner::Obey(const std::string& order) {
    if (order != "BR") return OstrelScanner::Obey(order);
    constexpr int stabilises = 1, lines = 16;
    // The scanner stays warming up for 5000 ms after warmFrom_, and 0 there means that there is
    // nothing to wait for. Taking the difference first and its sign afterwards keeps this right
    // when GetTickCount wraps round to 0.
    if (const auto left = static_cast<std::int32_t>(warmFrom_ + 5000 - GetTickCount()); warmFrom_ && left > 0)
        throw Sense{9, 0x81, stabilises};
    for (const int number : WantedWindows()) {
        const Area& area = areas_.at(number);
        const bool isColour = area.picture.kind == ImageKind::Colour;
        // Multiplied before it is divided, so that no dots are lost: 14400 units at 200 dots per
        // inch are 2400 dots, or 7200 bytes a row in colour.
        Picture raster{.width = area.picture.width * area.picture.xResolution / unitsPerInch,
                       .rows = lines,
                       .bitsPerPixel = isColour ? 24 : 8,
                       .data = {}};
        raster.rowBytes = static_cast<std::size_t>(raster.width * raster.bitsPerPixel / 8);
        raster.data.assign(raster.rowBytes * lines, Backing());
        Image image = MakeImage(number, raster, area);
        // The bit marks the image as one without paper, beside the window's number: the front's 3
        // becomes 0x83.
        image.header[8] |= 0x80;
        images_.push_back(std::move(image));
    }
}

// The order matters, since images are queued in it: the front comes before the back. The glass
// wins over a wish for both sides.
std::vector<int> S755Scanner::WantedWindows() const {
    if (isOnGlass_) return {glass};
    return isDuplex_ ? std::vector{front, back} : std::vector{front};
}

Sheet S755Scanner::TakeSheet() {
    return isOnGlass_ ? OnGlass() : OstrelScanner::TakeSheet();
}

S755Scanner::Image S755Scanner::MakeImage(int window, const Picture& picture, const Area& area) const {
    Image image{.header = {}, .data = Widened(picture, area.bits)};
    // Width and rows come from the picture taken, which can differ from the window asked for, and
    // the size is that of the widened data. 2400 by 2200 dots with 48 bits are 31,680,000 bytes.
    const Reply header = Reply(headerLength)
                             .Dword(0, headerLength)
                             .Dword(4, static_cast<std::uint32_t>(image.data.size()))
                             .Byte(8, window)
                             .Word(9, area.picture.xResolution)
                             .Dword(11, static_cast<std::uint32_t>(area.picture.left))
                             .Dword(15, static_cast<std::uint32_t>(area.picture.top))
                             .Dword(19, static_cast<std::uint32_t>(picture.width))
                             .Dword(23, static_cast<std::uint32_t>(picture.rows))
                             .Byte(27, area.bits);
    image.header.assign(header.Bytes().begin(), header.Bytes().end());
    return image;
}

// Endless paper gives one picture after the other.
void S755Scanner::TakeImages(const Sheet& sheet) {
    constexpr UINT western = 1252;
    // Asked for once a sheet, so that the pictures of one endless sheet carry the same text. It
    // goes out in the code page in which Configure took the message in.
    const std::string printed = isOnGlass_ ? "" : Narrow(Widen(Print()), western);
    const int step = areas_.at(front).picture.length;
    // The first round runs whatever the sheet's length is. Endless paper of 30000 units with a
    // window of 13200 gives three pictures, from 0, 13200 and 26400.
    for (int top = 0; top == 0 || (isEndless_ && top < sheet.length); top += step)
        TakeImages(sheet, top, printed);
    // Counted after the pictures, so that they carry the number as it was before this sheet.
    ++counter_;
}

void S755Scanner::TakeImages(const Sheet& sheet, int top, const std::string& printed) {
    const bool isPatch = IsPatch(sheet) && (configuration_[87] & 0x0F);
    for (const int number : WantedWindows()) {
        const Area& area = areas_.at(number);
        Window window = area.picture;
        // Windows are measured from the edge of the path, but sheets run in its middle. For a
        // sheet 10200 wide the shift is -2100, so a window at 0 begins left of the paper.
        if (number != glass) window.left += (sheet.width - pathWidth) / 2;
        window.top += top - area.overscan;
        // Cut before the overscan is added, or the margin below the paper would be lost. A
        // straight sheet of 13200 in a window of 16800 with an overscan of 100 gives 13400 units
        // from -100 on. The sheet's own length is the least, as a long, narrow sheet that leans
        // can be less high than it is long.
        if (area.overscan && !isEndless_)  // it sees where the paper ends
            window.length = std::min(window.length, std::max(HeightOf(sheet), sheet.length));
        window.length += 2 * area.overscan;
        const bool switches =
            isPatch && orders_.patchesSwitch && (number == front || orders_.patchesSwitchBoth);
        // A patch sheet that only switches the front leaves no image for the back.
        if (isPatch && orders_.patchesSwitch && !switches) continue;
        Image image = MakeImage(
            number, *TakePicture(sheet, number == back ? SheetSide::Back : SheetSide::Front, window), area);
        // The text has the bytes 30 to 69, so it must stop at 40 characters to keep clear of the
        // counter behind it.
        std::copy_n(printed.begin(), std::min<std::size_t>(printed.size(), 40), image.header.begin() + 30);
        for (std::size_t i = 0; i < 4; ++i)
            image.header[70 + i] = static_cast<std::uint8_t>(counter_ >> (24 - 8 * i));
        // Tenths of a degree in two bytes, the high one first, negative ones as two's complement:
        // -1.5 degrees become -15, sent as 0xFFF1.
        const int angle = static_cast<int>(std::lround(sheet.skew * 10));
        image.header[80] = static_cast<std::uint8_t>(angle >> 8);
        image.header[81] = static_cast<std::uint8_t>(angle);
        if (isPatch) image.header[82] = static_cast<std::uint8_t>(PatchKind(sheet) | (switches ? 0x80 : 0));
        if (switches) image.data.clear();  // nobody wants its picture
        images_.push_back(std::move(image));
    }
}

// The short headers only say what is left when the transport has stopped.
void S755Scanner::GiveHeader(Command& command) {
    constexpr std::size_t shortHeader = 27;
    // The length asked for is all that tells the two kinds of header apart.
    if (static_cast<std::size_t>(command.ThreeBytes(6)) != shortHeader)
        return OstrelScanner::GiveHeader(command);
    Reply header(shortHeader);
    if (!images_.empty()) {
        header.Word(0, shortHeader).Byte(6, images_.front().header[8]);
        // The image leaves the queue together with its data, so the next request tells of the next
        // one. Byte 8 has to be read before that.
        images_.pop_front();
    }
    command.Give(header, shortHeader);
}

static const Profile s755("s755", Profile::Make<S755Scanner>);

}  // namespace sim
