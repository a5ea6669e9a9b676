// The part of a preview control that shows the page.
#pragma once

#include <optional>

#include "kit/preview/drawing.h"
#include "kit/preview/page_source.h"
#include "kit/preview/part.h"
#include "runtime/protocol.h"

class SDKDriverBaseC;

class PreviewImage : public PreviewPart {
  public:
    using PreviewPart::PreviewPart;
    ~PreviewImage() override;

    void Open(const RECT& area);
    virtual void PressKey(int key);  // of a keyboard that the preview control listens to

  protected:
    virtual const char* ClassName() const = 0;
    virtual void OnOpened() {}
    // The callback draws the whole page, which takes its time: while the user drags something over it, the picture
    // stays.
    virtual bool IsDragging() const = 0;

    void DrawPage(HDC dc);
    void Repaint() const { InvalidateRect(window_, nullptr, FALSE); }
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

std::shared_ptr<PreviewImage> MakeAreaImage(SDKPreviewC& preview);    // area_image.cpp: the page with its scan windows
std::shared_ptr<PreviewImage> MakeUpdateImage(SDKPreviewC& preview);  // update_image.cpp: an enlarged part of it
