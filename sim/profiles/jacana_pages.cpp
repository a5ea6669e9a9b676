// The way of a sheet: fed when somebody wants to read of it, photographed, printed on, and handed out side by side.
#include <algorithm>
#include <cmath>
#include <tuple>
#include <utility>

#include "sim/profiles/jacana.h"
#include "sim/retouch.h"

namespace sim {

void JacanaScanner::Position(Command& command) {
    RequireReserved();
    switch (command.Byte(1) & 7) {
        case 0:
            Eject();
            sidesLeft_.clear();
            isSideOpen_ = false;
            return;
        case 1:
            if (!Loaded()) LoadSheet();
            return;
        default: Refuse(sense::InvalidCommandField, "paper goes in or out");
    }
}

void JacanaScanner::LoadSheet() {
    const auto feeding = modes_.find(0x26);
    if (feeding == modes_.end()) Refuse(sense::WrongOrder, "nobody has said how to feed");
    if (CoverIsOpen()) throw SenseOf(Trouble::CoverOpen);
    const int source = feeding->second[0];
    if (source == Glass) Refuse(sense::WrongOrder, "the flatbed feeds no paper");
    Feed();
    if (source == Front || source == Duplex) sidesLeft_.push_back(SheetSide::Front);
    if (source != Front) sidesLeft_.push_back(SheetSide::Back);
    if (source == BackFirst) sidesLeft_.push_back(SheetSide::Front);
}

void JacanaScanner::LeaveSheet() {
    Eject();
    const auto endorser = modes_.find(0x27);
    const bool isOn = endorser != modes_.end() && endorser->second[0];
    if (const auto text = std::exchange(toPrint_, std::nullopt); text && isOn) printed_.push_back(*text);
    if (endorser != modes_.end() && endorser->second[1] == 0x81) printed_.push_back("test pattern");
}

// ---- Pictures

std::vector<std::uint8_t> JacanaScanner::ToneCurve(const Tone& tone) const {
    constexpr double gammas[] = {1, 0.8, 1.25, 1.8, 0.9};  // normal, soft, sharp, linear, for error diffusion
    std::vector<std::uint8_t> curve(256);
    for (int i = 0; i < 256; ++i) {
        const auto table = tones_.find(tone.gamma);
        double level = table != tones_.end() ? table->second[i * 1023 / 255] / 1023.0
                                             : std::pow(i / 255.0, gammas[std::min(tone.gamma, 4)]);
        level = (level - 0.5) * tone.contrast / 128.0 + 0.5 + (tone.brightness - 128) / 256.0;
        curve[i] = static_cast<std::uint8_t>(std::lround(std::clamp(level, 0.0, 1.0) * 255));
    }
    return curve;
}

namespace {

std::size_t BitsOf(const Picture& picture) {
    return static_cast<std::size_t>(picture.bitsPerPixel);
}

int DotAt(const Picture& picture, int x, int y) {
    return picture.Row(y)[x / 8] >> (7 - x % 8) & 1;
}

void SetDot(Picture& picture, int x, int y, int value) {
    std::uint8_t& byte = picture.data[y * picture.rowBytes + x / 8];
    const auto mask = static_cast<std::uint8_t>(0x80 >> x % 8);
    byte = static_cast<std::uint8_t>(value ? byte | mask : byte & ~mask);
}

void WhitenFrame(Picture& picture, int dots) {
    const std::size_t bytes = BitsOf(picture) / 8;
    const std::uint8_t white = 255;
    for (int y = 0; y < picture.rows; ++y)
        for (int x = 0; x < picture.width; ++x) {
            const bool isInside =
                x >= dots && y >= dots && x < picture.width - dots && y < picture.rows - dots;
            if (isInside) continue;
            if (bytes == 0)
                SetDot(picture, x, y, 0);
            else
                std::fill_n(picture.data.data() + y * picture.rowBytes + x * bytes, bytes, white);
        }
}

}  // namespace

// A side ends where its paper ends. Dark is 255 in grey, too.
Picture JacanaScanner::Photograph(const Sheet& sheet, SheetSide side) const {
    const Area& area = (*areas_)[side == SheetSide::Back];
    Window window = area.picture;
    window.length = std::min(window.length, std::max(sheet.length - window.top, 1));
    const bool hasTones = area.tone.gamma || area.tone.brightness != 128 || area.tone.contrast != 128;
    if (hasTones && window.kind != ImageKind::Lineart) window.tones = ToneCurve(area.tone);
    Picture picture = *TakePicture(sheet, side, window);
    if (area.hasChannels && window.kind == ImageKind::Colour) {
        const std::vector<std::uint8_t> common = ToneCurve(area.channels[0]);
        for (std::size_t colour = 0; colour < 3; ++colour) {
            const std::vector<std::uint8_t> own = ToneCurve(area.channels[colour + 1]);
            for (std::size_t i = colour; i < picture.data.size(); i += 3)
                picture.data[i] = own[common[picture.data[i]]];
        }
    }
    for (const Window& section : area.sections) {  // the same side once more, of which only this part counts
        Window whole = section;
        std::tie(whole.left, whole.top, whole.width, whole.length) =
            std::tie(window.left, window.top, window.width, window.length);
        const std::shared_ptr<const Picture> other = TakePicture(sheet, side, whole);
        const auto dots = [&](int units, int resolution) {
            return (units * resolution + unitsPerInch - 1) / unitsPerInch;
        };
        const int left = dots(section.left - window.left, window.xResolution);
        const int top = dots(section.top - window.top, window.yResolution);
        const int right = std::min(left + dots(section.width, window.xResolution), picture.width);
        const int bottom = std::min(top + dots(section.length, window.yResolution), picture.rows);
        for (int y = std::max(top, 0); y < bottom; ++y)
            for (int x = std::max(left, 0); x < right; ++x) SetDot(picture, x, y, DotAt(*other, x, y));
    }
    if (area.isMirrored) Mirror(picture);
    if (area.removesSpecks && BitsOf(picture) == 1) RemoveSpecks(picture);
    if (area.frame) WhitenFrame(picture, area.frame * window.xResolution * 10 / 254);
    if (window.kind == ImageKind::Grey)
        std::ranges::transform(picture.data, picture.data.begin(), std::bit_not<>());
    return picture;
}

// ---- Reading

void JacanaScanner::BeginSide() {
    const auto feeding = modes_.find(0x26);
    if (!areas_ || feeding == modes_.end()) Refuse(sense::WrongOrder, "nobody has said what to scan");
    const bool isGlass = feeding->second[0] == Glass;
    if (!isGlass && sidesLeft_.empty()) LoadSheet();
    const SheetSide side = isGlass ? SheetSide::Front : sidesLeft_.front();
    const Picture picture = Photograph(isGlass ? OnGlass() : *Loaded(), side);
    const Area& area = (*areas_)[side == SheetSide::Back];
    if (area.compression == 0x81) {
        stream_ = EncodeJpeg(picture, {.bare = true});
    } else if (area.compression) {
        stream_ = EncodeFax(picture, FaxCoding::Group4);
    } else {
        const std::size_t kept = area.cutsLines ? picture.width * BitsOf(picture) / 8 : picture.rowBytes;
        stream_.clear();
        for (int y = 0; y < picture.rows; ++y)
            stream_.insert(stream_.end(), picture.Row(y).begin(), picture.Row(y).begin() + kept);
    }
    rows_ = picture.rows;
    read_ = 0;
    isSideOpen_ = true;
}

void JacanaScanner::ReadImage(Command& command) {
    if (!isSideOpen_) BeginSide();
    std::span<const std::uint8_t> left = std::span(stream_).subspan(read_);
    const std::size_t before = left.size();
    try {
        GiveImage(command, left, command.ThreeBytes(6));
    } catch (const Sense&) {
        isSideOpen_ = false;
        if (!sidesLeft_.empty()) sidesLeft_.pop_front();
        if (sidesLeft_.empty()) LeaveSheet();
        throw;
    }
    read_ += before - left.size();
}

void JacanaScanner::Read(Command& command) {
    const int asked = command.ThreeBytes(6);
    const auto give = [&](const Reply& reply) {
        OneOf("the length of the answer", asked, {static_cast<int>(reply.Bytes().size())});
        command.Give(reply, reply.Bytes().size());
    };
    switch (command.Byte(2)) {
        case 0x00: RequireReserved(); return ReadImage(command);
        case 0x81: {
            RequireReserved();
            if (!areas_) Refuse(sense::WrongOrder, "nobody has said how fine to look");
            if (sidesLeft_.empty()) LoadSheet();
            const int width = Loaded()->width * (*areas_)[0].picture.xResolution / unitsPerInch;
            return give(Reply(8).Dword(4, static_cast<std::uint32_t>(width)));
        }
        case 0x84: return give(Reply(4).Dword(0, static_cast<std::uint32_t>(rows_)));
        case 0x85: return give(Reply(80).Byte(67, 1));
        case 0x94: return give(Reply(1).Byte(0, (CoverIsOpen() ? 1 : 0) | (HasPaper() ? 4 : 0)));
        case 0x95: {
            const auto keys = modes_.find(0x2B);
            const int heard = keys == modes_.end() ? 0 : keys->second[1];
            const int pressed =
                (std::exchange(startKey_, false) ? 1 : 0) | (std::exchange(cancelKey_, false) ? 2 : 0);
            return give(Reply(1).Byte(0, pressed & heard));
        }
        default:
            Refuse(sense::InvalidCommandField, "there is no data type " + std::to_string(command.Byte(2)));
    }
}

}  // namespace sim
