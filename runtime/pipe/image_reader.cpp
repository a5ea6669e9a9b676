#include "runtime/pipe/image_reader.h"

#include "platform/system/files.h"
#include "platform/system/paths.h"

std::unique_ptr<ImageReader> ImageReader::Open(const std::string& path) {
    BYTE start[4] = {};
    const Stream stream = OpenStream(path, "rb");
    if (!stream || std::fread(start, 1, sizeof(start), stream.get()) != sizeof(start)) return nullptr;
    if (start[0] == 0xFF && start[1] == 0xD8) return OpenJpeg(LinuxPath(path));
    if ((start[0] == 'I' || start[0] == 'M') && start[0] == start[1]) return OpenTiff(LinuxPath(path));
    return nullptr;
}

// Grows with the rows that are there: a damaged file may announce any number of them.
std::vector<BYTE> ImageReader::ReadPage() {
    const std::size_t rowBytes = format_.RowBytes();
    std::vector<BYTE> page;
    for (LONG row = 0; row < format_.length; ++row) {
        page.resize(page.size() + rowBytes);
        ReadRow(&page[page.size() - rowBytes]);
    }
    return page;
}
