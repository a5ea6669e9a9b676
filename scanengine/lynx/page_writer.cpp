/*
 * Writes scanned pages to files through pipes of converter modules, several pages at a time.
 * PageWriter::Write starts a task for each page and queues its future. A task waits for the one
 * before it once its own file is done, so results come in the order of the pages and the last one
 * speaks for the whole batch. The tasks don't touch the queue, which has no lock; the stock of
 * used pages, which they refill and NewPage empties, is guarded by lock_.
 */
#include "scanengine/lynx/page_writer.h"

#include <algorithm>
#include <chrono>
#include <mutex>
#include <optional>

#include "platform/system/debug.h"
#include "platform/system/files.h"
#include "platform/system/optional_library.h"
#include "platform/system/paths.h"
#include "platform/system/resources.h"

namespace {

constexpr LONG writerPages = 0x30000;  // each page makes its file anew
constexpr LONG writerFormat = 0x10002;

constexpr struct {
    LONG bits;
    LONG samples;
    const char* converters;
    const char* text;
} compressions[] = {
    {1, 1, "|RAS2RUN|RUN2G4", "Black and white using TIFF-G4 compression"},
    {8, 3, "|BGR2RGB|RAS2JPG", "Color using JPEG compression"},
    {4, 1, "|QELINV|RAS2JPG", "Grayscale using JPEG compression"},
    {8, 1, "|QELINV|RAS2JPG", "Grayscale using JPEG compression"},
};

// Pages are stored upright: few viewers follow the tag that says otherwise. Nothing: the page stays raw.
std::optional<std::string> ChooseConverters(const PageImage& image, bool compresses) {
    const std::string turn = compresses && image.Tag(tag::Orientation) > 1 ? "|QELROT,1" : "";
    constexpr LONG palette = 3;
    const LONG bits = image.Tag(tag::BitsPerSample), samples = image.Tag(tag::SamplesPerPixel);
    // Has to come before the table: a palette page with 8 bits and one sample would match the last
    // row there and become a grey JPEG.
    if (compresses && image.Tag(tag::PhotometricInterpretation) == palette) return turn + "|RAS2ZIP";
    for (const auto& row : compressions) {
        if (!compresses || row.bits != bits || row.samples != samples) continue;
        OutputDebugString(row.text);
        // A page that is compressed already gets no converter, not even the turn. The empty string
        // isn't the same as nothing, which would have WritePage offer the file to the imaging
        // library.
        return image.Tag(tag::Compression) > compression::None ? "" : turn + row.converters;
    }
    OutputDebugString("Using raw compression");
    return std::nullopt;
}

// The user may have a library that compresses raw pages. It makes a file of its own first, and takes a page at a time.
void OfferToImagingLibrary(const std::string& fileName) {
    static const char* const begin = MAKEINTRESOURCE(5);
    static const char* const save = MAKEINTRESOURCE(11);
    static const char* const end = MAKEINTRESOURCE(4);
    static std::mutex isBusy;
    const std::lock_guard guard(isBusy);
    static const OptionalLibrary library("snbd13cm.dll", {begin, save, end});
    if (!library) return;
    constexpr int format = 0x28;
    char made[MAX_PATH] = "";
    const int file = library.Find<int(char*)>(begin)(made);
    if (file >= 0 &&
        library.Find<int(int, const char*, int)>(save)(file, SystemPath(fileName).c_str(), format) > 0) {
        library.Find<int(int)>(end)(file);
        DeleteFile(made);
    } else if (*made) {
        MoveFile(made, fileName.c_str());
    }
}

// How many pages of this size may wait in memory.
std::size_t PagesAtOnce(std::size_t size) {
    constexpr std::size_t memory = 256 << 20, most = 8;
    // Pages of 100 MB may wait in twos, small ones in eights, and one of 300 MB still gets its
    // turn alone. The inner max keeps a size of 0 from dividing by zero.
    return std::clamp<std::size_t>(memory / std::max<std::size_t>(size, 1), 1, most);
}

}  // namespace

