/*
 * Hands a page to the filter function of mink.dll and makes a page of what comes back. Execute
 * describes the page in a record, calls the function, lets TakeResult turn record and code into a
 * page or an error, and closes the gaps between rows. Users of Find take the same path through
 * Describe and TakeResult, but their rows stay padded. Execute needs the function's address, so
 * Load comes first.
 */
#include "drivers/wendrel/imaging/mink_library.h"

#include <cstring>
#include <iterator>
#include <string>

#include "drivers/wendrel/device.h"
#include "platform/system/debug.h"
#include "platform/system/memory.h"

static constexpr char execute[] = "ZELK_ImgFlt_Execute";

// The function is looked up in library_, as the parameter has been moved from by then. That works
// because library_ is declared before execute_.
MinkLibrary::MinkLibrary(OptionalLibrary library)
    : library_(std::move(library)), execute_(library_.Find<decltype(ZELK_ImgFlt_Execute)>(execute)) {}

void MinkLibrary::Load() {
    if (library_) return;
    *this = MinkLibrary(OptionalLibrary("mink.dll", {execute}));
    if (!execute_) throw error::FilterMissing;
}

// With the colours of up to 8 bits a pixel.
static std::size_t BitmapHeader(int bits) {
    // A palette has 4 bytes for each colour: 1 bit gives 40 + 8 = 48, 8 bits give 40 + 1024 =
    // 1064, 24 bits just 40.
    return 40 + (bits <= 8 ? std::size_t{4} << bits : 0);
}

// What the library puts into a block of its own stays there.
static PageImage ResultOf(const ZELK_IMG_INF& record, PageImage page) {
    PageImage result(static_cast<int>(record.dwWidth), 0, record.bitsPixel, 4);
    result.lines = static_cast<int>(record.dwHeight);
    const std::size_t size = result.rowBytes * static_cast<std::size_t>(result.lines);
    if (record.outBuffKind == 1) {
        const HGLOBAL block = record.hOutBuff;
        // The deleter keeps the handle, which GlobalFree needs instead of the locked pointer.
        // Unlocking has to come before freeing.
        const SDKMsgDataC::Buffer buffer(static_cast<std::uint8_t*>(GlobalLock(block)),
                                         [block](std::uint8_t*) {
                                             GlobalUnlock(block);
                                             GlobalFree(block);
                                         });
        const std::size_t header = record.dataDIB ? BitmapHeader(record.bitsPixel) : 0;
        result.data = std::make_unique<SDKMsgDataC>(buffer, std::span(buffer.get() + header, size));
    } else {
        result.data = std::move(page.data);
        result.data->Shorten(size);
    }
    return result;
}

void CloseGaps(PageImage& page) {
    const std::size_t row = PageImage(page.width, 0, page.bits).rowBytes;
    if (row == page.rowBytes) return;
    std::uint8_t* const first = page.Row(0);
    // Rows move up from the first to the last, so none is overwritten before its turn. A row can
    // overlap its own target (126 of 128 bytes: row 1 goes from 128 to 126), hence memmove. Row()
    // still needs the old rowBytes, which changes behind the loop.
    for (int y = 1; y < page.lines; ++y)
        std::memmove(first + static_cast<std::size_t>(y) * row, page.Row(y), row);
    page.rowBytes = row;
    page.data->Shorten(row * static_cast<std::size_t>(page.lines));
}

ZELK_IMG_INF MinkLibrary::Describe(const PageImage& page, int dotsPerInch) {
    return {.pOrgImg = page.Row(0),
            .dwWidth = static_cast<DWORD>(page.width),
            .dwHeight = static_cast<DWORD>(page.lines),
            .bitsPixel = static_cast<BYTE>(page.bits),
            .dataDIB = 0,
            .imgDpiX = static_cast<DWORD>(dotsPerInch),
            .imgDpiY = static_cast<DWORD>(dotsPerInch)};
}

// For whoever looks at the trace: which filter it was.
static void TraceError(int code) {
    constexpr const char* filters[] = {nullptr, "GAMMA",       "WLEVEL",      nullptr,  "DITHER", "SUBAREA",
                                       "DTH",   "ASEPARATION", "REMOVENOISE", "INVERT", "MEMORY", "VERSION"};
    // A negative code becomes a huge index, so it ends as "OTHERS" like the empty places 0 and 3.
    const auto place = static_cast<std::size_t>(code);
    const char* const filter = place < std::size(filters) && filters[place] ? filters[place] : "OTHERS";
    OutputDebugString(("System Err. fnGetZelkImgFlt IMG_FLT_ERR_" + std::string(filter) + "\n").c_str());
}

PageImage MinkLibrary::TakeResult(int code, const ZELK_IMG_INF& record, PageImage page) {
    if (code != IMG_FLT_OK) TraceError(code);
    // Taken before the code is judged: a block from the library then has an owner, and is freed
    // when an error is thrown.
    PageImage result = ResultOf(record, std::move(page));
    if (code == IMG_FLT_ERR_MEMORY) throw error::OutOfMemory;
    if (code != IMG_FLT_OK) throw error::ImageFilterFailed;
    return result;
}

PageImage MinkLibrary::Execute(PageImage page, int dotsPerInch, ZELK_IMG_PRM& parameters) const {
    ZELK_IMG_INF record = Describe(page, dotsPerInch);
    const int code = execute_(&record, &parameters);
    PageImage result = TakeResult(code, record, std::move(page));
    CloseGaps(result);
    return result;
}
