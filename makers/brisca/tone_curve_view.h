// A tone curve that its user draws by moving points. It tells the dialog of each change (WM_COMMAND).
#pragma once

#include <array>
#include <span>

#include "platform/controls/control.h"

// Points that nobody has moved follow the curve between the others.
struct DrawnCurve {
    static constexpr int points = 9;
    static constexpr int LevelOf(int point) { return point * 255 / (points - 1); }

    void Take(std::span<const BYTE, 256> curve);
    void MovePoint(int point, int level);
    void FollowFactor(double factor);  // 1: a straight line

    std::array<BYTE, 256> levels{};
    COLORREF colour = 0;
    bool isDrawn = true;  // else its points are hidden and stay

  private:
    std::array<bool, points> isFixed_{true, false, false, false, false, false, false, false, true};
};

class ToneCurveView final : public Control {
  public:
    using Control::Control;
    static constexpr char name[] = "QuorlCurve";
    static constexpr UINT show = WM_USER;  // lParam: the DrawnCurve to be edited

  private:
    LRESULT answer(UINT message, WPARAM wParam, LPARAM lParam) override;
    void pressed(const MouseEvent& mouse) override;
    void dragged(const MouseEvent& mouse) override;
    void released(const MouseEvent&) override { release(); }
    bool keyPressed(int key) override;
    UINT keysWanted(const MSG*) override { return DLGC_WANTARROWS; }
    void focusChanged(bool) override { redraw(); }
    void enabledChanged() override { redraw(); }
    void paint(HDC dc) override;

    POINT PlaceOf(int level, int tone) const;
    void Move(int tone);

    DrawnCurve* curve_ = nullptr;
    int point_ = DrawnCurve::points / 2;  // that arrow keys move
};
