// From an open session to images of both sides.
#include <algorithm>
#include <cstring>

#include "engines/badger/image_files.h"
#include "engines/badger/korvel.h"
#include "platform/system/files.h"
#include "platform/system/text.h"
#include "platform/system/writable.h"

using namespace korvel;

namespace {
// Open reserves this much for each side and Keep refuses to go beyond it, so no side is moved in
// memory while a page comes in.
constexpr std::size_t sideBytes = 0x200000;
constexpr int fullDots = 864;
}  // namespace

// Works out once per page which bytes and lines Keep copies. A full line of 864 dots takes 108
// bytes at 1 bit, 432 at 4 and 864 at 8; the low resolution halves that.
LineShape::LineShape(const Acquisition& setup) {
    const int modes = setup.Modes(), resolution = setup.Resolution();
    const int scale = resolution == configuration::Low ? 2 : 1, dots = fullDots / scale;
    bits = modes & configuration::Bitonal ? 1 : modes & configuration::Grey ? 8 : 4;
    hasBack = modes & configuration::BothSides;
    bytes = static_cast<std::size_t>(dots * bits / 8);
    isDoubled = resolution == configuration::Doubled;

    constexpr int margin = 12;  // dots before the paper
    // The edges may come in either order and both belong to the window. Edges 0 and 99 give dots
    // 12 up to 112, the end not included; in the low resolution 6 up to 56.
    int from = (std::min(setup.Left(), setup.Right()) + margin) / scale;
    int to = std::min((std::max(setup.Left(), setup.Right()) + margin + scale) / scale, dots);
    // A window wholly beyond the line would keep nothing, so the full width is taken. Later code
    // relies on at least one kept byte.
    if (from >= to) {
        from = 0;
        to = dots;
    }
    first = static_cast<std::size_t>(from * bits / 8);
    end = static_cast<std::size_t>((to * bits + 7) / 8);
    // Only single bits are masked. With dots 12 up to 109, bytes 1 up to 14 are kept, left is 0xF0
    // and right is 0x07. At 4 bits a neighbour that shares the byte stays as it came.
    left = bits == 1 ? static_cast<std::uint8_t>(~(0xFF >> from % 8)) : 0;
    right = bits == 1 && to % 8 ? static_cast<std::uint8_t>(0xFF >> to % 8) : 0;

    // The window counts down from 839, in every second line of the low resolution.
    constexpr int highest = 839, lead = 4;
    const int fineness = resolution == configuration::High ? 2 : 1;
    const auto lineAt = [&](int edge) { return (std::max(highest - edge, 0) * 2 + lead) * fineness; };
    const auto [bottom, top] = std::minmax({setup.Get(Acquisition::Bottom), setup.Get(Acquisition::Top)});
    firstLine = lineAt(top);
    endLine = lineAt(bottom);
    const int format = setup.Get(Acquisition::ImageFormat);
    if (IsImageFormat(format) && IsUpright(static_cast<ImageFormat>(format)))
        firstLine -= firstLine % (8 / bits);  // whole bytes
}

void Korvel::SendSetup() {
    device.Send(SetConfiguration, setup_.Configuration(), ConfigurationFailed);
    // That the command went through does not mean that the setup was accepted; this status bit
    // tells.
    if (!(device.ReadStatus().errors & CommandFailed)) return;
    device.ReadErrors();
    throw Failure{ConfigurationRefused};
}

void Korvel::Open() {
    if (session_) throw Failure{AlreadyOpen};
    if (profile_.empty()) throw Failure{CalledWrongly};
    // PrepareImprinter and SendSetup both work from this setup, so it is read before them.
    setup_ = Acquisition::ReadProfile(profile_.c_str());
    device.ReadErrors();
    if (setup_.Devices() & configuration::Imprinter) PrepareImprinter();
    SendSetup();
    device.ReadErrors();
    CheckStatus();
    // The session is stored only once all its memory is there, so a failure up to here leaves the
    // scanner closed. Uncaught, bad_alloc would come out as CalledWrongly.
    try {
        Session session;
        session.block.resize(blockBytes);
        for (auto& side : session.sides) side.reserve(sideBytes);
        session_ = std::move(session);
    } catch (const std::bad_alloc&) {
        throw Failure{NoMemory};
    }
    // From here on Call no longer asks whether the scanner is taken, for it would find this very
    // claim.
    claim_ = DeviceClaim((name_ + " scan").c_str());
}

