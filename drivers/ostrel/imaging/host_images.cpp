/*
 * Turns the raw picture of a side into the images that applications asked for, by way of the host
 * library. The settings are read once, when HostImages is made, into one wish for each picture and
 * one set of colours and edges for each side. A raw page for window 1 or -1 then starts a run that
 * makes both images of its side; they wait in made_ until Process is called for their window, so
 * the first picture of a side has to come before the second. Blank or missing images end there and
 * are not delivered. PageSizes, at the end of the stages, fills in the final byte count.
 */
#include "drivers/ostrel/imaging/host_images.h"

#include <algorithm>
#include <cstdlib>

#include "drivers/ostrel/settings.h"
#include "platform/system/fill_in.h"

namespace {

// GetLowestEdge answers in these units, and the widths of edge fills are given to the library in
// them.
constexpr int unitsPerInch = 1200;
// Result 3 is thrown as -4808, so that the library's number can be read back from the error.
constexpr int unknownError = 4805;  // the library's results count on from here
// lastPageSize is also a note between two stages: HostImages sets it to 0, and PageSizes replaces
// it where it finds it.
constexpr int lastPageSize = 1764, lastPageLevel = 1766, skewDetected = 1784,
              detectedSkewAngle = 5424;  // tags

[[noreturn]] void Fail(int result) {
    throw -(unknownError + result);
}

// A name that is none of the three known ones gets the Bayer screen.
constexpr HipMethod ScreenNamed(std::string_view name) {
    using namespace ostrel::rules;
    if (name == clusteredScreen) return HipClusteredScreen;
    if (name == dispersedScreen) return HipDispersedScreen;
    return name == errorDiffusion ? HipErrorDiffusion : HipBayerScreen;
}

// The names go into the trace and nowhere else; the tables themselves are chosen in ReadWish.
constexpr const char* QualityName(int quality) {
    switch (quality) {
        case DraftJpeg: return "HIPJPG_DRAFT";
        case GoodJpeg: return "HIPJPG_GOOD";
        case BetterJpeg: return "HIPJPG_BETTER";
        case BestJpeg: return "HIPJPG_BEST";
        case CustomJpeg: return "custom";
        default: return "HIPJPG_SUPERIOR";
    }
}

// Every depth not listed, 24 among them, is taken for plain colour.
constexpr HipFormat FormatOf(int bits) {
    switch (bits) {
        case 1: return HipBits;
        case 8: return HipGrey;
        case 48: return HipColour48;
        case 56: return HipColour56;
        default: return HipColour;
    }
}

// The numbers come from the driver's tables, so they are compared one by one and cannot be cases
// of a switch. A number that matches none counts as fixed.
HipCropping CroppingOf(const CroppingNumbers& numbers, TagLong cropping) {
    if (cropping == numbers.automatic) return HipAutomatic;
    if (cropping == numbers.aggressive) return HipAggressive;
    return cropping == numbers.relative ? HipRelative : HipFixed;
}

// Not all drivers have every setting.
bool IsOn(OstrelDriverC& driver, std::string_view setting) {
    // A setting that the driver lacks counts as off, where a plain read by name would need it to
    // exist.
    SDKTagBaseC* tag = driver.FindTagByName(setting);
    return tag && tag->GetLong() != 0;
}

}  // namespace

// Finds how far down the scanner must look, in 1/1200 inch, so that no wanted picture is cut
// short. Without scanned windows the answer is 0.
int GetLowestEdge(OstrelDriverC& driver) {
    SDKRatC lowest(0);
    for (const int window : GetScannedWindows(driver)) {
        const KeyValue picture(driver.GetTag(tag::Window), window);
        const ScannedPlace place = GetScannedPlace(driver);
        // Where edges are looked for, the paper may end anywhere, so the longest page counts.
        // Otherwise dots become inches: top 150 and length 3300 at 300 dpi end at 11.5 inches,
        // which is returned as 13800.
        const SDKRatC edge =
            ostrel::rules::FindsEdges(driver.GetTag(tag::PageSize))
                ? driver.GetLargestPage().length
                : SDKRatC(place.top + place.length) / driver.GetTag(tag::YResolution).GetRat();
        lowest = std::max(lowest, edge);
    }
    return static_cast<int>((lowest * unitsPerInch).Whole());
}

// One picture that is not fixed is enough, as all of them are made from the same scan.
bool CutsDocuments(OstrelDriverC& driver) {
    return std::ranges::any_of(GetScannedWindows(driver), [&](int window) {
        return GetOfWindow(driver, window, "Cropping") != driver.GetTables().cropping.fixed;
    });
}

