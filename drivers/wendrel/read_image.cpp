// The data of a sheet. Both sides may come together: what belongs to the back then waits behind the scan until its page
// begins (SDKMsgDataC::channel), and when that page's turn comes, all has been read.
#include <algorithm>
#include <cstring>

#include "drivers/wendrel/driver.h"

using namespace wendrel;

namespace {

enum Sides { Front, Back };
constexpr int ofNextPage = 8;  // a channel

// Lines come as planes of one colour each. How many belong together, and which of them make the lines of the page.
struct Planes {
    std::size_t count;
    std::span<const std::size_t> order;
};

// At full speed two lines share their blue and their red: blue, green of the first, red, green of the second.
constexpr std::size_t onePlane[] = {0}, redGreenBlue[] = {0, 1, 2}, sharedRedAndBlue[] = {2, 1, 0, 2, 3, 0};
constexpr std::size_t lastLine[] = {1, 1, 0};  // ... which has no red of its own

}  // namespace

static Planes PlanesOf(bool isColour, bool isFast) {
    if (!isColour) return {1, onePlane};
    return isFast ? Planes{4, sharedRedAndBlue} : Planes{3, redGreenBlue};
}

void WendrelDriverC::BeginSheet() {
    sheet_ = {};
    const int bits = GetScannedBits();
    const bool isColour = bits == 24;
    sheet_.page = GetScannedDots();
    sheet_.planeBytes = (static_cast<std::size_t>(sheet_.page.width * (isColour ? 8 : bits)) + 7) / 8;
    sheet_.lineBytes = sheet_.planeBytes * (isColour ? 3 : 1);

    const Planes planes = PlanesOf(isColour, IsFastColour());
    const std::size_t unit = sheet_.planeBytes * planes.count * (IsInterleaved() ? 2 : 1);
    sheet_.readLength = std::max(device_.GetReadLength() / unit, std::size_t{1}) * unit;
    for (Side& side : sheet_.sides)
        side.left = static_cast<std::size_t>(sheet_.page.lines) * sheet_.lineBytes;
    const std::size_t dummyBytes = static_cast<std::size_t>(run_.dummyLines) * sheet_.lineBytes;
    sheet_.sides[Back].toSkip = dummyBytes;
    sheet_.mostSurplus = dummyBytes + 2 * sheet_.readLength;
    if (IsOn("LengthControl"))
        sheet_.sides[Front].left += dummyBytes;  // they come behind it, and are counted
}

void WendrelDriverC::DevReadNext(SDKMsgPtr& data) {
    const int asked = Scan().IsFrontSide() ? Front : Back;
    if (sheet_.sides[asked].hasEnded && (asked == Back || HasSheetEnded())) EndSide(asked);
    const int side = NextSide(asked);
    auto piece = std::make_unique<SDKMsgDataC>(sheet_.readLength);
    const auto read =
        device_.ReadImage(run_.page, side == Front ? FrontWindow : BackWindow, piece->Data(), piece->Owner());
    piece->Shorten(read.size);
    if (read.isLast) {
        sheet_.sides[side].hasEnded = true;
        if (IsInterleaved()) sheet_.sides[Back].hasEnded = true;
    }
    if (IsInterleaved() || IsFastColour())
        SplitPlanes(side, piece->Data(), data);
    else
        Deliver(side, std::move(piece), data);
    if (HasSheetEnded()) EndSide(asked);
}

// Whose turn it is. While the application waits for the front, both sides are read.
int WendrelDriverC::NextSide(int asked) {
    const bool alternates = Scan().IsDuplex() && model_.sides == SideOrder::BlocksInTurn;
    if (!alternates || sheet_.sides[1 - asked].hasEnded) return asked;
    if (sheet_.sides[asked].hasEnded) return 1 - asked;
    return std::exchange(sheet_.readsBackNext, !sheet_.readsBackNext) ? Back : Front;
}

bool WendrelDriverC::HasSheetEnded() {
    const bool comesTogether = Scan().IsDuplex() && model_.sides != SideOrder::OneAfterTheOther;
    const int first = Scan().IsFrontSide() ? Front : Back;
    return sheet_.sides[first].hasEnded && (!comesTogether || sheet_.sides[1 - first].hasEnded);
}

