// Bitmaps and icons out of resources and bitmap files, and the system's own icons.
#include "platform/drawing/images.h"

#include <cstring>
#include <fstream>
#include <iterator>
#include <map>
#include <mutex>

#include "platform/drawing/bitmap_rows.h"
#include "platform/drawing/theme.h"
#include "platform/system/lasting.h"
#include "platform/system/module.h"
#include "platform/system/paths.h"
#include "platform/system/resource_format.h"
#include "platform/system/resources.h"

namespace {

// The system's icons are drawn with coordinates made for this size, so changing it alone would not
// scale them.
constexpr int iconSize = 32;

// Cairo's ARGB32 wants colours already multiplied by their alpha. Adding 127 rounds the division:
// 0x80FF0000 has alpha 128, its red becomes (255 * 128 + 127) / 255 = 128, and the result is
// 0x80800000. Alpha 0 gives 0 in every part.
std::uint32_t Premultiplied(std::uint32_t pixel) {
    std::uint32_t alpha = pixel >> 24;
    auto part = [&](int shift) { return ((pixel >> shift & 0xFF) * alpha + 127) / 255 << shift; };
    return alpha << 24 | part(16) | part(8) | part(0);
}

HBITMAP BitmapOf(const Picture& picture) {
    HBITMAP handle = CreateCompatibleBitmap(0, picture.width, picture.height);
    auto bitmap = FindHandle<Bitmap>(handle);
    if (!bitmap) return 0;
    Pixels pixels(bitmap->image().get());
    for (int y = 0; y < picture.height; y++) {
        // Copied row by row, because the rows of a surface may be further apart than their width.
        // The cast keeps the index of a large picture from overflowing int.
        std::copy_n(&picture.pixels[static_cast<std::size_t>(y) * picture.width], picture.width,
                    pixels.row(y));
    }
    return handle;
}

HBITMAP LoadBitmapFile(const char* name) {
    std::ifstream file(LinuxPath(name), std::ios::binary);
    std::vector<char> data{std::istreambuf_iterator<char>(file), {}};
    BITMAPFILEHEADER fileHeader;
    // A file that can't be opened reads as empty, so this check also answers for a missing one.
    if (data.size() < sizeof(BITMAPFILEHEADER) + sizeof(BITMAPINFOHEADER)) return Fail(ERROR_FILE_NOT_FOUND);
    std::memcpy(&fileHeader, data.data(), sizeof(fileHeader));

    // The record is copied to a place of its own: aligned, and with room for a full colour table.
    std::vector<std::uint32_t> record((sizeof(BITMAPINFOHEADER) + 256 * sizeof(RGBQUAD)) / 4);
    auto* info = reinterpret_cast<BITMAPINFO*>(record.data());
    const char* header = data.data() + sizeof(fileHeader);
    std::memcpy(record.data(), header, sizeof(BITMAPINFOHEADER));
    // The file's header may be longer than the 40 bytes used here. Its own size tells where the
    // colour table starts, and the part in between is dropped.
    std::size_t headerSize = info->bmiHeader.biSize;
    std::size_t colors = info->bmiHeader.biBitCount <= 8 ? DibColors(info->bmiHeader) * sizeof(RGBQUAD) : 0;
    std::size_t bits = fileHeader.bfOffBits;
    // The offset of the bits must be checked here: the subtraction from the file's size below is
    // unsigned and would wrap to a huge number.
    if (fileHeader.bfType != 0x4D42 || headerSize > data.size() || bits > data.size() ||
        sizeof(fileHeader) + headerSize + colors > data.size()) {
        return Fail(ERROR_BAD_FORMAT);
    }
    // The record counts in 4-byte units, so the table lands 40 bytes in, right behind the
    // shortened header. The size field has to be set to match.
    std::memcpy(record.data() + sizeof(BITMAPINFOHEADER) / 4, header + headerSize, colors);
    info->bmiHeader.biSize = sizeof(BITMAPINFOHEADER);
    auto rows = BitmapRows::Of(info, data.data() + bits);
    // Refuses a file whose rows are cut short. Two pixels of 24 bits take a padded row of 8 bytes,
    // so with the bits at 54 a file of 61 bytes fails and one of 62 passes.
    if (!rows || DibStride(rows->width(), info->bmiHeader.biBitCount) * rows->height() > data.size() - bits) {
        return Fail(ERROR_BAD_FORMAT);
    }
    return CreateDIBitmap(0, &info->bmiHeader, CBM_INIT, data.data() + bits, info, DIB_RGB_COLORS);
}

// The two colours are written differently: `from` is 0xRRGGBB as in a pixel, `to` is a COLORREF
// with red in the lowest byte. The top byte of a pixel is ignored in the comparison. The handle
// must be that of a bitmap, as it isn't checked.
void ReplaceColor(HBITMAP handle, std::uint32_t from, COLORREF to) {
    auto bitmap = FindHandle<Bitmap>(handle);
    Pixels pixels(bitmap->image().get());
    for (int y = 0; y < pixels.height(); y++) {
        std::uint32_t* row = pixels.row(y);
        for (int x = 0; x < pixels.width(); x++) {
            if ((row[x] & 0xFFFFFF) == from) row[x] = PixelOf(to);
        }
    }
}

// The replacements run one after another, so each sees the pixels that the ones before have
// changed.
void MapColors(HBITMAP handle, UINT flags) {
    if (flags & LR_LOADMAP3DCOLORS) {
        ReplaceColor(handle, 0x808080, GetSysColor(COLOR_BTNSHADOW));
        ReplaceColor(handle, 0xC0C0C0, GetSysColor(COLOR_BTNFACE));
        ReplaceColor(handle, 0xDFDFDF, GetSysColor(COLOR_3DLIGHT));
    }
    if (flags & LR_LOADTRANSPARENT) {
        // Read only after the greys are mapped. A ground of 0xC0C0C0 has become the button colour
        // by now, and looking for the old value would find nothing.
        std::uint32_t ground = Pixels(FindHandle<Bitmap>(handle)->image().get()).row(0)[0] & 0xFFFFFF;
        ReplaceColor(handle, ground, GetSysColor(flags & LR_LOADMAP3DCOLORS ? COLOR_BTNFACE : COLOR_WINDOW));
    }
}

// Takes over the handle: the answer is either the same one or a new one, with the old one removed.
// A width or height of 0 keeps the image as it is, and a handle that is neither bitmap nor icon
// comes back unchanged, which lets the 0 of a failed load pass through.
HANDLE Resized(HANDLE image, int width, int height) {
    auto bitmap = FindHandle<Bitmap>(image);
    auto icon = FindHandle<Icon>(image);
    if (width <= 0 || height <= 0 || (!bitmap && !icon)) return image;
    cairo_surface_t* from = bitmap ? bitmap->image().get() : icon->image.get();
    int oldWidth = cairo_image_surface_get_width(from), oldHeight = cairo_image_surface_get_height(from);
    if (width == oldWidth && height == oldHeight) return image;

    CairoSurface made = bitmap ? CreateImage(width, height) : NewImage(CAIRO_FORMAT_ARGB32, width, height);
    std::unique_ptr<cairo_t, decltype(&cairo_destroy)> cairo(cairo_create(made.get()), &cairo_destroy);
    // Must come before the source is set, since cairo places a source by the transformation in
    // force at that moment.
    cairo_scale(cairo.get(), static_cast<double>(width) / oldWidth, static_cast<double>(height) / oldHeight);
    cairo_set_source_surface(cairo.get(), from, 0, 0);
    cairo_pattern_set_filter(cairo_get_source(cairo.get()), CAIRO_FILTER_BEST);
    // Without padding, the filter would mix the transparent outside into the pixels at the edges.
    cairo_pattern_set_extend(cairo_get_source(cairo.get()), CAIRO_EXTEND_PAD);
    // Replaces the pixels with their alpha, where the default operator would blend them over what
    // the new image holds.
    cairo_set_operator(cairo.get(), CAIRO_OPERATOR_SOURCE);
    cairo_paint(cairo.get());
    RemoveHandle(image);
    if (bitmap) return AddHandle(std::make_shared<Bitmap>(made, bitmap->bitsPixel));
    // A `shape` is not carried over. The icons that arrive here come from IconOf, which sets none.
    return AddHandle(std::make_shared<Icon>(made));
}

// --- The system's icons, drawn in a square of 32 ---

struct SystemIcon {
    // A number in the form of a pointer. It is compared as such and never read as text.
    const char* name;
    COLORREF color;
    // Selects both the ground and the mark on it; a space stands for the small window.
    char sign;
};

// IDI_ERROR, IDI_WARNING and IDI_INFORMATION equal three of these names and need no rows of their
// own.
const SystemIcon systemIcons[] = {
    {IDI_APPLICATION, theme::Accent, ' '}, {IDI_HAND, RGB(0xC8, 0x37, 0x37), 'x'},
    {IDI_QUESTION, theme::Accent, '?'},    {IDI_EXCLAMATION, RGB(0xE0, 0x9A, 0x1A), '!'},
    {IDI_ASTERISK, theme::Accent, 'i'},
};

void DrawGround(cairo_t* cairo, char sign) {
    if (sign == '!') {
        cairo_move_to(cairo, 16, 4.5);
        cairo_line_to(cairo, 29, 27);
        cairo_line_to(cairo, 3, 27);
        cairo_close_path(cairo);
        cairo_set_line_join(cairo, CAIRO_LINE_JOIN_ROUND);
        cairo_set_line_width(cairo, 4);
        // The stroke rounds the corners and widens the triangle by 2 on each side. The path is
        // kept for the fill at the end, which closes the middle.
        cairo_stroke_preserve(cairo);
    } else if (sign == ' ') {
        cairo_rectangle(cairo, 4, 6, 24, 20);
    } else {
        cairo_arc(cairo, 16, 16, 14, 0, 6.283185307179586);
    }
    cairo_fill(cairo);
}

void DrawSign(cairo_t* cairo, char sign) {
    auto line = [&](double x1, double y1, double x2, double y2) {
        cairo_move_to(cairo, x1, y1);
        cairo_line_to(cairo, x2, y2);
        cairo_stroke(cairo);
    };
    // Relies on the path being empty, as it is after a stroke or fill; otherwise cairo would join
    // the arc to the last point with a line.
    auto dot = [&](double y) {
        cairo_arc(cairo, 16, y, 2, 0, 6.283185307179586);
        cairo_fill(cairo);
    };
    cairo_set_line_width(cairo, 3.2);
    cairo_set_line_cap(cairo, CAIRO_LINE_CAP_ROUND);
    switch (sign) {
        case 'x': line(11, 11, 21, 21), line(21, 11, 11, 21); break;
        case '!': line(16, 11, 16, 18.5), dot(23.8); break;
        case 'i': line(16, 15, 16, 23), dot(9.5); break;
        case '?':
            // Angles run clockwise from the right, as y points down. The hook starts at the left,
            // goes over the top and ends at the lower right near (18.4, 16.3), where the curve
            // takes over and leads down to the middle.
            cairo_arc(cairo, 16, 12.5, 4.5, 3.4, 7.3);
            cairo_curve_to(cairo, 17.5, 16.4, 16, 16.6, 16, 19);
            cairo_stroke(cairo);
            dot(24);
            break;
        // White inside the coloured rectangle, leaving 5 units at the top as a caption and 2 on
        // the other sides as a frame.
        default: cairo_rectangle(cairo, 6, 11, 20, 13), cairo_fill(cairo);
    }
}

HICON LoadSystemIcon(const char* name) {
    static std::mutex lock;
    static Lasting<std::map<const char*, HICON>> loaded;
    // Held while the icon is drawn too, so that two threads can't each make one for the same name.
    std::lock_guard guard(lock);
    auto known = loaded->find(name);
    if (known != loaded->end()) return known->second;
    for (const SystemIcon& row : systemIcons) {
        if (row.name != name) continue;
        CairoSurface image = NewImage(CAIRO_FORMAT_ARGB32, iconSize, iconSize);
        std::unique_ptr<cairo_t, decltype(&cairo_destroy)> cairo(cairo_create(image.get()), &cairo_destroy);
        auto icon = std::make_shared<Icon>(image);
        // The row may be captured by reference because the table lasts as long as the program. The
        // image gets one drawing at 32 pixels; DrawIconEx calls the shape again at the size it
        // needs, which keeps the edges sharp.
        icon->shape = [&row](cairo_t* target) {
            SetCairoColor(target, row.color);
            DrawGround(target, row.sign);
            SetCairoColor(target, RGB(0xFF, 0xFF, 0xFF));
            DrawSign(target, row.sign);
        };
        icon->shape(cairo.get());
        icon->permanent = true;
        return (*loaded)[name] = AddHandle(icon);
    }
    return Fail(ERROR_RESOURCE_NAME_NOT_FOUND);
}

}  // namespace

