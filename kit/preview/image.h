// The part of a preview control that shows the page.
#pragma once

#include <optional>

#include "kit/dialogs/drawing.h"
#include "kit/preview/page_source.h"
#include "kit/preview/part.h"
#include "runtime/protocol.h"

class SDKDriverBaseC;

class PreviewImage : public PreviewPart {
  public:
    using PreviewPart::PreviewPart;
    ~PreviewImage() override;

    void Open(const RECT& area);
    // The preview control listens to the keyboard. Tab and Escape are the dialog's, unless they are needed.
    virtual void PressKey(int key) = 0;
    virtual bool NeedsKey(int key) const = 0;
    void Repaint() const { InvalidateRect(window_, nullptr, FALSE); }

  protected:
    virtual const char* ClassName() const = 0;
    virtual void OnOpened() {}
    // The callback draws the whole page, which takes its time: while the user drags something over it, the
    // picture stays.
    virtual bool IsDragging() const = 0;

    static bool IsUndo(int key);  // Escape, Ctrl+Z or Alt+Backspace

    void DrawPage(HDC dc);
    void DrawFocus(HDC dc) const;  // over everything else, while the keyboard is ours
    LRESULT OnMessage(UINT message, WPARAM wParam, LPARAM lParam) override;

    SDKDriverBaseC& Driver() const;
    LRESULT Ask(PageRequest request, WORD value, LPARAM parameter) const;
    Rational GetRatio(WORD value) const;
    LONG GetNumber(WORD value) const { return GetRatio(value).numerator; }
    void SetZoom(DWORD shownWidth) const;  // of the whole page

  private:
    std::optional<MemoryPicture> page_;
    bool installedCallback_ = false;
};

// The page with its scan windows (area_image.cpp), and an enlarged part of it (update_image.cpp).
std::shared_ptr<PreviewImage> MakeAreaImage(SDKPreviewC& preview);
std::shared_ptr<PreviewImage> MakeUpdateImage(SDKPreviewC& preview);
