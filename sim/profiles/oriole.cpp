// PV-3688: a flatbed with feeder and duplex unit that speaks bytes instead of SCSI. It answers commands with ACK or NAK,
// or with a block of data, and sends pages in blocks: the next one only when the last has been acknowledged.
//
// What lies on the glass is scanned from its far end, upside down; across, it counts from the last whole step of 16 dots.
#include <algorithm>
#include <array>
#include <cmath>

#include "sim/profiles.h"

namespace sim {

namespace {

using Bytes = std::span<const std::uint8_t>;

namespace control {
constexpr std::uint8_t blockStart = 2, good = 6, eject = 12, refused = 21, load = 25, escape = 27,
                       fileSeparator = 28;
}

enum Source : int { Glass, Feeder, Duplex };

// The lowest byte comes first, so the loop begins with the last: 10 27 00 00 in hex is 10000.
std::uint32_t Dword(Bytes bytes, std::size_t at) {
    std::uint32_t value = 0;
    for (std::size_t i = 4; i-- > 0;) value = value << 8 | bytes[at + i];
    return value;
}
void PutNumber(std::span<std::uint8_t> bytes, std::size_t at, std::size_t width, std::size_t value) {
    for (std::size_t i = 0; i < width; ++i) bytes[at + i] = static_cast<std::uint8_t>(value >> 8 * i);
}

// Paper that the sensors tell apart, in tenths of a millimetre.
constexpr struct {
    int code, width, length;
} knownSizes[] = {{0x8000, 2970, 4200}, {0x4000, 2794, 4318}, {0x2000, 2570, 3640}, {0x1000, 2159, 3556},
                  {0x0800, 2100, 2970}, {0x0400, 2970, 2100}, {0x0200, 2159, 2794}, {0x0100, 2794, 2159},
                  {0x0080, 1820, 2570}, {0x0040, 2570, 1820}, {0x0020, 1480, 2100}, {0x0010, 2100, 1480},
                  {0x0008, 1841, 2667}, {0x0004, 2667, 1841}};

int SizeCode(const Sheet& sheet) {
    const auto isNear = [](int units, int tenths) {
        // Less than 2 mm off counts as the same. A sheet of 10200 by 13200 units is 2159 by 2794
        // tenths and gives 0x0200; a size that isn't listed gives 0.
        constexpr int tolerance = 20;
        return std::abs(units * 254 / unitsPerInch - tenths) < tolerance;
    };
    for (const auto& [code, width, length] : knownSizes)
        if (isNear(sheet.width, width) && isNear(sheet.length, length)) return code;
    return 0;
}

// Turns the picture by half a circle: the last row comes first, and each row runs backwards. The
// bytes within a pixel keep their order, so red stays red. Dots of 1 bit are moved singly: in a
// row of 10, the first comes from dot 9, which is byte 1 shifted by 6.
void TurnRound(Picture& picture) {
    const auto width = static_cast<std::size_t>(picture.width);
    const auto pixelBytes = static_cast<std::size_t>(picture.bitsPerPixel / 8);
    std::vector<std::uint8_t> turned(picture.data.size());
    for (int y = 0; y < picture.rows; ++y) {
        const Bytes from = picture.Row(picture.rows - 1 - y);
        std::uint8_t* to = turned.data() + static_cast<std::size_t>(y) * picture.rowBytes;
        for (std::size_t x = 0; x < width; ++x) {
            const std::size_t opposite = width - 1 - x;
            if (pixelBytes != 0)
                std::copy_n(&from[opposite * pixelBytes], pixelBytes, to + x * pixelBytes);
            else if (from[opposite / 8] >> (7 - opposite % 8) & 1)
                to[x / 8] |= static_cast<std::uint8_t>(0x80 >> x % 8);
        }
    }
    picture.data = std::move(turned);
}

// Black and white stay where they are, and a gamma above 1 makes the shades between them lighter:
// with 1.2, 128 becomes 144.
std::vector<std::uint8_t> Curve(double gamma) {
    std::vector<std::uint8_t> tones(256);
    for (std::size_t i = 0; i < tones.size(); ++i)
        tones[i] =
            static_cast<std::uint8_t>(std::lround(255 * std::pow(static_cast<double>(i) / 255, 1 / gamma)));
    return tones;
}

// Limits that spread the dots of each shade: `size` is a power of 2.
DitherPattern SpreadPattern(int size) {
    DitherPattern pattern{size, size};
    for (int y = 0; y < size; ++y) {
        for (int x = 0; x < size; ++x) {
            int place = 0;
            // The lowest bits of x and y weigh most, so neighbours get places far apart, and each
            // place from 0 to size * size - 1 comes once. For size 4 the dots (0,0), (1,0), (0,1)
            // and (1,1) get the places 0, 8, 12 and 4.
            for (int bit = 1, weight = size * size / 4; bit < size; bit *= 2, weight /= 4)
                place += weight * ((x & bit ? 2 : 0) ^ (y & bit ? 3 : 0));
            // Puts the limits in the middle of equal steps: 8, 24 and so on up to 248 for size 4.
            pattern.limits.push_back(static_cast<std::uint8_t>((2 * place + 1) * 128 / (size * size)));
        }
    }
    return pattern;
}

using Matrix = std::array<int, 9>;  // 32 is 1

// Colours as printers and monitors need them: stronger, the higher the code.
Matrix Strengthening(int code) {
    const int more = code / 16;
    Matrix matrix;
    // i % 4 == 0 is the diagonal. Each row adds up to 32, so grey stays grey: code 16 gives 34,
    // -1, -1 and code 128 gives 48, -8, -8.
    for (std::size_t i = 0; i < matrix.size(); ++i) matrix[i] = i % 4 == 0 ? 32 + 2 * more : -more;
    return matrix;
}

}  // namespace

// Hear cuts the bytes that come into commands. Obey carries them out, or calls Await for the bytes
// that belong to them, which the Take methods check and keep. A page needs a sheet and parameters
// that name the chosen source; then BeginPage makes the whole picture at once, and SayBlock hands
// it out piece by piece. Refusals are answered by SayNo.
class OrioleScanner final : public Scanner {
  public:
    explicit OrioleScanner(const std::string& name)
        : Scanner(name),
          hasFeeder_(Setting("Feeder", "1") == "1"),
          hasDuplex_(Setting("Duplex", "1") == "1") {
        On(0x08, &OrioleScanner::Receive);
        On(0x0A, &OrioleScanner::Send);
        On(0x12, &OrioleScanner::Inquiry);
    }

