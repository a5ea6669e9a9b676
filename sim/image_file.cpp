/*
 * Reads an image file into a cairo surface and describes it as a sheet: its size on paper and a
 * function that paints it. The readers are tried in turn and judge the file by its contents, not
 * by the ending of its name; a Bitmap without a surface sends the search on to the next. The
 * resolution travels with the surface, since both the size of the sheet and the scale of painting
 * follow from it. The painter holds a copy of the Bitmap and so keeps the surface alive after the
 * reading is over.
 */
#include "sim/image_file.h"

#include <tiffio.h>

#include <cstdio>
#include <memory>
#include <stdexcept>

#include "imaging/jpeg_errors.h"

namespace sim {

namespace {

constexpr double usualResolution = 300;
constexpr double centimetresPerInch = 2.54;

struct Bitmap {
    std::shared_ptr<cairo_surface_t> surface;
    double resolution = usualResolution;
};

constexpr unsigned longestSide = 32767;  // that a surface can have

std::shared_ptr<cairo_surface_t> NewSurface(unsigned width, unsigned rows) {
    return {cairo_image_surface_create(CAIRO_FORMAT_RGB24, static_cast<int>(width), static_cast<int>(rows)),
            cairo_surface_destroy};
}

// The stride counts bytes and may exceed four times the width, so the row is found in bytes before
// the cast.
std::uint32_t* Row(cairo_surface_t* surface, unsigned row) {
    return reinterpret_cast<std::uint32_t*>(cairo_image_surface_get_data(surface) +
                                            std::size_t{row} * cairo_image_surface_get_stride(surface));
}

Bitmap ReadPng(const std::string& path) {
    Bitmap bitmap{{cairo_image_surface_create_from_png(path.c_str()), cairo_surface_destroy}};
    // cairo reports failure through a surface in an error state, not through null. Dropping it
    // here gives the sign that ReadImageFile looks for.
    if (cairo_surface_status(bitmap.surface.get()) != CAIRO_STATUS_SUCCESS) bitmap.surface.reset();
    return bitmap;
}

Bitmap ReadTiff(const std::string& path) {
    // Whatever isn't a PNG is tried as TIFF, so for a JPEG failing here is normal and shouldn't
    // print anything. The handlers are set for the whole process.
    TIFFSetWarningHandler(nullptr);
    TIFFSetErrorHandler(nullptr);
    const std::unique_ptr<TIFF, void (*)(TIFF*)> file(TIFFOpen(path.c_str(), "r"), [](TIFF* open) {
        if (open) TIFFClose(open);
    });
    if (!file) return {};

    std::uint32_t width = 0, rows = 0;
    float resolution = 0;
    std::uint16_t unit = RESUNIT_INCH;
    TIFFGetField(file.get(), TIFFTAG_IMAGEWIDTH, &width);
    TIFFGetField(file.get(), TIFFTAG_IMAGELENGTH, &rows);
    // Without the tag it stays 0 and the usual resolution holds. The unit falls back to inches.
    TIFFGetField(file.get(), TIFFTAG_XRESOLUTION, &resolution);
    TIFFGetFieldDefaulted(file.get(), TIFFTAG_RESOLUTIONUNIT, &unit);
    // Checked before memory is taken for the pixels, as the numbers come straight from the file.
    if (width > longestSide || rows > longestSide) return {};
    std::vector<std::uint32_t> pixels(std::size_t{width} * rows);
    if (!TIFFReadRGBAImageOriented(file.get(), width, rows, pixels.data(), ORIENTATION_TOPLEFT)) return {};

    Bitmap bitmap{NewSurface(width, rows)};
    if (resolution > 0)
        bitmap.resolution = resolution * (unit == RESUNIT_CENTIMETER ? centimetresPerInch : 1);
    for (std::uint32_t row = 0; row < rows; ++row)
        for (std::uint32_t x = 0; x < width; ++x) {
            // libtiff packs red into the lowest byte, cairo wants it above green and blue:
            // 0xFF563412 becomes 0x123456. Alpha is dropped.
            const std::uint32_t pixel = pixels[std::size_t{row} * width + x];
            Row(bitmap.surface.get(), row)[x] =
                TIFFGetR(pixel) << 16 | TIFFGetG(pixel) << 8 | TIFFGetB(pixel);
        }
    return bitmap;
}

Bitmap ReadJpeg(const std::string& path) {
    const std::unique_ptr<FILE, int (*)(FILE*)> file(std::fopen(path.c_str(), "rb"), std::fclose);
    if (!file) return {};
    Bitmap bitmap;
    std::vector<JSAMPLE> samples;
    // Zeroed, so that jpeg_destroy_decompress finds nothing to free if creation has failed.
    jpeg_decompress_struct jpeg{};
    JpegErrors errors;
    jpeg.err = errors.Manager();
    // Bitmap, samples and decompressor live outside, so they outlast an error in here. If it comes
    // before the surface is made, the file counts as no JPEG; if later, the rows decoded so far
    // stay.
    errors.Succeeds([&] {  // what comes before an error is seen
        jpeg_create_decompress(&jpeg);
        jpeg_stdio_src(&jpeg, file.get());
        jpeg_read_header(&jpeg, TRUE);
        // Between reading the header, which sets a default, and starting, which fixes the choice.
        // Grey files come out as three samples too.
        jpeg.out_color_space = JCS_RGB;
        jpeg_start_decompress(&jpeg);
        // Unit 0 gives just the shape of a pixel, no resolution. Unit 2 means dots per centimetre:
        // 118 become 299.72 per inch.
        if (jpeg.density_unit && jpeg.X_density > 1)
            bitmap.resolution = jpeg.X_density * (jpeg.density_unit == 2 ? centimetresPerInch : 1);
        if (jpeg.output_width > longestSide || jpeg.output_height > longestSide) return;
        bitmap.surface = NewSurface(jpeg.output_width, jpeg.output_height);
        samples.resize(std::size_t{3} * jpeg.output_width);
        while (jpeg.output_scanline < jpeg.output_height) {
            // Taken before the read, which moves output_scanline on to the next row.
            std::uint32_t* row = Row(bitmap.surface.get(), jpeg.output_scanline);
            JSAMPROW line = samples.data();
            jpeg_read_scanlines(&jpeg, &line, 1);
            for (unsigned x = 0; x < jpeg.output_width; ++x)
                row[x] = samples[3 * x] << 16 | samples[3 * x + 1] << 8 | samples[3 * x + 2];
        }
        jpeg_finish_decompress(&jpeg);
    });
    jpeg_destroy_decompress(&jpeg);
    return bitmap;
}

}  // namespace

ImageFile ReadImageFile(const std::string& path) {
    for (const auto read : {ReadPng, ReadTiff, ReadJpeg}) {
        const Bitmap bitmap = read(path);
        if (!bitmap.surface) continue;
        if (read != ReadPng) cairo_surface_mark_dirty(bitmap.surface.get());  // its rows were written by hand
        // Units for one pixel: with 1200 to the inch and 300 dots per inch it is 4, so 2550 pixels
        // are 10200 units, or 8.5 inches.
        const double units = unitsPerInch / bitmap.resolution;
        return {.width = static_cast<int>(cairo_image_surface_get_width(bitmap.surface.get()) * units),
                .length = static_cast<int>(cairo_image_surface_get_height(bitmap.surface.get()) * units),
                .painter = [bitmap](cairo_t* page) {
                    // From pixels to points, 72 to the inch: at 300 dots per inch a pixel is 0.24
                    // points, and 2550 of them are 612.
                    cairo_scale(page, 72 / bitmap.resolution, 72 / bitmap.resolution);
                    cairo_set_source_surface(page, bitmap.surface.get(), 0, 0);
                    cairo_paint(page);
                }};
    }
    throw std::invalid_argument(path);
}

}  // namespace sim
