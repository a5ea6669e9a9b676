/*
 * Turns encoded picture bytes into icons and draws them on pages. The bytes pass through a
 * gdk-pixbuf loader into 0xAARRGGBB pixels, which may then be cut to one button picture and have
 * their ground colour cleared before an icon is made of them. A picture of width 0 stands for
 * failure at each step, so damaged or absent data ends as an empty GdiObject.
 */
#include "installer/setup/wizard/pictures.h"

#include <gdk-pixbuf/gdk-pixbuf.h>

#include <cstring>
#include <memory>
#include <vector>

#include "platform/drawing/images.h"
#include "platform/drawing/objects.h"

namespace installer {

namespace {

struct LoadedPicture {
    int width = 0, height = 0;
    std::vector<std::uint32_t> pixels;  // 0xAARRGGBB

    GdiObject Icon() const {
        return width ? GdiObject(IconOf({.width = width, .height = height, .pixels = pixels})) : GdiObject();
    }
};

template <typename Object>
using Owned = std::unique_ptr<Object, decltype(&g_object_unref)>;

LoadedPicture Decode(std::string_view file) {
    if (file.empty()) return {};
    const Owned<GdkPixbufLoader> loader(gdk_pixbuf_loader_new(), &g_object_unref);
    const bool isWritten = gdk_pixbuf_loader_write(loader.get(), reinterpret_cast<const guchar*>(file.data()),
                                                   file.size(), nullptr);
    // Closing comes even after a failed write, because a loader must be closed before its last
    // reference goes. The results are judged together below.
    const bool isWhole = gdk_pixbuf_loader_close(loader.get(), nullptr);
    const GdkPixbuf* found = gdk_pixbuf_loader_get_pixbuf(loader.get());
    if (!isWritten || !isWhole || !found) return {};

    const Owned<GdkPixbuf> image(gdk_pixbuf_add_alpha(found, FALSE, 0, 0, 0), &g_object_unref);
    LoadedPicture picture{gdk_pixbuf_get_width(image.get()), gdk_pixbuf_get_height(image.get()), {}};
    const guchar* row = gdk_pixbuf_read_pixels(image.get());
    // Rows can be padded, so the step is the rowstride and not width * 4. The bytes 1F 6F B5 FF
    // become 0xFF1F6FB5.
    for (int y = 0; y < picture.height; ++y, row += gdk_pixbuf_get_rowstride(image.get()))
        for (const guchar* at = row; at < row + picture.width * 4; at += 4)
            picture.pixels.push_back(std::uint32_t{at[3]} << 24 | at[0] << 16 | at[1] << 8 | at[2]);
    return picture;
}

// Buttons have up to four pictures side by side: the first one is for a button that waits.
void KeepFirst(LoadedPicture& picture, int count) {
    const int width = picture.width / count;
    std::vector<std::uint32_t> first;
    for (int y = 0; y < picture.height; ++y) {
        const auto row = picture.pixels.begin() + std::ptrdiff_t{y} * picture.width;
        first.insert(first.end(), row, row + width);
    }
    // The width changes after the loop, since the old one finds the start of each row. A width of
    // 16 with a count of 2 keeps 8 columns.
    picture.width = width;
    picture.pixels = std::move(first);
}

// The colour in the lower left corner is the ground.
void ClearGround(LoadedPicture& picture) {
    if (picture.pixels.empty()) return;
    const std::uint32_t ground =
        picture.pixels[picture.pixels.size() - static_cast<std::size_t>(picture.width)];
    // Each pixel of exactly this colour and alpha becomes transparent, inside the drawing as well
    // as around it.
    std::ranges::replace(picture.pixels, ground, 0U);
}

// Page files put the size in 4 bytes in front of most kinds of pictures.
std::string_view WithoutSize(std::string_view data) {
    std::uint32_t size = 0;
    if (data.size() < sizeof size) return {};
    std::memcpy(&size, data.data(), sizeof size);
    // A block of 442 bytes that starts with the number 438 loses those 4 bytes; one whose number
    // doesn't fit is taken as a bare picture.
    return size == data.size() - sizeof size ? data.substr(sizeof size) : data;
}

}  // namespace

GdiObject ReadPicture(std::string_view file) {
    return Decode(file).Icon();
}

GdiObject PictureOf(const PageObject& control) {
    if (const std::string data = control.Text("Picture.Data"); !data.empty()) {
        // The length byte and the class name are skipped: 1 + 7 = 8 bytes here.
        const std::size_t kind = static_cast<unsigned char>(data[0]) + std::size_t{1};  // "\7TBitmap"
        if (kind > data.size()) return {};
        LoadedPicture picture = Decode(WithoutSize(std::string_view(data).substr(kind)));
        if (control.IsTrue("Transparent")) ClearGround(picture);
        return picture.Icon();
    }
    if (const std::string data = control.Text("Glyph.Data"); !data.empty()) {
        LoadedPicture picture = Decode(WithoutSize(data));
        // The clamp also keeps a count of 0 from becoming a divisor.
        KeepFirst(picture, std::clamp(control.Number("NumGlyphs", 1), 1, 4));
        ClearGround(picture);
        return picture.Icon();
    }
    return Decode(WithoutSize(control.Text("Bitmaps.Up.Data"))).Icon();
}

void DrawPagePicture(HDC dc, const RECT& area, const PageObject& image, HICON picture) {
    const bool stretches = image.IsTrue("Stretch");
    const SIZE size = stretches ? SIZE{Width(area), Height(area)} : ImageSize(picture);
    const bool isCentred = image.IsTrue("Center");
    const LONG x = area.left + (isCentred ? (Width(area) - size.cx) / 2 : 0);
    const LONG y = area.top + (isCentred ? (Height(area) - size.cy) / 2 : 0);
    DrawIconEx(dc, x, y, picture, size.cx, size.cy, 0, 0, DI_NORMAL);
}

}  // namespace installer
