// Filters on a page with everything that they are named after, used as drivers use them.
#include <gmock/gmock.h>

#include <map>

#include "imaging/bits.h"
#include "makers/processing/engines.h"
#include "platform/com/objects.h"
#include "platform/system/module.h"
#include "runtime/lw1.h"

namespace {

// One bit per dot with rows in whole bytes: 800 dots take 100 bytes, 801 take 101. Tests draw on
// it, Run stores it as a page, and Take fills a new one from what the filters send. Giving only
// width and rows leaves data empty, so a test resizes it before drawing.
struct Picture {
    LONG width = 0, rows = 0, orientation = 1;
    std::vector<BYTE> data{};
    std::vector<std::string> codes{};  // that were found on it

    std::size_t RowBytes() const { return static_cast<std::size_t>(width + 7) / 8; }
    BYTE* Row(LONG y) { return data.data() + static_cast<std::size_t>(y) * RowBytes(); }
    // Rows aren't clipped here as they are in CountBlack, so the area has to lie within the
    // picture.
    void Fill(const RECT& area) {
        for (LONG y = area.top; y < area.bottom; ++y) FillPixels(Row(y), area.left, area.right, true);
    }
    int CountBlack(const RECT& area) {
        int count = 0;
        // Boxes may reach over the edge: {0, 0, 900, 600} is counted on results cut to about 700
        // by 400. A run that lies wholly beside the box gives a negative length, which counts as
        // 0.
        for (LONG y = std::max(area.top, 0); y < std::min(area.bottom, rows); ++y)
            ForEachRun(Row(y), width, true, [&](int from, int end) {
                count += std::max(std::min<int>(end, area.right) - std::max<int>(from, area.left), 0);
            });
        return count;
    }
};

constexpr int dotsPerInch = 200;
// Boxes to count in, not exact shapes: the hole's is 60 dots wide for a disc of 47. The line's box
// ends at 299, before the letter at 300, so that the two are judged apart. Whatever is added needs
// black dots in DrawPage, as their number is divided by.
const std::map<std::string, RECT> things = {
    {"border", {0, 0, 30, 400}},         {"hole", {60, 150, 120, 210}}, {"letter", {300, 50, 330, 100}},
    {"line", {200, 70, 299, 75}},        {"speck", {600, 50, 605, 55}}, {"tint", {400, 200, 520, 300}},
    {"thin line", {200, 350, 230, 351}}, {"bump", {330, 85, 331, 86}},  {"full stop", {334, 97, 338, 101}},
};

Picture DrawPage() {
    Picture page{800, 400};
    page.data.resize(page.RowBytes() * 400);
    page.Fill({0, 0, 25, 400});
    for (LONG y = -23; y <= 23; ++y)
        for (LONG x = -23; x <= 23; ++x)
            if (x * x + y * y <= 23 * 23) page.Fill({90 + x, 180 + y, 91 + x, 181 + y});
    // Between the letter's strokes this adds 18 by 3 dots. Losing those 54 of the 762 in the
    // letter's box leaves 0.93, which still counts as kept.
    page.Fill({200, 71, 560, 74});  // a line through the letter
    for (const RECT& stroke :
         {RECT{300, 50, 306, 100}, RECT{324, 50, 330, 100}, RECT{300, 60, 330, 66}, things.at("bump")})
        page.Fill(stroke);
    page.Fill({601, 51, 603, 53});
    // As big as the speck, but only 5 dots from the letter: NoiseRemoval has to spare it and
    // Smoothing to take it.
    page.Fill({335, 98, 337, 100});
    for (LONG y = 200; y < 300; y += 5)
        for (LONG x = 400; x < 520; x += 5) page.Fill({x, y, x + 2, y + 2});
    page.Fill({200, 350, 230, 351});
    return page;
}

class Filters : public testing::Test {
  protected:
    // A fatal failure here keeps the test's body from running; TearDown is called all the same.
    void SetUp() override { Install("DllRegisterServer"); }
    void TearDown() override { Install("DllUnregisterServer"); }
    static void Install(const char* action) {
        ASSERT_GE(FindExport<HRESULT()>(LoadLibrary("processing.dll"), action)(), 0);
    }