// Gives the other picture of the pair only if this one is cropped and the other is fixed. If both
// are cropped or both are fixed, the window asked for stays.
int GetPictureOfPage(OstrelDriverC& driver, int window) {
    const auto isFixed = [&](int picture) {
        return GetOfWindow(driver, picture, "Cropping") == driver.GetTables().cropping.fixed;
    };
    return !isFixed(window) && isFixed(OtherPicture(window)) ? OtherPicture(window) : window;
}

// ---- What the settings ask for

HostImages::HostImages(OstrelDriverC& driver, CHostIP& library, const BothControlLines& controlLines)
    : library_(library),
      controlLines_(controlLines),
      reportsInk_(driver.FindTag(lastPageLevel)),
      windows_(GetScannedWindows(driver)),
      sides_{ReadSide(driver, 1), ReadSide(driver, -1)} {
    // With patch sheets a picture may change to its partner's settings in mid-batch, so these are
    // read now even if the partner is not scanned. MakeImages looks them up with at(), which
    // throws for a wish that is missing.
    const bool maySwitch = driver.FindTagByName("TogglePatch");
    for (const int window : windows_) {
        wishes_.emplace(window, ReadWish(driver, window));
        if (maySwitch) wishes_.emplace(OtherPicture(window), ReadWish(driver, OtherPicture(window)));
    }
}

// Reads everything for one picture. Window and side are selected first, because the settings read
// below depend on both.
HostImages::Wish HostImages::ReadWish(OstrelDriverC& driver, int window) {
    const KeyValue picture(driver.GetTag(tag::Window), window),
        side(driver.GetTagByName("SideIndex"), window < 0);
    const ScannedPlace place = GetScannedPlace(driver);
    HipImage common;
    common.resolution = static_cast<WORD>(driver.GetTag(tag::XResolution).GetRat().Whole());
    common.cropping = CroppingOf(driver.GetTables().cropping, driver.GetTagLong("Cropping"));
    common.deskew = driver.GetTagLong("AutoDeskew") != 0;
    common.left = static_cast<LONG>(place.left);
    common.top = static_cast<LONG>(place.top);
    common.width = static_cast<LONG>(place.width);
    common.length = static_cast<LONG>(place.length);
    common.dropOut = {static_cast<BYTE>(driver.GetTagLong("ColorDropout")),
                      static_cast<BYTE>(driver.GetTagLong("ColorDropoutThreshold")),
                      static_cast<BYTE>(driver.GetTagLong("ColorDropoutBackground"))};

    Wish wish;
    const ImageType type = driver.GetImageType();
    // Indexed by the image type, so the order must stay that of ImageType.
    constexpr const char* limits[] = {"BlankBitonal", "BlankGrayscale", "BlankColor"};
    if (driver.FindTagByName(limits[type]))
        wish.blankUpTo = static_cast<int>(driver.GetTagLong(limits[type]));
    // Leaving out blank pages needs the count of writing and goes first. Failing that, dots are
    // counted if the driver has a tag to report them, and otherwise nothing is.
    common.countsInk = wish.blankUpTo > 0              ? HipWriting
                       : driver.FindTag(lastPageLevel) ? HipInkDots
                                                       : HipNoInk;

    const TagLong compression = driver.GetTagLong(tag::Compression);
    // Either bits or levels is filled, never both. The cast copies the common part into the base
    // and leaves the fields of the derived type alone.
    if (type == BitonalImage) {
        static_cast<HipImage&>(wish.bits) = common;
        wish.bits.format = HipBits;
        if (compression == compression::Group4)
            wish.bits.compression = ReadSimulated("Group4NoPad", 0) ? HipGroup4NoPad : HipGroup4;
        ReadBitonal(driver, wish.bits);
    } else {
        static_cast<HipImage&>(wish.levels) = common;
        wish.levels.format = type == ColourImage ? HipColour : HipGrey;
        wish.levels.compression = compression == compression::Jpeg ? HipJpeg : HipRawLevels;
        // Uncompressed grey is turned round, and TakeOver later says so in the photometric value;
        // grey in JPEG is left as it is.
        wish.levels.inverted =
            type == GreyImage && compression != compression::Jpeg;  // as applications get it
        wish.levels.sharpens = IsOn(driver, "SharpenImage");
        const int quality = static_cast<int>(driver.GetTagLong("JpegQuantization"));
        const JpegTables tables = quality == CustomJpeg ? ReadCustomTables(driver) : TablesOfQuality(quality);
        // The inner copy runs first and returns where it stopped, so the colour table lies
        // directly behind the light one.
        std::ranges::copy(tables.colour, std::ranges::copy(tables.light, wish.jpegTables.begin()).out);
        wish.jpegQuality = QualityName(quality);
    }
    return wish;
}

