/*
 * Turns the scan areas that a driver's settings hold in inches into dots on the page, and back. A
 * place is reached by pointing the Window and SubWindow settings at it for a moment, so that the
 * one set of area settings then speaks for that place. GetDots and SetDots put the origin of parts
 * on and take it off around ReadDots and WriteDots, so their callers deal in page positions.
 * AddWindow, AddPart and Delete write the count of parts for whichever window is selected, so
 * their calls of Select have to come at the right moment.
 */
#include "kit/preview/scan_areas.h"

#include <algorithm>
#include <cstdlib>

#include "kit/settings/standard_settings.h"

namespace {

constexpr const char* areaTags[] = {"XPositionInch", "YPositionInch", "ImageWidthInch", "ImageLengthInch"};
constexpr LONG newBorder = 20;  // dots between a new area and what it was made from

// The settings of one window or part, while it lives.
class InView {
  public:
    // A driver may lack either setting; that half of `place` is then ignored.
    InView(SDKDriverBaseC& driver, ScanPlace place) {
        if (SDKTagBaseC* window = driver.FindTagByName("Window")) window_.emplace(*window, place.window);
        if (SDKTagBaseC* part = driver.FindTagByName("SubWindow")) part_.emplace(*part, place.part);
    }

  private:
    std::optional<KeyValue> window_, part_;
};

// Both on the page.
RECT Clipped(const RECT& part, const RECT& window) {
    // ClippedPart is given the window's size only, so the part is moved into the window's own
    // coordinates and back again.
    const RECT clipped = ClippedPart(Moved(part, -window.left, -window.top), SizeOf(window));
    return Moved(clipped, window.left, window.top);
}

}  // namespace

PageScale ScanAreas::GetScale() {
    const InView bothSides(driver_, {});
    const PageDimensions page = GetPageDimensions(driver_, true);
    PageScale scale{driver_.GetTag(tag::XResolution).GetRat(), driver_.GetTag(tag::YResolution).GetRat(), {}};
    // At least one dot each way, as the page's width later serves as a divisor.
    scale.page = {std::max<LONG>((page.width * scale.xResolution).Whole(), 1),
                  std::max<LONG>((page.length * scale.yResolution).Whole(), 1)};
    return scale;
}

ScanPlace ScanAreas::GetSelected() {
    return {static_cast<int>(driver_.GetTagLong("Window")),
            static_cast<int>(driver_.FindTagLong("SubWindow"))};
}

void ScanAreas::Select(ScanPlace place) {
    if (GetSelected() == place) return;
    if (SDKTagBaseC* window = driver_.FindTagByName("Window")) window->SetLong(0, place.window);
    if (SDKTagBaseC* part = driver_.FindTagByName("SubWindow")) part->SetLong(0, place.part);
}

// Two windows in front and one behind give 1, 2, -1. Window 0 is never listed, so a search for it
// ends at end(), and the callers have to allow for that.
std::vector<int> ScanAreas::GetWindows() {
    std::vector<int> windows;
    for (const int side : {1, -1})
        for (int i = 1; i <= CountWindows(side); ++i) windows.push_back(i * side);
    return windows;
}

bool ScanAreas::HasNext(int step) {
    const std::vector<int> windows = GetWindows();
    const auto selected = std::ranges::find(windows, GetSelected().window);
    // With an empty list the first test already fails, so std::prev never steps ahead of the
    // start.
    return selected != windows.end() && selected != (step < 0 ? windows.begin() : std::prev(windows.end()));
}

void ScanAreas::SelectNext(int step) {
    const std::vector<int> windows = GetWindows();
    if (windows.empty()) return;
    const auto at = std::ranges::find(windows, GetSelected().window) - windows.begin();
    const auto count = static_cast<std::ptrdiff_t>(windows.size());
    // Adding the count keeps the left side of % from going negative: from the first of three, a
    // step of -1 gives (0 - 1 + 3) % 3 = 2, the last. If the selected window isn't listed, the
    // first one is taken.
    Select({at == count ? windows.front() : windows[static_cast<std::size_t>((at + step + count) % count)]});
}

void ScanAreas::SelectBeside(int step, Axis axis) {
    std::vector<int> windows = GetWindows();
    const auto position = [&](int window) {
        const InchArea area = ReadInches({window});
        return axis == Horizontal ? area.x : area.y;
    };
    // Windows at the same position stay in the order of GetWindows, so each has a fixed neighbour.
    std::ranges::stable_sort(
        windows, [](SDKRatC a, SDKRatC b) { return a < b; }, position);
    const auto selected = std::ranges::find(windows, GetSelected().window);
    // Window 0 has no place in the row, so SelectNext picks the first window by number. At the
    // ends of the row nothing happens, as there is no going round here.
    if (selected == windows.end()) return SelectNext(step);
    const auto at = selected - windows.begin() + step;
    if (at >= 0 && at < static_cast<std::ptrdiff_t>(windows.size()))
        Select({windows[static_cast<std::size_t>(at)]});
}

