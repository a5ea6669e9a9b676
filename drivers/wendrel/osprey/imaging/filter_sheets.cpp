/*
 * Turns the pictures of a sheet into finished pages, one call of Process after the other. Each is
 * decoded, perhaps made grey, checked for blankness, filtered, turned and joined with its other
 * side, and Finish sets the polarity before delivery. Between calls, lies_ keeps how earlier
 * pictures lay, fronts_ those that wait for their backs, and wasBlank_ the last verdict. So a
 * side's first picture has to come before its second, and the front before the back, if the later
 * one is to follow the earlier.
 */
#include "drivers/wendrel/osprey/imaging/filter_sheets.h"

#include <algorithm>

#include "drivers/wendrel/imaging/filter_pages.h"
#include "drivers/wendrel/osprey/imaging/jpeg_page.h"
#include "imaging/quarter_turns.h"
#include "imaging/row_bands.h"

using namespace wendrel;

namespace {

constexpr int second = SecondFrontWindow;  // what makes it of a first picture's number

// Works in place although the image is const, and flips whole bytes, so it suits any depth. A band
// runs to the start of the row after it, padding included.
void Invert(const PageImage& image) {
    ForRowBands(image.lines, image.rowBytes, [&](int first, int end) {
        std::transform(image.Row(first), image.Row(end), image.Row(first), std::bit_not<std::uint8_t>());
    });
}

PageImage UpsideDown(const PageImage& page) {
    PageImage turned(page.width, page.lines, page.bits, 4);
    TurnByQuarters(page.Rows(), QuarterTurn::Half, turned.Row(0), turned.rowBytes);
    return turned;
}

// Converts the four corners from the resolution they were found at: 1200 at 300 dots per inch
// becomes 1200 * 200 / 300 = 800 at 200. The product is taken in 64 bits so that it can't overflow
// a LONG.
void Scale(ZELK_IMG_PRM& how, int dotsPerInch, int foundAt) {
    for (LONG* place : {&how.cropTopX, &how.cropTopY, &how.cropBtmX, &how.cropBtmY, &how.cropLftX,
                        &how.cropLftY, &how.cropRitX, &how.cropRitY})
        *place = static_cast<LONG>(std::int64_t{*place} * dotsPerInch / foundAt);
}

}  // namespace

PageImage FilterSheets::TakeImage(WholePage& page, int window) const {
    constexpr std::size_t alignment = 4;
    if (page.IsRaw()) return page.TakeImage(alignment);
    return DecodeJpeg(std::exchange(page.data, {}), page[tag::ImageWidth], page[tag::ImageLength], alignment,
                      window);
}

void FilterSheets::Process(WholePage page) {
    Picture picture{page.TakeNote<PictureNote>().value_or(PictureNote{.sheet = sheet_})};
    // What was found on one sheet must not steer the next. A page without a note counts as part of
    // the sheet at hand and so clears nothing.
    if (std::exchange(sheet_, picture.sheet) != picture.sheet) {
        lies_.clear();
        fronts_.clear();
        isColourSheet_ = false;
    }
    pictures_ = chosen_.Get(picture.filters);
    if (page.data.empty()) return Deliver(std::move(page));
    // Has to happen before the page is moved away, as decoding reads its data and its size tags.
    picture.image = TakeImage(page, picture.number);
    picture.page = std::move(page);
    // Comes before the blank check and the filters, which therefore see the page without the
    // dropped colours.
    if (how_.dropped && pictures_.at(picture.number).dropOut >= 0 && picture.image.lines > 0)
        picture.image = how_.dropped->MakeGrey(picture.image);
    if (picture.image.lines == 0) return Deliver(std::move(picture.page));

    // IsBlank may fill this for ParametersFor; a value left by another picture would put this
    // one's paper in the wrong place.
    paper_ = {};
    if (how_.plan.removesBlankPages && LeavesOut(picture)) return;
    if (how_.plan.isAutoColour)
        FilterByColour(picture);
    else if (how_.plan.HasFilters())
        Filter(picture);
    // Only after filtering, because the corners and angles in lies_ refer to pictures as they were
    // scanned, and before joining, so that both halves stand upright.
    if (how_.plan.turnsBacks && !picture.IsFront()) picture.image = UpsideDown(picture.image);
    const bool isJoined = how_.plan.joinsSides && !picture.isOneSided;
    isJoined ? Join(std::move(picture)) : Finish(std::move(picture));
}

// ---- Filters

void FilterSheets::TellSize(const Picture& picture, ZELK_IMG_PRM& how) const {
    how.knowsSize = sizeIsKnown;
    if (how_.plan.isOfUnknownSize) return;
    const PictureFilter& usual = pictures_.at(picture.number);
    how.paperWidth = static_cast<WORD>(usual.width);
    how.paperLines = static_cast<WORD>(usual.lines);
}

