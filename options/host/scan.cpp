#include <cstdio>
#include <filesystem>
#include <stdexcept>

#include "options/host/host.h"
#include "options/shared/library_files.h"
#include "platform/system/files.h"
#include "platform/system/fill_in.h"
#include "platform/system/ini.h"
#include "platform/system/paths.h"
#include "platform/system/writable.h"

namespace fs = std::filesystem;

void PrepareHostFolder() {
    constexpr char folder[] = "C:\\Kvt\\";
    if (HostFolder().empty()) WritePrivateProfileString("ebv-kvt", "KvtDrvs", folder, "WIN.INI");
    MakeSureDirectoryPathExists(JoinPath(HostFolder(), "x").c_str());
}

void RequireKept(bool isKept) {
    if (!isKept)
        throw std::runtime_error("Not all settings could be kept. Make room in " + ShownPath("C:\\") +
                                 ", or allow writing there.");
}

namespace {

constexpr int dotsPerInch = 100;

std::uint32_t ColourAt(const sim::Picture& picture, int x, int y) {
    const std::uint8_t* row = picture.Row(y).data();
    if (picture.bitsPerPixel == 1) return row[x / 8] >> (7 - x % 8) & 1 ? 0 : 0xFFFFFF;
    if (picture.bitsPerPixel == 8) return row[x] * 0x010101U;
    const std::uint8_t* dot = row + 3 * x;
    return static_cast<std::uint32_t>(dot[0] << 16 | dot[1] << 8 | dot[2]);
}

std::string PackPicture(const sim::Picture& picture) {
    cairo_surface_t* page = cairo_image_surface_create(CAIRO_FORMAT_RGB24, picture.width, picture.rows);
    for (int y = 0; y < picture.rows; ++y) {
        auto* row = reinterpret_cast<std::uint32_t*>(cairo_image_surface_get_data(page) +
                                                     cairo_image_surface_get_stride(page) * y);
        for (int x = 0; x < picture.width; ++x) row[x] = ColourAt(picture, x, y);
    }
    cairo_surface_mark_dirty(page);
    std::string png;
    const auto add = [](void* closure, const unsigned char* data, unsigned size) {
        static_cast<std::string*>(closure)->append(reinterpret_cast<const char*>(data), size);
        return CAIRO_STATUS_SUCCESS;
    };
    cairo_surface_write_to_png_stream(page, add, &png);
    cairo_surface_destroy(page);
    return png;
}

}  // namespace

std::vector<sim::Picture> TakeFront(const sim::Sheet& sheet) {
    return {*TakePicture(sheet, sim::SheetSide::Front,
                         {.xResolution = dotsPerInch,
                          .yResolution = dotsPerInch,
                          .width = sheet.width,
                          .length = sheet.length,
                          .kind = sim::ImageKind::Colour})};
}

void ScanStack(const HostOptions& options, const FeedSheet& feed, const TakePages& take) {
    fs::create_directories(options.folder);
    int number = 0, lastFile = 0;
    for (sim::Sheet& sheet : sim::ReadStack(options.paper)) {
        std::string remark;
        if (!feed(sheet, remark)) continue;
        for (const sim::Picture& picture : take(sheet)) {
            const auto path = WriteNumberedFile(options.folder, "png", lastFile, PackPicture(picture));
            if (!path) throw std::runtime_error("No page can be written into " + options.folder + ".");
            std::printf("Page %d: %s%s\n", ++number, path->c_str(), remark.c_str());
        }
    }
    std::printf("%d pages scanned.\n", number);
}