// ---- Lines of both sides, or of shared colours, find their pages

void WendrelDriverC::SplitPlanes(int side, std::span<const std::uint8_t> bytes, SDKMsgPtr& data) {
    std::vector<std::uint8_t>& rest = sheet_.rest[side];
    std::vector<std::uint8_t> joined;
    if (!rest.empty()) {
        joined = std::exchange(rest, {});
        joined.insert(joined.end(), bytes.begin(), bytes.end());
        bytes = joined;
    }
    const int sides = IsInterleaved() ? 2 : 1;
    const auto take = [&](const Planes& planes) {
        const std::size_t unit = sheet_.planeBytes * planes.count * sides;
        const std::size_t count = bytes.size() / unit;
        for (int i = 0; i < sides && count > 0; ++i) {
            auto lines = std::make_unique<SDKMsgDataC>(count * planes.order.size() * sheet_.planeBytes);
            std::uint8_t* output = lines->Data().data();
            for (std::size_t first = 0; first < count * unit; first += unit) {
                for (const std::size_t plane : planes.order) {
                    std::memcpy(output, &bytes[first + (plane * sides + i) * sheet_.planeBytes],
                                sheet_.planeBytes);
                    output += sheet_.planeBytes;
                }
            }
            Deliver(side + i, std::move(lines), data);
        }
        bytes = bytes.subspan(count * unit);
    };
    take(PlanesOf(sheet_.lineBytes != sheet_.planeBytes, IsFastColour()));
    if (sheet_.sides[side].hasEnded && IsFastColour()) take({2, lastLine});
    rest.assign(bytes.begin(), bytes.end());
}

void WendrelDriverC::Deliver(int number, std::unique_ptr<SDKMsgDataC> piece, SDKMsgPtr& data) {
    Side& side = sheet_.sides[number];
    const std::size_t skipped = std::min(side.toSkip, piece->Count());
    const std::size_t count = std::min(piece->Count() - skipped, side.left);
    side.toSkip -= skipped;
    side.left -= count;
    side.taken += count;
    side.surplus += piece->Count() - skipped - count;
    if (side.surplus > sheet_.mostSurplus) throw error::ScannerFault;  // it never comes to an end
    if (count == 0) return;
    auto page = std::make_unique<SDKMsgDataC>(piece->Owner(), piece->Data().subspan(skipped, count));
    const bool sharesWithSkipped = skipped > 0 && IsFastColour() && run_.dummyLines % 2 != 0;
    if (sharesWithSkipped) {  // the line before the page had no paper under it: this one is grey
        std::uint8_t* const red = page->Data().data();
        for (const int plane : {0, 2})
            std::memcpy(red + plane * sheet_.planeBytes, red + sheet_.planeBytes, sheet_.planeBytes);
    }
    const bool isAsked = number == (Scan().IsFrontSide() ? Front : Back);
    if (!isAsked) page->channel = ofNextPage;
    if (isAsked && IsOn("LengthControl"))
        sheet_.held.push_back(std::move(page));
    else if (!isAsked)
        Scan().Put(std::move(page));
    else if (SDKMsgPtr before = std::exchange(data, std::move(page)))
        Scan().Put(std::move(before));
}

// The length of a page that the scanner has measured is known when all of it has come.
void WendrelDriverC::EndSide(int number) {
    if (IsOn("LengthControl")) {
        Side& side = sheet_.sides[number];
        std::size_t size = side.taken;
        if (number == Front)  // the back began later, and both end together
            size -= std::min(size, static_cast<std::size_t>(run_.dummyLines) * sheet_.lineBytes);
        PutTag(tag::ImageLength, static_cast<LONG>(size / sheet_.lineBytes));
        for (auto& piece : std::exchange(sheet_.held, {})) {
            piece->Shorten(std::min(size, piece->Count()));
            size -= piece->Count();
            Scan().Put(std::move(piece));
        }
    }
    throw error::EndOfData;
}
