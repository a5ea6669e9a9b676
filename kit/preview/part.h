// A window inside a preview control: the image or a ruler.
#pragma once

#include <memory>

#include "platform/types.h"

class SDKPreviewC;

class PreviewPart : public std::enable_shared_from_this<PreviewPart> {
  public:
    explicit PreviewPart(SDKPreviewC& preview) : preview_(preview) {}
    virtual ~PreviewPart();
    PreviewPart(const PreviewPart&) = delete;
    PreviewPart& operator=(const PreviewPart&) = delete;

    // Throws -4500 when there is no window.
    void Create(const char* className, DWORD style, const RECT& area);
    void Place(const RECT& area);
    HWND Window() const { return window_; }

    virtual void Refresh() = 0;  // something that it shows has changed

  protected:
    // Hand on here what isn't your own.
    virtual LRESULT OnMessage(UINT message, WPARAM wParam, LPARAM lParam);
    SIZE GetSize() const;  // of the client area

    SDKPreviewC& preview_;
    HWND window_ = 0;

  private:
    friend LRESULT PreviewPartProc(HWND window, UINT message, WPARAM wParam, LPARAM lParam);

    RECT place_;
};