// The three named ways decide by a threshold or by the library itself; any other number means a
// screen, which is then looked up by the name in the dither tag.
void HostImages::ReadBitonal(OstrelDriverC& driver, HipBlackAndWhite& bits) {
    enum Way { Intelligent = -1, Fixed = 0, Adaptive = 1 };
    switch (driver.GetTagLong("Binarization")) {
        case Intelligent: bits.method = HipIntelligent; break;
        case Fixed: bits.method = HipThreshold; break;
        case Adaptive: bits.method = driver.GetFeatures().thresholdsNearby ? HipNearby : HipAdaptive; break;
        default: bits.method = ScreenNamed(driver.GetTag(tag::Dither).GetAscii());
    }
    const TagLong percent = driver.GetTagLong("ContrastManual");
    bits.threshold = static_cast<BYTE>(driver.GetTagLong("Threshold"));
    // Percent become a byte: 50 gives 127 and 100 gives 255.
    bits.contrast = static_cast<BYTE>(percent * 255 / 100);
    bits.removesHalftones = driver.GetTagLong("HalftoneRemoval") != 0;
    const TagLong noise = driver.GetTagLong("NoiseFilterType");
    // The library's numbers skip 1: a setting of 0 stays 0, 1 becomes 2 and 2 becomes 3.
    bits.noiseFilter = static_cast<HipNoiseFilter>(noise ? noise + 1 : 0);
    bits.polarity = driver.GetTagLong("Polarity") != 0;
    bits.removesBorder = IsOn(driver, "BorderRemoval");
    bits.framed = IsOn(driver, "BorderFraming");
}

// Colours and edges hold for both images of a side. Edges are told in dots of its first one.
HostImages::Side HostImages::ReadSide(OstrelDriverC& driver, int window) {
    const KeyValue picture(driver.GetTag(tag::Window), window),
        number(driver.GetTagByName("SideIndex"), window < 0);
    Side side;
    // For the front these are windows 1 and 2, for the back -1 and -2. The first image that has a
    // table settles the tones for both.
    for (const int image : {window, 2 * window}) {  // one in black and white has no table
        const KeyValue selected(driver.GetTag(tag::Window), image);
        const ColourTable* table =
            driver.GetColourTables().Find(driver.GetTagByName("ColorTable").GetAscii());
        if (side.tones.empty() && table) side.tones = table->data;
    }
    // A driver without edge filling keeps the camera's defaults, with the tones found so far.
    if (!driver.FindTagByName("ImageEdgeFill")) return side;

    // At least 1, since the widths are divided by it.
    const TagLong resolution = std::max<TagLong>(driver.GetTag(tag::XResolution).GetRat().Whole(), 1);
    const auto width = [&](const char* setting) {
        // 30 dots at 300 dpi are 30 * 1200 / 300 = 120 units. The limit keeps a large width from
        // wrapping round in a WORD.
        return static_cast<WORD>(
            std::min<TagLong>(driver.GetTagLong(setting) * unitsPerInch / resolution, UINT16_MAX));
    };
    side.camera.edges = static_cast<HipEdgeColour>(driver.GetTagLong("ImageEdgeFill"));
    side.camera.edgeLeft = width("ImageEdgeFillLeft");
    side.camera.edgeTop = width("ImageEdgeFillTop");
    side.camera.edgeRight = width("ImageEdgeFillRight");
    side.camera.edgeBottom = width("ImageEdgeFillBottom");
    return side;
}

// ---- Pages

namespace {

// Behind whatever turns and cleans pages: who makes room for one asks how large it is.
class PageSizes final : public WholePageStage {
    // Adds up all pieces of the page as they are after the stages before. A page without the note
    // passes unchanged.
    void Process(WholePage page) override {
        if (page.Take(lastPageSize)) {  // not for demo pages
            std::size_t bytes = 0;
            for (const auto& piece : page.data) bytes += piece->Count();
            page.Set(lastPageSize, static_cast<LONG>(bytes));
        }
        Deliver(std::move(page));
    }
};

}  // namespace

// HostImages goes to the front, so that the other stages get finished images and not raw ones.
// PageSizes must stay last, so call this once the other stages are in the list.
void AddHostImages(PageStages& stages, OstrelDriverC& driver, CHostIP& library,
                   const BothControlLines& controlLines) {
    stages.insert(stages.begin(), std::make_unique<HostImages>(driver, library, controlLines));
    stages.push_back(std::make_unique<PageSizes>());
}