void Korvel::Close() {
    session_.reset();
    claim_ = {};
}

DWORD Korvel::TimeOut() const {
    constexpr int longest = 65;  // seconds
    return static_cast<DWORD>(std::min(setup_.Get(Acquisition::TimeOut), longest)) * 1000;
}

void Korvel::CheckTargets(const Targets& targets) const {
    if (!session_) throw Failure{NotOpen};
    const std::size_t sides = LineShape(setup_).hasBack ? 2 : 1;
    const auto expect = [](const std::string& file) {
        if (file.size() >= MAX_PATH || !CanWriteFile(file)) throw Failure{FileProblem};
    };
    for (const Target& target : std::span(targets).first(sides)) {
        if (!target.file.empty())
            expect(target.file);
        else if (!target.memory.data)
            throw Failure{FileProblem};
    }
    // Save makes the second image only when the front goes to a file, so only then must its name
    // be writable.
    if (!secondFile_.empty() && !targets[0].file.empty()) expect(secondFile_);
}

// A program that died, or a cable that was pulled, may have left it in the middle.
void Korvel::FinishLastPage() {
    const Deadline deadline(TimeOut());
    bool isToldToEnd = false;
    for (Status status; (status = device.ReadStatus()).states & IsBusy; Sleep(1)) {
        // EndPage goes out once, however often the status still shows the end of the document;
        // after that the loop only waits.
        if (status.states & EndOfDocument && !std::exchange(isToldToEnd, true))
            device.Send(EndPage, {}, EndPageFailed);
        if (deadline.Passed()) throw Failure{StillBusy};
    }
}

void Korvel::Feed() {
    if (!session_) throw Failure{NotOpen};
    device.ReadErrors();
    FinishLastPage();
    const Status status = CheckStatus();
    // The old result goes only after the status proved good, so a jam leaves it readable. A
    // missing document does not: it is noticed after this.
    ForgetDocument();
    result_.fedAt = GetTickCount();
    if (!(status.states & HasDocument)) throw Failure{NoDocument};
    device.Send(korvel::Feed, {}, FeedFailed);
    isFed_ = true;
}

void Korvel::TakePage(const Targets& targets) {
    if (!session_) throw Failure{NotOpen};
    // The feed is used up whatever happens next; after a failure TakePage needs a new Feed.
    if (!std::exchange(isFed_, false)) throw Failure{NoDocument};
    const LineShape shape(setup_);
    result_.lineWidth = static_cast<DWORD>(shape.bytes);
    int failure = 0;
    // A failure is held back until EndPage is sent, so that the scanner is told to end the page in
    // that case too. If EndPage fails as well, its own failure is the one thrown.
    try {
        int seen = 0;
        for (auto& side : session_->sides) side.clear();
        ReadLines(shape.BytesOfBoth(), [&](Bytes lines) { Keep(shape, lines, seen); });
        Save(shape, targets);
    } catch (const Failure& problem) {
        failure = problem.number;
    }
    device.Send(EndPage, {}, EndPageFailed);
    if (failure != 0) throw Failure{failure};
    WaitWhileBusy();
    if (setup_.Devices() & configuration::CodeLineReader) ReadCodeLine();
}

