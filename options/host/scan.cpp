#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <stdexcept>

#include "options/host/host.h"
#include "options/shared/library_files.h"
#include "platform/system/files.h"
#include "platform/system/fill_in.h"
#include "platform/system/ini.h"

namespace fs = std::filesystem;

void PrepareHostFolder() {
    constexpr char folder[] = "C:\\Kvt\\";
    if (HostFolder().empty()) WritePrivateProfileString("ebv-kvt", "KvtDrvs", folder, "WIN.INI");
    MakeSureDirectoryPathExists(JoinPath(HostFolder(), "x").c_str());
}

bool HasScreen() {
    return std::getenv("DISPLAY") || std::getenv("WAYLAND_DISPLAY");
}

namespace {

void SavePage(const sim::Sheet& sheet, const std::string& path) {
    constexpr double dotsPerPoint = 100 / 72.0, dotsPerUnit = 100.0 / sim::unitsPerInch;
    cairo_surface_t* paper =
        cairo_image_surface_create(CAIRO_FORMAT_RGB24, static_cast<int>(sheet.width * dotsPerUnit),
                                   static_cast<int>(sheet.length * dotsPerUnit));
    cairo_t* page = cairo_create(paper);
    cairo_scale(page, dotsPerPoint, dotsPerPoint);
    cairo_set_source_rgb(page, 1, 1, 1);
    cairo_paint(page);
    sheet.front(page);
    cairo_destroy(page);
    const cairo_status_t result = cairo_surface_write_to_png(paper, path.c_str());
    cairo_surface_destroy(paper);
    if (result != CAIRO_STATUS_SUCCESS) throw std::runtime_error(path + " can't be written.");
}

}  // namespace

void ScanStack(const HostOptions& options, const std::function<bool(sim::Sheet&, std::string&)>& feed) {
    fs::create_directories(options.folder);
    int number = 0;
    for (sim::Sheet& sheet : sim::ReadStack(options.paper)) {
        std::string remark;
        if (!feed(sheet, remark)) continue;
        const std::string path = fs::path(options.folder) / FillIn("page-%03d.png", {++number});
        SavePage(sheet, path);
        std::printf("Page %d: %s%s\n", number, path.c_str(), remark.c_str());
    }
    std::printf("%d pages scanned.\n", number);
}
