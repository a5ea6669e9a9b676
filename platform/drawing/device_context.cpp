/*
 * Implements device contexts on Cairo, together with the calls that select objects into them and
 * change their settings. A DeviceContext joins a Cairo context on an image, the selected objects
 * and colours in `state`, and a stack of saved states. It is made either for a given area of an
 * image or for a bitmap in memory; for the latter, selecting a bitmap only notes it, and cairo()
 * opens the image on first use. Code that needs cairo_ or image_ therefore goes through cairo() or
 * surface(). The exported functions look up the handle and pass the work on.
 */
#include <cstring>
#include <new>

#include "platform/drawing/objects.h"
#include "platform/system/lasting.h"

namespace {

template <typename Kind>
bool Select(Selected<Kind>& slot, HGDIOBJ handle, const std::shared_ptr<DrawingObject>& object,
            HGDIOBJ* before) {
    // Null for an object of another kind, which lets SelectObject try one kind after the other.
    // The slot shares ownership, so a selected object lives on after its handle is deleted.
    auto wanted = std::dynamic_pointer_cast<Kind>(object);
    if (!wanted) return false;
    *before = slot.handle;
    slot = {handle, wanted};
    return true;
}

template <typename Kind>
Selected<Kind> Stock(int index) {
    HGDIOBJ handle = GetStockObject(index);
    return {handle, FindHandle<Kind>(handle)};
}

const Selected<Bitmap>& NoBitmap() {
    static Lasting<Selected<Bitmap>> none([] {
        // What a memory device holds before a bitmap is selected: one pixel, shared by all of
        // them. Being permanent, it survives DeleteObject, so callers can select it again at the
        // end.
        auto bitmap = std::make_shared<Bitmap>(CreateImage(1, 1), 1);
        bitmap->permanent = true;
        return Selected<Bitmap>{AddHandle(bitmap), bitmap};
    }());
    return *none;
}

}  // namespace

CairoSurface NewImage(cairo_format_t format, int width, int height) {
    CairoSurface image(cairo_image_surface_create(format, width, height), &cairo_surface_destroy);
    // Cairo reports failure through a surface in an error state, not through null. Other errors
    // than lack of memory stay in the surface.
    if (cairo_surface_status(image.get()) == CAIRO_STATUS_NO_MEMORY) throw std::bad_alloc();
    return image;
}

CairoSurface CreateImage(int width, int height, int scale) {
    // `width` and `height` are in drawing units: 100 with scale 2 makes 200 pixels, which Cairo
    // still addresses as 100. A size of 0 becomes one pixel.
    const CairoSurface image =
        NewImage(CAIRO_FORMAT_RGB24, std::max(width * scale, 1), std::max(height * scale, 1));
    cairo_surface_set_device_scale(image.get(), scale, scale);
    Pixels pixels(image.get());
    // Cairo hands out cleared memory, which would show as black.
    for (int y = 0; y < pixels.height(); y++) std::fill_n(pixels.row(y), pixels.width(), 0xFFFFFF);
    return image;
}

// Direct access to the memory of an image. The flush brings in drawing that Cairo still holds
// back, and a surface without data gets the size 0, so loops over its rows do nothing. The stride
// is in pixels, hence the division by 4.
Pixels::Pixels(cairo_surface_t* surface)
    : surface_(surface),
      first_(reinterpret_cast<std::uint32_t*>(cairo_image_surface_get_data(surface))),
      stride_(cairo_image_surface_get_stride(surface) / 4),
      width_(first_ ? cairo_image_surface_get_width(surface) : 0),
      height_(first_ ? cairo_image_surface_get_height(surface) : 0) {
    cairo_surface_flush(surface);
}

Pixels::~Pixels() {
    // Tells Cairo that the pixels may have changed behind its back.
    cairo_surface_mark_dirty(surface_);
}

DeviceContext::DeviceContext(const DrawingArea& area) : inMemory_(false) {
    state.pen = Stock<Pen>(BLACK_PEN);
    state.brush = Stock<Brush>(WHITE_BRUSH);
    state.font = Stock<Font>(SYSTEM_FONT);
    attach(area);
}

DeviceContext::DeviceContext()
    : DeviceContext(DrawingArea{NoBitmap().object->image(), {}, {0, 0, 1, 1}, {}, 0}) {
    // Set afterwards, because the constructor called above is the one for areas and leaves it
    // false.
    inMemory_ = true;
    bitmap = NoBitmap();
}