void Korvel::ReadLines(std::size_t lineBytes, const std::function<void(Bytes)>& take) {
    // A line must fit into a block: with zero lines at once the inner loop would never advance.
    const int atOnce = static_cast<int>(blockBytes / lineBytes);
    const std::size_t memory = setup_.Get(Acquisition::HasLargeMemory) ? 4 * sideBytes : sideBytes;
    // With both sides at 1 bit and full width, 216 bytes a line, 2 MiB give 9709 lines and a limit
    // of 9699 unread ones.
    const int longest = static_cast<int>(memory / lineBytes) - 10;
    const Deadline deadline(TimeOut());
    int taken = 0;
    while (!deadline.Passed()) {
        const int before = taken;
        const Status status = CheckStatus();
        const bool isOver = status.states & EndOfDocument;
        // The last line counted is never fetched, not even at the end: a count of 101 with 60
        // taken leaves 40. A count of 0 gives -1, which fetches nothing.
        int waiting = status.lines - 1 - taken;
        if (waiting > longest) throw Failure{DocumentTooLong};
        // While the page runs only full blocks are fetched; the rest follows when it is over.
        while (waiting >= atOnce || (isOver && waiting > 0)) {
            const int lines = std::min(waiting, atOnce);
            const auto block = std::span(session_->block).first(static_cast<std::size_t>(lines) * lineBytes);
            device.Receive(korvel::ReadLines, block, LinesFailed);
            take(block);
            taken += lines;
            waiting -= lines;
        }
        if (isOver) return;
        // Sleeps only when nothing came, so as not to fall behind the scanner. The deadline is for
        // the whole page, not for a pause in it.
        if (taken == before) Sleep(1);
    }
    throw Failure{PageNeverEnds};
}

// `seen` runs on from block to block, since the window is given in lines of the page. Each block
// must hold whole lines of both sides, as ReadLines takes care of.
void Korvel::Keep(const LineShape& shape, Bytes lines, int& seen) {
    const std::size_t step = shape.hasBack ? 2 : 1, copies = shape.isDoubled ? 2 : 1,
                      kept = shape.KeptBytes();
    for (; !lines.empty(); lines = lines.subspan(shape.BytesOfBoth())) {
        const int line = seen++;
        if (line < shape.firstLine || line >= shape.endLine) continue;
        for (std::size_t number = 0; number < step; ++number) {
            std::vector<std::uint8_t>& side = session_->sides[number];
            const std::size_t at = side.size();
            if (at + copies * kept > sideBytes) throw Failure{DocumentTooLong};
            side.resize(at + copies * kept);
            std::uint8_t* out = side.data() + at;
            // With a back the bytes alternate: if byte 1 is the first kept, the front reads 2, 4,
            // 6 and the back 3, 5, 7.
            const std::uint8_t* in = lines.data() + step * shape.first + number;
            for (std::size_t i = 0; i < kept; ++i, in += step) out[i] = *in;
            // Set bits are white. This comes before the doubling, so that the copy has clean edges
            // too.
            out[0] |= shape.left;
            out[kept - 1] |= shape.right;
            if (shape.isDoubled) std::memcpy(out + kept, out, kept);
        }
    }
}

namespace {

// A caller's memory has room for an image or for its beginning. An older file stays until the new one is whole.
void Put(const ImageFile& image, const Target& target) {
    if (target.file.empty()) {
        // Memory that could hold no more than the header is left untouched, and that is no
        // failure.
        if (target.memory.size > image.headerBytes)
            std::memcpy(target.memory.data, image.bytes.data(),
                        std::min<std::size_t>(target.memory.size, image.bytes.size()));
        return;
    }
    if (!WriteChosenFile(target.file,
                         {reinterpret_cast<const char*>(image.bytes.data()), image.bytes.size()}))
        throw Failure{FileProblem};
}

bool IsJpeg(const std::string& file) {
    const std::string name = ToUpper(file);
    return name.ends_with(".JPG") || name.ends_with(".JPEG");
}

}  // namespace

