// A page: the scan object writes it into a file, and it is cut to the scan area here.
#include <cstring>
#include <optional>

#include "drivers/quail/driver.h"
#include "imaging/bits.h"
#include "imaging/dib.h"
#include "kit/module/catch_error.h"
#include "platform/scsi/blocks.h"
#include "platform/system/files.h"
#include "platform/system/time.h"
#include "platform/window/input.h"

bool QuailDriverC::DevPaperReady() {
    return scanner_.HasPaper();
}

// An object that hung has been given up; perhaps the next one works.
void QuailDriverC::DevStartBatch() {
    if (!scanner_.IsOpen()) scanner_.Open(BitmapPath(), [&] { Scan().Pause(0); });
}

// The object tells of the next sheet a moment after the last one.
void QuailDriverC::WaitForPaper() {
    constexpr int second = 1000, moment = 500, step = 20;
    const TagLong byHand = GetTagLong("ManualFeed");
    const Deadline patience(static_cast<DWORD>(byHand ? GetTagLong("ManualTimeout") * second : moment));
    while (!DevPaperReady()) {
        if (patience.Passed() || Scan().IsStopRequested()) throw error::NoPage;
        Scan().Pause(step);
    }
}

ScanRequest QuailDriverC::GetRequest() {
    const auto percent = [&](int tag) { return static_cast<int>(GetTagLong(tag) * 100 / 255); };
    return {.resolution = static_cast<int>(GetTag(tag::XResolution).GetRat().Whole()),
            .mode = static_cast<int>(GetTagLong("UIMode")),
            .brightness = percent(tag::Brightness),
            .contrast = percent(tag::Contrast),
            .deskews = GetTagLong("AutoDeskew") != 0,
            .detectsSize = GetTagLong("DetectPageSize") != 0};
}

// The page's part that lies in the area; what the area has beyond the page is filled.
static PageImage CutToArea(const Dib& page, int left, int top, int width, int lines, bool blackBeyond) {
    constexpr std::size_t alignment = 4;
    PageImage area(width, lines, page.bits, alignment);
    std::ranges::fill(area.data->Data(), static_cast<std::uint8_t>(blackBeyond ? 0 : 255));
    const int columns = std::min(width, page.width - left), rows = std::min(lines, page.lines - top);
    if (columns <= 0) return area;
    const PixelRows source = page.Rows();
    for (int y = 0; y < rows; ++y)
        CopyBits(source.Row(top + y), left * page.bits, area.Row(y), 0, columns * page.bits);
    return area;
}

// As the log has it.
struct BitmapInfo : SDKCmdC {
    explicit BitmapInfo(const BITMAPINFOHEADER& header) : SDKCmdC("BitmapInfo") {
        biSize = header.biSize;
        biWidth = static_cast<std::uint32_t>(header.biWidth);
        biHeight = static_cast<std::uint32_t>(header.biHeight);
        biPlanes = header.biPlanes;
        biBitCount = header.biBitCount;
        biCompression = header.biCompression;
        biSizeImage = header.biSizeImage;
        biXPelsPerMeter = static_cast<std::uint32_t>(header.biXPelsPerMeter);
        biYPelsPerMeter = static_cast<std::uint32_t>(header.biYPelsPerMeter);
        biClrUsed = header.biClrUsed;
        biClrImportant = header.biClrImportant;
    }
    Dword biSize{this, "biSize"}, biWidth{this, "biWidth"}, biHeight{this, "biHeight"};
    Word biPlanes{this, "biPlanes"}, biBitCount{this, "biBitCount"};
    Dword biCompression{this, "biCompression"}, biSizeImage{this, "biSizeImage"};
    Dword biXPelsPerMeter{this, "biXPelsPerMeter"}, biYPelsPerMeter{this, "biYPelsPerMeter"};
    Dword biClrUsed{this, "biClrUsed"}, biClrImportant{this, "biClrImportant"};
};

// Of a bitmap file that is long enough to have one.
static std::optional<BITMAPINFOHEADER> HeaderOf(const std::string& file) {
    constexpr std::size_t place = 14;
    BITMAPINFOHEADER header;
    if (file.size() < place + sizeof(header)) return {};
    std::memcpy(&header, &file[place], sizeof(header));
    return header;
}

void QuailDriverC::DevStartWindow() {
    const std::string path = BitmapPath();
    WaitForPaper();
    DeleteFile(path.c_str());  // the last page must not come again
    const int failure = CatchError([&] { scanner_.Scan(GetRequest(), [&] { Scan().Pause(0); }); });
    const auto file = ReadWholeFile(path);
    DeleteFile(path.c_str());
    if (failure) throw failure;
    // The sheet has gone through: without a page of it the scan isn't complete.
    TakeOver(file, error::PaperJam);
}

void QuailDriverC::TakeOver(const std::optional<std::string>& file, int withoutPage) {
    if (!file || !file->starts_with("BM")) throw withoutPage;
    if (const auto header = HeaderOf(*file)) {
        BitmapInfo(*header).Dump(1);
        if (header->biWidth <= 0 || header->biHeight == 0) throw error::NoPage;  // nothing was scanned
    }
    const auto page = ReadDib({reinterpret_cast<const std::uint8_t*>(file->data()), file->size()});
    if (!page) throw error::PaperJam;

    if (GetTagLong("DetectPageSize")) {
        page_ = CutToArea(*page, 0, 0, page->width, page->lines, false);
        return;
    }
    const auto dots = [&](int tag) { return static_cast<int>(GetTagLong(tag)); };
    const int top = dots(tag::YPosition), length = dots(tag::ImageLength);
    const Extent<int> limits = GetAxisLimits(Vertical);
    const bool endsWithPaper = GetTagLong("DetectPageLength") && top + length + limits.step >= limits.maximum;
    page_ =
        CutToArea(*page, dots(tag::XPosition), top, dots(tag::ImageWidth),
                  endsWithPaper ? std::max(page->lines - top, 1) : length, IsSwitchedOn("BlackBackground"));
}

void QuailDriverC::SendWindowTags() {
    PutPageTags();
    PutTag(tag::ImageWidth, page_.width);
    PutTag(tag::ImageLength, page_.lines);
    PutTag(tag::SamplesPerPixel, page_.bits == 24 ? 3 : 1);
    PutTag(tag::BitsPerSample, page_.bits == 24 ? 8 : page_.bits);
}

void QuailDriverC::DevReadNext(SDKMsgPtr& data) {
    data = std::move(page_.data);
    throw error::EndOfData;
}

// The bitmap file is the page. It comes once, until somebody has found the feeder empty.
std::unique_ptr<DevHooks> QuailDriverC::MakeSimulatedPages() {
    struct Pages final : DevHooks {
        explicit Pages(QuailDriverC& driver) : driver(driver) {}
        bool DevPaperReady() override { return std::exchange(hasSheet, true) && GetKeyState(VK_SHIFT) >= 0; }
        void DevStartWindow() override {
            if (!DevPaperReady()) throw error::NoPage;
            hasSheet = false;
            driver.TakeOver(ReadWholeFile(BitmapPath()), error::NoPage);
        }
        void SendWindowTags() override { driver.SendWindowTags(); }
        void DevReadNext(SDKMsgPtr& data) override {
            if (GetKeyState(VK_CONTROL) < 0) throw error::PaperJam;  // to see what happens then
            driver.DevReadNext(data);
        }
        QuailDriverC& driver;
        bool hasSheet = true;
    };
    return std::make_unique<Pages>(*this);
}