    void Reset() override {
        Scanner::Reset();
        const auto lock = Lock();
        // Bytes after a reset begin a command; without this they could be taken for the rest of an
        // old one's parameters.
        awaited_ = {};
    }

  private:
    // On a SCSI bus the same bytes travel in two commands.
    void Receive(Command& command);
    void Send(Command& command) { Listen(command.sent.Bytes()); }
    void Inquiry(Command& command);

    std::size_t Hear(Bytes bytes) override;
    void SayNo(const Sense&) override {
        awaited_ = {};
        SayByte(control::refused);
    }
    bool StopsFor(Trouble trouble) override {
        return trouble != Trouble::DoubleFeed;
    }  // it has no sensor for these
    void Start() override { Forget(); }

    void Forget();
    void SayByte(std::uint8_t byte) { Say(std::array{byte}); }
    void Obey(std::uint8_t lead, char letter);
    // There is room for one expectation. A null take means that a command comes next.
    void Await(std::size_t length, void (OrioleScanner::*take)(Bytes)) { awaited_ = {length, take}; }

    void TakeSource(Bytes source);
    void TakeMatrix(Bytes elements);
    void TakeTones(Bytes table);
    void TakePatternHeader(Bytes header);
    void TakePattern(Bytes limits);
    void TakeParameters(Bytes block);

    const Sheet* Paper() const { return source_ == Glass ? &OnGlass() : Loaded(); }
    std::array<std::uint8_t, 2> Status() const;
    void SayInformation(Bytes data);
    void SayState();
    void LoadSheet();
    void BeginPage();
    void Process(Picture& picture) const;
    void SayBlock();

