// An application in miniature for tests: opens a driver, links converters and the file writer behind it, and
// scans.
#pragma once

#include <tiffio.h>

#include <algorithm>
#include <string>
#include <vector>

#include "runtime/lw1.h"

// Owns one open driver from constructor to destructor. Set and Get talk to its tags; Read pulls a
// page straight from the driver, while ScanTo has the runtime push one through converters into a
// file.
class ScanHost {
  public:
    explicit ScanHost(const char* driverName) : result(LW1_OpenModule(0, driverName, &driver)) {
        // Links only a driver that has opened; `result` keeps the first failure for the test to
        // look at.
        if (result >= 0) result = LW1_LinkModule(&driver, 0, 0);
    }
    ~ScanHost() { LW1_CloseModule(&driver); }
    // A copy would close the same driver a second time.
    ScanHost(const ScanHost&) = delete;
    ScanHost& operator=(const ScanHost&) = delete;

    void Set(int tag, LONG value) { driver.Send(message::SetLong, tag, value); }
    void Set(int tag, const char* text) { driver.Send(message::SetText, tag, text); }
    LONG Get(int tag) const {
        // Stays 0 if the driver writes no answer, so a missing tag and a value of 0 look alike.
        LONG value = 0;
        driver.Send(message::GetLong, tag, &value);
        return value;
    }

    // A page as the driver delivers it, into `page`, which is large enough. Its size; 0: there is none.
    std::size_t Read(std::vector<BYTE>& page) const {
        constexpr std::size_t most = 0xFFFF;  // bytes at once
        if (driver.Send(message::StartScan) < 0) return 0;
        std::size_t size = 0;
        for (ResultWord read = 0;; size += static_cast<std::size_t>(read)) {
            // Asks for no more than still fits behind what has arrived. With 100000 bytes of room
            // and 65535 filled, the next request is for 34465.
            read = driver.Send(message::ReadData, std::min(page.size() - size, most), page.data() + size);
            // The end of the page and an error both stop the loop, so after a jam the size is that
            // of the part delivered so far.
            if (read <= 0) break;
        }
        driver.Send(message::EndDocument);
        return size;
    }

    // One page into a file, through converters such as "RAS2RUN|RUN2G4". Answers the error number or 0.
    int ScanTo(const std::string& file, const char* converters = "QELIP", int writerPages = 0x30000) {
        // Both records live on this stack frame, and the driver gets a pointer to one of them.
        // That is why its output is taken away again below, before the pipe and then the writer
        // are closed.
        ModuleRecord writer, pipe;
        LW1_OpenModule(0, "QELFPACK", &writer);
        // The pipe is built from its end: the writer has to be open before converters can be put
        // in front of it.
        LW1_OpenPipe(converters, &writer, &pipe);
        driver.Send(message::SetOutput, reinterpret_cast<WPARAM>(&pipe));
        writer.Send(message::SetLong, tag::WriterPages, writerPages);
        driver.Send(message::SetText, tag::PageFile, file.c_str());
        BYTE buffer[8192];
        const ResultWord scanned = LW1_RunModule(&driver, buffer, sizeof(buffer));
        driver.Send(message::SetOutput);
        LW1_ClosePipe(&pipe);
        LW1_CloseModule(&writer);
        return ErrorNumber(scanned);
    }

    // Declared before `result`, whose initializer already opens the module into it.
    ModuleRecord driver;
    ResultWord result;
};

// A page as any viewer sees it.
struct ViewedPage {
    std::uint32_t width = 0, length = 0;
    WORD bits = 1, samples = 1, compression = 0, photometric = 0, orientation = 0;
    float xResolution = 0, yResolution = 0;
    std::vector<std::uint32_t> pixels;  // 0xAABBGGRR, from the top
    // Drops alpha, so pure red reads as 0x0000FF. Past the last pixel, or on a page that couldn't
    // be decoded, `at` throws.
    std::uint32_t At(std::uint32_t x, std::uint32_t y) const { return pixels.at(y * width + x) & 0xFFFFFF; }
};

inline std::vector<ViewedPage> ViewTiff(const std::string& path) {
    std::vector<ViewedPage> pages;
    TIFF* file = TIFFOpen(path.c_str(), "r");
    // A file that can't be opened gives no pages instead of an error.
    if (!file) return pages;
    do {
        ViewedPage page;
        // Fields read without a default keep the 0 of ViewedPage when the file lacks them.
        TIFFGetField(file, TIFFTAG_IMAGEWIDTH, &page.width);
        TIFFGetField(file, TIFFTAG_IMAGELENGTH, &page.length);
        TIFFGetFieldDefaulted(file, TIFFTAG_BITSPERSAMPLE, &page.bits);
        TIFFGetFieldDefaulted(file, TIFFTAG_SAMPLESPERPIXEL, &page.samples);
        TIFFGetField(file, TIFFTAG_COMPRESSION, &page.compression);
        TIFFGetField(file, TIFFTAG_PHOTOMETRIC, &page.photometric);
        TIFFGetFieldDefaulted(file, TIFFTAG_ORIENTATION, &page.orientation);
        TIFFGetField(file, TIFFTAG_XRESOLUTION, &page.xResolution);
        TIFFGetField(file, TIFFTAG_YRESOLUTION, &page.yResolution);
        // Widened first, as the product of two 32-bit numbers could overflow.
        page.pixels.resize(std::size_t{page.width} * page.length);
        // Asks for the top row first; the plain TIFFReadRGBAImage would put the bottom row there.
        if (!TIFFReadRGBAImageOriented(file, page.width, page.length, page.pixels.data(), ORIENTATION_TOPLEFT,
                                       1)) {
            // The page still counts and keeps its fields, but has no pixels.
            page.pixels.clear();
        }
        // TIFFOpen has already read the first directory, so the loop takes a page before it moves
        // on to the next.
        pages.push_back(std::move(page));
    } while (TIFFReadDirectory(file));
    TIFFClose(file);
    return pages;
}