HICON IconOf(const Picture& picture) {
    CairoSurface image = NewImage(CAIRO_FORMAT_ARGB32, picture.width, picture.height);
    Pixels pixels(image.get());
    for (int y = 0; y < picture.height; y++) {
        const std::uint32_t* from = &picture.pixels[static_cast<std::size_t>(y) * picture.width];
        std::transform(from, from + picture.width, pixels.row(y), Premultiplied);
    }
    return AddHandle(std::make_shared<Icon>(image));
}

HANDLE LoadImage(HINSTANCE module, const char* name, UINT type, int width, int height, UINT flags) {
    if (type == IMAGE_BITMAP && flags & LR_LOADFROMFILE) {
        HBITMAP bitmap = LoadBitmapFile(name);
        // Colours are mapped before resizing: scaling blends neighbouring pixels, and blended ones
        // would no longer equal the colours looked for.
        if (bitmap) MapColors(bitmap, flags);
        return Resized(bitmap, width, height);
    }
    // Applies only when no width is given. Without the flag, a width of 0 means the picture's own
    // size.
    if (flags & LR_DEFAULTSIZE && width == 0 && type == IMAGE_ICON) width = height = iconSize;
    auto picture = FindPicture(module, type == IMAGE_ICON ? RT_ICON : RT_BITMAP, name);
    if (!picture) return Fail(ERROR_RESOURCE_NAME_NOT_FOUND);
    if (type == IMAGE_ICON) return Resized(IconOf(*picture), width, height);
    HBITMAP bitmap = BitmapOf(*picture);
    if (bitmap) MapColors(bitmap, flags);
    return Resized(bitmap, width, height);
}