void Korvel::Save(const LineShape& shape, const Targets& targets) const {
    const int format = setup_.Get(Acquisition::ImageFormat);
    const std::size_t sides = !IsImageFormat(format) ? 0 : shape.hasBack ? 2 : 1;
    // What lies under the name of a side that nobody wants shows an older cheque.
    for (std::size_t i = sides; i < targets.size(); ++i)
        if (!targets[i].file.empty() && (i == 0 || targets[i].file != targets[0].file))
            DeleteFile(targets[i].file.c_str());
    if (sides == 0) return;
    const int dotsPerInch = setup_.Resolution() == configuration::Low ? 100 : 200;
    const auto save = [&](const PixelRows& lines, const Target& target) {
        // At least 1, because 0 would ask for no JPEG. An image for memory has no name and so
        // never becomes one.
        const int quality = IsJpeg(target.file) ? std::max(setup_.Get(Acquisition::JpegQuality), 1) : 0;
        Put(PackImage(lines, static_cast<ImageFormat>(format), dotsPerInch, quality), target);
    };
    const std::size_t kept = shape.KeptBytes();
    const auto linesOf = [&](const std::vector<std::uint8_t>& side) {
        // The width counts whole kept bytes, masked dots included: 13 bytes are 104 dots at 1 bit
        // and 26 at 4.
        return PixelRows{side.data(), kept, static_cast<int>(kept) * 8 / shape.bits,
                         static_cast<int>(side.size() / kept), shape.bits};
    };
    const PixelRows front = linesOf(session_->sides[0]);
    if (front.lines == 0) throw Failure{FileProblem};  // all of it lies outside the window
    save(front, targets[0]);
    // Keep adds to both sides alike, so the back has as many lines as the front and needs no check
    // of its own.
    if (shape.hasBack) save(linesOf(session_->sides[1]), targets[1]);
    if (secondFile_.empty() || targets[0].file.empty()) return;
    const std::vector<std::uint8_t> bitonal = MakeBitonal(front, secondThreshold_);
    save({bitonal.data(), static_cast<std::size_t>(front.width + 7) / 8, front.width, front.lines, 1},
         {secondFile_, {}});
}

void Korvel::SetSecondFile(const char* file, int threshold) {
    // Cleared first, so a refused name, null and empty among them, also ends the use of the former
    // one.
    secondFile_.clear();
    if (!file || !*file || std::strlen(file) >= MAX_PATH) throw Failure{FileProblem};
    secondFile_ = file;
    secondThreshold_ = threshold;
}

void Korvel::WaitWhileBusy() {
    const Deadline deadline(TimeOut());
    // Unlike FinishLastPage this goes through CheckStatus, so a jam on the way out is thrown at
    // once.
    for (; CheckStatus().states & IsBusy; Sleep(1))
        if (deadline.Passed()) throw Failure{StillBusy};
}

void Korvel::ReadCodeLine() {
    constexpr DWORD longest = 4000;
    const Deadline deadline(longest);
    Status status;
    while (!((status = device.ReadStatus()).states & HasCodeLine)) {
        if (status.errors & ReaderFailed || deadline.Passed()) throw Failure{NoCodeLine};
        Sleep(1);
    }
    std::uint8_t text[sizeof(result_.codeLine)] = {};
    const std::size_t length =
        std::min<std::size_t>(static_cast<std::size_t>(status.codeLineBytes), sizeof(text));
    if (length > 0) device.Receive(korvel::ReadCodeLine, std::span(text).first(length), ReadFailed);
    // Copied only after a complete read, and without the last byte, which keeps its place for the
    // closing zero.
    std::memcpy(result_.codeLine, text, sizeof(text) - 1);
}

void Korvel::HandOver(std::span<std::uint8_t> room) const {
    // A smaller room gets the beginning of the result; in a larger one the rest stays as it was.
    const auto bytes = std::as_bytes(std::span(&result_, 1));
    std::ranges::copy(bytes.first(std::min(room.size(), bytes.size())), std::as_writable_bytes(room).begin());
}
