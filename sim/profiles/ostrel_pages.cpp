// The way of a sheet: fed ahead once the transport runs, photographed by each camera that is wanted, printed on, and handed
// out picture by picture, each behind a header that says what it is like.
#include <algorithm>
#include <cmath>
#include <functional>
#include <numbers>
#include <utility>

#include "platform/system/text.h"
#include "platform/system/time.h"
#include "sim/profiles/ostrel.h"
#include "sim/retouch.h"

namespace sim {

namespace {

constexpr int pathWidth = 14400;
// TakeImages and Draw build headers of this size, while GiveHeader checks requests against the
// series' headerLength. For a series that uses all three the numbers must agree.
constexpr std::size_t headerLength = 1088;
// The first asks the host to try again later, the second tells it that the job has no more to
// give.
constexpr Sense noImage{5, 0x8F, 0}, noMore{2, 0x80, 0};

std::uint8_t ClampedByte(double level) {
    // Limited after rounding: the blue difference of pure blue is about 255.5, and a 256 would
    // become 0 in a byte.
    return static_cast<std::uint8_t>(std::clamp(std::lround(level), 0L, 255L));
}

// As colours leave the scanner: brightness and two differences.
void ToYCbCr(std::vector<std::uint8_t>& pixels) {
    // Written as i + 2 < size, the test copes with an empty buffer and leaves an incomplete last
    // pixel alone. Greys come out as their level, 128, 128.
    for (std::size_t i = 0; i + 2 < pixels.size(); i += 3) {
        const double red = pixels[i], green = pixels[i + 1], blue = pixels[i + 2];
        const double light = 0.299 * red + 0.587 * green + 0.114 * blue;
        pixels[i] = ClampedByte(light);
        pixels[i + 1] = ClampedByte((blue - light) / 1.772 + 128);
        pixels[i + 2] = ClampedByte((red - light) / 1.402 + 128);
    }
}

}  // namespace

int OstrelScanner::PatchKind(const Sheet& sheet) {
    // "patch:T" gives 5 and "patch:3" gives 3. Without a colon, find() + 1 wraps to 0, the whole
    // name is taken, and as it is no number the kind becomes 1.
    const std::string kind =
        sheet.name.substr(std::min<std::size_t>(sheet.name.find(':') + 1, sheet.name.size()));
    return kind == "T" ? 5 : std::max(std::atoi(kind.c_str()), 1);
}

// ---- The transport

void OstrelScanner::Scan(Command&) {
    // A scan only opens the job and forgets old images. Sheets move once MoveTransport or
    // PressStart sets runs_.
    constexpr int warmsUp = 1;
    RequireWarm(warmsUp);
    if (isScanning_) Refuse(commandFailed, "the scanner is at work already");
    isScanning_ = true;
    // No limit is written as a million sheets, so that DrawIn can count down in either case.
    sheetsLeft_ = orders_.sheets ? orders_.sheets : 1'000'000;
    DropImages();
    if (orders_.sheets != 1) chosenCamera_.clear();  // sheets that are wanted one by one belong together
    waitsSince_ = GetTickCount();
}

void OstrelScanner::MoveTransport(const Fields& data) {
    // The block is a length of four bytes and one byte that says run (1) or stop (0). Starting
    // needs an open job and paper; stopping needs neither, but an open cover is reported for both.
    OneOf("the length of the transport's order", static_cast<int>(data.Dword(0)), {5});
    InRange("the transport's order", data.Byte(4), 0, 1);
    if (data.Byte(4) && !isScanning_) Refuse(commandFailed, "the transport runs for a scan only");
    if (CoverIsOpen()) throw SenseOf(Trouble::CoverOpen);
    if (data.Byte(4) && !HasSheet()) throw commandFailed;
    runs_ = data.Byte(4);
    if (runs_) SetOut();
    waitsSince_ = GetTickCount();
}

// What has been scanned already can still be read.
void OstrelScanner::EndJob() {
    isScanning_ = runs_ = false;
}

void OstrelScanner::DropImages() {
    // stream_ and read_ have to be reset together. Both at zero, they make Read refuse until a new
    // header has been fetched.
    images_.clear();
    stream_.clear();
    read_ = 0;
    report_.reset();
}

// Never returns: it throws either "not yet" or "no more", and DrawIn relies on that.
void OstrelScanner::WaitForPaper() {
    const auto timeOut = static_cast<std::uint32_t>(orders_.timeOut) * 1000;
    // The clock counts only while the transport runs, and a time-out of 0 waits for ever. With 10
    // seconds, 10000 ms still wait and 10001 stop the transport; whether the job ends too depends
    // on onlyStops.
    if (runs_ && timeOut && GetTickCount() - waitsSince_ > timeOut) {
        runs_ = false;
        if (!orders_.onlyStops) isScanning_ = false;
    }
    throw isScanning_ ? noImage : noMore;
}

void OstrelScanner::LookForDoubleFeed(const Sheet& sheet) {
    // At least one sensor under the overlap must be switched on. An overlap of 6 with sensor 4 off
    // leaves 2 and is noticed; an overlap of 4 leaves 0 and isn't.
    const bool isThick = isDouble_ && orders_.thickness && (overlap_ & ~orders_.sensorsOff);
    // Length alone is enough, even if nothing lay on the sheet.
    const bool isLong = orders_.longest && sheet.length > orders_.longest;
    isDouble_ = isThick || isLong;
    if (!isDouble_) return;
    // Kept for GiveHeader, which throws it once before it hands out the sheet's images. They are
    // still taken and stay readable.
    report_ = SenseOf(Trouble::DoubleFeed);
    if (orders_.onDoubleFeed == Orders::StopTransport) runs_ = false;
    // The job stays open with nothing left to feed, so the images can be fetched before DrawIn
    // says that there are no more.
    if (orders_.onDoubleFeed == Orders::EndOfJob) sheetsLeft_ = 0;
}

Sheet OstrelScanner::TakeSheet() {
    // A failed feed ends the job before the trouble is passed on, and such a sheet isn't counted.
    try {
        Feed();
    } catch (const Sense&) {
        EndJob();
        throw;
    }
    ++fed_;
    // Copied, because the sheet has left the scanner after Eject() while its images are still to
    // be drawn.
    const Sheet sheet = *Loaded();
    Eject();
    return sheet;
}

void OstrelScanner::DrawIn() {
    // A sheet that has set out is brought in even if the job has ended or the transport has
    // stopped meanwhile.
    if (!IsOnItsWay()) {
        if (!isScanning_ || sheetsLeft_ == 0) throw noMore;
        if (!runs_ || !HasSheet()) WaitForPaper();
    }
    if (!HasArrived()) throw noImage;
    isDouble_ = false;
    const Sheet sheet = TakeSheet();
    const bool onlySwitches = IsPatch(sheet) && orders_.patchesSwitch;
    // Counted down before LookForDoubleFeed, which may set the rest to 0. The other way round it
    // would become -1, and the test for 0 above would miss it. Patch sheets that switch cameras
    // don't use up the number wanted.
    if (!onlySwitches) --sheetsLeft_;
    waitsSince_ = GetTickCount();
    LookForDoubleFeed(sheet);
    // The next sheet sets out only after the double feed was judged, as that may have stopped the
    // transport or ended the count.
    if (runs_ && isScanning_ && sheetsLeft_ > 0) SetOut();
    TakeImages(sheet);
}

// ---- Which cameras

// Toggling patch sheets choose one of a side's two cameras, and so does colour where it is looked for.
std::vector<int> OstrelScanner::CamerasFor(const Sheet& sheet) {
    std::vector<int> cameras = orders_.cameras;
    Require(!cameras.empty(), "no camera is wanted");
    std::map<SheetSide, std::vector<int>> ofSide;
    for (const int camera : cameras) ofSide[SideOf(camera)].push_back(camera);
    std::map<SheetSide, int> only;
    for (const auto& [side, both] : ofSide) {
        // A side with one camera has nothing to choose and keeps it.
        if (both.size() < 2) continue;
        // Colour cameras have the higher numbers, 3 and 4 against 1 and 2, so the larger of a pair
        // is the colour one.
        const int colour = std::max(both[0], both[1]), bitonal = std::min(both[0], both[1]);
        // Looking for colour takes precedence: on such a side patch sheets toggle nothing.
        if (areas_[colour].colourAmount) {
            only[side] = SeesEnoughColour(sheet, colour) ? colour : bitonal;
        } else if (orders_.patchesSwitch) {
            // The choice outlives the sheet. It begins with the camera that the configuration
            // names first, and a patch sheet toggles it before its own images are chosen. The back
            // follows only if both sides are to switch.
            int& chosen = chosenCamera_.try_emplace(side, both[0]).first->second;
            if (IsPatch(sheet) && (orders_.patchesSwitchBoth || side == SheetSide::Front))
                chosen = chosen == colour ? bitonal : colour;
            only[side] = chosen;
        }
    }
    // Erasing keeps the configured order, in which the images are later handed out. With 1, 3 and
    // 2 wanted and colour chosen for the front, 3 and 2 remain.
    std::erase_if(cameras, [&](int camera) {
        const auto one = only.find(SideOf(camera));
        return one != only.end() && one->second != camera;
    });
    return cameras;
}

// How many thousandths of a side have more colour than the threshold says, in percent. Without one it is half of the
// colour that the strongest thousandth has.
OstrelScanner::ColourMeasure OstrelScanner::MeasureColour(const Sheet& sheet, SheetSide side,
                                                          int threshold) const {
    Window window{.xResolution = 50, .yResolution = 50, .width = sheet.width, .length = sheet.length};
    window.kind = ImageKind::Colour;
    const auto picture = TakePicture(sheet, side, window);
    std::array<int, 101> strengths{};
    for (std::size_t i = 0; i + 2 < picture->data.size(); i += 3) {
        // The distance between a pixel's strongest and weakest component is its colour: levels
        // from 149 to 200 differ by 51 and count as strength 20, while greys are 0. The highest,
        // 100, needs the 101st entry.
        const auto [dark, light] =
            std::minmax({picture->data[i], picture->data[i + 1], picture->data[i + 2]});
        ++strengths[(light - dark) * 100 / 255];
    }
    // At least 1, as it is divided by below.
    const int pixels = std::max(picture->width * picture->rows, 1);
    const auto thousandthsAbove = [&](int limit) {
        int above = 0;
        for (int strength = limit + 1; strength <= 100; ++strength) above += strengths[strength];
        return above * 1000 / pixels;
    };
    if (threshold == 0) {
        // Stops one below the strongest colour that fills a thousandth. If a twentieth of the
        // sheet has strength 60 and the rest is grey, that is 59, the threshold 29 and the amount
        // 50. A grey sheet ends at threshold 1 and amount 0.
        int strongest = 100;
        while (strongest > 0 && thousandthsAbove(strongest) == 0) --strongest;
        threshold = std::max(strongest / 2, 1);
    }
    return {std::min(thousandthsAbove(threshold), 200), threshold};
}

bool OstrelScanner::SeesEnoughColour(const Sheet& sheet, int camera) const {
    const Area& area = areas_.at(camera);
    return MeasureColour(sheet, SideOf(camera), area.colourThreshold).amount >= area.colourAmount;
}

// ---- Pictures

// A picture is drawn when its header is asked for, so that no command has to wait for all of a sheet's.
void OstrelScanner::TakeImages(const Sheet& sheet) {
    const Fields page = std::span<const std::uint8_t>(configuration_);
    // fed_ is already the number of this sheet. The fold is seen only before a white background
    // and if the configuration asks for it.
    const bool isFolded = IsWhite() && page.Byte(432) && fed_ == foldedPage_;
    const int patch = IsPatch(sheet) && page.Byte(20) ? 0x80 | PatchKind(sheet) : 0;
    const bool isUnwanted = IsPatch(sheet) && orders_.patchesSwitch;
    // This part is the same for all images of the sheet; Draw adds what differs from camera to
    // camera.
    Reply report(headerLength);
    report.Byte(29, (isFolded ? 0x08 : 0) | (isDouble_ ? 0x10 : 0))
        .Dword(173, counter_)
        .Byte(253, patch)
        .Byte(254, isFolded ? 20 : 0);
    // Called once for each sheet, however many images it gives, as it also records the line. The
    // header takes 40 characters of two bytes from 93 on and is full at 173, where the counter
    // begins.
    const std::u16string printed = Widen(Print()).substr(0, 40);
    for (std::size_t i = 0; i < printed.size(); ++i) report.Word(93 + 2 * i, printed[i]);
    for (const int camera : CamerasFor(sheet)) {
        Image& image = images_.emplace_back();
        image.header.assign(report.Bytes().begin(), report.Bytes().end());
        // The sheet is captured by value since the caller's is gone by then. Areas and tables,
        // however, are looked up when the drawing happens, so a setting changed in between shows
        // in the image.
        image.draw = [this, sheet, camera, isUnwanted](Image& drawn) {
            Draw(drawn, sheet, camera);
            if (!isUnwanted) return;
            // Patch sheets that only switch still give an image, but an empty one. The length must
            // be cleared after Draw, which writes it.
            std::fill_n(drawn.header.begin() + 4, 4, 0);
            drawn.data.clear();
        };
    }
    // Raised only after the report and the printed line have used it. It returns to 0 after
    // 999999999, so nine digits are enough.
    counter_ = (counter_ + 1) % 1'000'000'000;
    if (isFolded) runs_ = false;
}

void OstrelScanner::Draw(Image& image, const Sheet& sheet, int camera) const {
    const Area& area = areas_.at(camera);
    const Picture picture = Photograph(sheet, camera);
    const ColourMeasure colour = camera > 2 ? MeasureColour(sheet, SideOf(camera), 0) : ColourMeasure{};
    const bool isStraightened = area.isStraightened && sheet.skew != 0;
    // Encoded before the header is built, which needs the number of bytes.
    image.data = Encode(picture, camera);
    const Reply header = Reply(headerLength)
                             .Dword(0, headerLength)
                             .Dword(4, static_cast<std::uint32_t>(image.data.size()))
                             .Byte(8, camera)
                             .Word(9, area.picture.xResolution)
                             .Dword(19, static_cast<std::uint32_t>(picture.width))
                             .Dword(23, static_cast<std::uint32_t>(picture.rows))
                             .Byte(27, picture.bitsPerPixel)
                             .Byte(28, area.compression)
                             .Byte(29, area.isStraightened | isStraightened << 1 | (colour.amount ? 0x20 : 0))
                             .Word(30, static_cast<int>(std::lround(sheet.skew * 10)))
                             .Byte(1028, colour.amount)
                             .Byte(1029, colour.threshold);
    // Joined by OR because byte 29 is shared: 0x10 for a double feed from TakeImages and 0x03 for
    // a straightened picture make 0x13. Other fields must stay zero on one of the two sides, or
    // they would mix.
    std::ranges::transform(header.Bytes(), image.header, image.header.begin(), std::bit_or{});
}

Picture OstrelScanner::Photograph(const Sheet& sheet, int camera) const {
    const Area& area = areas_.at(camera);
    Window window = area.picture;
    Sheet page = sheet;
    if (area.isStraightened && page.skew != 0) {
        page.skew = 0;
        page.name += ", straightened";
    }
    if (area.cropping == Area::Automatic || area.cropping == Area::Aggressive) {
        // The smallest upright frame around the tilted sheet, centred on it; without skew it is
        // the sheet itself. Aggressive cropping takes 30 off each edge, so a straight sheet 10200
        // wide gives left 30 and width 10140.
        const double angle = std::abs(page.skew) * std::numbers::pi / 180;
        const int width = static_cast<int>(page.width * std::cos(angle) + page.length * std::sin(angle));
        const int length = static_cast<int>(page.length * std::cos(angle) + page.width * std::sin(angle));
        const int inset = area.cropping == Area::Aggressive ? 30 : 0;
        window.left = (page.width - width) / 2 + inset;
        window.top = (page.length - length) / 2 + inset;
        window.width = width - 2 * inset;
        window.length = length - 2 * inset;
    } else {
        // Fixed areas are measured from the edge of the path, with the sheet in its middle. For a
        // width of 10200 the shift is -2100, so an area at 2100 begins at the sheet's edge.
        if (area.cropping == Area::Fixed) window.left += (page.width - pathWidth) / 2;
        window.top -= area.overscan;
        window.length += 2 * area.overscan;
    }
    // A copy, because the steps below change it in place. Turning comes last, and Draw reports the
    // size after it.
    Picture picture = *TakePicture(page, SideOf(camera), window);
    ApplyColourTable(picture, camera);
    if (area.noiseFilter == 1) RemoveSpecks(picture);
    if (area.noiseFilter == 2) FollowMajority(picture);
    Turn(picture, area.rotation);
    return picture;
}

void OstrelScanner::ApplyColourTable(Picture& picture, int camera) const {
    const auto table = colourTables_.find(SideOf(camera) == SheetSide::Front ? 1 : 2);
    if (table == colourTables_.end() || table->second.size() != 768 || picture.bitsPerPixel == 1) return;
    constexpr std::size_t green = 1;
    const bool isColour = picture.bitsPerPixel == 24;
    // Three tables of 256 levels follow one another. The third component of a pixel with level 10
    // is looked up at 522; grey pictures use the middle table for every byte.
    for (std::size_t i = 0; i < picture.data.size(); ++i)
        picture.data[i] = table->second[(isColour ? i % 3 : green) * 256 + picture.data[i]];
}

// Lines that aren't compressed are filled up to eight pixels, in white.
std::vector<std::uint8_t> OstrelScanner::Encode(const Picture& picture, int camera) const {
    constexpr int jpeg = 0x80;
    const int compression = areas_.at(camera).compression;
    if (compression == jpeg) {
        const auto tables = jpegTables_.find(camera);
        return EncodeJpeg(
            picture, {.tables = tables == jpegTables_.end() ? std::vector<std::uint8_t>{} : tables->second});
    }
    if (compression) return EncodeFax(picture, compression == 1 ? FaxCoding::Group3 : FaxCoding::Group4);
    // A width of 1001 makes 126 groups: 126 bytes a line for bitonal pictures, 1008 for grey and
    // 3024 for colour.
    const auto groups = static_cast<std::size_t>(picture.width + 7) / 8;
    const std::size_t bytes = groups * static_cast<std::size_t>(picture.bitsPerPixel);
    const std::uint8_t white = picture.bitsPerPixel == 1 ? 0 : 255;
    std::vector<std::uint8_t> data;
    data.reserve(bytes * static_cast<std::size_t>(picture.rows));
    for (int y = 0; y < picture.rows; ++y) {
        const auto row = picture.Row(y);
        data.insert(data.end(), row.begin(), row.end());
        // Each line is filled to its full length before the next is added; otherwise the rows
        // would drift apart.
        data.resize(bytes * static_cast<std::size_t>(y + 1), white);
    }
    // Done after the filling, so that the white at the ends of lines is converted with the rest.
    if (picture.bitsPerPixel == 24) ToYCbCr(data);
    return data;
}

// ---- The imprinter

std::string OstrelScanner::Print() {
    SYSTEMTIME now;
    GetLocalTime(&now);
    const auto digits = [](int value, std::size_t count) {
        const std::string text = std::to_string(value);
        // A number that is longer than wanted is left whole; the minimum keeps the subtraction
        // from going below zero.
        return std::string(count - std::min(count, text.size()), '0') + text;
    };
    constexpr const char* delimiters[] = {"", "/", "-", ".", " "};
    const std::string between = delimiters[orders_.delimiter];
    const std::string year = digits(now.wYear, 4), month = digits(now.wMonth, 2), day = digits(now.wDay, 2);
    std::string line;
    for (const char place : orders_.places) {
        switch (place) {
            case 'C': {
                enum { Blanks = 0, Zeros = 1 };
                const std::string number = std::to_string(counter_);
                // Counter 42 with five digits gives "00042" with zeros and three blanks before 42
                // otherwise. Other forms have no fixed width.
                const std::size_t width =
                    orders_.countForm <= Zeros ? static_cast<std::size_t>(orders_.digits) : 0;
                if (number.size() < width)
                    line.append(width - number.size(), orders_.countForm == Zeros ? '0' : ' ');
                line += number;
                break;
            }
            case 'D': line += month + between + day + between + year; break;
            case 'E': line += day + between + month + between + year; break;
            case 'F': line += year + between + month + between + day; break;
            case 'T': line += digits(now.wHour, 2) + ":" + digits(now.wMinute, 2); break;
            case 'B': line += ' '; break;
            case 'S': line += orders_.messages.at(0); break;
            case '#': line += "test pattern"; break;
            case 'Z': break;
            // 'S' is the first message, so '2' finds index 1 and '6' index 5. A message that isn't
            // there makes at() throw.
            default: line += orders_.messages.at(static_cast<std::size_t>(place - '1')); break;
        }
    }
    if (!orders_.places.empty()) printed_.push_back(line);
    return line;
}

// ---- Handing out

void OstrelScanner::Read(Command& command) {
    constexpr int image = 0x00, item = 0x80, header = 0x81;
    switch (command.Byte(2)) {
        case item: return ReadItem(command);
        case header: return GiveHeader(command);
        case image: break;
        default:
            Refuse(sense::InvalidCommandField, "there is no data type " + std::to_string(command.Byte(2)));
    }
    // Equal also before the first header and after DropImages, when both are 0.
    if (read_ == stream_.size())
        Refuse(commandFailed, "this image has ended, and nobody asked for the next header");
    std::span<const std::uint8_t> left = std::span(stream_).subspan(read_);
    const std::size_t before = left.size();
    try {
        GiveImage(command, left, command.ThreeBytes(6));
    } catch (const Sense&) {
        // An error gives up the rest of this image, and the host has to go on with the next
        // header.
        read_ = stream_.size();
        throw;
    }
    read_ += before - left.size();
}

void OstrelScanner::GiveHeader(Command& command) {
    const auto asked = static_cast<std::size_t>(command.ThreeBytes(6));
    const std::size_t length = series_.headerLength;
    // Asking for the length alone neither feeds a sheet nor uses up an image.
    if (asked == 4) return command.Give(Reply(4).Dword(0, static_cast<std::uint32_t>(length)), asked);
    if (asked != length)
        Refuse(sense::InvalidCommandField, "headers have " + std::to_string(length) + " bytes");
    if (isCalibrating_) {
        // The request that finds the time over clears the flag and still throws, with "no more".
        // Only the one after it reaches the images.
        isCalibrating_ = static_cast<std::int32_t>(calibratesUntil_ - GetTickCount()) > 0;
        throw isCalibrating_ ? noImage : noMore;
    }
    // Sheets are fed only when no image is waiting, then up to ahead_ more while transport, count
    // and paper allow it.
    if (images_.empty()) {
        DrawIn();
        for (int sheet = 0; sheet < ahead_ && runs_ && sheetsLeft_ > 0 && HasSheet(); ++sheet) DrawIn();
    }
    // Cleared as it is thrown, so the same request repeated gets the image.
    if (report_) throw *std::exchange(report_, std::nullopt);
    Image& image = images_.front();
    // Taking the function out makes sure that an image is drawn once, even if its header is asked
    // for again.
    if (image.draw) std::exchange(image.draw, {})(image);
    if (NeverEnds()) std::fill_n(image.header.begin() + 4, 4, 0x7F);
    // Only after the header has been given does the image leave the queue; an error here leaves it
    // for another try. What was unread of the previous image is replaced.
    command.Give(image.header, asked);
    stream_ = std::move(image.data);
    read_ = 0;
    images_.pop_front();
}

}  // namespace sim
