// What stands behind drawing handles.
#pragma once

#include <pango/pangocairo.h>

#include <functional>
#include <optional>
#include <span>
#include <utility>
#include <vector>

#include "platform/drawing/gdi.h"
#include "platform/drawing/rectangles.h"
#include "platform/drawing/surface.h"
#include "platform/system/errors.h"
#include "platform/system/handles.h"

class DrawingObject : public HandleObject {
  public:
    bool permanent = false;  // the system's own: DeleteObject leaves it
};

struct Pen : DrawingObject {
    explicit Pen(const LOGPEN& pen) : look(pen) {}
    LOGPEN look;
};

struct Brush : DrawingObject {
    explicit Brush(const LOGBRUSH& brush) : look(brush) {}
    bool hollow() const { return look.lbStyle == BS_NULL; }
    LOGBRUSH look;
};

struct Font : DrawingObject {
    explicit Font(const LOGFONT& font);
    LOGFONT look;
    std::unique_ptr<PangoFontDescription, decltype(&pango_font_description_free)> description;
    TEXTMETRIC metrics;
};

// A caller's bitmap, kept as it came: header with colour table, and bits.
struct StoredPicture {
    const BITMAPINFO* info() const { return reinterpret_cast<const BITMAPINFO*>(record.data()); }
    std::vector<std::uint32_t> record;
    std::vector<BYTE> bits;
};

class Bitmap : public DrawingObject {
  public:
    Bitmap(CairoSurface image, int depth) : bitsPixel(depth), image_(std::move(image)) {}
    explicit Bitmap(StoredPicture picture) : bitsPixel(32), stored_(std::move(picture)) {}

    const int bitsPixel;
    SIZE size() const;
    // What nobody has drawn on yet, as a scanned page of any length; else null.
    const StoredPicture* stored() const { return stored_ ? &*stored_ : nullptr; }
    // To draw on. What is drawn on a stored picture with more than 32,767 rows or columns is lost.
    const CairoSurface& image();

  private:
    CairoSurface image_;
    std::optional<StoredPicture> stored_;
};

struct Icon : DrawingObject {
    explicit Icon(CairoSurface pixels) : image(std::move(pixels)) {}
    CairoSurface image;                   // CAIRO_FORMAT_ARGB32
    std::function<void(cairo_t*)> shape;  // the same as lines, sharp in every size; empty for pictures
};

// The pixels of an image surface, for loops over whole rows. Ends by telling cairo that they changed.
class Pixels {
  public:
    explicit Pixels(cairo_surface_t* surface);
    ~Pixels();
    Pixels(const Pixels&) = delete;
    Pixels& operator=(const Pixels&) = delete;

    int width() const { return width_; }
    int height() const { return height_; }
    std::uint32_t* row(int y) const { return first_ + static_cast<std::ptrdiff_t>(y) * stride_; }

  private:
    cairo_surface_t* surface_;
    std::uint32_t* first_;
    std::ptrdiff_t stride_;
    int width_;
    int height_;
};

// A selected object: the handle to give back, and the object itself, which outlives the handle.
template <typename Kind>
struct Selected {
    HGDIOBJ handle = 0;
    std::shared_ptr<Kind> object;
};

class DeviceContext : public HandleObject {
  public:
    explicit DeviceContext(const DrawingArea& area);  // on a window
    DeviceContext();                                  // in memory

    struct State {
        Selected<Pen> pen;
        Selected<Brush> brush;
        Selected<Font> font;
        COLORREF textColor = RGB(0, 0, 0);
        COLORREF backColor = RGB(255, 255, 255);
        int backMode = OPAQUE;
        int mix = R2_COPYPEN;
        int stretchMode = BLACKONWHITE;
        POINT position;
    };

    State state;
    Selected<Bitmap> bitmap;

    bool inMemory() const { return inMemory_; }
    void drawOn(const Selected<Bitmap>& target);

    cairo_t* cairo();
    cairo_surface_t* surface();
    int scale() const { return scale_; }
    void setColor(COLORREF color);

    // Device coordinates to the image's pixels.
    RECT toPixels(const RECT& area) const;
    // The visible parts of an area given in device coordinates, as pixels of the image.
    std::vector<RECT> visibleParts(const RECT& area);

    int save();
    bool restore(int saved);

  private:
    void attach(const DrawingArea& area);

    bool inMemory_;
    CairoSurface image_;
    POINT origin_;
    int scale_ = 1;  // pixels for each unit
    std::unique_ptr<cairo_t, decltype(&cairo_destroy)> cairo_{nullptr,
                                                              &cairo_destroy};  // null: not drawn on yet
    std::vector<State> saved_;
};

// Null with ERROR_INVALID_HANDLE for anything but a device context.
std::shared_ptr<DeviceContext> FindDevice(HDC dc);

RECT Ordered(const RECT& area);  // with left before right and top before bottom

void SetCairoColor(cairo_t* cairo, COLORREF color, double alpha = 1);

constexpr std::uint32_t PixelOf(COLORREF color) {
    return (color & 0xFF) << 16 | (color & 0xFF00) | (color >> 16 & 0xFF);
}
constexpr COLORREF ColorOf(std::uint32_t pixel) {
    return PixelOf(pixel);
}

// The colour of a brush handle or COLOR_x + 1; no value for a hollow or unknown one.
bool BrushColor(HBRUSH brush, COLORREF* color);