void DeviceContext::attach(const DrawingArea& area) {
    image_ = area.image;
    origin_ = area.origin;
    double scale = 1;
    cairo_surface_get_device_scale(image_.get(), &scale, &scale);
    scale_ = static_cast<int>(scale);
    // Must be set before addRectangle is used: that calls cairo(), which would otherwise call
    // attach() again.
    cairo_.reset(cairo_create(image_.get()));
    auto addRectangle = [this](const RECT& rect) {
        cairo_rectangle(cairo(), rect.left, rect.top, Width(rect), Height(rect));
    };
    addRectangle(area.visible);
    cairo_clip(cairo());
    for (const RECT& hidden : area.covered) {
        RECT part = Intersection(hidden, area.visible);
        if (IsEmpty(part)) continue;
        // What remains of the whole image when the covered part is taken out.
        cairo_set_fill_rule(cairo(), CAIRO_FILL_RULE_EVEN_ODD);
        // By the even-odd rule a point inside both rectangles counts twice and drops out. With 0
        // to 100 visible and 20 to 40 covered, 0 to 20 and 40 to 100 remain. Each further clip
        // narrows the one before.
        addRectangle(area.visible);
        addRectangle(part);
        cairo_clip(cairo());
    }
    cairo_set_fill_rule(cairo(), CAIRO_FILL_RULE_WINDING);
    // Comes last, since the rectangles above are in the coordinates of the image and not of the
    // device.
    cairo_translate(cairo(), origin_.x, origin_.y);
}

// The picture is opened when something is drawn: many are only copied from.
void DeviceContext::drawOn(const Selected<Bitmap>& target) {
    bitmap = target;
    cairo_.reset();
    image_.reset();
    // The origin and scale are reset at once, because toPixels() may be asked before the picture
    // is opened.
    origin_ = {};
    scale_ = 1;
}

cairo_t* DeviceContext::cairo() {
    if (cairo_) return cairo_.get();
    const CairoSurface& image = bitmap.object->image();
    attach({image,
            {},
            {0, 0, cairo_image_surface_get_width(image.get()), cairo_image_surface_get_height(image.get())},
            {},
            0});
    // The new context has no saved levels yet, while restore() undoes one for each level that it
    // drops from saved_.
    for (std::size_t i = 0; i < saved_.size(); i++) cairo_save(cairo_.get());
    return cairo_.get();
}

cairo_surface_t* DeviceContext::surface() {
    // Called for its effect: after drawOn() there is no image_ until cairo() attaches one.
    cairo();
    return image_.get();
}

void DeviceContext::setColor(COLORREF color) {
    SetCairoColor(cairo(), color);
}

RECT Ordered(const RECT& area) {
    return {std::min(area.left, area.right), std::min(area.top, area.bottom), std::max(area.left, area.right),
            std::max(area.top, area.bottom)};
}

RECT DeviceContext::toPixels(const RECT& area) const {
    // With origin 10 and scale 2, a left edge of 5 becomes pixel 30.
    return {(area.left + origin_.x) * scale_, (area.top + origin_.y) * scale_,
            (area.right + origin_.x) * scale_, (area.bottom + origin_.y) * scale_};
}

std::vector<RECT> DeviceContext::visibleParts(const RECT& area) {
    std::vector<RECT> parts;
    // Cairo gives the clip in the device's coordinates, the same as `area`. Only what they have in
    // common is converted to pixels.
    cairo_rectangle_list_t* list = cairo_copy_clip_rectangle_list(cairo());
    for (int i = 0; i < list->num_rectangles; i++) {
        const cairo_rectangle_t& r = list->rectangles[i];
        RECT clip{static_cast<LONG>(r.x), static_cast<LONG>(r.y), static_cast<LONG>(r.x + r.width),
                  static_cast<LONG>(r.y + r.height)};
        RECT part = Intersection(clip, area);
        if (!IsEmpty(part)) parts.push_back(toPixels(part));
    }
    cairo_rectangle_list_destroy(list);
    return parts;
}

int DeviceContext::save() {
    // Before the state is pushed: if cairo() has to open the picture, it repeats one save per
    // entry of saved_, and the new entry would be counted twice.
    cairo_save(cairo());
    saved_.push_back(state);
    return static_cast<int>(saved_.size());
}

bool DeviceContext::restore(int saved) {
    int count = static_cast<int>(saved_.size());
    // Negative numbers count back from the latest: with 3 saved, -1 means 3 and -3 means 1.
    if (saved < 0) saved += count + 1;
    if (saved < 1 || saved > count) return false;
    state = saved_[saved - 1];
    // The restored level goes too, along with those saved after it.
    saved_.resize(saved - 1);
    for (int i = count; i >= saved; i--) cairo_restore(cairo());
    return true;
}

std::shared_ptr<DeviceContext> FindDevice(HDC dc) {
    auto device = FindHandle<DeviceContext>(dc);
    // Callers can simply return their failure value, as the error is already set.
    if (!device) SetLastError(ERROR_INVALID_HANDLE);
    return device;
}

void SetCairoColor(cairo_t* cairo, COLORREF color, double alpha) {
    cairo_set_source_rgba(cairo, GetRValue(color) / 255.0, GetGValue(color) / 255.0, GetBValue(color) / 255.0,
                          alpha);
}

cairo_t* CairoContext(HDC dc) {
    auto device = FindDevice(dc);
    return device ? device->cairo() : nullptr;
}

// --- Life ---

HDC CreateDC(const DrawingArea& area) {
    return AddHandle(std::make_shared<DeviceContext>(area));
}

// The argument isn't used: each memory device starts out the same, on NoBitmap.
HDC CreateCompatibleDC(HDC) {
    return AddHandle(std::make_shared<DeviceContext>());
}