LONG PageImage::Tag(int tag) const {
    // Stays 0 when the call stores nothing, so a page without an orientation isn't turned.
    LONG value = 0;
    LW1_GetPageTag(handle_, tag, &value);
    return value;
}

std::size_t PageImage::Size() const {
    const BYTE* data = nullptr;
    std::size_t size = 0;
    LW1_GetPageData(handle_, &data, &size);
    return size;
}

ResultWord WritePage(const PageImage& image, const std::string& fileName, bool compresses) {
    ModuleRecord writer, pipe;
    ResultWord result = LW1_OpenModule(0, "QELFPACK", &writer);
    if (result < 0) return result;
    writer.Send(message::SetLong, tag::WriterPages, LPARAM{writerPages});
    writer.Send(message::SetLong, tag::WriterFormat, LPARAM{writerFormat});
    writer.Send(message::SetText, tag::PageFile, ExactPath(fileName).c_str());
    const auto converters = ChooseConverters(image, compresses);
    // A black and white page that lies on its side gives "FROMQELM|QELROT,1|RAS2RUN|RUN2G4".
    const std::string modules = "FROMQELM" + converters.value_or("");
    result = LW1_OpenPipe(modules.c_str(), &writer, &pipe);
    if (result >= 0) result = LW1_LinkModule(&pipe, 0, LPARAM{image.Handle()});
    BYTE buffer[0x8000];
    if (result >= 0) result = LW1_RunModule(&pipe, buffer, sizeof(buffer));
    // Reached after a failed step, too; the pipe goes before the writer it was opened with.
    LW1_ClosePipe(&pipe);
    LW1_CloseModule(&writer);
    if (result >= 0 && !converters) OfferToImagingLibrary(fileName);
    return result;
}

std::unique_ptr<PageImage> PageWriter::NewPage() {
    const std::lock_guard guard(lock_);
    if (written_.empty()) return std::make_unique<PageImage>();
    auto page = std::move(written_.back());
    written_.pop_back();
    page->Clear();
    return page;
}

std::shared_future<ResultWord> PageWriter::Write(std::unique_ptr<PageImage> image,
                                                 const std::string& fileName) {
    // Taken before the loop below, which may empty the queue: the new page must still learn how
    // the last one ended.
    const auto before = pages_.empty() ? std::shared_future<ResultWord>() : pages_.back();
    // A failure that leaves the queue here isn't lost, since the pages behind it have taken it
    // over.
    for (; pages_.size() >= PagesAtOnce(image->Size()); pages_.pop_front()) pages_.front().wait();
    return pages_.emplace_back(
        std::async(std::launch::async, [this, before, fileName, image = std::move(image)]() mutable {
            const ResultWord result = WritePage(*image, fileName, compresses_);
            {
                const std::lock_guard guard(lock_);
                written_.push_back(std::move(image));
            }
            // Waits only now, with the page handed back for use again, so that pages are
            // compressed side by side. If page 2 has failed, page 3 deletes its own finished file
            // and passes on page 2's result.
            const ResultWord earlier = before.valid() ? before.get() : 0;
            if (earlier < 0 && result >= 0) DeleteFile(fileName.c_str());
            return earlier < 0 ? earlier : result;
        }));
}

bool PageWriter::HasFailed() const {
    return std::ranges::any_of(pages_, [](const auto& page) {
        // Waiting for no time keeps a scan from being held up; get is called when the result is
        // there.
        return page.wait_for(std::chrono::seconds(0)) == std::future_status::ready && page.get() < 0;
    });
}

ResultWord PageWriter::Finish() const {
    // May be called repeatedly, as a shared future keeps its result. The destructor needs the
    // wait: tasks still running would use members that are gone.
    return pages_.empty() ? 0 : pages_.back().get();
}
