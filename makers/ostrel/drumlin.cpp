/*
 * Turns one raw picture into up to two images, one of grey or colour levels and one of black and
 * white bits, behind a table of exported functions. hipStart empties the camera settings,
 * hipCamera stores them for a side and hipRun looks them up; they belong to the calling thread, so
 * a job has to stay on one. hipRun checks the page, then Run prepares a Picture that both images
 * share and makes them side by side. Each is cut out, altered and delivered raw or coded, if the
 * caller's memory is large enough. The log is shared between threads, under a lock.
 */
#include "makers/ostrel/drumlin.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstring>
#include <map>
#include <mutex>
#include <new>
#include <string>

#include "imaging/bits.h"
#include "imaging/encode_jpeg.h"
#include "imaging/fax_coder.h"
#include "imaging/print_level.h"
#include "imaging/print_on_page.h"
#include "imaging/row_bands.h"
#include "imaging/tones.h"
#include "makers/ostrel/black_white.h"
#include "makers/ostrel/picture.h"
#include "makers/ostrel/sharpen.h"
#include "platform/system/files.h"
#include "platform/system/module.h"
#include "platform/system/share_work.h"

namespace {

constexpr int unitsPerInch = 1200;
constexpr std::uint8_t white = 255;

// Rounds up to whole bytes: a row of 300 dots takes 38 bytes as bits and 900 in colour.
std::size_t RowBytes(HipFormat format, LONGLONG width) {
    return static_cast<std::size_t>((width * BitsOf(format) + 7) / 8);
}

struct Camera {
    std::array<ToneTable, 3> tones{};
    bool hasTones = false;
    HipCameraRecord record{};
};
thread_local std::map<int, Camera> cameras;  // of this thread's job

// ---- What all images go through

struct Edges {
    int left, top, right, bottom;  // dots
};

// Lengths come in 1/1200 inch: 600 units at 300 dots per inch are 150 dots. If edges stay, all
// four are 0, so that ForEdges fills nothing and ShareOfPrint cuts nothing off.
Edges EdgesOf(const Camera& camera, int dotsPerInch) {
    const auto dots = [&](int units) { return units * dotsPerInch / unitsPerInch; };
    const HipCameraRecord& record = camera.record;
    if (record.edges == HipEdgesStay) return {};
    return {dots(record.edgeLeft), dots(record.edgeTop), dots(record.edgeRight), dots(record.edgeBottom)};
}

// Calls fill(y, from, end) for what lies on the edges of a page.
template <typename Fill>
void ForEdges(const Camera& camera, int dotsPerInch, int width, int lines, Fill fill) {
    const Edges edges = EdgesOf(camera, dotsPerInch);
    // Keeps both spans inside the row and apart even if the edges are wider than the page: with a
    // width of 100, a left edge of 80 and a right one of 50, left and right are both 80 and the
    // row is filled once.
    const int left = std::min(edges.left, width), right = std::max(width - edges.right, left);
    for (int y = 0; y < lines; ++y) {
        if (y < edges.top || y >= lines - edges.bottom) {
            fill(y, 0, width);
        } else {
            fill(y, 0, left);
            fill(y, right, width);
        }
    }
}

// What an image has become; its bytes are there already if they fit.
int Tell(HipImage& image, const Picture::Piece& piece, std::size_t size, HipResult tooSmall) {
    // Has to be worked out before image.size is overwritten: on entry that is the room the caller
    // has, afterwards the bytes the image needs. It is set even if the room is too small, so the
    // caller can come again with enough.
    const bool fits = size <= image.size;
    image.width = piece.width;
    image.length = piece.lines;
    image.size = static_cast<DWORD>(size);
    return fits ? HipDone : tooSmall;
}

int Deliver(HipImage& image, const Picture::Piece& piece, const std::vector<BYTE>& coded,
            HipResult tooSmall) {
    // Has to come before Tell, which replaces the room in image.size by the size needed. What
    // doesn't fit isn't copied in part either.
    if (coded.size() <= image.size) std::ranges::copy(coded, image.data);
    return Tell(image, piece, coded.size(), tooSmall);
}

// Only the sheet counts, without edges that are filled and without its rim, which may show a shadow or what the punch has
// left. rowOf(y) has print as black dots. The answer is in 1/1000, rounded up: a single dot counts, too.
template <typename RowOf>
WORD ShareOfPrint(const Picture& picture, const Picture::Piece& piece, const Camera& camera,
                  const HipImage& image, RowOf rowOf) {
    const int dotsPerInch = image.resolution;
    const int rim = dotsPerInch / 8;
    const Edges edges = EdgesOf(camera, dotsPerInch);
    // Where no document is known, the whole piece counts as a sheet that lies straight. At 300
    // dots per inch the rim then takes 37 dots off each side.
    PaperPlace sheet = picture.DocumentOn(piece).value_or(PaperPlace{{.middleX = (piece.width - 1) / 2.0,
                                                                      .middleY = (piece.lines - 1) / 2.0,
                                                                      .width = piece.width,
                                                                      .lines = piece.lines,
                                                                      .angle = 0}});
    sheet.width -= 2 * rim;
    sheet.lines -= 2 * rim;
    const RECT bounds = BoundsOf(sheet, {nullptr, 0, piece.width, piece.lines, 1});
    // The rim is taken off the sheet, but the filled edges off the piece; whichever reaches
    // further in sets the limit.
    const int left = std::max(bounds.left, edges.left), top = std::max(bounds.top, edges.top);
    const int right = std::min(bounds.right, piece.width - edges.right),
              bottom = std::min(bounds.bottom, piece.lines - edges.bottom);
    PrintOnPage print(piece.width, piece.lines, dotsPerInch);
    for (int y = top; y < bottom; ++y) {
        const auto [from, end] = PartOfRow(sheet, piece.width, y);
        print.AddRow(y, std::max(from, left), std::min(end, right), rowOf(y));
    }
    const double share = image.countsInk == HipWriting ? print.Share() : print.Ink();
    // A share of 0.0001 makes 0.1 and is told as 1; the limit of 1.0 keeps the answer at 1000 or
    // less.
    return static_cast<WORD>(std::ceil(std::min(share, 1.0) * 1000));
}

// ---- Grey and colour

void FillEdges(const Camera& camera, const HipLevels& image, const WritableRows& page, int dotBytes) {
    // White edges get 255, or 0 if the image is inverted; for black ones it is the other way
    // round.
    const int level = (camera.record.edges == HipWhiteEdges) != (image.inverted != 0) ? white : 0;
    ForEdges(camera, image.resolution, page.width, page.lines, [&](int y, int from, int end) {
        std::memset(page.Row(y) + from * dotBytes, level, static_cast<std::size_t>((end - from) * dotBytes));
    });
}

// One table does three steps: ink to light, the camera's tones, and the inversion. Without tones
// ink 55 becomes 200, or 55 again if inverted. Grey goes through the second of the camera's three
// tables.
ToneTable GreyTones(const Camera& camera, bool inverted) {
    ToneTable table;
    for (std::size_t ink = 0; ink < table.size(); ++ink) {
        const std::size_t light = 255 - ink;
        const int level = camera.hasTones ? camera.tones[1][light] : static_cast<int>(light);
        table[ink] = static_cast<BYTE>(inverted ? 255 - level : level);
    }
    return table;
}

int MakeLevels(Picture& picture, HipPage& page, const Camera& camera) {
    HipLevels& image = page.levels;
    const bool isGrey = image.format == HipGrey, isRaw = image.compression == HipRawLevels;
    const PixelRows& light = isGrey ? picture.Ink(image.dropOut) : picture.Rows();
    const Picture::Piece piece = picture.PieceFor(image);
    const int dotBytes = light.bits / 8;
    const std::size_t rowBytes = static_cast<std::size_t>(piece.width * dotBytes),
                      size = rowBytes * static_cast<std::size_t>(piece.lines);
    // Comes before the size is checked, so that the share of print is told even when the caller's
    // memory is too small. It is measured on Ink({}), whatever colour the image itself drops.
    if (image.countsInk) {
        const Part ink = CutOut(picture.Ink({}), piece, 0);
        PrintRows print(ink.rows, FindPrintLevel(ink.rows, image.resolution, true), true);
        image.ink = ShareOfPrint(picture, piece, camera, image, [&](int y) { return print.Row(y); });
    }
    // The size of raw levels is known beforehand, and CutOut writes them straight into the
    // caller's memory, so the work must end here if they don't fit. That of a JPEG is known only
    // once it is coded; Deliver compares it then.
    if (isRaw && size > image.size) return Tell(image, piece, size, HipLevelsTooSmall);

    // An image that nothing changes is coded from where it lies.
    const bool changes = isGrey || image.sharpens || camera.hasTones || camera.record.edges != HipEdgesStay;
    PageBuffer own;
    if (changes && !isRaw) own = NewPageBuffer(size);
    BYTE* const target = isRaw ? image.data : own.get();
    // A fixed area goes on where the scanner has stopped behind a short sheet.
    const BYTE around = image.cropping == HipFixed ? LightOf(page.backing) : white;
    // Grey rows still hold ink at this point, so the fill is turned round as well: light of 240
    // goes in as ink 15, and GreyTones makes light of it again.
    const Part part = CutOut(light, piece, static_cast<BYTE>(isGrey ? 255 - around : around), target);
    if (changes) {
        const WritableRows rows{target, rowBytes, piece.width, piece.lines};
        if (isGrey)
            MapTones(rows, GreyTones(camera, image.inverted));
        else if (camera.hasTones)
            MapTones(rows, camera.tones[0], camera.tones[1], camera.tones[2]);
        if (image.sharpens) Sharpen(rows, dotBytes);
        // Comes last, so that neither tones nor sharpening change the level of the filled edges.
        FillEdges(camera, image, rows, dotBytes);
    }
    if (isRaw) return Tell(image, piece, size, HipLevelsTooSmall);

    const std::span<const BYTE> tables(image.jpegTables, image.jpegTables ? 128 : 0);
    const std::vector<BYTE> jpeg = EncodeJpeg(part.rows, image.resolution, tables);
    // The longer side is blamed when nothing was coded; a square counts as too high.
    if (jpeg.empty()) return piece.width > piece.lines ? HipInvalidWidth : HipInvalidHeight;
    return Deliver(image, piece, jpeg, HipLevelsTooSmall);
}

// ---- Black and white

void DrawFrame(const WritableRows& page, int dotsPerInch) {
    // Three dots at 300 dots per inch, and never less than one.
    const int line = std::max(dotsPerInch / 100, 1);
    for (int y = 0; y < page.lines; ++y) {
        const bool isLine = y < line || y >= page.lines - line;
        FillPixels(page.Row(y), 0, isLine ? page.width : std::min(line, page.width), true);
        FillPixels(page.Row(y), std::max(page.width - line, 0), page.width, true);
    }
}

// After it was made black and white, for which a photograph's edges need what is around them.
void WhitenAround(PaperPlace document, HipMethod method, const WritableRows& page) {
    // Along a slanted edge dots are half backing, and blurred ones have some of it.
    if (document.angle != 0 || method == HipIntelligent) {
        // The middle stays where it is, so this takes one dot off each side.
        document.width -= 2;
        document.lines -= 2;
    }
    for (int y = 0; y < page.lines; ++y) {
        const auto [from, end] = PartOfRow(document, page.width, y);
        FillPixels(page.Row(y), 0, from, false);
        FillPixels(page.Row(y), end, page.width, false);
    }
}

// A picture that is already of bits is only cut out: method, dropped colour and removal of the
// border have no effect on it. Noise filter, edges, frame and polarity apply to both kinds.
int MakeBits(Picture& picture, HipBlackAndWhite& image, const Camera& camera) {
    const Picture::Piece piece = picture.PieceFor(image);
    const std::size_t rowBytes = (static_cast<std::size_t>(piece.width) + 7) / 8,
                      size = rowBytes * static_cast<std::size_t>(piece.lines);
    const bool isRaw = image.compression == HipRawBits;
    if (isRaw && size > image.size) return Tell(image, piece, size, HipBitsTooSmall);

    const PageBuffer own = isRaw ? nullptr : NewPageBuffer(size);
    const WritableRows page{isRaw ? image.data : own.get(), rowBytes, piece.width, piece.lines};
    if (picture.Rows().bits == 1) {
        CutOut(picture.Rows(), piece, 0, page.pixels);
    } else {
        const Part part = CutOut(picture.Ink(image.dropOut), piece, 0, nullptr, TurnedBytes::Nearest);
        const bitonal::GreyPage ink{part.rows.pixels, page.width, page.lines, part.rows.rowBytes};
        // An unknown method comes to light only here, as Check doesn't look at it.
        if (!MakeBlackAndWhite(ink, image, {page.pixels, rowBytes})) return HipInvalidArgument;
        if (const auto document = picture.DocumentOn(piece); document && image.removesBorder)
            WhitenAround(*document, image.method, page);
    }
    // The filters run before edges and frame are drawn, or they would wear these down: in a frame
    // one dot wide, a dot has only three black ones among its nine and TakeMajorities would make
    // it white.
    if (image.noiseFilter == HipLonePixel) RemoveSpecks(page, 1);
    if (image.noiseFilter == HipMajorityRule) TakeMajorities(page);
    ForEdges(camera, image.resolution, page.width, page.lines, [&](int y, int from, int end) {
        FillPixels(page.Row(y), from, end, camera.record.edges == HipBlackEdges);
    });
    // Has to come before the frame, which would count as print, and before Invert, since
    // ShareOfPrint takes black dots for print.
    if (image.countsInk)
        image.ink = ShareOfPrint(picture, piece, camera, image, [&](int y) { return page.Row(y); });
    if (image.framed) DrawFrame(page, image.resolution);
    // Being last, it turns the filled edges and the frame round as well.
    if (image.polarity) Invert(page);
    if (isRaw) return Tell(image, piece, size, HipBitsTooSmall);

    FaxCoder coder(page.width);
    coder.Add({page.pixels, size});
    coder.Finish();
    return Deliver(image, piece, coder.Coded(), HipBitsTooSmall);
}

// ---- What callers bring

constexpr LONG largestSide = 0xFFFF;

bool IsResolution(int dotsPerInch) {
    return dotsPerInch >= 25 && dotsPerInch <= 2400;
}
// Negative places are allowed, down to -65535.
bool IsPlace(LONG left, LONG top) {
    const auto isNear = [](LONG dots) { return dots >= -largestSide && dots <= largestSide; };
    return isNear(left) && isNear(top);
}

// Later steps rely on this: ReadBacking divides by the number of lines, and rows are read on the
// understanding that rowBytes covers the whole width. Longer rows are fine.
bool IsPicture(const HipPicture& picture) {
    const bool isKnown = picture.format == HipColour || picture.format == HipColour48 ||
                         picture.format == HipGrey || picture.format == HipBits ||
                         picture.format == HipColour56;
    return picture.data && isKnown && picture.width > 0 && picture.width <= largestSide &&
           picture.lines > 0 && picture.lines <= largestSide &&
           picture.rowBytes >= RowBytes(picture.format, picture.width);
}

// An image that isn't wanted passes whatever its other fields hold. A size of 0 may come without
// memory, which lets a caller ask for the size needed; a larger one may not.
int Check(const HipImage& image, const HipPicture& input) {
    if (image.format == HipNothing) return HipDone;
    if (!IsResolution(image.resolution) || !IsPlace(image.left, image.top) || (image.size > 0 && !image.data))
        return HipInvalidArgument;
    // With other croppings the caller's width and length aren't looked at, and Tell overwrites
    // them later.
    const bool isMeasured = image.cropping == HipFixed || image.cropping == HipRelative;
    if (isMeasured && (image.width <= 0 || image.width > largestSide)) return HipInvalidWidth;
    if (isMeasured && (image.length <= 0 || image.length > largestSide)) return HipInvalidHeight;
    if (image.format == HipColour && (input.format == HipGrey || input.format == HipBits))
        return HipUnsupported;
    return HipDone;
}

// The revision must be the one a fresh HipPage carries. The backing may be left out, but it can't
// be of bits, since RowToInk takes grey or colour. If both images are at fault, the levels' answer
// is given.
int Check(const HipPage* page) {
    if (!page || page->revision != HipPage{}.revision) return HipBadArgument;
    if (!IsPicture(page->input) || !IsResolution(page->input.resolution) || !IsPlace(page->left, page->top))
        return HipInvalidArgument;
    if (page->backing.data && (!IsPicture(page->backing) || page->backing.format == HipBits))
        return HipInvalidArgument;
    const HipFormat levels = page->levels.format, bits = page->bits.format;
    if ((levels != HipNothing && levels != HipColour && levels != HipGrey) ||
        (bits != HipNothing && bits != HipBits))
        return HipUnsupported;
    const int result = Check(page->levels, page->input);
    return result ? result : Check(page->bits, page->input);
}

// What went wrong inside becomes an answer.
template <typename Work>
int Answer(Work work) {
    // Only a lack of memory is caught; other exceptions pass through.
    try {
        return work();
    } catch (const std::bad_alloc&) {
        return HipNoMemory;
    }
}

int Run(HipPage& page) {
    // Looked up before the work is shared out: `cameras` differs from thread to thread, so a
    // helper thread would not find this job's settings. A side without a record gets the defaults,
    // without tones.
    const auto camera = cameras.find(page.side);
    const Camera usual{}, &used = camera == cameras.end() ? usual : camera->second;
    const bool makesLevels = page.levels.format != HipNothing, makesBits = page.bits.format != HipNothing;

    // If every wanted image has a fixed area, the skew is told as 0, and the document is searched
    // for only if print is counted or a border removed.
    const bool crops =
        (makesLevels && page.levels.cropping != HipFixed) || (makesBits && page.bits.cropping != HipFixed);

    Picture picture(page);
    if (picture.Rows().bits != 1) {
        const bool countsInk = (makesLevels && page.levels.countsInk) || (makesBits && page.bits.countsInk);
        if (crops || countsInk || (makesBits && page.bits.removesBorder)) picture.FindDocument();
        // Both images read the ink at once.
        if (makesBits) picture.Ink(page.bits.dropOut);
        if (page.levels.format == HipGrey) picture.Ink(page.levels.dropOut);
        if (makesLevels && page.levels.countsInk) picture.Ink({});
    }
    page.skew = crops ? picture.Skew() : 0;

    int results[] = {HipDone, HipDone};
    ShareWork(2, [&](std::size_t image) {
        // Each image has an Answer of its own, so that one which runs out of memory doesn't keep
        // the other from being finished. If both fail, the levels' result is returned.
        if (image == 0 && makesLevels) results[0] = Answer([&] { return MakeLevels(picture, page, used); });
        if (image == 1 && makesBits) results[1] = Answer([&] { return MakeBits(picture, page.bits, used); });
    });
    return results[0] ? results[0] : results[1];
}

// ---- The log

std::mutex logLock;
std::string logFile;  // empty: none is written

}  // namespace