HBITMAP LoadBitmap(HINSTANCE module, const char* name) {
    return LoadImage(module, name, IMAGE_BITMAP, 0, 0, 0);
}

HICON LoadIcon(HINSTANCE module, const char* name) {
    if (module == 0 && IS_INTRESOURCE(name)) return LoadSystemIcon(name);
    static std::mutex lock;
    // By the file of the module, which comes and goes.
    static Lasting<std::map<std::pair<std::string, std::string>, HICON>> loaded;
    const std::lock_guard guard(lock);
    // A new key starts with 0. If loading fails, the 0 stays and the next call tries again.
    HICON& shared = (*loaded)[{ModulePath(module), ResourceKey(name)}];
    if (!shared) shared = LoadImage(module, name, IMAGE_ICON, 0, 0, 0);
    if (const auto icon = FindHandle<Icon>(shared)) icon->permanent = true;
    return shared;
}

BOOL DrawIcon(HDC dc, int x, int y, HICON icon) {
    return DrawIconEx(dc, x, y, icon, 0, 0, 0, 0, DI_NORMAL);
}

BOOL DrawIconEx(HDC dc, int x, int y, HICON handle, int width, int height, UINT, HBRUSH, UINT) {
    auto device = FindDevice(dc);
    auto icon = FindHandle<Icon>(handle);
    if (!device || !icon) return Fail(ERROR_INVALID_HANDLE);
    double ownWidth = cairo_image_surface_get_width(icon->image.get());
    double ownHeight = cairo_image_surface_get_height(icon->image.get());
    cairo_t* cairo = device->cairo();
    cairo_save(cairo);
    // Moved before scaling, so that x and y remain device pixels.
    cairo_translate(cairo, x, y);
    // Each direction is scaled on its own, and 0 keeps the icon's own size. The sizes are doubles,
    // so 16 / 32 gives 0.5 and not 0.
    cairo_scale(cairo, width > 0 ? width / ownWidth : 1, height > 0 ? height / ownHeight : 1);
    if (icon->shape) {
        icon->shape(cairo);
    } else {
        cairo_set_source_surface(cairo, icon->image.get(), 0, 0);
        cairo_paint(cairo);
    }
    cairo_restore(cairo);
    return TRUE;
}

