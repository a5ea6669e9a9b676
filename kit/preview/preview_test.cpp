// Preview controls in a dialog, used with mouse and keyboard.
#include "kit/preview/preview.h"

#include <gmock/gmock.h>

#include "kit/dialogs/drawing.h"
#include "kit/preview/testing.h"

namespace {

using testing::ElementsAre;

// The application's side: a page that remembers what it was asked.
struct ShownPage {
    // Counts the paint requests, so that a test can tell whether the page was drawn again.
    int paintings = 0;
    // Tag and value of each SetValue request in the order of arrival; a tag that is set twice is
    // in it twice.
    std::vector<std::pair<int, LONG>> values{};

    // The low word of the request says what is wanted and the high word which tag is meant. The
    // user value has to be the address of a ShownPage that outlives the dialog's use of it.
    static LRESULT Answer(WPARAM request, LPARAM parameter, LPARAM user) {
        auto& page = *reinterpret_cast<ShownPage*>(user);
        const WORD value = HIWORD(request);
        switch (static_cast<PageRequest>(LOWORD(request))) {
            case PageRequest::GetValue: {
                auto& answer = *reinterpret_cast<Rational*>(parameter);
                // 850 by 1100 dots at a resolution of 100 make a page of 8.5 by 11 inches. Any
                // other tag that is asked for gets 100 as well.
                answer = value == tag::ImageWidth    ? Rational{850}
                         : value == tag::ImageLength ? Rational{1100}
                                                     : Rational{100, 1};
                return 0;
            }
            case PageRequest::SetValue:
                page.values.emplace_back(value, static_cast<LONG>(parameter));
                return 0;
            case PageRequest::Paint: page.Paint(*reinterpret_cast<PagePaint*>(parameter)); return 0;
            default: return 0;
        }
    }

    void Paint(const PagePaint& paint) {
        ++paintings;
        FillRect(paint.dc, &paint.area, GetStockObject(WHITE_BRUSH));
        const GdiObject ink(CreateSolidBrush(RGB(90, 110, 150)));
        // Bars of 5 pixels every 12, with right ends that vary with y % 5: from y = 50 on they end
        // at 5, 7, 9, 6 and 8 tenths of the width, like uneven lines of text.
        for (LONG y = paint.area.bottom / 12; y < paint.area.bottom * 11 / 12; y += 12) {
            const RECT line{paint.area.right / 10, y, paint.area.right * (y % 5 + 5) / 10, y + 5};
            FillRect(paint.dc, &line, ink);
        }
    }
};

// Drives a real dialog through the helpers of PreviewDialog. Mouse positions and areas are given
// in inches of the page, and the results are read back from the driver's tags.
class PreviewTest : public testing::Test, protected PreviewDialog {
  protected:
    // Goes through the middle of the way, so the control sees a move before the one that ends the
    // drag. Waiting messages are run at the end, before a test reads the result.
    void Drag(double x1, double y1, double x2, double y2, WPARAM keys = 0) const {
        Press(x1, y1, keys);
        MoveTo((x1 + x2) / 2, (y1 + y2) / 2);
        MoveTo(x2, y2);
        Release(x2, y2);
        RunWaitingMessages();
    }
    // Left, top, width and length of whatever is selected in the driver, a window or one of its
    // parts. For a part the place may count from its window.
    std::vector<double> Area() {
        std::vector<double> area;
        for (const char* name : {"XPositionInch", "YPositionInch", "ImageWidthInch", "ImageLengthInch"})
            area.push_back(driver.GetTagByName(name).GetRat().ToDouble());
        return area;
    }
    int Selected() { return static_cast<int>(driver.GetTagLong("Window")); }

