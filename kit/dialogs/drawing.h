// Holders for what drawing needs for a while.
#pragma once

#include "platform/drawing/gdi_object.h"
#include "platform/window/painting.h"

// GDI doesn't delete an object properly while it is selected, so the one from before is put back
// at the end. The holder must go before the object and the device context do.
class SelectedObject {
  public:
    SelectedObject(HDC dc, HGDIOBJ object) : dc_(dc), before_(SelectObject(dc, object)) {}
    ~SelectedObject() { SelectObject(dc_, before_); }
    SelectedObject(const SelectedObject&) = delete;
    SelectedObject& operator=(const SelectedObject&) = delete;

  private:
    const HDC dc_;
    const HGDIOBJ before_;
};

// For use while handling WM_PAINT: BeginPaint marks the window as painted, without which the
// message would keep coming. The HDC is valid as long as the holder lives.
class WindowPaint {
  public:
    explicit WindowPaint(HWND window) : window_(window) { BeginPaint(window, &paint_); }
    ~WindowPaint() { EndPaint(window_, &paint_); }
    WindowPaint(const WindowPaint&) = delete;
    WindowPaint& operator=(const WindowPaint&) = delete;
    operator HDC() const { return paint_.hdc; }

  private:
    const HWND window_;
    PAINTSTRUCT paint_;
};

// A picture beside the window, to draw on and to copy from.
class MemoryPicture {
  public:
    explicit MemoryPicture(SIZE size)
        : size_(size), bitmap_(CreateCompatibleBitmap(0, size.cx, size.cy)), dc_(CreateCompatibleDC(0)) {
        SelectObject(dc_, bitmap_);
    }
    // The body runs before the members go, so the bitmap is out of its device context when it is
    // deleted.
    ~MemoryPicture() { DeleteDC(dc_); }
    MemoryPicture(const MemoryPicture&) = delete;
    MemoryPicture& operator=(const MemoryPicture&) = delete;

    SIZE Size() const { return size_; }
    operator HDC() const { return dc_; }

  private:
    const SIZE size_;
    const GdiObject bitmap_;
    const HDC dc_;
};
