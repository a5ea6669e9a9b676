/*
 * Plays the device's side of the conversation. The constructor binds command codes to handlers,
 * and reading or sending something named goes on to ReadItem or SendItem, which take a name of two
 * letters from the command. Settings, clocks and the state of the job live in members that the
 * handlers share; a sent name without data is an order and ends up in Obey. The public methods
 * stand for a person at the machine or for a look inside, and take the lock before they touch that
 * state.
 */
#include "sim/profiles/ostrel.h"

#include <algorithm>
#include <utility>

#include "platform/system/text.h"
#include "platform/system/time.h"
#include "sim/profiles.h"

namespace sim {

namespace {

constexpr std::uint8_t all = 0xFF;
constexpr std::size_t configurationLength = 512;

// The first four bytes hold the block's own length, 512, so ReadItem hands it out as it is and
// doesn't put it through WithLength.
std::vector<std::uint8_t> FreshConfiguration() {
    const Reply page = Reply(configurationLength)
                           .Dword(0, configurationLength)
                           .Word(13, 10)
                           .Byte(21, 1)
                           .Dword(40, 0x20041130)  // the scanner's own
                           .Byte(124, 9)
                           .Byte(429, 1);
    return {page.Bytes().begin(), page.Bytes().end()};
}

}  // namespace

// The first entry is also the fallback for an unknown product.
const OstrelScanner::Model OstrelScanner::models[] = {
    {"s195", 100, true}, {"s175", 80, true}, {"s115", 120, true}, {"s943", 79, false}};

// Start() is called here and not in the other constructor. A class that passes its own series has
// to call it itself, because a virtual call from a base constructor wouldn't reach its override.
OstrelScanner::OstrelScanner(const std::string& name)
    : OstrelScanner(name,
                    {.headerLength = 1088,
                     .orderLength = 10,
                     .items = {{"SC", configurationLength}, {"SS", 5}, {"JQ", 133}, {"LC", 10}, {"GT", 10}},
                     .calibrations = {"IC", "UC"}}) {
    Start();
}

OstrelScanner::OstrelScanner(const std::string& name, const Series& series)
    : Scanner(name), series_(series), model_([&]() -> const Model& {
          // Names are compared by their text. The reference points into the static table, so it
          // stays valid as long as the scanner lives.
          const std::string wanted = Setting("Product", "s195");
          const auto found = std::ranges::find(models, wanted, &Model::name);
          return found == std::end(models) ? models[0] : *found;
      }()) {
    On(0x00, &OstrelScanner::TestUnitReady, {all, 0, 0, 0, 0, 0});
    On(0x12, &OstrelScanner::Inquiry, {all, 0, 0, 0, all, 0});
    On(0x1B, &OstrelScanner::Scan, {all, 0, 0, 0, 0, 0});
    On(0x24, &OstrelScanner::SetWindow, {all, 0, 0, 0, 0, 0, all, all, all, 0});
    On(0x25, &OstrelScanner::GetWindow, {all, 1, 0, 0, 0, all, all, all, all, 0});
    On(0x28, &OstrelScanner::Read, {all, 0, all, 0, all, all, all, all, all, 0});
    // Bytes 4 and 5 carry the item's name and bytes 6 to 8 the length, as in the command for
    // reading above.
    On(0x2A, &OstrelScanner::SendItem, {all, 0, 0x80, 0, all, all, all, all, all, 0});
    On(0x3B, &OstrelScanner::WriteBuffer, {all, 0x07, all, all, all, all, all, all, all, 0});
}

// ---- How it is

void OstrelScanner::PressStart() {
    const auto lock = Lock();
    // Without a scan the button does nothing. With one, the time-out in WaitForPaper counts anew
    // from here.
    runs_ = isScanning_;
    waitsSince_ = GetTickCount();
}

void OstrelScanner::CoolDown(int seconds) {
    const auto lock = Lock();
    // Kept as a point in time, not as a duration; 0 means that the lamps are warm. Five seconds
    // asked for at tick 1000 give 6000.
    warmFrom_ = GetTickCount() + static_cast<std::uint32_t>(seconds) * 1000;
}

void OstrelScanner::OverlapUnder(int sensors) {
    const auto lock = Lock();
    overlap_ = sensors;
}

void OstrelScanner::FeedAhead(int sheets) {
    const auto lock = Lock();
    ahead_ = sheets;
}

void OstrelScanner::FoldCorner(int page) {
    const auto lock = Lock();
    // TakeSheet raises fed_ before TakeImages compares the two. With three sheets fed, page 1 is
    // therefore the one that makes fed_ 4.
    foldedPage_ = fed_ + page;
}

std::vector<std::string> OstrelScanner::Printed() const {
    const auto lock = Lock();
    return printed_;
}

std::vector<std::uint8_t> OstrelScanner::Configuration() const {
    const auto lock = Lock();
    return configuration_;
}

std::vector<std::uint8_t> OstrelScanner::Clock(const std::string& item) const {
    // An item that was never set gives an empty list here, while ReadItem answers for "LC" with a
    // block of ten bytes.
    const auto lock = Lock();
    const auto found = clocks_.find(item);
    return found == clocks_.end() ? std::vector<std::uint8_t>{} : found->second;
}

std::string OstrelScanner::Calibrated() const {
    const auto lock = Lock();
    std::string list;
    for (const std::string& one : calibrated_) list += (list.empty() ? "" : ", ") + one;
    return list;
}

// Brings back the settings and drops job and images. The counter, the number of sheets fed and the
// printed lines go on from where they were.
void OstrelScanner::Start() {
    configuration_ = FreshConfiguration();
    orders_ = {};
    areas_ = UsualAreas();
    jpegTables_.clear();
    colourTables_.clear();
    clocks_.clear();
    warmFrom_ = 0;
    isCalibrating_ = false;
    EndJob();
    DropImages();
}

Sense OstrelScanner::SenseOf(Trouble trouble) const {
    switch (trouble) {
        case Trouble::Jam: return {4, 0x3B, 0x05};
        case Trouble::DoubleFeed: return {4, 0x3B, 0x80};
        case Trouble::NoPaper: return {5, 0x8F, 0};
        case Trouble::CoverOpen: return {5, 0x83, 0x02};
    }
    return {};
}

// Sheets that lie on one another go through; what becomes of them is decided later.
bool OstrelScanner::StopsFor(Trouble trouble) {
    // Only a double feed lets the sheet pass. LookForDoubleFeed replaces this first finding with
    // its verdict, once it has weighed the sensors and the length.
    isDouble_ = trouble == Trouble::DoubleFeed;
    return !isDouble_;
}

void OstrelScanner::RequireWarm(int state) {
    // The signed difference stays right when the tick count wraps around; comparing the two ticks
    // directly would not.
    const auto milliseconds = static_cast<std::int32_t>(warmFrom_ - GetTickCount());
    if (warmFrom_ == 0 || milliseconds <= 0) return;
    // Rounded up, so that 1 ms left is reported as one second and 2500 ms as three, never as zero.
    // The state tells a scan (1) from a calibration (2).
    throw Sense{6, 0x80, state, static_cast<std::uint32_t>(milliseconds + 999) / 1000};
}

void OstrelScanner::Inquiry(Command& command) {
    const int back = Has("Duplex") ? 0x01 | (model_.seesColour ? 0x02 : 0) | 0x08 : 0;
    const int front = 0x01 | (model_.seesColour ? 0x02 : 0) | (Has("Imprinter") ? 0x04 : 0) | 0x08;
    constexpr std::size_t length = 128;
    // Byte 4 counts what follows the first five bytes, which is 123 of the 128.
    const Reply identity = Reply(length)
                               .Byte(0, 6)  // a scanner
                               .Byte(1, Has("Duplex") ? 2 : 1)
                               .Byte(3, 2)
                               .Byte(4, length - 5)
                               .Text(8, 30, "OSTREL  s155 Scanner    010405")
                               .Byte(38, front)
                               .Byte(39, back | 0x40)
                               .Word(40, 200)
                               .Word(42, 400)
                               .Word(44, 100)
                               .Word(46, 300)
                               .Dword(48, 14400)
                               .Dword(52, 31200)
                               .Byte(96, 0x01 | 0x02 | 0x08 | 0x40 | 0x80)
                               .Byte(97, 0x02 | 0x04 | 0x08 | 0x20 | 0x80)
                               .Byte(98, (IsWhite() ? 0x05 : 0) | 0x02 | (Has("ColourDetection") ? 0x08 : 0) |
                                             (Has("Sensors") ? 0x10 : 0) | (Has("Hoppers") ? 0x20 : 0))
                               .Word(99, model_.pagesPerMinute)
                               .Dword(101, 256);
    // Who asks for the 98 bytes that its older sisters had gets the new ones, too, if there is room.
    const int asked = command.Byte(4);
    command.Give(identity, asked == 98 ? length : static_cast<std::size_t>(asked));
}

// ---- What has a name

std::vector<std::uint8_t> OstrelScanner::WithLength(std::vector<std::uint8_t> data) {
    // The length counts its own four bytes: a serial number of 8 characters is announced as 12.
    const Reply length = Reply(4).Dword(0, static_cast<std::uint32_t>(data.size() + 4));
    data.insert(data.begin(), length.Bytes().begin(), length.Bytes().end());
    return data;
}

// In the language of the number that stands behind the "L".
std::vector<std::uint8_t> OstrelScanner::OperatorLog(int language) const {
    constexpr std::pair<const char*, const char*> words[] = {{"Power on", "Pages fed"},
                                                             {"Mise sous tension", "Pages lues"},
                                                             {"Accensione", "Pagine lette"},
                                                             {"Eingeschaltet", "Eingezogene Blätter"}};
    // A digit without words of its own falls back to the first row, so "L3" is German and "L7"
    // English. ReadItem lets digits only through, so the index can't be negative.
    const auto& [begin, pages] = words[language < static_cast<int>(std::size(words)) ? language : 0];
    const std::string text = std::string(begin) + "\n" + pages + ": " + std::to_string(fed_);
    std::vector<std::uint8_t> data;
    // Each UTF-16 unit goes out with its high byte first, whatever the byte order of the host.
    for (const char16_t unit : Widen(text)) {
        data.push_back(static_cast<std::uint8_t>(unit >> 8));
        data.push_back(static_cast<std::uint8_t>(unit));
    }
    return data;
}

void OstrelScanner::ReadItem(Command& command) {
    const std::string item{static_cast<char>(command.Byte(4)), static_cast<char>(command.Byte(5))};
    const auto asked = static_cast<std::size_t>(command.ThreeBytes(6));
    // A derived series is asked first and can so replace a common item as well as add one. An
    // empty answer means that the name isn't its own.
    std::vector<std::uint8_t> data = OwnItem(item);
    if (!data.empty()) {
    } else if (item == "SC") {
        data = configuration_;
    } else if (item == "SN") {
        const std::string number = Setting("SerialNumber", "51046127");
        data = WithLength({number.begin(), number.end()});
    } else if (item == "LC") {
        const Reply unset = Reply(10).Dword(0, 10);
        data = clocks_.contains(item) ? clocks_[item]
                                      : std::vector<std::uint8_t>(unset.Bytes().begin(), unset.Bytes().end());
    } else if (item == "JQ") {
        // With the length in front these are 133 bytes, just what the series' table of items
        // demands when "JQ" is sent.
        data = WithLength(std::vector<std::uint8_t>(129));
    } else if (item == "CT") {
        data = TableChecksums();
    } else if (item[0] == 'L' && '0' <= item[1] && item[1] <= '9') {
        data = WithLength(OperatorLog(item[1] - '0'));
    } else {
        Refuse(sense::InvalidCommandField, "there is no \"" + item + "\" to read");
    }
    // Four bytes may be asked for whatever the item is. A host can thus read the length first, say
    // 12, and then ask for 12.
    if (asked != 4 && asked > data.size())
        Refuse(sense::InvalidCommandField,
               "\"" + item + "\" has " + std::to_string(data.size()) + " bytes only");
    command.Give(data, asked);
}

void OstrelScanner::SendItem(Command& command) {
    const std::string item{static_cast<char>(command.Byte(4)), static_cast<char>(command.Byte(5))};
    if (command.Byte(2) != 0x80) Refuse(sense::InvalidCommandField, "only what has a name can be sent");
    const Fields& data = command.sent;
    // No data means an order. Its length field must still hold the number that the series
    // prescribes, here 10, although nothing follows.
    if (data.size() == 0) {
        OneOf("the length that an order announces", command.ThreeBytes(6), {series_.orderLength});
        return Obey(item);
    }
    const auto length = series_.items.find(item);
    if (length == series_.items.end())
        Refuse(sense::InvalidCommandField, "there is no \"" + item + "\" to set");
    command.ExpectData(command.ThreeBytes(6), length->second);
    // "SS" is exempt because it is what stops the transport; otherwise a running one could not be
    // halted by this command.
    if (runs_ && item != "SS") Refuse(commandFailed, "\"" + item + "\" can't be set while sheets are fed");
    if (item == "SC") return Configure(data);
    if (item == "SS") return MoveTransport(data);
    if (item == "JQ") return KeepJpegTables(data);
    // What is left in the table of a derived series goes to its own handler. Only the two clocks
    // get past this line.
    if (item != "LC" && item != "GT") return KeepOwnItem(item, data);
    // The fields are checked before the block replaces the old clock at the end, and it is kept
    // whole, with its length, so that it can be read back unchanged.
    InRange("the hour", data.Byte(4), 0, 23);
    InRange("the minute", data.Byte(5), 0, 59);
    InRange("the month", data.Byte(6), 1, 12);
    InRange("the day", data.Byte(7), 1, 31);
    InRange("the year", data.Word(8), 2000, 2200);
    OneOf("the clock's length", static_cast<int>(data.Dword(0)), {10});
    clocks_[item].assign(data.Bytes().begin(), data.Bytes().end());
}

// "GX" ends the job but leaves finished images to be read, while "CB" throws them away and is
// refused as long as the transport runs. Calibration orders differ from series to series and come
// from its table.
void OstrelScanner::Obey(const std::string& order) {
    if (order == "GX") return EndJob();
    if (order == "CB") {
        if (runs_) throw commandFailed;
        return DropImages();
    }
    if (std::ranges::find(series_.calibrations, order) != series_.calibrations.end()) return Calibrate(order);
    Refuse(sense::InvalidCommandField, "there is no order \"" + order + "\"");
}

void OstrelScanner::Calibrate(const std::string& order) {
    constexpr int warmsForCalibration = 2;
    constexpr std::uint32_t takes = 3000;
    // Lamps and paper are checked before anything moves. The order is noted only after the sheet
    // has gone through, so a failed feed leaves no trace in the list.
    RequireWarm(warmsForCalibration);
    if (!HasPaper()) throw Sense{5, 0x8B, 0};
    Feed();
    Eject();
    calibrated_.push_back(order);
    isCalibrating_ = true;
    // The command returns at once. GiveHeader watches this time and answers that there is no image
    // yet until the three seconds are over.
    calibratesUntil_ = GetTickCount() + takes;
}

static const Profile ostrel("ostrel", Profile::Make<OstrelScanner>);

}  // namespace sim