    ShownPage page;
    ModalScript script;
};

TEST_F(PreviewTest, MovesAndResizesTheArea) {
    SetCallback(ShownPage::Answer, &page);
    Open("SDKPreview", "1");
    SetArea(2, 2, 4, 3);
    const int paintings = page.paintings;
    // The press lies inside the area from (2, 2) to (6, 5), away from its edges, so the area is
    // moved and not resized.
    Press(4, 3);
    for (double x = 4; x <= 5; x += 0.1) {
        MoveTo(x, 4);
        RunWaitingMessages();
    }
    EXPECT_EQ(page.paintings, paintings) << "the page stays while the area moves over it";
    // Tenths added up in a double are not exact; the release at (5, 4) settles the end, one inch
    // right and down from the press.
    Release(5, 4);
    EXPECT_THAT(Area(), ElementsAre(3, 3, 4, 3));
    EXPECT_EQ(WindowText(GetDlgItem(window, leftField)), "3\"");

    // The pointer leaves the page at the right, so the edge stops at 8.5 and the width is 8.5 - 3
    // = 5.5.
    Drag(7, 6, 20, 5);  // its lower right corner
    EXPECT_THAT(Area(), ElementsAre(3, 3, 5.5, 2));
    Drag(3, 4, 4, 4);  // its left edge
    EXPECT_THAT(Area(), ElementsAre(4, 3, 4.5, 2));

    // Escape comes while the button is still down and has to bring back the area from before the
    // press.
    Press(5, 4);
    MoveTo(1, 1);
    PressKey(control, VK_ESCAPE);
    EXPECT_THAT(Area(), ElementsAre(4, 3, 4.5, 2)) << "undone";
    SaveWindowPicture(window, testing::TempDir() + "preview.png");
}

// To the last digit: what was typed is no whole number of dots.
TEST_F(PreviewTest, KeepsTheSizeOfAnAreaThatMoves) {
    Open("SDKPreview", "1");
    driver.GetTagByName("Units").SetLong(0, UnitCentimetres);
    driver.GetTagByName("XResolution").SetRat(0, 100);
    SetArea(2, 2, 4, 3);
    // 10 cm at 100 dots to the inch are 393.7 dots. A size taken from whole dots would come back
    // as 9.98 or 10.01 cm, and three rounds would show any drift.
    driver.GetTagByName("ImageWidthInch").SetValueText("10cm");
    for (int time = 0; time < 3; ++time) {
        Drag(4, 3, 4.3, 3);
        Drag(4.3, 3, 4, 3);
        EXPECT_EQ(driver.GetTagByName("ImageWidthInch").GetValueText(), "10cm");
    }
}

TEST_F(PreviewTest, ManagesWindowsAndTheirParts) {
    Open("SDKPreview", "1");
    SetArea(1, 1, 3, 3);
    // With Shift, a drag over the bare page adds a window where it is drawn and selects it.
    Drag(5, 5, 7, 8, MK_SHIFT);
    EXPECT_EQ(driver.GetTagLong(tag::WindowCountFront), 2);
    EXPECT_EQ(Selected(), 2);
    EXPECT_THAT(Area(), ElementsAre(5, 5, 2, 3));

    PressKey(control, VK_INSERT);
    EXPECT_EQ(Selected(), 3);
    PressKey(control, VK_INSERT);
    EXPECT_EQ(Selected(), 3) << "there is no fourth";

    ClickAt(image, 0, 0);  // the back window covers the page
    EXPECT_EQ(Selected(), -1);
    PressKey(control, VK_TAB);
    EXPECT_FALSE(IsChild(control, GetFocus()) || GetFocus() == control)
        << "the last one: on to the next control";
    // The last Tab left the control, so the focus has to be brought back before the keys can go
    // on. Three steps backwards then lead from the back window over 3 and 2 to 1.
    SetFocus(control);
    {
        const HoldKey shift(VK_SHIFT);
        for (int i = 0; i < 3; ++i) PressKey(control, VK_TAB);
    }
    EXPECT_EQ(Selected(), 1);
    PressKey(control, VK_DELETE);
    EXPECT_EQ(driver.GetTagLong(tag::WindowCountFront), 3) << "only the last one can go";
    PressKey(control, VK_RIGHT);
    PressKey(control, VK_RIGHT);
    EXPECT_EQ(Selected(), 3);
    // Window 3 is the last one now, so it goes and the selection falls back to 2.
    PressKey(control, VK_DELETE);
    EXPECT_EQ(driver.GetTagLong(tag::WindowCountFront), 2);
    EXPECT_EQ(Selected(), 2);

    {
        const HoldKey shift(VK_SHIFT);
        // Shift and Insert add a part to window 2, an eighth of an inch inside each side: 2 - 0.25
        // = 1.75 and 3 - 0.25 = 2.75.
        PressKey(control, VK_INSERT);
    }
    EXPECT_EQ(driver.GetTagLong("SubWindow"), 1);
    EXPECT_THAT(Area(), ElementsAre(0.125, 0.125, 1.75, 2.75)) << "within its window";
    SaveWindowPicture(window, testing::TempDir() + "windows.png");
    // With SubWindow at 0 the window itself is selected, so the drag takes its corner and not the
    // part's.
    driver.GetTag(tag::SubWindow).SetLong(0, 0);
    Drag(7, 8, 6, 6);
    driver.GetTag(tag::SubWindow).SetLong(0, 1);
    // The window is now 1 by 1 inch. The part still begins at 0.125 and is cut to 0.875.
    EXPECT_THAT(Area(), ElementsAre(0.125, 0.125, 0.875, 0.875)) << "ends at its window";
    Drag(5.5, 5.5, 5.75, 5.5);
    // Moved by 0.25, the part begins at 0.375 and loses the width that would pass its window: 1 -
    // 0.375 = 0.625.
    EXPECT_THAT(Area(), ElementsAre(0.375, 0.125, 0.625, 0.875)) << "... also when it is moved there";
}

TEST_F(PreviewTest, PartsAreAsTheyWereWhereAnAreaOnlyPassesThem) {
    driver.countsPartsFromPage = true;
    Open("SDKPreview", "1");
    SetArea(1, 1, 4, 4);
    driver.GetTagByName("SubWindowCount").SetLong(0, 1);
    driver.GetTag(tag::SubWindow).SetLong(0, 1);
    // As places count from the page here, the part covers 2 to 3 inches of it, inside the window
    // from 1 to 5.
    SetArea(2, 2, 1, 1);
    driver.GetTag(tag::SubWindow).SetLong(0, 0);
    Press(4, 4);
    // At x = 7 the window begins at 4 and has left the part behind; at 4.5 it covers the part
    // again. Cutting the part at each move would lose it on the way, so the result must depend on
    // the end of the drag alone.
    for (const double x : {7.0, 4.5}) MoveTo(x, 4);
    Release(4.5, 4);
    EXPECT_THAT(Area(), ElementsAre(1.5, 1, 4, 4));
    driver.GetTag(tag::SubWindow).SetLong(0, 1);
    EXPECT_THAT(Area(), ElementsAre(2, 2, 1, 1));
}

TEST(ScanAreas, HaveOneWindowForEachSideWhereNoneCanBeAdded) {
    std::vector<Setting> settings(std::begin(platenSettings), std::end(platenSettings));
    // Without the rows for the window counts the driver has no such setting, and each side must
    // still offer one window.
    std::erase_if(settings,
                  [](const Setting& row) { return std::string_view(row.name).starts_with("WindowCount"); });
    PlatenC driver(settings);
    ScanAreas areas(driver);
    EXPECT_EQ(areas.CountWindows(1), 1);
    EXPECT_EQ(areas.CountWindows(-1), 1);
    EXPECT_FALSE(areas.CanAddWindow(1));
}

// Some drivers count the places of parts from the page: none moves with the area that is scanned.
TEST(ScanAreas, PlacePartsAsTheDriverCountsThem) {
    PlatenC driver;
    driver.countsPartsFromPage = true;
    driver.GetTagByName("Window").SetLong(0, 1);
    ScanAreas areas(driver);
    const PageScale scale{200, 200, {1700, 2200}};
    const RECT part{1000, 1000, 1400, 1400};
    driver.GetTagByName("SubWindowCount").SetLong(0, 1);
    areas.SetDots({1, 1}, part, scale, KeepArea::Edges);
    // The window goes to 4 inches after its part was placed at 5. The part keeps its dots, and its
    // position reads 5, not the 1 inch between the two.
    areas.SetDots({1}, {800, 800, 1600, 1600}, scale, KeepArea::Edges);
    EXPECT_EQ(areas.GetDots({1, 1}, scale), part);
    // The position is read while SubWindow is 1, or it would be the window's.
    const KeyValue selected(driver.GetTagByName("SubWindow"), 1);
    EXPECT_EQ(driver.GetTagByName("XPositionInch").GetRat(), 5);
}

TEST_F(PreviewTest, OnlyShowsWhatItIsAllowedTo) {
    Open("SDKPreview", "1,1");
    SetArea(2, 2, 4, 3);
    // The drag starts inside the area and would move it if the text didn't forbid that.
    Drag(3, 3, 5, 5);
    PressKey(control, VK_INSERT);
    EXPECT_THAT(Area(), ElementsAre(2, 2, 4, 3));
    EXPECT_EQ(driver.GetTagLong(tag::WindowCountFront), 1);
}

TEST_F(PreviewTest, TakesNoRoomWithoutAPreview) {
    // Without the flag there is no image, and the dialog's right side moves to where the control
    // begins.
    Open("SDKPreview", "1", 0);
    RECT dialog, place;
    GetWindowRect(window, &dialog);
    GetWindowRect(control, &place);
    EXPECT_EQ(dialog.right, place.left);
    EXPECT_EQ(image, 0u);
}

TEST_F(PreviewTest, EnlargesAPart) {
    SetCallback(ShownPage::Answer, &page);
    Open("SDKUpdate", "0,0,1");
    Drag(2, 2, 4, 5);
    {
        const HoldKey ctrl(VK_CONTROL);
        PressKey(control, 'Z');
    }
    SendMessage(image, WM_RBUTTONDOWN, 0, 0);
    // The right button enlarges what is marked. After Ctrl+Z nothing is, so tag 5780 stays at 0.
    EXPECT_EQ(driver.GetTagLong(5780), 0) << "undone";
    Drag(2, 2, 4, 5);
    SaveWindowPicture(window, testing::TempDir() + "update.png");
    // Forgets the values sent so far, so that those found below come from the enlargement.
    page.values.clear();
    SendMessage(image, WM_RBUTTONDOWN, 0, 0);
    EXPECT_GT(driver.GetTagLong(5780), 0);
    // Looks from the back, as only the latest value for a tag counts; -1 means that none was sent.
    const auto value = [&](int id) {
        const auto last =
            std::ranges::find(page.values.rbegin(), page.values.rend(), id, &std::pair<int, LONG>::first);
        return last == page.values.rend() ? -1 : last->second;
    };
    const LONG left = value(tag::XPosition), zoom = value(PageZoom);
    // Turns pixels of the enlarged page into inches at 100 dots each. The zoom holds shown pixels
    // in its low word and dots in its high one: at 1:2, 100 pixels are 200 dots or 2 inches.
    const auto inches = [&](LONG shown) { return shown * HIWORD(zoom) / LOWORD(zoom) / 100.0; };
    EXPECT_NEAR(inches(left), 2, 0.1);
    EXPECT_NEAR(inches(value(tag::YPosition)), 2, 0.1);
    PressKey(control, VK_RIGHT);
    EXPECT_GT(value(tag::XPosition), left);
    RunWaitingMessages();
    SaveWindowPicture(window, testing::TempDir() + "enlarged.png");
}

}  // namespace
