/*
 * Keeps a table of 256 tones that a user bends at nine points, and shows it in a control. The
 * dialog hands over its DrawnCurve with the `show` message; mouse and keys then lead to Move,
 * which changes that very object through MovePoint, redraws and sends a command to the dialog. The
 * control does not own the curve, which must live as long as it is shown.
 */
#include "makers/brisca/tone_curve_view.h"

#include <algorithm>
#include <cmath>
#include <vector>

// ---- The curve

void DrawnCurve::Take(std::span<const BYTE, 256> curve) {
    std::ranges::copy(curve, levels.begin());
    // Any bend fixes all points, so that a later move changes the curve only near the point moved.
    // A straight line leaves the marks as they are.
    for (int x = 0; x < 256; ++x) {
        if (levels[static_cast<std::size_t>(x)] != x) return isFixed_.fill(true);
    }
}

// Between its points it never goes beyond them: slopes are limited where the curve turns.
void DrawnCurve::MovePoint(int point, int level) {
    // Collects the fixed points, gives each a slope, then computes all 256 levels anew from cubic
    // sections between them. The first and last points are always fixed, so there are at least two
    // nodes.
    struct Node {
        double x, y, slope;
    };
    isFixed_[static_cast<std::size_t>(point)] = true;
    std::vector<Node> nodes;
    for (int i = 0; i < points; ++i) {
        const int x = LevelOf(i),
                  y = i == point ? std::clamp(level, 0, 255) : levels[static_cast<std::size_t>(x)];
        if (isFixed_[static_cast<std::size_t>(i)]) nodes.push_back({x * 1.0, y * 1.0, 0});
    }
    const auto slope = [&](std::size_t i) {
        return (nodes[i + 1].y - nodes[i].y) / (nodes[i + 1].x - nodes[i].x);
    };
    for (std::size_t i = 1; i + 1 < nodes.size(); ++i) {
        const double before = slope(i - 1), behind = slope(i);
        // The harmonic mean stays near the flatter side: with the middle point of a straight curve
        // at 200, slopes of 1.57 and 0.43 give 0.68. At a peak, a dip or a level stretch the slope
        // remains 0.
        if (before * behind > 0) nodes[i].slope = 2 * before * behind / (before + behind);
    }
    nodes.front().slope = slope(0);
    nodes.back().slope = slope(nodes.size() - 2);

    auto left = nodes.begin();
    for (int x = 0; x < 256; ++x) {
        // Nodes lie at least 31 levels apart, so one step is enough, and at 255 the last node is
        // still on the right.
        if (x > (left + 1)->x) ++left;
        const Node &from = left[0], &to = left[1];
        const double width = to.x - from.x, t = (x - from.x) / width, rest = 1 - t;
        const double tone = from.y * (1 + 2 * t) * rest * rest + to.y * t * t * (3 - 2 * t) +
                            width * (from.slope * t * rest * rest - to.slope * t * t * rest);
        levels[static_cast<std::size_t>(x)] = static_cast<BYTE>(std::clamp(std::lround(tone), 0L, 255L));
    }
}

// The factor must be above 0; with 2, level 64 becomes 128. Only the ends stay fixed, so the next
// MovePoint draws its curve through them and the moved point alone.
void DrawnCurve::FollowFactor(double factor) {
    for (int x = 0; x < 256; ++x)
        levels[static_cast<std::size_t>(x)] =
            static_cast<BYTE>(std::lround(255 * std::pow(x / 255.0, 1 / factor)));
    isFixed_.fill(false);
    isFixed_.front() = isFixed_.back() = true;
}

// ---- The control

LRESULT ToneCurveView::answer(UINT message, WPARAM wParam, LPARAM lParam) {
    if (message != show) return Control::answer(message, wParam, lParam);
    curve_ = reinterpret_cast<DrawnCurve*>(lParam);
    redraw();
    return 0;
}

// The rim leaves room for the boxes of points at the edge. In an area 264 dots wide each level
// gets one dot, from 4 to 259. Tones count upwards, window lines downwards.
POINT ToneCurveView::PlaceOf(int level, int tone) const {
    const RECT area = client();
    constexpr int rim = 4;
    return {rim + level * (area.right - 1 - 2 * rim) / 255,
            area.bottom - 1 - rim - tone * (area.bottom - 1 - 2 * rim) / 255};
}

