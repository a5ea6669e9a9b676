// A ruler beside the image of a preview. Dashed lines follow the pointer and the edges of the selected area.
#pragma once

#include <optional>

#include "kit/preview/part.h"
#include "platform/window/window.h"

class SDKRulerC final : public PreviewPart {
  public:
    using PreviewPart::PreviewPart;

    void Refresh() override;
    void SetCrosshair(std::optional<POINT> point);  // in pixels of the image
    void SetMarks(const RECT& area);

  private:
    struct Scale {
        int unit = 0;
        double pixels = 0;  // to a unit
        SIZE size;
        bool operator==(const Scale&) const = default;
    };
    static constexpr int none = -1;

    LRESULT OnMessage(UINT message, WPARAM wParam, LPARAM lParam) override;
    bool IsHorizontal() const;
    Scale GetScale() const;
    void Paint();
    void DrawFrame(HDC dc, SIZE size) const;
    void DrawScale(HDC dc, const Scale& scale) const;
    void DrawLabel(HDC dc, int position, int value) const;
    void MoveLine(int& line, int position);
    void DrawDashes(HDC dc, int position) const;  // a second time removes them

    Scale shown_;
    int crosshair_ = none;
    int marks_[2] = {none, none};
};