BOOL DeleteDC(HDC dc) {
    // The lookup keeps a handle of another kind from being removed here.
    return FindDevice(dc) && RemoveHandle(dc);
}

int SaveDC(HDC dc) {
    auto device = FindDevice(dc);
    // 0 can stand for failure because save() counts from 1.
    return device ? device->save() : 0;
}

BOOL RestoreDC(HDC dc, int saved) {
    auto device = FindDevice(dc);
    return device && device->restore(saved);
}

int GetDeviceCaps(HDC, int index) {
    // Fixed answers, the same for all devices and even for an invalid handle.
    switch (index) {
        case HORZRES: return 1920;
        case VERTRES: return 1080;
        case BITSPIXEL: return 32;
        case PLANES: return 1;
        case NUMCOLORS: return -1;
        case LOGPIXELSX:
        case LOGPIXELSY: return 96;
        default: return 0;
    }
}

HGDIOBJ SelectObject(HDC dc, HGDIOBJ object) {
    auto device = FindDevice(dc);
    auto wanted = FindHandle<DrawingObject>(object);
    if (!device || !wanted) return Fail(ERROR_INVALID_HANDLE);

    HGDIOBJ before = 0;
    DeviceContext::State& state = device->state;
    // The chain ends at the first kind that fits, which has then filled both the slot and
    // `before`.
    if (Select(state.pen, object, wanted, &before) || Select(state.brush, object, wanted, &before) ||
        Select(state.font, object, wanted, &before)) {
        return before;
    }
    // A copy, so that device->bitmap changes only in drawOn(), together with the image and context
    // that belong to it.
    Selected<Bitmap> target = device->bitmap;
    if (!device->inMemory() || !Select(target, object, wanted, &before)) return Fail(ERROR_INVALID_PARAMETER);
    device->drawOn(target);
    return before;
}

BOOL DeleteObject(HGDIOBJ object) {
    auto found = FindHandle<DrawingObject>(object);
    if (!found) return Fail(ERROR_INVALID_HANDLE);
    // Deleting a permanent object reports success and leaves it in place.
    return found->permanent || RemoveHandle(object);
}

int GetObject(HGDIOBJ object, int size, void* buffer) {
    auto copy = [&](const auto& record) {
        int length = sizeof(record);
        // Without a buffer the answer is the size that one needs. A buffer that is too small gets
        // nothing, and 0 is returned.
        if (!buffer) return length;
        if (size < length) return 0;
        std::memcpy(buffer, &record, length);
        return length;
    };
    if (auto pen = FindHandle<Pen>(object)) return copy(pen->look);
    if (auto brush = FindHandle<Brush>(object)) return copy(brush->look);
    if (auto font = FindHandle<Font>(object)) return copy(font->look);
    auto bitmap = FindHandle<Bitmap>(object);
    if (!bitmap) return Fail(ERROR_INVALID_HANDLE);
    BITMAP record;
    record.bmWidth = bitmap->size().cx;
    record.bmHeight = bitmap->size().cy;
    record.bmWidthBytes = (record.bmWidth * bitmap->bitsPixel + 15) / 16 * 2;
    record.bmPlanes = 1;
    record.bmBitsPixel = static_cast<WORD>(bitmap->bitsPixel);
    return copy(record);
}

// --- Coordinates ---

namespace {

template <typename Value>
Value Exchange(HDC dc, Value DeviceContext::State::*field, Value value, Value failure) {
    // Gives back the former value, so that callers can restore it later.
    auto device = FindDevice(dc);
    return device ? std::exchange(device->state.*field, value) : failure;
}

}  // namespace

BOOL IntersectClipRect(HDC dc, int left, int top, int right, int bottom) {
    auto device = FindDevice(dc);
    if (!device) return FALSE;
    RECT area = Ordered(RECT{left, top, right, bottom});
    // Clips only ever shrink; RestoreDC is the way back. CopyRows and PatBlt keep to them through
    // visibleParts().
    cairo_rectangle(device->cairo(), area.left, area.top, Width(area), Height(area));
    cairo_clip(device->cairo());
    return TRUE;
}

// --- How text and pens meet what is there ---

int SetROP2(HDC dc, int mode) {
    return Exchange(dc, &DeviceContext::State::mix, mode, 0);
}

int SetStretchBltMode(HDC dc, int mode) {
    return Exchange(dc, &DeviceContext::State::stretchMode, mode, 0);
}

int SetBkMode(HDC dc, int mode) {
    return Exchange(dc, &DeviceContext::State::backMode, mode, 0);
}

COLORREF SetBkColor(HDC dc, COLORREF color) {
    // 0 would be black, a valid former colour, so failure needs a value of its own.
    return Exchange(dc, &DeviceContext::State::backColor, color, CLR_INVALID);
}

COLORREF SetTextColor(HDC dc, COLORREF color) {
    return Exchange(dc, &DeviceContext::State::textColor, color, CLR_INVALID);
}

COLORREF GetTextColor(HDC dc) {
    auto device = FindDevice(dc);
    return device ? device->state.textColor : CLR_INVALID;
}