    // What a module sends, as the next one in a pipe gets it.
    static ResultWord Take(void* context, UINT message, WPARAM param1, LPARAM param2) {
        auto& page = *static_cast<Picture*>(context);
        const int tag = LOWORD(param1);
        if (message == message::SetLong && tag == tag::ImageWidth) page.width = static_cast<LONG>(param2);
        if (message == message::SetLong && tag == tag::ImageLength) page.rows = static_cast<LONG>(param2);
        const auto* data = reinterpret_cast<const BYTE*>(param2);
        // The byte count comes in 16 bits, which the buffer of 32768 in Run fits, and blocks are
        // joined in the order in which they arrive.
        if (message == message::ReadData) page.data.insert(page.data.end(), data, data + LOWORD(param1));
        // The module asks where a window's data should go. The answer names Take and the same
        // picture again, so those rows are appended like any others.
        if (message == message::BeginWindow)
            *reinterpret_cast<ModuleRecord*>(param2) = {.procedure = Take, .context = context};
        return 0;
    }

    using Step = std::pair<CLSID, const char*>;  // a filter and its settings

    static Picture Run(REFCLSID filter, const char* settings, const Picture& page) {
        return Run({{filter, settings}}, page);
    }
    // Stores the picture as a page, sends it through the steps in their order, collects the codes
    // that were found, and then lets the result flow through Take into a new picture. The picture
    // handed in stays unchanged, so that tests can compare with it.
    static Picture Run(const std::vector<Step>& steps, const Picture& page) {
        std::string filters = "Image filters 1.0";
        for (const auto& [filter, settings] : steps) filters += " | " + GuidText(filter) + " " + settings;
        HANDLE stored = 0;
        LW1_OpenPage(&stored);
        // All pairs in the list must have one type, hence the cast of the resolution. MAKELONG
        // puts 200 in the low word and 1 in the high one, 65736 together.
        for (const auto& [tag, value] :
             {std::pair(tag::ImageWidth, page.width), std::pair(tag::ImageLength, page.rows),
              std::pair(tag::BitsPerSample, 1), std::pair(tag::SamplesPerPixel, 1),
              std::pair(tag::Orientation, page.orientation),
              std::pair(tag::XResolution, static_cast<LONG>(MAKELONG(dotsPerInch, 1)))})
            LW1_SetPageTag(stored, tag, value);
        LW1_AddPageData(stored, page.data.data(), static_cast<UINT>(page.data.size()));
        LW1_EndPage(stored);

        // Made before the pointers, so that it is destroyed after they have released their
        // objects.
        const ApartmentScope apartment;
        ComPtr<IPageSource> source;
        ComPtr<IFilterChain> chain;
        ComPtr<IPageImage> processed;
        CreateObject(pageImage, source);
        CreateObject(filterChain, chain);
        source->put_Page(stored);
        // EXPECT and not ASSERT, which works only in functions that return nothing.
        EXPECT_EQ(chain->put_Settings(BStr(filters)), S_OK);
        EXPECT_EQ(chain->Process(source.As<IPageImage>().Get(), processed.Out()), S_OK);

        Picture result;
        ComPtr<ICodes> codes;
        processed->get_Results(codes.Out());
        LONG count = 0;
        codes->get_Count(&count);
        // Items count from 1. A patch code's value is the text itself, a bar code's is an object
        // that has to be asked for its text.
        for (LONG i = 1; i <= count; ++i) {
            ComPtr<ICode> code;
            Variant value;
            BStr text;
            codes->get_Item(i, code.Out());
            code->get_Value(value.Out());
            const bool isPatchcode = value.vt == VT_BSTR;
            if (!isPatchcode) value.Object<IBarcode>()->get_Text(text.Out());
            result.codes.push_back(isPatchcode ? value.Text() : text.Text());
        }
        ModuleRecord* module = nullptr;
        processed->get_Output(&module);
        // Must be set before the module runs, so that the rows have somewhere to go. The record
        // and result both outlive the module, which is closed below.
        const ModuleRecord output{.procedure = Take, .context = &result};
        module->Send(message::SetOutput, reinterpret_cast<WPARAM>(&output));
        BYTE buffer[32768];
        LW1_RunModule(module, buffer, sizeof(buffer));
        LW1_CloseModule(module);
        LW1_ReleasePage(stored);
        return result;
    }
};

TEST_F(Filters, TakeAwayWhatTheyAreNamedAfter) {
    const struct {
        CLSID filter;
        const char* settings;
        // Sorted by name, as the map is walked in that order and the two lists are compared place
        // by place.
        std::vector<std::string> gone;
    } cases[] = {
        {filter::BorderRemoval, "", {"border"}},
        {filter::HalftoneRemoval, "", {"tint"}},
        {filter::HoleRemoval, "", {"hole"}},
        {filter::LineRemoval, "strength=100", {"line"}},
        {filter::NoiseRemoval, "strength=2", {"speck", "tint"}},
        {filter::Smoothing, "strength=1", {"bump", "full stop", "speck", "tint"}},
    };
    Picture before = DrawPage();
    for (const auto& [filter, settings, gone] : cases) {
        SCOPED_TRACE(GuidText(filter));
        Picture after = Run(filter, settings, before);
        std::vector<std::string> missing;
        for (const auto& [name, place] : things) {
            // Up to half left counts as gone, 0.8 to 1.2 as kept, and anything else fails. Of the
            // speck's 4 dots, 2 left mean gone, while 3 left, 0.75, are an error.
            const double left = double(after.CountBlack(place)) / before.CountBlack(place);
            if (left <= 0.5)
                missing.push_back(name);
            else
                EXPECT_NEAR(left, 1, 0.2) << name;
        }
        EXPECT_EQ(missing, gone);
    }
}

TEST_F(Filters, LeaveALetterheadWithLightWritingAsItIs) {
    constexpr RECT band{0, 0, 800, 90};
    Picture page{800, 400};
    page.data.resize(page.RowBytes() * 400);
    page.Fill(band);
    // 17 white boxes of 16 by 30 dots, each with a black stroke of 6 by 20 inside.
    for (LONG x = 100; x < 500; x += 24)
        for (LONG y = 30; y < 60; ++y) {
            FillPixels(page.Row(y), x, x + 16, false);
            if (y >= 35 && y < 55) FillPixels(page.Row(y), x + 5, x + 11, true);
        }
    page.Fill({0, 200, 800, 202});  // a ruled line
    EXPECT_TRUE(Run(filter::BorderRemoval, "", page).data == page.data);
    // Band and rule both run across the whole page, but only the one 2 dots thick may go, not the
    // one of 90.
    Picture withoutLines = Run(filter::LineRemoval, "strength=100", page);
    EXPECT_EQ(withoutLines.CountBlack(band), page.CountBlack(band));
    EXPECT_EQ(withoutLines.CountBlack({0, 190, 800, 210}), 0);
}

TEST_F(Filters, TellTornPaperFromDarkPrint) {
    const struct {
        RECT dark;
        bool isPrint;
    } cases[] = {{{660, 60, 740, 130}, false},
                 {{60, 500, 90, 530}, false},
                 {{60, 60, 400, 300}, true},
                 {{660, 400, 740, 600}, true}};
    for (const auto& [dark, isPrint] : cases) {
        Picture page{800, 1000};
        page.data.resize(page.RowBytes() * 1000);
        page.Fill({0, 0, 800, 1000});
        // Each dark area touches the paper's edge and so joins the black frame of 60 dots. The
        // corner of 80 by 70 and the notch of 30 by 30 must turn white, while 340 by 240 and 80 by
        // 200 must stay. A twentieth of the area is allowed as error, 45 dots for the notch.
        for (LONG y = 60; y < 940; ++y) FillPixels(page.Row(y), 60, 740, false);
        page.Fill(dark);
        const int before = page.CountBlack(dark),
                  after = Run(filter::BorderRemoval, "", page).CountBlack(dark);
        EXPECT_NEAR(after, isPrint ? before : 0, before / 20) << dark.left << ' ' << dark.top;
    }
}

TEST_F(Filters, CutNoDarkHeadingOff) {
    Picture page{800, 1000};
    page.data.resize(page.RowBytes() * 1000);
    // The heading joins the bars of 40 dots at both sides. Cropping may take the bars, which
    // leaves 800 - 2 * 40 = 720, but none of the rows.
    for (const RECT& dark : {RECT{0, 0, 800, 300}, {0, 300, 40, 1000}, {760, 300, 800, 1000}})
        page.Fill(dark);
    for (LONG x = 100; x < 500; x += 24)
        for (LONG y = 100; y < 120; ++y) FillPixels(page.Row(y), x, x + 4, false);
    Picture cropped = Run(filter::Crop, "", page);
    EXPECT_NEAR(cropped.width, 720, 2);
    EXPECT_EQ(cropped.rows, 1000);
    Picture cleared = Run(blackOverscanRemoval, "", page);
    EXPECT_EQ(cleared.CountBlack({0, 300, 40, 1000}), 0);
    EXPECT_EQ(cleared.CountBlack({50, 50, 750, 300}), page.CountBlack({50, 50, 750, 300}));

    // With a left bar of 100 dots, 760 - 100 = 660 are left. The white dashes at 40 are inside
    // that bar; an edge found there would give a wider page.
    page.Fill({0, 0, 100, 1000});
    page.Fill({0, 0, 800, 300});
    for (LONG y = 0; y < 1000; ++y)  // dust on the glass is no writing
        if (y % 30 < 20) FillPixels(page.Row(y), 40, 44, false);
    EXPECT_NEAR(Run(filter::Crop, "", page).width, 660, 2);
}

TEST_F(Filters, ChangeStrokes) {
    const struct {
        CLSID filter;
        const char* settings;
        int width;  // of a stroke that had 6 dots, in a place for 20
    } cases[] = {
        {filter::Dilation, "strength=2", 8},
        {filter::Erosion, "strength=1", 5},
        {filter::Skeleton, "", 1},
        {filter::InvertImage, "", 14},
    };
    // Row 85 is below the crossbar and the line, and the box holds only the left stroke, 300 to
    // 306. So dilation gives 6 + 2, erosion 6 - 1, and inverting the other 20 - 6 dots.
    for (const auto& [filter, settings, width] : cases)
        EXPECT_EQ(Run(filter, settings, DrawPage()).CountBlack({295, 85, 315, 86}), width)
            << GuidText(filter);
}

TEST_F(Filters, CutPagesToTheirPaperOrPrint) {
    Picture before = DrawPage();
    for (const auto& [filter, settings] :
         {std::pair(filter::Crop, "keep=0"), std::pair(blackOverscanRemoval, "crop=1")}) {
        // Without the border of 25 dots the page is 800 - 25 = 775 wide, and the letter moves from
        // 300 to 275.
        Picture sheet = Run(filter, settings, before);
        EXPECT_EQ(sheet.width, 775);
        EXPECT_EQ(sheet.rows, 400);
        EXPECT_EQ(sheet.CountBlack({275, 50, 305, 100}), before.CountBlack({300, 50, 330, 100}));
    }
    Picture print = Run(filter::Crop, "keep=1", before);
    // Print reaches from the hole at 67 to the line's end at 560, and from the letter at 50 to the
    // tint's end at 300, with 25 dots around it: 543 by 300. Counting the speck as well would make
    // it 586 wide.
    EXPECT_NEAR(print.width, 560 + 25 - (67 - 25), 20);
    EXPECT_NEAR(print.rows, 300 + 25 - (50 - 25), 10) << "one thin line doesn't count";
}

TEST_F(Filters, WhitenAllAroundASmallSheet) {
    Picture page{800, 1200};
    page.data.resize(page.RowBytes() * 1200);
    page.Fill({0, 0, 800, 1200});
    // The paper is only about a fifth of the picture, and all that may stay black is the print of
    // 100 by 20 on it.
    for (LONG y = 40; y < 340; ++y) FillPixels(page.Row(y), 30, 700, false);
    page.Fill({100, 100, 200, 120});
    EXPECT_EQ(Run(blackOverscanRemoval, "", page).CountBlack({0, 0, 800, 1200}), 100 * 20);
}

// Slanted letters on even lines: 6 of them, or as many as fit.
Picture DrawSlantedPrint(LONG width, LONG rows) {
    // The lowest row drawn is 80 + 50 * 5 + 23 = 353, so rows must be greater than that. Letters
    // lean 3 dots to the left on their way down, stand 17, 22 or 27 apart, and each line starts 7
    // dots further in, so the left margin is slanted too.
    Picture page{width, rows};
    page.data.resize(page.RowBytes() * static_cast<std::size_t>(rows));
    for (LONG line = 0; line < 6; ++line)
        for (LONG x = 60 + 7 * line; x < width - 60; x += 17 + 5 * (x % 3))
            for (LONG y = 0; y < 24; ++y)
                page.Fill({x - y / 6, 80 + 50 * line + y, x - y / 6 + 4, 81 + 50 * line + y});
    return page;
}

TEST_F(Filters, LeaveStraightPagesAsTheyLie) {
    const Picture print = DrawSlantedPrint(1000, 420);
    Picture folded = print;  // fills the picture but for a corner
    // A black triangle, 75 dots wide in row 0 and 1 in row 149, whose slanting edge must not pass
    // for skew.
    for (LONG y = 0; y < 150; ++y) folded.Fill({0, y, 75 - y / 2, y + 1});
    for (const Picture& page : {print, folded})
        for (const char* direction : {"direction=1", "direction=2", "direction=3"})
            EXPECT_TRUE(Run(deskew, direction, page).data == page.data) << direction;
}

// Whatever comes first, the sheet is upright in the end, and nothing is left of what was around it.
TEST_F(Filters, LeaveNoFrameAroundASheetThatWentInAskew) {
    // 1 in 20, about 2.9 degrees.
    constexpr double slope = 0.05;
    const Picture sheet = DrawSlantedPrint(700, 400);
    Picture page{900, 600};
    page.data.resize(page.RowBytes() * 600);
    for (LONG y = 0; y < 600; ++y)
        for (LONG x = 0; x < 900; ++x) {
            // Finds the dot's place on the sheet, with the centres (450, 300) and (350, 200) on
            // top of each other. Without a division by the turn's length the sheet comes out about
            // 0.1% smaller, less than 1 dot in 700.
            const double right = x - 450 + slope * (y - 300) + 350, below = y - 300 - slope * (x - 450) + 200;
            const bool isPaper = right >= 0 && right < 700 && below >= 0 && below < 400;
            // The sheet is looked up only for dots on the paper; other places would lead outside
            // its data.
            if (!isPaper || IsBlack(sheet.data.data() + static_cast<std::size_t>(below) * sheet.RowBytes(),
                                    static_cast<int>(right)))
                page.Fill({x, y, x + 1, y + 1});
        }
    const Step straighten{deskew, ""}, whiten{blackOverscanRemoval, ""}, crop{filter::Crop, ""},
        cropPrint{filter::Crop, "keep=1"}, clean{filter::NoiseRemoval, "strength=1"};
    // Counts on a copy, as CountBlack isn't const.
    const int printed = Picture(sheet).CountBlack({0, 0, 700, 400});
    const struct {
        std::vector<Step> steps;
        // Straightening and whitening keep the picture's size, and cropping leaves the sheet's.
        // Cropped to its print, rows 80 to 354 with 25 dots around them make 324, within 12 of
        // 330.
        LONG width, rows;
    } cases[] = {{{straighten, whiten}, 900, 600},      {{whiten, straighten}, 900, 600},
                 {{straighten, crop}, 700, 400},        {{crop, straighten}, 700, 400},
                 {{crop, clean, straighten}, 700, 400}, {{straighten, whiten, crop}, 700, 400},
                 {{cropPrint, straighten}, 620, 330}};
    for (const auto& [steps, width, rows] : cases) {
        SCOPED_TRACE(std::to_string(steps.size()) + " steps to " + std::to_string(width) + " dots");
        Picture result = Run(steps, page);
        EXPECT_NEAR(result.width, width, 12);
        EXPECT_NEAR(result.rows, rows, 12);
        EXPECT_NEAR(result.CountBlack({0, 0, 900, 600}), printed, 0.03 * printed);
    }
}

// Drivers know no names, so that engines of other makers can stand in for these.
TEST_F(Filters, AreSetByTheirPlaces) {
    // A COM object starts with a pointer to its table of methods, and each method takes the object
    // first. Places count from 0, with IUnknown at 0 to 2, so a method put into the middle of an
    // interface shifts those behind it and breaks the numbers below.
    const auto call = [](auto& object, int place, auto value) {
        using Operation = HRESULT(void*, decltype(value));
        return (*reinterpret_cast<Operation***>(object.Get()))[place](object.Get(), value);
    };
    const auto check = [&]<typename I, typename Value>(ComPtr<I> object, REFCLSID id, int put, int get,
                                                       Value value) {
        ASSERT_GE(CreateObject(id, object), 0);
        // Starts at 0, which no check sets, so a getter that writes nothing is noticed.
        Value told{};
        EXPECT_EQ(call(object, put, value), S_OK) << put;
        EXPECT_EQ(call(object, get, &told), S_OK) << get;
        EXPECT_EQ(told, value) << put;
    };
    const ApartmentScope apartment;
    // 25 to 31 differ from the defaults 97, 70 and 100, so a getter that answers for another
    // setting fails.
    for (const int place : {25, 27, 29, 31})
        check(ComPtr<IBlackOverscanRemoval>(), blackOverscanRemoval, place, place + 1,
              static_cast<std::int16_t>(place));
    for (const int place : {27, 29}) check(ComPtr<IDeskew>(), deskew, place, place + 1, LONG{3});
    check(ComPtr<IBarcodeDetector>(), barcodeDetector, 20, 21, LONG{5});
    check(ComPtr<IBarcodeDetector2>(), barcodeDetector2, 20, 21, LONG{5});

    ComPtr<IFilterChain> chain;
    ASSERT_GE(CreateObject(filterChain, chain), 0);
    const BStr settings("Image filters 1.0 | " + GuidText(deskew) + " Deskew");
    EXPECT_EQ(call(chain, 17, BSTR{settings}), S_OK);
    LONG count = 0;
    EXPECT_EQ(call(chain, 10, &count), S_OK);
    EXPECT_EQ(count, 1);
}

TEST_F(Filters, TellPatchCodesFromBarCodesThatLieSideways) {
    constexpr std::string_view patch = "0010001";  // bars and gaps in turn, 1: a wide one
    constexpr std::string_view barCode =
        "0100101000000110001000010010101001000010100100001010000100100010010010010010100";
    constexpr std::string_view carton =  // with the widest bars that cartons have
        "00001100010010000011011001001010010100100011011000011010000011010111100000100";
    const struct {
        std::string_view widths;
        int narrow, length;
        std::size_t found;
    } cases[] = {{patch, 16, 600, 1}, {barCode, 9, 240, 0}, {barCode, 4, 600, 0}, {carton, 8, 320, 0}};
    for (const auto& [widths, narrow, length, found] : cases) {
        Picture page{800, 1200};
        page.data.resize(page.RowBytes() * 1200);
        LONG at = 100;
        for (std::size_t i = 0; i < widths.size(); ++i) {
            // Wide is 2.5 times narrow in whole dots: 40 for 16, 22 for 9, 10 for 4. Even places
            // are bars, odd ones gaps that only move the position down the page.
            const LONG end = at + (widths[i] == '1' ? 5 * narrow / 2 : narrow);
            if (i % 2 == 0) page.Fill({100, at, 100 + length, end});
            at = end;
        }
        EXPECT_EQ(Run(patchcodeDetector, "", page).codes.size(), found) << narrow;
    }
}

TEST_F(Filters, ReadPatchCodesAsThePageIsDelivered) {
    // Bars of 16, 40, 16, 40 dots are a T from one end and a 3 from the other. Orientation 3 is a
    // half turn, so the last bar is delivered first. For 6 and 8, quarter turns, the bars are
    // stored upright: the left side becomes the top with 6 and the bottom with 8.
    for (const auto& [orientation, letter] : {std::pair(1, "T"), {3, "3"}, {6, "T"}, {8, "3"}}) {
        Picture page{.width = 800, .rows = 800, .orientation = orientation};
        page.data.resize(page.RowBytes() * 800);
        LONG at = 100;
        for (const LONG width : {16, 40, 16, 40}) {
            page.Fill(orientation < 6 ? RECT{100, at, 700, at + width} : RECT{at, 100, at + width, 700});
            at += width + 16;
        }
        EXPECT_EQ(Run(patchcodeDetector, "", page).codes, std::vector<std::string>{letter}) << orientation;
    }
}

TEST_F(Filters, ReadAnAddOnBehindItsNumber) {
    constexpr std::string_view
        number =
            "10100011010100111010111101111010001001011001101010100001010000101000010111010010000101100110101",
        addOn = "10110110001010100001";
    Picture page{800, 600};
    page.data.resize(page.RowBytes() * 600);
    const auto draw = [&](std::string_view bars, LONG left, LONG top) {
        // Each 1 is a black module 4 dots wide, and neighbouring ones join into a wider bar.
        for (std::size_t i = 0; i < bars.size(); ++i)
            if (const LONG x = left + 4 * static_cast<LONG>(i); bars[i] == '1')
                page.Fill({x, top, x + 4, 300});
    };
    // 95 modules of 4 dots reach from 100 to 480. The add-on starts at 520, after a gap of 10
    // modules.
    draw(number, 100, 120);
    draw(addOn, 100 + 4 * 105, 80);  // its digits stand below
    EXPECT_THAT(Run(barcodeDetector2, "", page).codes, testing::ElementsAre("4006381333931", "53"));
}

}  // namespace