std::vector<ScanPlace> ScanAreas::GetShown() {
    const int selected = GetSelected().window;
    std::vector<ScanPlace> shown;
    for (const int window : GetWindows()) {
        // While window 0 is selected it stands for window 1 as well, and for window -1 as long as
        // that has the same area. A back window with another area is shown on its own.
        const bool isShownByBoth =
            selected == 0 && (window == 1 || (window == -1 && ReadInches({-1}) == ReadInches({})));
        if (window != selected && !isShownByBoth) shown.push_back({window});
    }
    shown.push_back({selected});
    for (int part = 1; part <= CountParts(selected); ++part) shown.push_back({selected, part});
    return shown;
}

// ---- Measures

InchArea ScanAreas::ReadInches(ScanPlace place) {
    // Has to live until all four values are read, as they are those of the place only that long.
    const InView inView(driver_, place);
    const auto inches = [&](int i) { return driver_.GetTagByName(areaTags[i]).GetRat(); };
    return {inches(0), inches(1), inches(2), inches(3)};
}

RECT ScanAreas::ReadDots(ScanPlace place, const PageScale& scale) {
    return ToDots(ReadInches(place), scale);
}

void ScanAreas::WriteDots(ScanPlace place, const RECT& dots, const PageScale& scale, KeepArea keep) {
    const InView inView(driver_, place);
    // With SnapCoords the grid follows the unit in Units, without it UnitDots.
    const int grid =
        driver_.GetTagLong("SnapCoords") ? static_cast<int>(driver_.GetTagLong("Units")) : UnitDots;
    const InchArea before = ReadInches(place);
    const RECT dotsBefore = ToDots(before, scale);
    auto [x, y, width, length] = ToInches(dots, scale, grid, keep);
    // What nobody has moved stays as it was typed, to the last digit.
    if (keep == KeepArea::Size) {
        width = before.width;
        length = before.length;
    } else {
        // An edge that stayed keeps its exact value: when x goes from 1 to 1.5 and the width was
        // 4, the new width is 1 + 4 - 1.5 = 3.5, and the right edge is still at 5.
        if (dots.right == dotsBefore.right) width = before.x + before.width - x;
        if (dots.bottom == dotsBefore.bottom) length = before.y + before.length - y;
    }
    const SDKRatC inches[] = {x, y, width, length};
    for (int i = 0; i < 4; ++i) driver_.GetTagByName(areaTags[i]).SetRat(0, inches[i]);
}

// What the place of a window's part is counted from.
POINT ScanAreas::GetOriginOfParts(int window, const PageScale& scale) {
    if (driver_.CountsPartsFromPage()) return {0, 0};
    const RECT area = ReadDots({window}, scale);
    return {area.left, area.top};
}

// A part stored 20 dots into a window that begins at 100 is at 120 on the page, unless the driver
// counts parts from the page.
RECT ScanAreas::GetDots(ScanPlace place, const PageScale& scale) {
    const RECT own = ReadDots(place, scale);
    if (place.part == 0) return own;
    const POINT origin = GetOriginOfParts(place.window, scale);
    return Moved(own, origin.x, origin.y);
}

// Takes page positions. A part is held within its window; after a window has changed, its parts
// are checked against it and those that no longer fit are written again. That inner call is for a
// part, so it goes no deeper.
void ScanAreas::SetDots(ScanPlace place, const RECT& dots, const PageScale& scale, KeepArea keep) {
    if (place.part != 0) {
        const RECT part = Clipped(dots, ReadDots({place.window}, scale));
        // KeepArea::Size would write the stored size back and undo the clipping, so it is passed
        // on only if the clipped part still has that size.
        const bool hasSize = SizeOf(part) == SizeOf(ReadDots(place, scale));
        const POINT origin = GetOriginOfParts(place.window, scale);
        return WriteDots(place, Moved(part, -origin.x, -origin.y), scale, hasSize ? keep : KeepArea::Edges);
    }
    WriteDots(place, dots, scale, keep);
    // Read back, as the grid may have put the window elsewhere than `dots` asked.
    const RECT window = ReadDots(place, scale);
    for (int part = 1; part <= CountParts(place.window); ++part) {
        const RECT before = GetDots({place.window, part}, scale);
        if (Clipped(before, window) != before) SetDots({place.window, part}, before, scale, KeepArea::Edges);
    }
}

