/*
 * Simulates a cheque scanner whose real commands are words inside the data of SEND and RECEIVE.
 * Take looks a word up in a table and either runs its handler at once or remembers it as a
 * question, which Answer then replies to. Feeding or measuring photographs the sheet in one go,
 * but each look at the status releases only some more lines, so a driver has to alternate between
 * asking for the status and reading lines. Handlers share the page's state and the buffer of
 * lines, while configuration, calibration and sensor data decide how the next picture looks.
 */
#include "sim/profiles/korvel.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "sim/profiles.h"

namespace sim {

using namespace korvel;

namespace {
// Switches off the length check of the table. Such words check their length themselves.
constexpr std::size_t anyLength = SIZE_MAX;
constexpr int highResolution = 200;
// LightOf divides by these, so a calibration with the usual values leaves the light as it is.
constexpr std::uint8_t usualGain = 128, usualExposure = 204;
constexpr int trackDots = 864, margin = 12;  // at the high resolution; cheques lie behind the margin
}  // namespace

struct KorvelScanner::WordRow {
    std::uint32_t word;
    std::size_t length;                            // of the data behind it, or of the answer
    void (KorvelScanner::*take)(Bytes) = nullptr;  // null: it has an answer
};
// The order of the rows has no meaning. Names like korvel::Eject are written out because inside
// the class the short name would find the member function.
const KorvelScanner::WordRow KorvelScanner::words[] = {
    {ReadStatus, statusBytes},
    {ReadLines, anyLength},
    {ReadCodeLine, anyLength},
    {ReadConfiguration, configurationBytes},
    {ReadCalibration, calibrationBytes},
    {ReadDevice, deviceBytes},
    {ReadErrors, statusBytes},
    {SetConfiguration, configurationBytes, &KorvelScanner::TakeConfiguration},
    {SetSensor, sensorBytes, &KorvelScanner::TakeSensor},
    {SetDevice, writtenDeviceBytes, &KorvelScanner::TakeDevice},
    {korvel::BeginFirmware, 8, &KorvelScanner::BeginFirmware},
    {korvel::EndFirmware, 2, &KorvelScanner::EndFirmware},
    {korvel::Eject, 0, &KorvelScanner::EjectSheet},
    {korvel::DrawIn, 0, &KorvelScanner::DrawIn},
    {korvel::Measure, 0, &KorvelScanner::Measure},
    {korvel::Feed, 0, &KorvelScanner::FeedSheet},
    {korvel::EndPage, 0, &KorvelScanner::EndPage},
    {WakeImprinter, 0, &KorvelScanner::Nothing},
    {Greet, 30, &KorvelScanner::Nothing},
    {SetCalibration, calibrationBytes, &KorvelScanner::TakeCalibration},
    {SetImprint, anyLength, &KorvelScanner::TakeImprint},
    {FirmwareBlock, anyLength, &KorvelScanner::TakeFirmware},
};

KorvelScanner::KorvelScanner(const std::string& name)
    : Scanner(name),
      isAged_(Setting("Aged", "0") == "1"),
      sensors_{Sensor(trackDots * unitsPerInch / highResolution),
               Sensor(trackDots * unitsPerInch / highResolution, 0.6, 1)},
      configuration_(configurationBytes),
      device_(deviceBytes, 0xFF),  // counters count down
      calibration_(calibrationBytes) {
    // The first eight bytes start at zero, unlike the rest.
    std::fill_n(device_.begin(), 8, std::uint8_t{0});
    // Both sides get usual values for both speeds. The factors of the dots stay 0, which makes
    // every correction in LightOf come out as 1.
    for (const std::size_t area : {std::size_t{0}, calibration::areaBytes}) {
        for (const std::size_t entry : {std::size_t{0}, calibration::entryBytes})
            calibration_[area + entry + calibration::exposure] = usualExposure;
        std::fill_n(calibration_.begin() + static_cast<std::ptrdiff_t>(area + calibration::gains), 4,
                    usualGain);
    }
    On(0x08, &KorvelScanner::Answer);
    On(0x0A, &KorvelScanner::Take);
    On(0x12, &KorvelScanner::Inquiry);
}

// The stored configuration survives, but isConfigured_ doesn't, so a sheet can't be fed before the
// driver has sent its configuration again. Firmware that was only half received is lost.
void KorvelScanner::Start() {
    asked_ = 0;
    sensor_.clear();
    imprint_.clear();
    release_.reset();
    errors_ = 0;
    isConfigured_ = hasCodeLine_ = false;
    page_ = Page::None;
}

// The copy is made while the lock is held, so a caller can keep it while commands go on.
std::vector<std::uint8_t> KorvelScanner::Firmware() const {
    const auto lock = Lock();
    return firmware_;
}
std::vector<std::uint8_t> KorvelScanner::Imprint() const {
    const auto lock = Lock();
    return imprint_;
}
std::vector<std::uint8_t> KorvelScanner::Configuration() const {
    const auto lock = Lock();
    return configuration_;
}

// ---- The road

void KorvelScanner::Inquiry(Command& command) {
    constexpr int processor = 3;  // which has SEND and RECEIVE
    // Byte 4 counts what follows the first five bytes: 36 - 5 = 31.
    command.Give(Reply(36)
                     .Byte(0, processor)
                     .Byte(2, 2)
                     .Byte(3, 2)
                     .Byte(4, 31)
                     .Text(8, 8, "NERIO")
                     .Text(16, 16, "KORVEL 7")
                     .Text(32, 4, "3.10"),
                 command.Byte(4));
}

// Checks what is common to all words, so that handlers with a fixed length can use their data
// without looking at its size.
void KorvelScanner::Take(Command& command) {
    constexpr std::size_t wordBytes = 4;
    command.ExpectData(static_cast<std::size_t>(command.ThreeBytes(2)), command.sent.size());
    Require(command.sent.size() >= wordBytes, "there is no command word");
    const std::uint32_t word = command.sent.Dword(0);
    const Bytes data = command.sent.Bytes().subspan(wordBytes);
    const auto* row = std::ranges::find(words, word, &WordRow::word);
    Require(row != std::end(words), "the command word is unknown");
    // Set before the data is checked, so even a command that is then refused cancels an open
    // question. An unknown word leaves the question as it was.
    asked_ = row->take ? 0 : word;
    if (!row->take) return Require(data.size() <= 1, "a question has data");
    Require(row->length == anyLength || data.size() == row->length,
            "the data has " + std::to_string(data.size()) + " bytes");
    (this->*row->take)(data);
}

// The question stays open after the answer, so a driver can ask for lines once and then fetch
// block after block.
void KorvelScanner::Answer(Command& command) {
    const auto* row = std::ranges::find(words, asked_, &WordRow::word);
    // Must come before the row is used, as the search needn't find anything for 0.
    if (asked_ == 0) Refuse(sense::WrongOrder, "nothing was asked");
    const auto asked = static_cast<std::size_t>(command.ThreeBytes(2));
    Require(row->length == anyLength || asked == row->length,
            "the answer has " + std::to_string(row->length) + " bytes, not " + std::to_string(asked));
    std::vector<std::uint8_t> answer(statusBytes);
    switch (asked_) {
        case ReadStatus: TellStatus().Write(answer); break;
        // Reading the errors clears them. The status shows the same bits and leaves them set.
        case ReadErrors: SetWord(answer, 0, std::exchange(errors_, 0)); break;
        case ReadConfiguration: answer = configuration_; break;
        case ReadDevice: answer = device_; break;
        case ReadCalibration: answer = calibration_; break;
        case ReadCodeLine:
            // A shorter part of the code line may be fetched, but not more than there is.
            Require(hasCodeLine_ && asked <= codeLine_.size(), "the code line isn't that long");
            answer.assign(codeLine_.begin(), codeLine_.end());
            break;
        default: {  // lines
            Require(asked <= blockBytes, "that is more than a block");
            // What was handed out is known from what left_ has lost. With 864 dots of 4 bits on
            // one side a line has 432 bytes, so after one look at the status 45 * 432 = 19440
            // bytes may be read in all.
            const std::size_t given = lines_.size() - left_.size();
            Require(given + asked <= static_cast<std::size_t>(linesReady_) * lineBytes_,
                    "these lines aren't there yet");
            return GiveImage(command, left_, asked);
        }
    }
    command.Give(answer, asked);
}

// Asking moves the page on, as if time had passed. A page of 100 lines has 45, 90 and then 100
// ready, reported as 46, 91 and 101, and the third look brings the end of the document. After a
// failed feed there are no lines, so the first look already says so.
Status KorvelScanner::TellStatus() {
    constexpr int linesAtOnce = 45;
    Status status{errors_, IsReady | TakesCalibration, 0, 0};
    if (HasPaper()) status.states |= HasDocument;
    if (CoverIsOpen()) status.states |= korvel::CoverOpen;
    if (page_ == Page::Moving) {
        const int all = static_cast<int>(lines_.size() / lineBytes_);
        linesReady_ = std::min(linesReady_ + linesAtOnce, all);
        status.lines = linesReady_ + 1;
        if (linesReady_ == all) status.states |= EndOfDocument;
        status.states |= IsBusy;
    }
    // EndPage sets the count to 3, so three looks find the scanner busy and the fourth doesn't.
    if (page_ == Page::Over && busyFor_ > 0 && busyFor_-- > 0) status.states |= IsBusy;
    if (hasCodeLine_) {
        status.states |= HasCodeLine;
        status.codeLineBytes = static_cast<int>(codeLine_.size());
    }
    return status;
}

// ---- What it's told

void KorvelScanner::TakeConfiguration(Bytes data) {
    // The last two bytes hold the sum of all bytes before them.
    constexpr std::size_t sum = configurationBytes - 2;
    Require(GetWord(data, sum) == Sum(data.first(sum)), "the configuration's sum is wrong");
    Require((data[0] & 1) == 0 && GetWord(data, 2) == 1 && GetWord(data, 4) == 0 && GetWord(data, 6) == 1000,
            "a fixed field of the configuration is wrong");
    InRange("the resolution", data[configuration::resolution], 0, 2);
    // Stored after all checks, so a refused configuration leaves the old one in force.
    configuration_.assign(data.begin(), data.end());
    isConfigured_ = true;
}

void KorvelScanner::TakeSensor(Bytes data) {
    sensor_.assign(data.begin(), data.end());
}

// Replaces the beginning only. Bytes behind the written part keep their values.
void KorvelScanner::TakeDevice(Bytes data) {
    std::ranges::copy(data, device_.begin());
}

void KorvelScanner::TakeCalibration(Bytes data) {
    constexpr std::size_t sum = calibrationBytes - 2;
    Require(GetWord(data, sum) == Sum(data.first(sum)), "the calibration's sum is wrong");
    calibration_.assign(data.begin(), data.end());
    // Values set apart by SetSensor would otherwise go on hiding those of the new calibration.
    sensor_.clear();
}

void KorvelScanner::TakeImprint(Bytes data) {
    constexpr int bitmap = 0, text = 5;
    Require(data.size() > 4, "there is nothing to print");
    OneOf("the kind of imprint", GetWord(data, 0), {bitmap, text});
    // The second word counts what follows the header of 4 bytes: 10 characters make 14 bytes and a
    // count of 10.
    Require(GetWord(data, 2) + 4 == static_cast<int>(data.size()), "the imprint has another length");
    imprint_.assign(data.begin(), data.end());
}

void KorvelScanner::BeginFirmware(Bytes data) {
    Require(std::ranges::equal(data, std::string_view("NEW REL.")), "that announces no firmware");
    // Starts with an empty buffer, also when an earlier transfer was under way.
    release_.emplace();
}

void KorvelScanner::TakeFirmware(Bytes data) {
    constexpr std::size_t header = 6, most = 8192;
    Require(release_.has_value(), "nobody has announced firmware");
    Require(data.size() > header && data.size() <= header + most, "the block's length is wrong");
    Require(GetWord(data, 0) + header == data.size(), "the block has another length");
    // The offset comes as two words, the lower one first, and must equal what has arrived so far.
    // Blocks therefore have to come in order, without gaps or repeats: after two full ones the
    // next says 16384.
    Require(GetWord(data, 2) + GetWord(data, 4) * 0x10000 == static_cast<int>(release_->size()),
            "the block belongs elsewhere");
    release_->insert(release_->end(), data.begin() + header, data.end());
}

void KorvelScanner::EndFirmware(Bytes data) {
    Require(release_.has_value() && release_->size() <= firmwareBytes, "there is no firmware");
    std::vector<std::uint8_t> memory = *release_;
    // The sum covers the whole memory, whose unused rest counts as 0xFF. What is kept below is the
    // firmware without this filling.
    memory.resize(firmwareBytes, 0xFF);
    Require(GetWord(data, 0) == Sum(memory), "the firmware's sum is wrong");
    // Empties release_, so ending twice is refused until new firmware is announced.
    firmware_ = *std::exchange(release_, std::nullopt);
}

// ---- Paper

// The qualifier is what the status says then.
Sense KorvelScanner::SenseOf(Trouble trouble) const {
    // FeedSheet adds this qualifier to the error bits, so it has to be one of them. Whatever isn't
    // a jam counts as lost paper.
    return {3, 0x80, static_cast<std::uint8_t>(trouble == Trouble::Jam ? Jam : PaperLost)};
}

// A double feed is noted for the status but lets the sheet go on. Other troubles stop it.
bool KorvelScanner::StopsFor(Trouble trouble) {
    if (trouble == Trouble::DoubleFeed) errors_ |= DoubleFeed;
    return trouble != Trouble::DoubleFeed;
}

// Also abandons a page under way, so the next sheet may be fed without EndPage.
void KorvelScanner::EjectSheet(Bytes) {
    Scanner::Eject();
    page_ = Page::None;
}

void KorvelScanner::DrawIn(Bytes) {
    Require(HasPaper(), "there is no document to be drawn in");
    Scanner::Feed();
}

// Photographs the first half inch of a sheet that DrawIn has loaded. The page then counts as
// moving, so its lines are read like those of a fed sheet, and it must be ended or ejected before
// the next feed.
void KorvelScanner::Measure(Bytes) {
    constexpr int strip = unitsPerInch / 2;
    if (!Loaded() || !isConfigured_) Refuse(sense::WrongOrder, "there is nothing to measure");
    Photograph(*Loaded(), strip);
}

void KorvelScanner::FeedSheet(Bytes) {
    if (!isConfigured_) Refuse(sense::WrongOrder, "a document is fed without a configuration");
    if (page_ == Page::Moving) Refuse(sense::WrongOrder, "the page before hasn't ended");
    Require(HasPaper(), "there is no document to be fed");
    hasCodeLine_ = false;
    lines_.clear();
    // left_ only points into lines_ and has to be set anew whenever that changes.
    left_ = lines_;
    linesReady_ = 0;
    page_ = Page::Moving;
    // Trouble doesn't fail the command. The driver learns of it from the error bits, and the page
    // stays under way without lines until it's ended or ejected.
    try {
        const Sheet& sheet = Scanner::Feed();
        Photograph(sheet, sheet.width);
        codeLine_ = sheet.chequeLine;
        hasCodeLine_ = configuration_[configuration::devices] & configuration::CodeLineReader;
    } catch (const Sense& trouble) {
        errors_ |= trouble.qualifier;
    }
}

void KorvelScanner::EndPage(Bytes) {
    if (page_ != Page::Moving) Refuse(sense::WrongOrder, "no page is under way");
    // From now on the status releases no more lines, so those not yet announced can't be read any
    // more.
    page_ = Page::Over;
    busyFor_ = 3;
    Scanner::Eject();
}

// ---- Light

// Of both sides the bytes alternate.
void KorvelScanner::Photograph(const Sheet& sheet, int longest) {
    lines_ = PhotographSide(sheet, SheetSide::Front, longest);
    if (Modes() & configuration::BothSides) {
        const std::vector<std::uint8_t> front = std::move(lines_),
                                        back = PhotographSide(sheet, SheetSide::Back, longest);
        lines_.clear();
        for (std::size_t i = 0; i < front.size(); ++i) lines_.insert(lines_.end(), {front[i], back[i]});
        // PhotographSide sets the length of one side's line anew each time, so this has to follow
        // both calls and doesn't add up from sheet to sheet.
        lineBytes_ *= 2;
    }
    left_ = lines_;
    linesReady_ = 0;
    page_ = Page::Moving;
}

// The back as somebody sees it who turns the cheque over.
std::vector<std::uint8_t> KorvelScanner::PhotographSide(const Sheet& sheet, SheetSide side, int length) {
    // Low halves the dots across the track, and every resolution but High halves the lines along
    // it.
    const int scale = Resolution() == configuration::Low ? 2 : 1;
    const int dots = trackDots / scale, below = margin / scale;
    const int lineResolution = Resolution() == configuration::High ? highResolution : highResolution / 2;
    const int before = lineResolution / 25;  // lines: the sheet isn't there yet
    // Bitonal wins if both modes are set, and 4 bits are used if neither is.
    const int bits = Modes() & configuration::Bitonal ? 1 : Modes() & configuration::Grey ? 8 : 4;
    const auto picture = TakePicture(sheet, side,
                                     {.xResolution = lineResolution,
                                      .yResolution = highResolution / scale,
                                      .width = length,
                                      .length = sheet.length,
                                      .kind = ImageKind::Grey});
    // The setting has steps of 16 levels: 8 means a limit of 128.
    const int limit = configuration_[side == SheetSide::Front ? configuration::frontThreshold
                                                              : configuration::backThreshold] *
                      16;
    const std::vector<float> light = LightOf(side);

    lineBytes_ = static_cast<std::size_t>(dots * bits / 8);
    std::vector<std::uint8_t> lines(lineBytes_ * static_cast<std::size_t>(before + picture->width));
    for (int line = 0; line < before + picture->width; ++line) {
        std::uint8_t* out = lines.data() + static_cast<std::size_t>(line) * lineBytes_;
        for (int dot = 0; dot < dots; ++dot) {
            // Dot 0 is at the lower edge and the picture's rows start at the top, so rows are
            // counted backwards: at 200 dots per inch dot 12 is the last row.
            const int row = picture->rows - 1 - (dot - below), column = line - before;
            const bool isPaper = column >= 0 && dot >= below && row >= 0;
            // Around the paper everything is white, but it dims with the lamp just as paper does.
            const float seen = (isPaper ? picture->Row(row)[static_cast<std::size_t>(column)] : 255) *
                               light[static_cast<std::size_t>(dot * scale)];
            const int level = std::min(static_cast<int>(std::lround(seen)), 255);
            const int value = bits == 1 ? level >= limit : level >> (8 - bits);
            // The first dot takes the highest bits. With 4 bits, dot 0 is shifted by 4 and dot 1
            // by 0 within the same byte.
            out[dot * bits / 8] |= static_cast<std::uint8_t>(value << (8 - bits - dot * bits % 8));
        }
    }
    return lines;
}

// What becomes of each dot's light by the lamp and by the calibration.
std::vector<float> KorvelScanner::LightOf(SheetSide side) const {
    const std::size_t number = side == SheetSide::Front ? 0 : 1;
    const int speed = Modes() & configuration::Fast ? 1 : 0;
    const Bytes area = Bytes(calibration_).subspan(number * calibration::areaBytes, calibration::areaBytes);
    // Separate sensor values replace gains, exposure and range, while the factors of the dots
    // still come from the calibration.
    const Bytes sensor = sensor_.empty() ? area : Bytes(sensor_);
    const Bytes entry = sensor.subspan(static_cast<std::size_t>(speed) * calibration::entryBytes);
    std::vector<float> light;
    for (int dot = 0; dot < trackDots; ++dot) {
        double level = isAged_ ? sensors_[number].Gain(dot * unitsPerInch / highResolution, 0) : 1;
        const double factor = area[calibration::Factors(speed) + static_cast<std::size_t>(dot)] / 255.0;
        // Even and odd dots have their own gain, and each side has its own pair.
        level *=
            1.0 * sensor[calibration::gains + 2 * number + static_cast<std::size_t>(dot % 2)] / usualGain;
        level *= 1.0 * entry[calibration::exposure] / usualExposure;
        // The factor blends between no change and the full range: for a range of 2, a byte of 51
        // is 0.2 and gives 1.2 times the light.
        level *= 1 + (calibration::Range(entry[0]) - 1) * factor;
        light.push_back(static_cast<float>(level));
    }
    return light;
}

// Registers the profile while the program starts, so nothing has to call it.
static const Profile korvel7("korvel", Profile::Make<KorvelScanner>);

}  // namespace sim
