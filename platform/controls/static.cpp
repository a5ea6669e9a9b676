// STATIC: texts, pictures, lines and boxes.
#include "platform/controls/classes.h"
#include "platform/controls/control.h"
#include "platform/drawing/images.h"

namespace {

class Static : public Control {
  public:
    using Control::Control;

  private:
    DWORD type() const { return style() & SS_TYPEMASK; }
    bool showsBitmap() const { return type() == SS_BITMAP; }

    bool created(const CREATESTRUCT& creation) override {
        // A picture's resource may be named by the control's text.
        if (!creation.lpszName || !*creation.lpszName) return true;
        if (showsBitmap()) own_ = LoadBitmap(creation.hInstance, creation.lpszName);
        if (type() == SS_ICON) own_ = LoadIcon(creation.hInstance, creation.lpszName);
        if (own_) setImage(own_);
        return true;
    }

    void destroyed() override {
        if (own_) DeleteObject(own_);
    }

    // The control takes the picture's size, unless it shall stay as it is.
    HANDLE setImage(HANDLE image) {
        HANDLE before = std::exchange(image_, image);
        SIZE size = ImageSize(image);
        bool keepsSize = has(SS_CENTERIMAGE) || has(SS_REALSIZEIMAGE);
        if (image && size.cx && !keepsSize) {
            SetWindowPos(window(), 0, 0, 0, size.cx, size.cy, SWP_NOMOVE | SWP_NOZORDER | SWP_NOACTIVATE);
        }
        redraw();
        return before;
    }

    void textChanged() override { redraw(); }

    void pressed(const MouseEvent& event) override {
        if (has(SS_NOTIFY)) command(event.twice ? STN_DBLCLK : STN_CLICKED);
    }

    UINT keysWanted(const MSG*) override { return DLGC_STATIC; }

    LRESULT answer(UINT message, WPARAM wParam, LPARAM lParam) override {
        switch (message) {
            case STM_SETICON: return setImage(static_cast<HANDLE>(wParam));
            case STM_SETIMAGE: return setImage(static_cast<HANDLE>(lParam));
            case STM_GETIMAGE: return image_;
            case WM_NCHITTEST: return has(SS_NOTIFY) ? passOn(message, wParam, lParam) : HTTRANSPARENT;
            default: return Control::answer(message, wParam, lParam);
        }
    }

    // --- Painting ---

    void paintImage(HDC dc) const {
        SIZE size = ImageSize(image_);
        RECT area = client();
        bool middle = has(SS_CENTERIMAGE);
        DrawImage(dc, middle ? POINT{(Width(area) - size.cx) / 2, (Height(area) - size.cy) / 2} : POINT{},
                  image_);
        if (!enabled()) MakePale(dc, area);
    }

    UINT textFormat() const {
        UINT format = has(SS_NOPREFIX) ? DT_NOPREFIX : 0;
        switch (type()) {
            case SS_CENTER: format |= DT_CENTER | DT_WORDBREAK; break;
            case SS_RIGHT: format |= DT_RIGHT | DT_WORDBREAK; break;
            case SS_LEFTNOWORDWRAP: format |= DT_EXPANDTABS; break;
            default: format |= DT_WORDBREAK | DT_EXPANDTABS; break;
        }
        if (has(SS_PATHELLIPSIS)) format |= DT_SINGLELINE | DT_PATH_ELLIPSIS;
        if (has(SS_CENTERIMAGE)) format |= DT_SINGLELINE | DT_VCENTER;
        return format;
    }

    void paint(HDC dc) override {
        RECT area = client();
        switch (type()) {
            case SS_BLACKFRAME: FrameRect(dc, &area, GetSysColorBrush(COLOR_3DDKSHADOW)); return;
            case SS_ETCHEDHORZ:
                area.bottom = area.top + 1;
                FillRect(dc, &area, GetSysColorBrush(COLOR_BTNSHADOW));
                return;
            case SS_OWNERDRAW: return DrawByParent(dc, area, {window(), ODT_STATIC});
            default: break;
        }
        paintGround(dc, WM_CTLCOLORSTATIC);
        if (type() == SS_ICON || showsBitmap()) {
            if (image_) paintImage(dc);
        } else {
            drawLabel(dc, text(), area, textFormat());
        }
    }

    HANDLE image_ = 0;  // what is shown; belongs to whoever set it
    HANDLE own_ = 0;    // named by the template
};

}  // namespace

const ControlClass staticClass = DescribeControl<Static>("STATIC");