// Mode 0, no folder or an empty one turns the log off. Nothing is opened here, so a folder that
// can't be written to shows only with the first message.
int hipInit(int mode, const char* folder) {
    const std::scoped_lock lock(logLock);
    logFile = mode != 0 && folder && *folder ? std::string(folder) + "\\DRUMLIN.LOG" : "";
    return HipDone;
}

int hipLogMessage(const char* line) {
    // Held until the line is written, so that messages from several threads don't mix and the file
    // name can't change meanwhile. The file is opened anew for each message, and no line end is
    // added.
    const std::scoped_lock lock(logLock);
    if (!line) return HipBadArgument;
    if (logFile.empty()) return HipDone;
    const auto file = OpenStream(logFile, "ab");
    return file && std::fputs(line, file.get()) >= 0 ? HipDone : HipInvalidArgument;
}

int hipStart(const HipJob* job) {
    if (!job || job->kind != HipJob{}.kind) return HipBadArgument;
    // Settings from an earlier job on this thread would otherwise still apply to sides that get no
    // record in this one.
    cameras.clear();
    return HipDone;
}

int hipStop() {
    cameras.clear();
    return HipDone;
}

int hipClose() {
    return hipInit(0, nullptr);
}

// Replaces what the side had before. It has to come after hipStart, which would clear it, and on
// the thread that calls hipRun.
int hipCamera(int side, const HipCameraRecord* record) {
    if (!record) return HipBadArgument;
    if (!hipToggle(side)) return HipInvalidArgument;
    return Answer([&] {
        Camera& camera = cameras[side];
        camera.record = *record;
        camera.hasTones = record->tones != nullptr;
        // The tables are copied, so the caller may free its own after the call. They must lie one
        // behind the other, all three of them.
        if (camera.hasTones) std::memcpy(camera.tones.data(), record->tones, sizeof(camera.tones));
        return HipDone;
    });
}