// The tone may lie outside 0 to 255, since MovePoint clamps it.
void ToneCurveView::Move(int tone) {
    if (!curve_ || !curve_->isDrawn) return;
    curve_->MovePoint(point_, tone);
    redraw();
    command(0);
}

void ToneCurveView::pressed(const MouseEvent& mouse) {
    takeFocus();
    const auto distance = [&](int point) {
        return std::abs(PlaceOf(DrawnCurve::LevelOf(point), 0).x - mouse.at.x);
    };
    // Only the horizontal distance counts, so a press far above the curve lifts the nearest point
    // there at once. In a tie the point chosen before stays.
    for (int point = 0; point < DrawnCurve::points; ++point)
        if (distance(point) < distance(point_)) point_ = point;
    capture();
    dragged(mouse);
}

void ToneCurveView::dragged(const MouseEvent& mouse) {
    // Reverses PlaceOf. The lower bound of 1 avoids a division by 0 in a very low control.
    const int bottom = PlaceOf(0, 0).y, top = PlaceOf(0, 255).y;
    Move((bottom - mouse.at.y) * 255 / std::max(bottom - top, 1));
}

bool ToneCurveView::keyPressed(int key) {
    if (!curve_) return false;
    const int tone = curve_->levels[static_cast<std::size_t>(DrawnCurve::LevelOf(point_))];
    switch (key) {
        case VK_UP: Move(tone + 1); return true;
        case VK_DOWN: Move(tone - 1); return true;
        case VK_PRIOR: Move(tone + 16); return true;
        case VK_NEXT: Move(tone - 16); return true;
        case VK_LEFT: point_ = std::max(point_ - 1, 0); break;
        case VK_RIGHT: point_ = std::min(point_ + 1, DrawnCurve::points - 1); break;
        default: return false;
    }
    redraw();
    return true;
}

void ToneCurveView::paint(HDC dc) {
    const RECT area = client();
    FillRect(dc, &area, COLOR_WINDOW + 1);
    const auto withPen = [&](int width, COLORREF colour, auto draw) {
        // A pen can't be deleted while it is selected, so the former one goes back first.
        const HPEN pen = CreatePen(PS_SOLID, width, colour);
        const auto before = SelectObject(dc, pen);
        draw();
        SelectObject(dc, before);
        DeleteObject(pen);
    };
    const auto line = [&](POINT from, POINT to) {
        MoveToEx(dc, from.x, from.y, nullptr);
        LineTo(dc, to.x, to.y);
    };
    withPen(1, RGB(222, 226, 230), [&] {
        for (int i = 0; i <= 4; ++i) {
            const int level = i * 255 / 4;
            line(PlaceOf(level, 0), PlaceOf(level, 255));
            line(PlaceOf(0, level), PlaceOf(255, level));
        }
        line(PlaceOf(0, 0), PlaceOf(255, 255));
    });
    FrameRect(dc, &area, COLOR_BTNSHADOW + 1);
    if (!curve_) return;

    std::array<POINT, 256> places;
    for (int x = 0; x < 256; ++x)
        places[static_cast<std::size_t>(x)] = PlaceOf(x, curve_->levels[static_cast<std::size_t>(x)]);
    withPen(2, curve_->colour, [&] { Polyline(dc, places.data(), static_cast<int>(places.size())); });
    if (!curve_->isDrawn) return;
    withPen(1, curve_->colour, [&] {
        for (int point = 0; point < DrawnCurve::points; ++point) {
            const POINT at = places[static_cast<std::size_t>(DrawnCurve::LevelOf(point))];
            const int size = point == point_ && focused() ? 4 : 3;
            // FillRect leaves out the right and bottom edges, hence 1 more here and 1 less in the
            // outline.
            const RECT box{at.x - size, at.y - size, at.x + size + 1, at.y + size + 1};
            FillRect(dc, &box, (point == point_ && focused() ? COLOR_HIGHLIGHT : COLOR_WINDOW) + 1);
            Polyline(dc,
                     std::array<POINT, 5>{{{box.left, box.top},
                                           {box.right - 1, box.top},
                                           {box.right - 1, box.bottom - 1},
                                           {box.left, box.bottom - 1},
                                           {box.left, box.top}}}
                         .data(),
                     5);
        }
    });
}