// Answers 0 by 0 for a handle that is neither a bitmap nor an icon.
SIZE ImageSize(HANDLE image) {
    auto bitmap = FindHandle<Bitmap>(image);
    auto icon = FindHandle<Icon>(image);
    if (bitmap) return bitmap->size();
    if (!icon) return {};
    return {cairo_image_surface_get_width(icon->image.get()),
            cairo_image_surface_get_height(icon->image.get())};
}

void DrawImage(HDC dc, POINT at, HANDLE image) {
    // Icons take this way because they are blended by their alpha, whereas a bitmap is copied
    // whole through a context of its own.
    if (FindHandle<Icon>(image)) return static_cast<void>(DrawIcon(dc, at.x, at.y, image));
    SIZE size = ImageSize(image);
    HDC source = CreateCompatibleDC(dc);
    SelectObject(source, image);
    BitBlt(dc, at.x, at.y, size.cx, size.cy, source, 0, 0, SRCCOPY);
    DeleteDC(source);
}

// Lays the button colour over the area at 60 per cent, leaving 40 of the picture. With a button
// grey of 200, black becomes 120 and white 222, so contrast shrinks but shapes stay visible.
void MakePale(HDC dc, const RECT& area) {
    constexpr double ground = 0.6;  // of it, over the picture
    cairo_t* cairo = CairoContext(dc);
    if (!cairo) return;
    SetCairoColor(cairo, GetSysColor(COLOR_BTNFACE), ground);
    cairo_rectangle(cairo, area.left, area.top, Width(area), Height(area));
    cairo_fill(cairo);
}
