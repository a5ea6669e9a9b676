#include "runtime/pipe/image_reader.h"

#include <sys/stat.h>

#include <cmath>

#include "platform/system/paths.h"

namespace {

// Only real files: whoever opens a named pipe or a device may wait for ever.
Stream OpenFile(const std::string& path) {
    struct stat status = {};
    const bool isFile = stat(LinuxPath(path).c_str(), &status) == 0 && S_ISREG(status.st_mode);
    return isFile ? OpenStream(path, "rb") : nullptr;
}

}  // namespace

Rational AsResolution(double dotsPerInch) {
    const double whole = std::round(dotsPerInch);
    if (std::abs(dotsPerInch - whole) < 0.01) return {static_cast<LONG>(whole), 1};
    return {static_cast<LONG>(std::lround(dotsPerInch * 100)), 100};
}

std::unique_ptr<ImageReader> ImageReader::Open(const std::string& path) {
    BYTE start[4] = {};
    Stream file = OpenFile(path);
    if (!file || std::fread(start, 1, sizeof(start), file.get()) != sizeof(start)) return nullptr;
    std::rewind(file.get());
    if (start[0] == 0xFF && start[1] == 0xD8) return OpenJpeg(std::move(file));
    if ((start[0] == 'I' || start[0] == 'M') && start[0] == start[1]) return OpenTiff(std::move(file));
    return nullptr;
}

// Grows with the rows that are there: a damaged file may announce any number of them.
void ImageReader::ReadPage(PageBytes& page) {
    constexpr std::size_t mostAnnounced = std::size_t{1} << 30;
    const std::size_t rowBytes = format_.RowBytes();
    page.clear();
    page.reserve(std::min(PageSize(), mostAnnounced));
    for (LONG row = 0; row < format_.length; ++row) {
        page.resize(page.size() + rowBytes);
        ReadRow(&page[page.size() - rowBytes]);
    }
}