// The paper is looked for in one picture of the sheet; the others lie as that one does.
ZELK_IMG_PRM FilterSheets::ParametersFor(const Picture& picture, const PictureFilter& filter) const {
    ZELK_IMG_PRM how = filter.filter.parameters;
    how.blackLevel = static_cast<BYTE>(picture.backLevel);
    if (!how.isOnWhite) how.paper = paper_;  // else print tells
    TellSize(picture, how);
    ClipAreas(how, picture.image.lines);
    // A cropped page gets its size from the paper, hence 0. Otherwise the picture is an upper
    // bound: 1700 wanted of 1728 dots gives 1700, of 1600 gives 1600.
    how.fixSizeX = how.crop ? 0 : static_cast<DWORD>(std::min(filter.width, picture.image.width));
    how.fixSizeY = how.crop ? 0 : static_cast<DWORD>(std::min(filter.lines, picture.image.lines));
    const auto first = lies_.find(picture.number & ~second);
    const auto front = lies_.find(FrontWindow);
    const bool isSecond = picture.number & second;
    // A second picture goes on, as it shows the same side as the first. So does a back, unless it
    // lies on white.
    if (!isSecond && (picture.IsFront() || how.isOnWhite)) return how;  // a back has print of its own

    const auto known = isSecond ? first : front;
    // Without an earlier picture to follow, the filter has to find the paper by itself.
    if (known == lies_.end()) return how;
    const auto& [found, width, dotsPerInch] = known->second;
    if (isSecond) {
        how.deskewAngle = found.deskewAngle;
        how.cropTopX = found.cropTopX, how.cropTopY = found.cropTopY;
        how.cropBtmX = found.cropBtmX, how.cropBtmY = found.cropBtmY;
        how.cropLftX = found.cropLftX, how.cropLftY = found.cropLftY;
        how.cropRitX = found.cropRitX, how.cropRitY = found.cropRitY;
        Scale(how, filter.dotsPerInch, dotsPerInch);
    } else {
        LieAsFront(how, found, width);
    }
    constexpr BYTE asTold = 2;
    // Only steps that were wanted are switched to the given position; a 0 stays 0.
    if (how.deskew) how.deskew = asTold;
    if (how.crop) how.crop = asTold;
    return how;
}

void FilterSheets::Filter(Picture& picture) {
    const PictureFilter& filter = pictures_.at(picture.number);
    ZELK_IMG_PRM how = ParametersFor(picture, filter);
    const int width = picture.image.width;
    ZELK_IMG_INF record = MinkLibrary::Describe(picture.image, filter.dotsPerInch);
    const int code = mink_.Find<decltype(ZELK_ImgFlt_Execute)>("ZELK_ImgFlt_Execute")(&record, &how);
    picture.image = MinkLibrary::TakeResult(code, record, std::move(picture.image));
    // Stored after the call, because the filter writes what it found into the parameters. The
    // width is the one from before filtering, which LieAsFront needs for a back.
    lies_.insert_or_assign(picture.number, Lie{how, width, filter.dotsPerInch});
}

// Pages in colour stay so, perhaps coarser; the others become black and white.
void FilterSheets::FilterByColour(Picture& picture) {
    const PictureFilter &binary = pictures_.at(picture.number), &colour = how_.colour.at(picture.number);
    ZELK_IMG_PRM asBinary = ParametersFor(picture, binary), asColour = ParametersFor(picture, colour);
    // How many times coarser colour pages become: 300 and 150 dots per inch give 2, so a width of
    // 2400 dots is fixed at 1200. At a rate of 1 the resolution is left alone.
    const int rate = binary.dotsPerInch / colour.dotsPerInch, width = picture.image.width;
    asColour.binaryMode = KeepLevels;
    asColour.noise_matrix = 0;
    asColour.bright = asColour.contrast = 0;
    asColour.chgResolution = static_cast<WORD>(rate > 1 ? colour.dotsPerInch : 0);
    asColour.fixSizeX /= static_cast<DWORD>(rate);
    asColour.fixSizeY /= static_cast<DWORD>(rate);

    int verdict = ColorPage;
    ZELK_IMG_INF record = MinkLibrary::Describe(picture.image, binary.dotsPerInch);
    auto* filter =
        mink_.Find<decltype(ZELK_ImgFlt_Execute_With_Distin_CLBW)>("ZELK_ImgFlt_Execute_With_Distin_CLBW");
    const int code = filter(&record, &asBinary, &asColour, &how_.colours, &verdict);
    picture.image = MinkLibrary::TakeResult(code, record, std::move(picture.image));
    const bool isColour = verdict == ColorPage;
    // The verdict tells which set of parameters was applied, and only that one holds the position
    // for later pictures.
    lies_.insert_or_assign(picture.number, Lie{isColour ? asColour : asBinary, width, binary.dotsPerInch});

    // A sheet with a colour front is a colour sheet, whatever its back is.
    isColourSheet_ = isColour || (isColourSheet_ && !picture.IsFront());
    // With a colour front and a black and white back, isColourSheet_ is still true here, and the
    // back keeps its tag.
    if (!isColourSheet_) {  // first of all, so that what follows is known to belong to it
        picture.page.Take(tag::Window);
        picture.page.head.insert(picture.page.head.begin(),
                                 std::make_unique<SDKMsgTagLongC>(tag::Window, picture.IsFront() ? 2 : -2));
    }
    // Black and white pages keep the scanned resolution, so their tags are right already.
    if (!isColour || rate <= 1) return;
    picture.page.Set(tag::XResolution, Rational{colour.dotsPerInch, 1});
    picture.page.Set(tag::YResolution, Rational{colour.dotsPerInch, 1});
}