// A page without a raw picture is none of this stage's business and goes straight on. For windows
// 2 and -2 nothing is run; their image was made along with the first.
void HostImages::Process(WholePage page) {
    const auto raw = page.TakeNote<RawPicture>();
    if (!raw) return Deliver(std::move(page));
    if (std::abs(raw->window) == 1) MakeImages(page, *raw);
    // Extracting takes the image out of made_, so it is delivered once and its memory goes with
    // the page.
    auto ready = made_.extract(raw->window);
    if (ready.empty() || ready.mapped().isBlank || !ready.mapped().image.data) return;

    Made& made = ready.mapped();
    page.Set(tag::PhotometricInterpretation, made.photometric);
    page.SetImage(std::move(made.image));
    page.Set(tag::Compression, made.compression);
    page.Set(tag::XResolution, Rational{made.resolution, 1});
    page.Set(tag::YResolution, Rational{made.resolution, 1});
    if (reportsInk_) page.Set(lastPageLevel, made.ink);
    page.Set(lastPageSize, 0);  // told once the page is ready
    page.Set(skewDetected, made.skew != 0);
    // Half a step is added away from zero before the division, as that cuts off: 47 becomes 52 /
    // 10 = 5, 44 becomes 4, and -47 becomes -5.
    page.Set(detectedSkewAngle, (made.skew + (made.skew < 0 ? -5 : 5)) / 10);  // 1/10 degree
    Deliver(std::move(page));
}

// A job of the library's belongs to the thread that begins it.
void HostImages::Begin() {
    // Called for every raw picture, but the job is opened by the first one alone.
    if (std::exchange(hasBegun_, true)) return;
    if (const int result = library_.Init()) Fail(result);
    library_.Start({});
    for (const HipSide number : {HipFront, HipRear}) {
        Side& side = sides_[number == HipRear];
        // The library gets a pointer into sides_, so the tones must not change or move while the
        // job runs. A side without a table gets a null pointer.
        side.camera.tones = side.tones.empty() ? nullptr : side.tones.data();
        library_.Camera(number, side.camera);
    }
}

// Images that no window came to fetch are dropped here. Stop is called only if a job was begun, as
// a batch may end before its first picture.
void HostImages::OnScanEnd() {
    made_.clear();
    if (hasBegun_) library_.Stop();
    WholePageStage::OnScanEnd();
}

// Fills one HipPage with the raw picture and all that is wanted of its side, runs the library
// once, and puts the results into made_ under their windows.
void HostImages::MakeImages(WholePage& page, const RawPicture& raw) {
    Begin();
    const int window = raw.window;
    HipPage side;
    side.side = window < 0 ? HipRear : HipFront;
    side.left = raw.left;
    side.top = raw.top;
    side.input.resolution = static_cast<WORD>(raw.resolution);
    const LONG asked = page[tag::ImageLength];
    // Holds the raw bytes until the end of the method; side.input.data points into them while the
    // library runs.
    const PageImage picture = page.TakeImage();
    // Without lines there is nothing to run. No image is made, so Process delivers no page.
    if (picture.lines == 0) return;
    side.input.data = picture.Row(0);
    side.input.width = picture.width;
    side.input.lines = picture.lines;
    library_.Trace(FillIn("HIP:  inHeight == %d", {asked}));
    library_.Trace(FillIn("HIP:  setting inHeight to %d", {picture.lines}));
    side.input.rowBytes = picture.rowBytes;
    side.input.format = FormatOf(picture.bits);
    // Index 0 is the front and 1 the back. The backing is set only if control lines have come for
    // that side.
    const ControlLines& control = controlLines_[window < 0];
    if (!control.data.empty()) side.backing = control.rows;

    // The library has to hear of the switch before the run that uses the partner's settings.
    if (raw.isSwitched) library_.Toggle(side.side);
    std::vector<std::pair<int, const Wish*>> wanted;
    // Black and white has its place in side.bits, grey and colour in side.levels, so a single run
    // can serve both images.
    for (const int scanned : {window, 2 * window}) {
        if (std::ranges::find(windows_, scanned) == windows_.end()) continue;
        // A switched picture takes its partner's settings but keeps its own number, under which
        // Process will look for it.
        const Wish& wish = wishes_.at(raw.isSwitched ? OtherPicture(scanned) : scanned);
        wanted.emplace_back(scanned, &wish);
        AskFor(wish, side);
    }
    Buffers buffers = Run(side);
    // Run has written sizes, ink and skew back into side, and TakeOver reads them from there.
    for (const auto& [scanned, wish] : wanted)
        made_.insert_or_assign(scanned, TakeOver(*wish, side, buffers));
}