    const bool hasFeeder_, hasDuplex_;
    struct Awaited {
        std::size_t length = 0;
        void (OrioleScanner::*take)(Bytes) = nullptr;
    } awaited_;

    int source_ = Glass;
    SheetSide side_ = SheetSide::Front;
    // BeginPage sets isSideDone_; LoadSheet needs it to know whether the sheet in the path can go
    // on to its back.
    bool isSideDone_ = false, isJammed_ = false;

    std::map<char, std::vector<std::uint8_t>> tones_;  // by channel: m, r, g, b
    std::optional<Matrix> matrix_;
    std::array<DitherPattern, 2> patterns_;
    std::size_t pattern_ = 0;  // that comes

    std::optional<Window> window_;
    int gamma_ = 0, correction_ = 0;
    std::size_t linesAtOnce_ = 1;
    std::vector<std::uint8_t> image_;
    Bytes left_;  // of it
    std::size_t blockSize_ = 0;
};

void OrioleScanner::Receive(Command& command) {
    std::vector<std::uint8_t> answer(static_cast<std::size_t>(command.ThreeBytes(2)));
    answer.resize(Tell(answer));
    command.Give(answer, answer.size());
}

void OrioleScanner::Inquiry(Command& command) {
    command.Give(Reply(36)
                     .Byte(0, 6)
                     .Byte(4, 31)
                     .Text(8, 8, "VALDO")
                     .Text(16, 16, "SCANNER PV-4688")
                     .Text(32, 4, "1.00"),
                 command.Byte(4));
}

void OrioleScanner::Forget() {
    awaited_ = {};
    source_ = Glass;
    // Without a window BeginPage refuses, so gamma_, correction_ and linesAtOnce_ may keep old
    // values: TakeParameters sets them before it stores the next window.
    window_.reset();
    matrix_.reset();
    tones_.clear();
    patterns_ = {};
    left_ = {};
    isJammed_ = false;
}

// Returns how many bytes it used. 0 says that the command isn't complete; nothing of it was kept,
// so the same bytes are needed again with more behind them.
std::size_t OrioleScanner::Hear(Bytes bytes) {
    if (awaited_.take) {
        const auto [length, take] = awaited_;
        if (bytes.size() < length) return 0;
        // Cleared before the call, because take may await more: TakePatternHeader does so for the
        // limits. The good is then held back until those have come, so the header and its limits
        // are acknowledged once.
        awaited_ = {};
        (this->*take)(bytes.first(length));
        if (!awaited_.take) SayByte(control::good);
        return length;
    }
    switch (bytes[0]) {
        case control::good: SayBlock(); return 1;
        case control::load:
            LoadSheet();
            SayByte(control::good);
            return 1;
        case control::eject:
            Eject();
            SayByte(control::good);
            return 1;
        case control::escape:
        case control::fileSeparator:
            if (bytes.size() < 2) return 0;
            Obey(bytes[0], static_cast<char>(bytes[1]));
            return 2;
        default: Refuse(sense::InvalidOperation, "no command begins like that");
    }
}

// Commands that return here give an answer of their own. Those that break get a good, which for
// the ones with parameters comes before these are taken.
void OrioleScanner::Obey(std::uint8_t lead, char letter) {
    if (lead == control::fileSeparator) {
        switch (letter) {
            case 'F': {
                std::array<std::uint8_t, 16> state{};
                std::ranges::copy(Status(), state.begin());
                return Say(state);
            }
            case 'G': return BeginPage();
            case 'W': Await(64, &OrioleScanner::TakeParameters); break;
            default: Refuse(sense::InvalidOperation, "there is no such command");
        }
        return SayByte(control::good);
    }
    switch (letter) {
        case 'I': return SayInformation(std::array<std::uint8_t, 8>{'B', '7'});
        case 'f': return SayState();
        case '@': Forget(); break;
        case 'e': Await(1, &OrioleScanner::TakeSource); break;
        case 'm': Await(9, &OrioleScanner::TakeMatrix); break;
        case 'z': Await(257, &OrioleScanner::TakeTones); break;
        case 'b': Await(2, &OrioleScanner::TakePatternHeader); break;
        default: Refuse(sense::InvalidOperation, "there is no such command");
    }
    SayByte(control::good);
}

// ---- What comes with commands

void OrioleScanner::TakeSource(Bytes source) {
    InRange("the source", source[0], Glass, Duplex);
    if ((source[0] != Glass && !hasFeeder_) || (source[0] == Duplex && !hasDuplex_))
        throw sense::InvalidParameter;
    source_ = source[0];
    // The glass has no back, and side_ may still be that of a duplex sheet.
    if (source_ == Glass) side_ = SheetSide::Front;
}

// An element has its sign in the top bit and its size below, not two's complement: 0x85 is -5, and
// 0x20 is 32, a factor of 1.
void OrioleScanner::TakeMatrix(Bytes elements) {
    matrix_.emplace();
    std::ranges::transform(elements, matrix_->begin(),
                           [](std::uint8_t element) { return element & 0x80 ? -(element & 0x7F) : element; });
}

void OrioleScanner::TakeTones(Bytes table) {
    const char channel = static_cast<char>(table[0]);
    Require(std::string_view("mrgb").find(channel) != std::string_view::npos, "there is no such channel");
    tones_[channel].assign(table.begin() + 1, table.end());
}

void OrioleScanner::TakePatternHeader(Bytes header) {
    InRange("the pattern's number", header[0], 0, 1);
    OneOf("the pattern's width", header[1], {4, 8, 16});
    pattern_ = header[0];
    // Empties the old limits, so TakeParameters refuses this pattern until the new ones are there.
    patterns_[pattern_] = {header[1], header[1]};
    Await(std::size_t{header[1]} * header[1], &OrioleScanner::TakePattern);
}

void OrioleScanner::TakePattern(Bytes limits) {
    patterns_[pattern_].limits.assign(limits.begin(), limits.end());
}

void OrioleScanner::TakeParameters(Bytes block) {
    const auto field = [&](std::size_t at) { return static_cast<int>(Dword(block, at)); };
    const auto signedByte = [&](std::size_t at) { return static_cast<std::int8_t>(block[at]); };
    constexpr int colour = 0x13;
    Window window{.xResolution = field(0), .yResolution = field(4)};
    InRange("the main resolution", window.xResolution, 50, 600);
    InRange("the sub resolution", window.yResolution, 50, 600);
    const int across = unitsPerInch / window.xResolution, along = unitsPerInch / window.yResolution;
    // Summed in 64 bits, since two large 32-bit fields could overflow. The limits are 12 by 17
    // inches, so 3600 dots across at 300 an inch.
    InRange("the right edge", std::int64_t{field(8)} + field(16), 1, std::int64_t{12} * window.xResolution);
    InRange("the lower edge", std::int64_t{field(12)} + field(20), 1, std::int64_t{17} * window.yResolution);
    // Places and sizes come in dots of the chosen resolution and are kept in units: at 300 dots an
    // inch, 150 dots are 150 * 4 = 600.
    window.left = field(8) * across;
    window.top = field(12) * along;
    window.width = field(16) * across;
    window.length = field(20) * along;

    OneOf("the colour mode", block[24], {0, 0x10, 0x20, colour});
    OneOf("the depth", block[25], {1, 8});
    Require(block[24] != colour || block[25] == 8, "colour has 8 bits a sample");
    window.dropOut = block[24] == 0x10 ? DropOut::Green : block[24] == 0x20 ? DropOut::Blue : DropOut::None;
    window.kind = block[24] == colour ? ImageKind::Colour
                  : block[25] == 8    ? ImageKind::Grey
                                      : ImageKind::Lineart;
    Require(block[26] == source_, "another source has been chosen");
    InRange("the scan mode", block[27], 0, 1);
    // BeginPage uses linesAtOnce_ as the upper end of a clamp that begins at 1, which 0 would
    // break.
    Require(block[28] != 0, "a block has a line at least");
    linesAtOnce_ = block[28];

    gamma_ = block[29];
    OneOf("the tone curve", gamma_, {0, 1, 2, 3, 4, 16, 32});
    Require(gamma_ != 4 || tones_.contains(window.kind == ImageKind::Colour ? 'b' : 'm'),
            "its tone curve hasn't come");
    InRange("the brightness", signedByte(30), -3, 3);
    // -3 to 3 become -45 to 45; the sharpness further down goes from -80 to 80.
    window.brightness = signedByte(30) * 15;
    correction_ = block[31];
    OneOf("the colour correction", correction_, {0, 1, 16, 32, 64, 128});
    Require(correction_ != 1 || matrix_, "its colour matrix hasn't come");
    window.threshold = block[33];
    InRange("the sharpness", signedByte(35), -2, 2);
    window.emphasis = signedByte(35) * 40;

    const int halftone = block[32];
    OneOf("the halftone", halftone, {1, 0x80, 0x90, 0xA0, 0xB0, 0xC0, 0xD0});
    // 1 is a plain threshold and passes with every kind of picture; the rest are for black and
    // white.
    if (halftone == 1) return void(window_ = window);
    Require(window.kind == ImageKind::Lineart, "only black and white has halftones");
    window.kind = ImageKind::Halftone;
    window.diffused = halftone == 0x80;
    if (halftone == 0xA0) window.dither = SpreadPattern(4);
    if (halftone == 0xB0) window.dither = SpreadPattern(8);
    // 0xC0 takes pattern 0 and 0xD0 pattern 1. The window gets a copy, so a pattern sent later
    // counts only with new parameters.
    if (halftone >= 0xC0) window.dither = patterns_[halftone == 0xD0];
    Require(halftone < 0xC0 || !window.dither.limits.empty(), "its pattern hasn't come");
    window_ = window;
}

// ---- What it tells

std::array<std::uint8_t, 2> OrioleScanner::Status() const {
    const bool usesFeeder = source_ != Glass;
    // With feeder and duplex unit, Duplex chosen and no paper, it is 0x80 + 0x40 + 0x08 + 0x01 =
    // 0xC9. A jam and an open cover have a bit each and share 0x20.
    int state = hasFeeder_ ? 0x80 : 0;
    if (usesFeeder) state |= 0x40;
    if (isJammed_ || CoverIsOpen()) state |= 0x20;
    if (usesFeeder && !HasPaper()) state |= 0x08;
    if (isJammed_) state |= 0x04;
    if (CoverIsOpen()) state |= 0x02;
    if (hasDuplex_ && source_ == Duplex) state |= 0x01;
    return {0, static_cast<std::uint8_t>(state)};
}

void OrioleScanner::SayInformation(Bytes data) {
    std::array<std::uint8_t, 4> header{control::blockStart};
    if (isJammed_ || CoverIsOpen()) header[1] = 0x80;
    PutNumber(header, 2, 2, data.size());
    Say(header);
    Say(data);
}

void OrioleScanner::SayState() {
    std::array<std::uint8_t, 42> state{};
    std::ranges::copy(Status(), state.begin());
    if (const Sheet* sheet = Paper()) {
        const int code = SizeCode(*sheet);
        // Glass and feeder have separate places for the size. The high byte goes first here,
        // unlike in PutNumber.
        const std::size_t at = source_ == Glass ? 18 : 16;
        state[at] = static_cast<std::uint8_t>(code >> 8);
        state[at + 1] = static_cast<std::uint8_t>(code);
    }
    SayInformation(state);
}

// ---- Pages

void OrioleScanner::LoadSheet() {
    if (source_ == Glass) Refuse(sense::WrongOrder, "the feeder isn't switched on");
    // With Duplex, the load after a scanned front feeds nothing and only goes over to the back.
    // After the back, or if the front was never scanned, the next load feeds a sheet.
    const bool turns = source_ == Duplex && Loaded() && isSideDone_ && side_ == SheetSide::Front;
    side_ = turns ? SheetSide::Back : SheetSide::Front;
    isSideDone_ = false;
    if (turns) return;
    isJammed_ = false;
    // Looked up before Feed, which may use up the paper. An empty feeder or an open cover doesn't
    // count as a jam.
    const bool hadPaper = HasPaper();
    try {
        Feed();
    } catch (const Sense&) {
        isJammed_ = hadPaper && !CoverIsOpen();
        throw;
    }
}

void OrioleScanner::BeginPage() {
    const Sheet* sheet = Paper();
    if (!window_ || !sheet) Refuse(sense::WrongOrder, "there are no parameters, or there is no sheet");
    Window window = *window_;
    if (source_ == Glass) {
        // 16 dots at 300 an inch are 64 units, so a sheet 10200 wide counts from 159 * 64 = 10176.
        // A window 9600 wide at 0 then begins at 576.
        const int step = 16 * unitsPerInch / window.xResolution;
        window.left = sheet->width / step * step - window.left - window.width;
        window.top = sheet->length - window.top - window.length;
    }
    if (gamma_ == 4 && window.kind == ImageKind::Grey) window.tones = tones_['m'];
    constexpr std::pair<int, double> curves[] = {{0, 0.8}, {1, 1.2}, {16, 1.5}, {32, 0.6}};  // 2 is straight
    for (const auto& [code, gamma] : curves)
        if (code == gamma_) window.tones = Curve(gamma);

    // Copied, because the picture that TakePicture gives is const, and the steps below change it.
    Picture picture = *TakePicture(*sheet, side_, window);
    if (source_ == Glass) TurnRound(picture);
    if (window.kind == ImageKind::Colour) Process(picture);
    image_ = std::move(picture.data);
    left_ = image_;
    isSideDone_ = true;

    constexpr std::size_t largestBlock = 65535;
    // Whole lines only, as many as were asked for but within 65535 bytes, and at least one: with
    // rows of 7650 bytes and 16 lines asked for, 8 fit, and a block has 61200.
    blockSize_ = std::clamp<std::size_t>(largestBlock / picture.rowBytes, 1, linesAtOnce_) * picture.rowBytes;
    // The - 1 leaves something for the last block when the image divides evenly: 122400 bytes in
    // blocks of 61200 are one whole block and a last one of 61200.
    const std::size_t wholeBlocks = (image_.size() - 1) / blockSize_;
    std::array<std::uint8_t, 14> answer{control::blockStart};
    PutNumber(answer, 2, 4, blockSize_);
    PutNumber(answer, 6, 4, NeverEnds() ? 0xFFFFF : wholeBlocks);
    PutNumber(answer, 10, 4, image_.size() - wholeBlocks * blockSize_);
    Say(answer);
    SayBlock();
}

void OrioleScanner::Process(Picture& picture) const {
    const Matrix matrix = correction_ == 1 ? *matrix_ : Strengthening(correction_);
    for (std::size_t i = 0; i + 2 < picture.data.size(); i += 3) {
        std::uint8_t* const pixel = &picture.data[i];
        if (gamma_ == 4)
            for (std::size_t colour = 0; colour < 3; ++colour)
                pixel[colour] = tones_.at("rgb"[colour])[pixel[colour]];
        if (correction_ == 0) continue;
        // All three sums need the old values, and the loop overwrites the pixel as it goes.
        const std::array<int, 3> before{pixel[0], pixel[1], pixel[2]};
        for (std::size_t colour = 0; colour < 3; ++colour) {
            const int* row = &matrix[3 * colour];
            const int sum = row[0] * before[0] + row[1] * before[1] + row[2] * before[2];
            // With code 128, the pixel (200, 100, 50) has the sums 8400, 2800 and 0, and becomes
            // (255, 87, 0).
            pixel[colour] = static_cast<std::uint8_t>(std::clamp(sum / 32, 0, 255));
        }
    }
}

// Each block has a byte behind it that says whether it is good.
void OrioleScanner::SayBlock() {
    // A good from the host before the first page, or after the last block, ends here.
    if (left_.empty()) Refuse(sense::WrongOrder, "the page has no more blocks");
    const std::size_t size = std::min(left_.size(), blockSize_);
    Say(left_.first(size));
    SayByte(0);
    // A page that never ends keeps left_ where it is, so the same block is sent each time.
    if (!NeverEnds()) left_ = left_.subspan(size);
}

static const Profile oriole("oriole", Profile::Make<OrioleScanner>);

}  // namespace sim