// ---- Blank pages: as the scanner saw them, for filters may whiten what lies around the paper

bool FilterSheets::LeavesOut(const Picture& picture) {
    // Only a side's first picture is judged and logged. The second shares its fate, so a side
    // never loses just one of its pictures and is logged once.
    const bool isFirst = !(picture.number & second);
    if (isFirst) wasBlank_ = IsBlank(picture);
    if (isFirst && wasBlank_) log_.Add(picture.sheet, picture.IsFront());
    return wasBlank_;
}

bool FilterSheets::IsBlank(const Picture& picture) {
    const int dotsPerInch = pictures_.at(picture.number).dotsPerInch;
    const ZELK_IMG_INF record = MinkLibrary::Describe(picture.image, dotsPerInch);
    ZELK_IMG_PRM how;
    how.blackLevel = static_cast<BYTE>(picture.backLevel);
    TellSize(picture, how);
    BlankDistinctionParams blanks = how_.blanks;
    blanks.margin = static_cast<WORD>(Dots(5, dotsPerInch));
    int verdict = PageWithContent;
    auto* look = mink_.Find<decltype(ImgFlt_Distin_Blank)>("ImgFlt_Distin_Blank");
    // A failed look is an error and not a verdict, or pages might vanish unnoticed.
    if (look(&record, &how, &blanks, &verdict) != IMG_FLT_OK) throw error::ImageFilterFailed;
    paper_ = how.paper;
    return verdict == BlankPage;
}

// ---- Both sides as one page: it goes in the front's place

void FilterSheets::Join(Picture picture) {
    // Without the back's bit both sides have the same key, while first and second pictures still
    // have different ones.
    const int front = picture.number & ~BackWindow;
    if (picture.IsFront()) {
        fronts_.insert_or_assign(front, std::move(picture));
        return;
    }
    const auto waiting = fronts_.find(front);
    // The front may have been left out as blank; the back then goes on alone.
    if (waiting == fronts_.end()) return Finish(std::move(picture));
    Picture joined = std::move(waiting->second);
    fronts_.erase(waiting);
    const int dotsPerInch = pictures_.at(front).dotsPerInch;
    const ZELK_IMG_INF first = MinkLibrary::Describe(joined.image, dotsPerInch),
                       other = MinkLibrary::Describe(picture.image, dotsPerInch);
    ZELK_IMG_INF record;
    auto* compose = mink_.Find<decltype(ImgFlt_ComposeImg)>("ImgFlt_ComposeImg");
    const int code = compose(&first, &other, &how_.placement, &record);
    joined.image = MinkLibrary::TakeResult(code, record, std::move(joined.image));
    joined.page.TakeOver(tag::Sheet, picture.page);
    Finish(std::move(joined));
}

// Applications count ink in grey pages.
void FilterSheets::Finish(Picture picture) {
    CloseGaps(picture.image);
    const bool countsInk = picture.image.bits == 8;
    // Two inversions cancel out: a grey page that is to be negative stays as it is, a grey one
    // that isn't gets inverted, and other depths only when negative.
    if (countsInk != pictures_.at(picture.number).isNegative) Invert(picture.image);
    // As in TIFF, 2 stands for RGB and 0 for pictures in which zero is white.
    picture.page.Set(tag::PhotometricInterpretation, picture.image.bits == 24 ? 2 : 0);
    picture.page.SetImage(std::move(picture.image));
    Deliver(std::move(picture.page));
}