void HostImages::AskFor(const Wish& wish, HipPage& side) const {
    if (wish.IsBitonal()) {
        side.bits = wish.bits;
        return;
    }
    side.levels = wish.levels;
    // Points into the wish, which stays in wishes_ for as long as this stage lives.
    side.levels.jpegTables = wish.jpegTables.data();
    if (wish.levels.compression == HipJpeg)
        library_.Trace(FillIn("JPEG: Using %s quality table", {wish.jpegQuality}));
}

// Gathers what the library reports about one image and takes its buffer, leaving the other image's
// buffer for the next call.
HostImages::Made HostImages::TakeOver(const Wish& wish, const HipPage& side, Buffers& buffers) {
    const HipImage& image = wish.IsBitonal() ? static_cast<const HipImage&>(side.bits) : side.levels;
    Made made;
    made.image.width = image.width;
    made.image.lines = image.length;
    // The angle is passed on only if the image was straightened; otherwise 0 is reported.
    made.skew = image.deskew ? side.skew : 0;
    made.resolution = image.resolution;
    made.ink = image.ink;
    // With a limit of 50, an image with 50 is blank and one with 51 is kept. A limit of 0 switches
    // the test off, even for an image without any ink.
    made.isBlank = wish.blankUpTo > 0 && image.ink <= wish.blankUpTo;
    if (wish.IsBitonal()) {
        made.image.bits = 1;
        made.image.data = std::move(buffers.bits);
        made.compression = side.bits.compression ? compression::Group4 : compression::None;
        // In TIFF's numbering 0 means that white is zero, 1 that black is.
        made.photometric = 0;
    } else {
        const bool isGrey = image.format == HipGrey;
        made.image.bits = isGrey ? 8 : 24;
        made.image.data = std::move(buffers.levels);
        made.compression = side.levels.compression ? compression::Jpeg : compression::None;
        constexpr LONG rgb = 2, ycbcr = 6;
        // Colour is YCbCr if it was compressed and RGB if not. Grey is 0 if ReadWish had it
        // inverted, else 1.
        made.photometric = !isGrey ? side.levels.compression ? ycbcr : rgb : side.levels.inverted ? 0 : 1;
    }
    return made;
}

// Asks the library for the sizes first, then runs it with buffers of that size, and again with a
// larger one if it says that one was too small.
HostImages::Buffers HostImages::Run(HipPage& page) const {
    if (const int result = library_.CalcWidthHeightSize(page)) Fail(result);
    library_.Trace("Drumlin after calc");
    // Kept with the calculated sizes, as each run writes into page; every try starts from this
    // copy.
    const HipPage asked = page;
    DWORD levelsSize = page.levels.size, bitsSize = page.bits.size;
    constexpr int images = 2;  // each may turn out larger once
    // Two enlargements make three tries at most.
    for (int enlarged = 0;; ++enlarged) {
        const auto take = [](HipImage& image, DWORD size) -> std::unique_ptr<SDKMsgDataC> {
            // An image that was not asked for gets no buffer, and its data pointer stays as it
            // was.
            if (image.format == HipNothing) return nullptr;
            auto buffer = std::make_unique<SDKMsgDataC>(size);
            image.data = buffer->Data().data();
            image.size = size;
            return buffer;
        };
        page = asked;
        Buffers buffers{take(page.levels, levelsSize), take(page.bits, bitsSize)};
        library_.Trace("Before Run");
        const int result = library_.Run(page);
        library_.Trace(FillIn("Drumlin Run %s (%d)", {result ? "FAILED" : "SUCCEEDED", result}));
        if (result == HipDone) {
            // The buffer was made for the estimate; it is cut to the bytes that were really
            // written, which PageSizes later counts.
            if (buffers.levels) buffers.levels->Shorten(page.levels.size);
            if (buffers.bits) buffers.bits->Shorten(page.bits.size);
            return buffers;
        }
        // Any other failure ends the run at once, and so does a buffer too small on the third try.
        // Otherwise only the size complained of is raised: if levels had 1000 bytes and the
        // library now asks for 1200, the next try gets 1200 and bits stay as they were.
        if (enlarged == images || (result != HipLevelsTooSmall && result != HipBitsTooSmall)) Fail(result);
        (result == HipLevelsTooSmall ? levelsSize : bitsSize) =
            result == HipLevelsTooSmall ? page.levels.size : page.bits.size;
    }
}
