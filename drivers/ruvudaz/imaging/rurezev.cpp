/*
 * Makes black and white of grey pages with a library that works on a thread of its own. Process
 * takes the page's settings, MakeBlackAndWhite divides the page into one or two bands, and for
 * each band the settings are packed into words and a new Worker is started. Worker and library
 * share one request: `command` says what to do and reports failure, while the events `go` and
 * `done` pass the turn between them.
 */
#include "drivers/ruvudaz/imaging/rurezev.h"

#include <algorithm>
#include <vector>

#include "platform/system/processes.h"
#include "platform/system/sync.h"

namespace {

// The library's thread. Whatever happens, it is told to finish and waited for.
class Worker {
  public:
    // The thread keeps using the request, so the request and the buffers it points to must outlive
    // the worker.
    Worker(const OptionalLibrary& library, RureZevRequest& request) : request_(request) {
        request.command = RureZevRequest::Starting;
        auto* start = library.Find<decltype(Tarvick)>("Tarvick");
        const HANDLE thread = start ? start(&request) : noWorker;
        if (thread == noWorker) throw error::ProcessingNotStarted;
        // A handle of its own lets the worker wait for the thread whatever becomes of the
        // library's handle.
        DuplicateHandle(GetCurrentProcess(), thread, GetCurrentProcess(), &thread_, 0, TRUE,
                        DUPLICATE_SAME_ACCESS);
    }
    ~Worker() {
        // The command has to be written before the event wakes the thread that reads it.
        request_.command = RureZevRequest::Finish;
        SetEvent(request_.go);
        // Until the thread has ended, it may still touch the caller's request and band. This wait
        // also protects them when ProcessBand throws.
        WaitForSingleObject(thread_, INFINITE);
        CloseHandle(thread_);
    }
    Worker(const Worker&) = delete;
    Worker& operator=(const Worker&) = delete;

    void ProcessBand() {
        request_.command = RureZevRequest::ProcessBand;
        // Reset before `go` is set: afterwards, it could wipe out the answer of a quick thread,
        // and without it an old signal would end the wait at once.
        ResetEvent(request_.done);
        SetEvent(request_.go);
        const HANDLE ends[] = {request_.done, thread_};  // a thread that is gone won't be done
        if (WaitForMultipleObjects(2, ends, FALSE, INFINITE) != WAIT_OBJECT_0 ||
            request_.command & RureZevRequest::Failed)
            throw error::ProcessingFailed;
    }

  private:
    RureZevRequest& request_;
    HANDLE thread_ = 0;
};

}  // namespace

// ---- Parameters

DWORD RureZevParameters::FilterWord() const {
    const auto& value = *this;
    constexpr DWORD average3x3 = 0x02330000, average3x5 = 0x02350000, emphasis3x3 = 0x01330000;
    constexpr DWORD filters[] = {0, average3x3, average3x5, emphasis3x3};
    // Mode 10 has a fixed filter. Modes 4 and 6 to 9 choose by Emphasis, so 3 gives emphasis3x3; a
    // value outside the table, or another mode, gives none.
    if (value[Mode] == 10) return average3x3;
    const bool hasFilter = value[Mode] == 4 || (value[Mode] >= 6 && value[Mode] <= 9);
    return hasFilter && value[Emphasis] >= 0 && value[Emphasis] < std::ssize(filters)
               ? filters[value[Emphasis]]
               : 0;
}