// Switches nothing: it answers 1 for a side from HipFront to HipFlatbed and 0 for others, so here
// 0 doesn't stand for success. hipCamera uses it as its check.
int hipToggle(int side) {
    return side >= HipFront && side <= HipFlatbed;
}

// Sets only the size of each wanted image, as an estimate of the memory to bring; width and length
// stay as they are. The page has to pass the same checks as for hipRun, input data included.
int hipCalcWidthHeightSize(HipPage* page) {
    if (const int result = Check(page)) return result;
    for (HipImage* image : {static_cast<HipImage*>(&page->levels), static_cast<HipImage*>(&page->bits)}) {
        if (image->format == HipNothing) continue;
        const bool isMeasured = image->cropping == HipFixed || image->cropping == HipRelative;
        const HipPicture& input = page->input;
        const auto scaled = [&](LONG dots) {
            // One dot more makes up for the fraction that the division drops: 2551 dots at 300 per
            // inch are 1700.67 at 200, and give 1701.
            return LONGLONG{dots} * image->resolution / input.resolution + 1;
        };
        const LONGLONG width = isMeasured ? image->width : scaled(input.width),
                       length = isMeasured ? image->length : scaled(input.lines);
        constexpr std::size_t headers = 4096;
        const std::size_t rows = RowBytes(image->format, width) * static_cast<std::size_t>(length);
        // Large colour pages can exceed what a DWORD holds, so the size stops at its highest value
        // instead of wrapping round to a small one.
        image->size = static_cast<DWORD>(std::min<std::size_t>(rows + headers, UINT32_MAX));
    }
    return HipDone;
}