std::string ScanAreas::GetLabel(ScanPlace place) {
    const InView inView(driver_, place);
    SDKTagBaseC* window = driver_.FindTagByName("Window");
    std::string label = window ? window->GetValueText() : "";
    // These numbers begin at 0: window 1 is "F 0", window -1 is "B 0" and window -2 is "B 1".
    if (label.empty())
        label = place.window > 0 ? "F " + std::to_string(place.window - 1)
                                 : "B " + std::to_string(-1 - place.window);
    return place.part ? label + ", " + driver_.GetTagByName("SubWindow").GetValueText() : label;
}

// ---- Counts

SDKTagBaseC* ScanAreas::CountTag(int side) {
    return driver_.FindTag(side > 0 ? tag::WindowCountFront : tag::WindowCountBack);
}

// Without a count setting a side has one window or none.
int ScanAreas::CountWindows(int side) {
    if (SDKTagBaseC* count = CountTag(side)) return static_cast<int>(count->GetLong());
    return MostWindows(side) > 0;
}

int ScanAreas::MostWindows(int side) {
    if (SDKTagBaseC* count = CountTag(side))
        return static_cast<int>(count->GetChoice().GetLongItem(RangeMaximum));
    SDKTagBaseC* window = driver_.FindTagByName("Window");
    // A side's number, 1 or -1, is also the number of its first window, so it can be looked up
    // among the choices of Window.
    return window && window->GetChoice().Offers(side);
}

int ScanAreas::CountParts(int window) {
    const InView inView(driver_, {window});
    return static_cast<int>(driver_.FindTagLong("SubWindowCount"));
}

// Evens out the sides, but leaves the back alone once the front has several windows and the back
// none. Counts of 1 and 0 give the back, 2 and 0 the front, 2 and 1 the back, 1 and 1 the front.
int ScanAreas::NextSide() {
    const int front = CountWindows(1), back = CountWindows(-1);
    return front > back && !(front > 1 && back < 1) ? -1 : 1;
}

// ---- More and fewer of them

bool ScanAreas::CanChange() {
    SDKTagBaseC& position = driver_.GetTagByName(areaTags[0]);
    return position.IsEnabled() && !position.IsReadOnly() && !driver_.IsScanning();
}

bool ScanAreas::CanAddWindow(int side) {
    return CountTag(side) && CountWindows(side) < MostWindows(side);
}

bool ScanAreas::AddWindow(int side, const RECT& dots, const PageScale& scale) {
    if (!CanAddWindow(side)) return false;
    const int number = std::max(CountWindows(side) + 1, 1);
    CountTag(side)->SetLong(0, number);
    Select({number * side});
    // Goes to the window just selected, so it must follow Select. The new window then starts
    // without parts, whatever was stored under its number.
    if (SDKTagBaseC* parts = driver_.FindTagByName("SubWindowCount")) parts->SetLong(0, 0);
    SetDots({number * side}, dots, scale, KeepArea::Edges);
    return true;
}

bool ScanAreas::AddPart(const PageScale& scale) {
    const int window = GetSelected().window, number = CountParts(window) + 1;
    SDKTagBaseC* part = driver_.FindTagByName("SubWindow");
    SDKTagBaseC* count = driver_.FindTagByName("SubWindowCount");
    if (!part || !count || number > part->GetChoice().GetLongItem(RangeMaximum)) return false;
    count->SetLong(0, number);
    Select({window, number});
    SetDots({window, number}, Shrunk(GetDots({window}, scale), newBorder), scale, KeepArea::Edges);
    return true;
}

bool ScanAreas::Delete(ScanPlace place) {
    if (place.part) {
        if (place.part != CountParts(place.window)) return false;
        // The selection leaves the part before the count drops, so it never points past the last
        // one. Windows are deleted in the same order below.
        Select({place.window});
        driver_.GetTagByName("SubWindowCount").SetLong(0, place.part - 1);
        return true;
    }
    if (place.window == 0) {
        if (CountWindows(1) != 1 || CountWindows(-1) != 1) return false;
        return Reset(place), true;
    }
    const int side = place.window > 0 ? 1 : -1, number = std::abs(place.window);
    if (number != CountWindows(side)) return false;
    if (number == 1) return Reset(place), true;
    Select({(number - 1) * side});
    CountTag(side)->SetLong(0, number - 1);
    return true;
}

void ScanAreas::Reset(ScanPlace place) {
    const InView inView(driver_, place);
    // The positions go first, so the largest sizes are asked for with the area at the page's
    // corner.
    for (const char* name : {"XPositionInch", "YPositionInch"}) driver_.GetTagByName(name).SetRat(0, 0);
    for (const char* name : {"ImageWidthInch", "ImageLengthInch"}) {
        SDKTagBaseC& size = driver_.GetTagByName(name);
        size.SetRat(0, size.GetChoice().GetRatItem(RangeMaximum));
    }
}
