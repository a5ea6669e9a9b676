/*
 * Brings image files into the form of Picture and back through gdk-pixbuf, and draws a test page
 * for use without an image. Files hold brightness and Picture holds darkness, so values are turned
 * round in both directions. Failures of gdk-pixbuf end in Fail, which puts the path before the
 * reason.
 */
#include "tools/print_page/picture.h"

#include <gdk-pixbuf/gdk-pixbuf.h>

#include <memory>
#include <stdexcept>

#include "platform/system/files.h"

namespace {

struct Release {
    void operator()(GdkPixbuf* image) const { g_object_unref(image); }
    void operator()(GError* error) const { g_error_free(error); }
};
using Image = std::unique_ptr<GdkPixbuf, Release>;

// Takes over the error, which may be null. Its message is copied into the exception before the
// owner frees it.
[[noreturn]] void Fail(const std::string& path, GError* error) {
    const std::unique_ptr<GError, Release> owner(error);
    throw std::runtime_error(path + ": " + (error ? error->message : "there is no memory for it."));
}

}  // namespace

Picture ReadPicture(const std::string& path) {
    GError* error = nullptr;
    const Image file(gdk_pixbuf_new_from_file(path.c_str(), &error));
    if (!file) Fail(path, error);
    Picture picture(gdk_pixbuf_get_width(file.get()), gdk_pixbuf_get_height(file.get()));
    constexpr guint32 white = 0xFFFFFF;  // below what is transparent
    // Size and dots stay the same; the call is made to lay the image on a background. That is a
    // chessboard, and giving both its colours as white makes it plain.
    const Image image(gdk_pixbuf_composite_color_simple(file.get(), picture.width, picture.height,
                                                        GDK_INTERP_NEAREST, 255, 16, white, white));
    if (!image) Fail(path, nullptr);
    const int samples = gdk_pixbuf_get_n_channels(image.get());
    for (int y = 0; y < picture.height; ++y) {
        // Rows may be padded, so each one's start is computed from the row stride. A dot may have
        // a fourth sample, which the step over samples skips.
        const guint8* dot = gdk_pixbuf_read_pixels(image.get()) +
                            static_cast<std::ptrdiff_t>(y) * gdk_pixbuf_get_rowstride(image.get());
        // The weights of red, green and blue add up to 1000, so white gives exactly 0. Pure red
        // gives 255 - 76 = 179.
        for (int x = 0; x < picture.width; ++x, dot += samples)
            picture.At(x, y) = static_cast<BYTE>(255 - (299 * dot[0] + 587 * dot[1] + 114 * dot[2]) / 1000);
    }
    return picture;
}

void SavePicture(const Picture& picture, const std::string& path) {
    const Image image(gdk_pixbuf_new(GDK_COLORSPACE_RGB, FALSE, 8, picture.width, picture.height));
    if (!image) Fail(path, nullptr);
    for (int y = 0; y < picture.height; ++y) {
        guint8* dot = gdk_pixbuf_get_pixels(image.get()) +
                      static_cast<std::ptrdiff_t>(y) * gdk_pixbuf_get_rowstride(image.get());
        for (int x = 0; x < picture.width; ++x, dot += 3)
            dot[0] = dot[1] = dot[2] = static_cast<guint8>(255 - picture.At(x, y));
    }
    gchar* bytes = nullptr;
    gsize size = 0;
    GError* error = nullptr;
    // The PNG is made in memory first, so a failure here leaves a file already at the path
    // untouched.
    if (!gdk_pixbuf_save_to_buffer(image.get(), &bytes, &size, "png", &error, nullptr)) Fail(path, error);
    const std::unique_ptr<gchar, decltype(&g_free)> file(bytes, g_free);
    if (!WriteWholeFile(path, {bytes, size})) throw std::runtime_error(path + " can't be written.");
}

Picture DrawWedge() {
    Picture wedge(wedgeSteps * wedgeStepSide, 2 * wedgeStepSide);
    // In the upper half the division by the side comes first and makes the steps: step 8 of 0 to
    // 16 has darkness 127, the last one 255. The lower half multiplies first and so runs smoothly.
    for (int y = 0; y < wedge.height; ++y)
        for (int x = 0; x < wedge.width; ++x)
            wedge.At(x, y) = static_cast<BYTE>(y < wedgeStepSide ? x / wedgeStepSide * 255 / (wedgeSteps - 1)
                                                                 : x * 255 / (wedge.width - 1));
    return wedge;
}