int hipRun(HipPage* page) {
    const int result = Check(page);
    // Run is reached only with a page that passed, so it needs no check for null. This outer
    // Answer covers the steps before the images are made, such as building the Picture and finding
    // the document.
    return result ? result : Answer([&] { return Run(*page); });
}

const char* hipVersion() {
    return "2.1.0";
}

int hipPack(LONG, LONG, LONG, LONG, LONG) {
    return HipUnsupported;
}
int hipResampleNewSize(LONG, LONG, LONG, LONG, LONG, LONG, LONG) {
    return HipUnsupported;
}

// Names here are what callers look up, so they must stay as they are. hipPack and
// hipResampleNewSize can be found too, but only answer HipUnsupported.
ExportTable ModuleExports() {
    return {
        {"hipInit", hipInit},
        {"hipStart", hipStart},
        {"hipCamera", hipCamera},
        {"hipToggle", hipToggle},
        {"hipCalcWidthHeightSize", hipCalcWidthHeightSize},
        {"hipRun", hipRun},
        {"hipStop", hipStop},
        {"hipClose", hipClose},
        {"hipVersion", hipVersion},
        {"hipLogMessage", hipLogMessage},
        {"hipPack", hipPack},
        {"hipResampleNewSize", hipResampleNewSize},
    };
}