DWORD RureZevParameters::ModeWord() const {
    const auto& value = *this;
    // The mask keeps a setting that is too large from spilling into the neighbouring fields.
    const auto bits = [&](Parameter parameter, DWORD mask, int place) {
        return (static_cast<DWORD>(value[parameter]) & mask) << place;
    };
    // Counts the other way round: 100 becomes 156, and 0 becomes 256, of which the mask leaves 0.
    const DWORD brightness = static_cast<DWORD>(256 - value[Brightness]) & 0xFF;
    // Brightness takes bits 0 to 7, Contrast 8 to 15 and Outline 16 to 22. Mode 8 with Brightness
    // 128, Contrast 5 and Outline 0 makes 0x90000580.
    const DWORD tone = bits(Contrast, 0xFF, 8) | brightness;
    const DWORD halftone = bits(Outline, 0x7F, 16) | tone;
    switch (value[Mode]) {
        case 4: return brightness;
        case 5:
            return 0x10000000 | bits(Gradation, 3, 8) | bits(Tracking, 7, 0) |
                   (value[Filter] == 0 ? 0x1000 : 0);
        case 6: return 0x20000000 | tone;
        case 7: return 0x80000000 | bits(Halftone, 7, 24) | halftone;
        case 8: return 0x90000000 | halftone;
        case 9: return 0xA0000000 | bits(ImageType, 1, 23) | halftone;
        case 10: return 0x20001AAD;
        default: return 0;
    }
}

// Who takes out large specks takes out the smaller ones, too.
DWORD RureZevParameters::OptionsWord() const {
    const auto& value = *this;
    if (value[Mode] != 5) return 0;
    // The highest of bits 2 to 4 that is set brings in those below it, down to bit 1: 4 becomes 6,
    // 8 becomes 0xE and 0x10 becomes 0x1E.
    DWORD patches = static_cast<DWORD>(value[Patch]) & 0xFFFF;
    if (patches & 0x10)
        patches |= 0xE;
    else if (patches & 8)
        patches |= 6;
    else if (patches & 4)
        patches |= 2;
    return (value[Smoothing] == 0 ? 0x10000 : value[Smoothing] == 1 ? 0x20000 : 0) | patches;
}

// ---- Pages

void RureZevStage::Process(WholePage page) {
    // A page without a note gets the settings of the page before it, or at first the
    // constructor's.
    parameters_ = page.TakeNote<RureZevParameters>().value_or(parameters_);
    const PageImage grey = JoinPieces(std::move(page.data), page[tag::ImageWidth], page[tag::ImageLength], 8);
    Deliver(std::move(page), MakeBlackAndWhite(grey));
}

PageImage RureZevStage::MakeBlackAndWhite(const PageImage& grey) const {
    constexpr int mostLines = 32767;  // that the libraries take at once
    // The width is cut to whole bytes, but is never less than one: 1003 dots become 1000, and 5
    // become 8.
    PageImage result(std::max(grey.width / 8, 1) * 8, grey.lines, 1);
    if (grey.lines == 0) return result;
    // Two halves keep to the limit for up to 65534 lines; 40001 lines are divided into 20000 and
    // 20001.
    const int first = grey.lines <= mostLines ? grey.lines : grey.lines / 2;
    ProcessBand(grey, 0, first, result);
    if (first < grey.lines) ProcessBand(grey, first, grey.lines - first, result);
    return result;
}

const OptionalLibrary& RureZevStage::Library() const {
    constexpr LONG advanced = 10;
    return parameters_[RureZevParameters::Mode] == advanced ? libraries_.advancedThreshold
                                                            : libraries_.imageProcessing;
}

void RureZevStage::ProcessBand(const PageImage& grey, int first, int lines, const PageImage& result) const {
    // The library's lines are padded to 32 bits, so 1000 dots take 128 bytes.
    const std::size_t line = (static_cast<std::size_t>(grey.width) + 31) / 32 * 4;
    std::vector<BYTE> band(line * static_cast<std::size_t>(lines));
    RureZevRequest request{.kind = kind_,
                           .filter = parameters_.FilterWord(),
                           .mode = parameters_.ModeWord(),
                           .options = parameters_.OptionsWord(),
                           .width = static_cast<DWORD>(grey.width),
                           .lines = static_cast<DWORD>(lines),
                           .input = grey.Row(first),
                           .output = band.data()};
    // The temporary worker is destroyed at the end of this statement, so the thread has finished
    // before the band is read.
    Worker(Library(), request).ProcessBand();
    for (int y = 0; y < lines; ++y)
        std::copy_n(&band[line * static_cast<std::size_t>(y)], result.rowBytes, result.Row(first + y));
}
