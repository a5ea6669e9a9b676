// "scan_n.dll": scans pages for the data source, finishes them and hands them over as bitmap, as file or strip by strip.
#include <algorithm>
#include <cstring>
#include <functional>
#include <numeric>
#include <optional>
#include <sstream>

#include "imaging/dib.h"
#include "platform/system/errors.h"
#include "platform/system/memory.h"
#include "platform/system/sync.h"
#include "platform/system/time.h"
#include "platform/system/writable.h"
#include "twain/page_steps.h"
#include "twain/scanner_modules/engine_of_source.h"
#include "twain/scanner_modules/negative_film.h"
#include "twain/scanner_modules/progress_window.h"
#include "twain/twain.h"

namespace twain {
namespace {

// Carries a Result code out of any depth of a scan. Answer turns it into the plain number that the
// source gets. With EngineFault the code is 0 and says nothing more: the reason then stands in
// state.engineStatus until TakeScanError fetches it.
struct Failed {
    int result;
};

std::optional<Engine> driver;  // the same one that the scanner module has opened
ScanState state;
// Filled by ScanAhead, which marks it with isScanned, or by CvMemXfer when a page starts. It's
// emptied when the page is taken or its last strip has gone.
Pixels waiting;  // the page that is being handed over in parts, or will be
// Read by OpenCMatch and copied into a page's settings by ScanPage, and only if that page has
// colorMatch set.
ColourMix matching = sameColours;
NegativeFilm film;

// Turns an engine's FALSE into an exception and notes the engine's status first, before another
// command can change it. `driver` must have been created. If it holds no usable engine, the status
// is 1.
void Expect(BOOL isDone) {
    if (isDone) return;
    state.hasFailed = true;
    state.engineStatus = *driver ? driver->Status() : 1;
    throw Failed{EngineFault};
}

// ---- The scanner

BYTE MethodOf(int paperSource) {
    // FeederOther and unknown numbers count as feeder, which agrees with IsOfFeeder.
    switch (paperSource) {
        case Glass: return engine::Glass;
        case Film:
        case Negative: return engine::Film;
        case FeederBothSides:
        case BothSides: return engine::BothSides;
        default: return engine::Feeder;
    }
}

// Setting the parameters is itself the test: it's repeated every half second until the engine
// accepts them. Only a lamp that warms up is waited for. Any other status ends the scan at once,
// and after 60 seconds so does this one.
void WaitForLamp(const EngineScanParam& parameters, ProgressWindow& progress) {
    constexpr DWORD longest = 60'000;  // milliseconds
    for (const Deadline deadline(longest); !driver->SetScanParameter(&parameters); Sleep(500)) {
        state.engineStatus = driver->Status();
        // Assigned both ways, so that a cancel in the next lines isn't taken for a fault of the
        // engine.
        state.hasFailed = state.engineStatus != engine::ScannerIsWarmingUp || deadline.Passed();
        if (state.hasFailed) throw Failed{EngineFault};
        if (!progress.Show(0, 1)) throw Failed{Cancelled};
    }
}

using ToneTables = std::array<ToneTable, 3>;  // of red, green and blue, or three times the same

// Each level stands for itself: 0 gives 0, 255 gives 255.
ToneTables PlainTones() {
    ToneTable table;
    std::iota(table.begin(), table.end(), BYTE{0});
    return {table, table, table};
}

// PageType and ImageType count differently (Colour is 3, ColourPage is 4), so one can't be cast to
// the other. For black and white 100 means a gamma of 1.
int UsualGammaOfPage(int type) {
    switch (type) {
        case LineArtPage:
        case HalftonePage: return 100;
        case GreyPage:
        case Grey4Page:
        case Grey16Page: return UsualGammaOf(Grey);
        default: return UsualGammaOf(Colour);
    }
}

// Black and white is decided by the scanner where it can, else when the page has its size.
ToneTables TonesOfLineArt(const ScanSettings& page, int scannedMode) {
    ToneTables tables = PlainTones();
    // In any other mode the levels must arrive unchanged, because the limit is applied to them
    // later.
    if (scannedMode != engine::LineArt) return tables;
    // With a threshold of 128, level 127 becomes 0 and level 128 becomes 255.
    for (ToneTable& table : tables)
        for (BYTE& level : table) level = level >= page.threshold ? 255 : 0;
    return tables;
}

// One colour's light is seen with that colour's tones.
ToneTables TonesOf(const ScanSettings& page, const EngineScanParam& parameters) {
    if (page.type == LineArtPage) return TonesOfLineArt(page, parameters.ScanMode);
    const bool isColour = parameters.BitsPerPixel == 24;
    ToneTables tables;
    // ToneTableOf counts red from 1, hence i + 1. With one sample per pixel all three tables are
    // the same, those of the filter: filter 2 gives three times the tones of green, filter 0 those
    // of all colours.
    for (std::size_t i = 0; i < tables.size(); ++i)
        tables[i] = ToneTableOf(page.tones, isColour ? i + 1 : static_cast<std::size_t>(page.filter),
                                UsualGammaOfPage(page.type));
    return tables;
}

// Channels 0 and 1 get the first table, 2 the second and 3 the third. For pages of one colour the
// three are equal, so it doesn't matter which channel the engine reads.
void SendTones(const ToneTables& tables) {
    for (int channel = 0; channel <= 3; ++channel)  // of one colour, engines differ in which one they use
        Expect(driver->SetGammaTable(tables[static_cast<std::size_t>(std::max(channel - 1, 0))].data(),
                                     channel, 256));
}

// The tones are those of the picture, not of the film.
void DevelopFilm(const ToneTables& tables, int samples, Pixels& pixels) {
    // The order counts: the tables apply to the positive, so they can't come before it. With 3
    // samples, byte 7 is a green one (7 % 3 = 1). The count runs on over the ends of rows, so a
    // row must hold whole pixels without padding.
    film.MakePositive(pixels, samples);
    const auto step = static_cast<std::size_t>(samples);
    for (std::size_t i = 0; i < pixels.size(); ++i) pixels[i] = tables[i % step][pixels[i]];
}

// Both sides come from one scan: the engine keeps the back.
void EndScan(bool isWhole) {
    // Worked out before isOn changes: only the front of a sheet has a back behind it. After a
    // whole front isOn becomes true, after the back false again.
    const bool hasBack = state.scansBothSides && !state.isOn;
    const BOOL isStopped = driver->StopScan();
    if (!isWhole && hasBack) driver->StopScan();  // nobody wants it any more
    state.isOn = isWhole && hasBack;
    // Checked last, when isOn is already right. After a broken scan the answer is ignored, so that
    // the first error remains the one that is told.
    if (isWhole) Expect(isStopped);
}

// Reads 64 lines at a time, so a cancel takes effect between two blocks. A page of 150 lines comes
// as 64, 64 and 22. The buffer has scanByte bytes per line without gaps.
Pixels ReadPage(const ScanSettings& page, ProgressWindow& progress) {
    constexpr int linesAtOnce = 64;
    Pixels pixels(static_cast<std::size_t>(page.scanByte) * static_cast<std::size_t>(page.scanLine));
    for (int line = 0; line < page.scanLine; line += linesAtOnce) {
        const int lines = std::min(linesAtOnce, page.scanLine - line);
        BYTE unused = 0;
        Expect(driver->ReadScan(
            &unused, pixels.data() + static_cast<std::size_t>(line) * static_cast<std::size_t>(page.scanByte),
            static_cast<DWORD>(lines * page.scanByte)));
        if (!progress.Show(line + lines, page.scanLine)) {
            // ScanPage still calls EndScan(false) after this, which stops the scan and drops a
            // back.
            driver->DoCancel();
            throw Failed{Cancelled};
        }
    }
    return pixels;
}

// The scanner may have been unplugged, or switched off and on.
void ExpectPaper(const ScanSettings& page) {
    // A failed question leads to one new start of the scanner and a second question; if that fails
    // too, it's a fault. Glass and film are asked as well, but for them a missing sheet is no
    // error.
    BYTE hasPaper = 0;
    if (!driver->GetADFStatus(&hasPaper)) {
        Expect(driver->InitializeScanner());
        Expect(driver->GetADFStatus(&hasPaper));
    }
    if (!hasPaper && IsOfFeeder(page.source)) throw Failed{NoPaper};
}

// Counts three bytes per pixel whatever the kind of page. 10200 x 13200 pixels make 403,920,000
// bytes and pass; 20400 x 26400 make 1,615,680,000 and don't. The first factor is widened so that
// the product can't overflow an int.
void ExpectMemory(const ScanSettings& page) {
    constexpr std::int64_t most = std::int64_t{1} << 30;  // bytes: bitmaps count them in 32 bits
    if (std::int64_t{page.realPixel} * page.realLine * 3 > most) throw Failed{NoMemory};
}

// What the source leaves to this module.
void Complete(EngineScanParam& parameters, const ScanSettings& page) {
    // Works on ScanPage's own copy, so the source's parameters stay as they were. Exposures go
    // from tenths of a percent to whole percent, and the rest is cut off: 1257 becomes 125.
    parameters.ScanMethod = MethodOf(page.source);
    parameters.ExtScanParam |= engine::ext::Calibrates | engine::ext::IsExtended;
    const auto [red, green, blue] = page.exposures;
    parameters.RExposure = red / 10;
    parameters.GExposure = green / 10;
    parameters.BExposure = blue / 10;
}

// Its user may have enough while a command runs, too. A scanner that is well has the time to end it. Without the window
// nobody can tell, and the application waits.
class WhileWaiting {
  public:
    explicit WhileWaiting(ProgressWindow& progress) {
        // Must be set before the engine gets GoesOn, which uses it without a check.
        progress_ = &progress;
        driver->AskWhileWaiting(&GoesOn);
    }
    ~WhileWaiting() { driver->AskWhileWaiting(nullptr); }
    WhileWaiting(const WhileWaiting&) = delete;
    WhileWaiting& operator=(const WhileWaiting&) = delete;

  private:
    // FALSE gives the command up. After a cancel it still has until 3 seconds from its start;
    // without a window it has 12, and with a window and no cancel there is no limit here.
    static BOOL GoesOn(DWORD waited) {
        constexpr DWORD longest = 3000, longestUnseen = 12'000;  // milliseconds
        if (!progress_->IsThere()) return waited < longestUnseen;
        return !progress_->IsCancelled() || waited < longest;
    }
    // Static because GoesOn is a plain function and gets only the time. So only one WhileWaiting
    // may exist at a time.
    static inline ProgressWindow* progress_ = nullptr;
};

// Parameters go to the engine before the tones, and both before StartScan. scansBothSides must be
// set before EndScan, which decides by it whether a back waits.
Pixels ScanPage(ScanSettings& page, EngineScanParam parameters, ProgressWindow& progress) {
    ExpectPaper(page);
    Complete(parameters, page);
    state.scansBothSides = parameters.ScanMethod == engine::BothSides;
    WaitForLamp(parameters, progress);
    const ToneTables tones = TonesOf(page, parameters);
    const bool isNegative = page.source == Negative;
    // A negative is scanned with plain tones, so that the film is developed from unchanged levels.
    // Its real tones follow in DevelopFilm.
    SendTones(isNegative ? PlainTones() : tones);
    Pixels pixels;
    try {
        Expect(driver->StartScan());
        pixels = ReadPage(page, progress);
    } catch (...) {
        EndScan(false);
        throw;
    }
    // Stands outside the try block: if it throws, the scan isn't ended a second time.
    EndScan(true);
    // Bytes per pixel: 7650 / 2550 makes 3 for colour, 2550 / 2550 makes 1 for grey.
    if (isNegative) DevelopFilm(tones, page.scanByte / page.scanPixel, pixels);
    if (page.colorMatch) page.matching = matching;
    return FinishPage(page, std::move(pixels));
}

Pixels ScanPage(ScanSettings& page, const EngineScanParam& parameters) {
    // The address of a variable of this module leads to the module's own folder.
    const std::string privateFile = FileBeside(&state, "ostrel32.ini");
    state.hasFailed = false;
    // The engine is chosen at the first scan and kept. A changed entry in the file counts only
    // once the module is loaded anew.
    if (!driver) driver.emplace(EngineOfSource(privateFile).c_str());
    Expect(static_cast<bool>(*driver));
    ExpectMemory(page);
    ProgressWindow progress(page.indicator != 0, privateFile);
    // Declared after the window, so it goes first, and the engine can't ask a window that no
    // longer exists.
    const WhileWaiting asks(progress);
    try {
        return ScanPage(page, parameters, progress);
    } catch (const Failed&) {
        // A command given up after a cancel comes back as an engine fault. Here it becomes
        // Cancelled, and TakeScanError then has nothing to tell.
        if (!progress.IsCancelled()) throw;
        state.hasFailed = false;
        throw Failed{Cancelled};
    }
}

// ---- Bitmaps

// Who counts white as 0 sees the same page: a bitmap tells what its numbers mean, and those of colours are fixed.
Pixels MakeBitmap(const ScanSettings& page, const Pixels& pixels, bool isFile) {
    constexpr std::size_t fileHeader = 14, header = 40;
    const PixelRows rows{pixels.data(), static_cast<std::size_t>(page.realByte), page.realPixel,
                         page.realLine, page.bitsPixel};
    Pixels bitmap = PackDib(rows, page.xResolution, isFile);
    const std::span behindHeader = std::span(bitmap).subspan(header + (isFile ? fileHeader : 0));
    // Above 8 bits there is no colour table: the pixels follow the header at once and are inverted
    // themselves, 200 to 55.
    if (page.bitsPixel > 8) {
        if (page.invert) std::ranges::transform(behindHeader, behindHeader.begin(), std::bit_not());
        return bitmap;
    }
    // The table has 2, 16 or 256 entries for 1, 4 or 8 bits.
    const std::span colours(reinterpret_cast<RGBQUAD*>(behindHeader.data()),
                            std::size_t{1} << page.bitsPixel);
    if (page.type != PalettePage) {
        // Only the table is turned round, the pixels stay: number 0 now means white and the
        // highest one black.
        if (page.invert) std::ranges::reverse(colours);
        return bitmap;
    }
    for (std::size_t i = 0; i < colours.size(); ++i) {
        const auto [red, green, blue] = PaletteColour(static_cast<int>(i));
        colours[i] = {blue, green, red, 0};
    }
    return bitmap;
}

// Nothing here frees the block. CreateDIB passes the handle on, unlocked, and it then belongs to
// the caller.
HGLOBAL ToMemory(const Pixels& bitmap) {
    const HGLOBAL handle = GlobalAlloc(GMEM_MOVEABLE, bitmap.size());
    void* const memory = handle ? GlobalLock(handle) : nullptr;
    if (!memory) throw Failed{NoMemory};
    std::memcpy(memory, bitmap.data(), bitmap.size());
    GlobalUnlock(handle);
    return handle;
}

// An older page of that name stays until the new one is whole.
void ToFile(const Pixels& bitmap, const std::string& name) {
    if (WriteChosenFile(name, {reinterpret_cast<const char*>(bitmap.data()), bitmap.size()})) return;
    // The error must be read directly after the write, before another call replaces it.
    throw Failed{GetLastError() == ERROR_DISK_FULL ? DiskFull : CantWrite};
}

// Stands around work that the source calls, so that neither Failed nor a lack of memory leaves the
// module as an exception. Other exceptions pass through.
template <typename Work>
int Answer(Work work) {
    try {
        return work();
    } catch (const Failed& failed) {
        return failed.result;
    } catch (const std::bad_alloc&) {
        return NoMemory;
    }
}

// ---- What the source calls

int ScanAhead(ScanSettings* page, const EngineScanParam* parameters) {
    return Answer([&] {
        waiting = ScanPage(*page, *parameters);
        // Set only once the page is there. If the scan throws, nothing is marked as waiting.
        page->isScanned = 1;
        return int{Done};
    });
}

Pixels NextPage(ScanSettings& page, const EngineScanParam& parameters) {
    // Flag and page are taken together, so a page scanned ahead is handed out once. The parameters
    // count only when nothing waits.
    return std::exchange(page.isScanned, 0) ? std::exchange(waiting, {}) : ScanPage(page, parameters);
}

int CreateDIB(HWND, HGLOBAL* bitmap, const char* name, ScanSettings* page, const EngineScanParam* parameters,
              int isFile) {
    return Answer([&] {
        // Tested before the scan, so that no sheet is drawn in for a file that can't be written.
        if (isFile && !CanWriteFile(name)) return int{CantWrite};
        const Pixels pixels = NextPage(*page, *parameters);
        const Pixels made = MakeBitmap(*page, pixels, isFile != 0);
        isFile ? ToFile(made, name) : void(*bitmap = ToMemory(made));
        return int{Done};
    });
}

// All of red, then green, then blue.
Pixels ApartByColour(const Pixels& pixels) {
    // With 4 pixels, the second one (bytes 3, 4 and 5) goes to 1, 5 and 9. The whole buffer is
    // read as triples, so rows mustn't be padded.
    Pixels planes(pixels.size());
    const std::size_t size = pixels.size() / 3;
    for (std::size_t i = 0; i < size; ++i)
        for (std::size_t colour = 0; colour < 3; ++colour) planes[colour * size + i] = pixels[3 * i + colour];
    return planes;
}

// Called once per strip. currentLine 0 fetches the page, and later calls go on from where the last
// one ended. It isn't set back here after the last strip, so it must be 0 again before the next
// page.
int CvMemXfer(HWND, TW_IMAGEMEMXFER* strip, ScanSettings* page, const EngineScanParam* parameters, int) {
    return Answer([&] {
        const int planes = page->planar && page->bitsPixel == 24 ? 3 : 1;
        if (page->currentLine == 0) {
            waiting = NextPage(*page, *parameters);
            if (planes > 1) waiting = ApartByColour(waiting);
        }
        const auto row = static_cast<std::size_t>(page->realByte / planes);
        const int line = page->currentLine % page->realLine;  // of a plane, where a strip ends
        const int lines = std::min(page->realLine - line, static_cast<int>(strip->Memory.Length / row));
        // The application's memory doesn't hold even one row.
        if (lines == 0) return int{NoMemory};
        const std::size_t size = row * static_cast<std::size_t>(lines);
        // The place in the buffer comes from currentLine, but YOffset below from the line within
        // the plane.
        std::memcpy(strip->Memory.TheMem, waiting.data() + row * static_cast<std::size_t>(page->currentLine),
                    size);
        strip->Compression = TWCP_NONE;
        strip->BytesPerRow = static_cast<TW_UINT32>(row);
        strip->Columns = static_cast<TW_UINT32>(page->realPixel);
        strip->Rows = static_cast<TW_UINT32>(lines);
        strip->XOffset = 0;
        strip->YOffset = static_cast<TW_UINT32>(line);
        strip->BytesWritten = static_cast<TW_UINT32>(size);
        page->currentLine += lines;
        if (page->currentLine < page->realLine * planes) return int{Done};
        waiting = {};
        // This answer comes with data: the strip just filled is the last one.
        return int{LastStrip};
    });
}

// Nobody wants the back that waits.
int LeaveSheet() {
    // isOn is true only after a whole front, so the engine exists here. Without a waiting back
    // nothing is sent to it.
    if (state.isOn) driver->StopScan();
    state.isOn = false;
    return 1;
}

// Gives a copy. The module that asks must be built with the same ScanState.
ScanState GetScanState() {
    return state;
}

// Why the last page didn't come; it's told once. 0: it did.
int TakeScanError() {
    // Only engine faults are told here. NoPaper, NoMemory and Cancelled are already complete as
    // results and give 0.
    return std::exchange(state.hasFailed, false) ? state.engineStatus : 0;
}

// Before pages are scanned with these settings: how colours of this scanner are matched stands in cmatch.ini.
int OpenCMatch(HWND, const ScanSettings* settings) {
    constexpr const char* colours[] = {"Red", "Green", "Blue"};
    const std::string file = FileBeside(&matching, "cmatch.ini");
    // Starts afresh, so that nothing of another model remains.
    matching = sameColours;
    for (std::size_t i = 0; i < matching.size(); ++i) {
        const std::string usual = ReadIniText("Standard", colours[i], "", file.c_str());
        // The model's own section goes first, then "Standard", and without either the colour stays
        // as it is. "90 10 0" under Red makes red of 90 percent red and 10 percent green; "90 10"
        // is incomplete and leaves 100, 0, 0.
        std::istringstream text(ReadIniText(settings->model, colours[i], usual.c_str(), file.c_str()));
        ColourMix::value_type parts;
        if (text >> parts[0] >> parts[1] >> parts[2]) matching[i] = parts;
    }
    return 1;
}

// ---- Negative film, which the source looks at before

int SetExposureSteps(int blues, int greens, int reds, const WORD* blue, const WORD* green, const WORD* red) {
    // The caller names blue first, but the film counts red as 0. Each number must fit its own
    // array.
    film.SetSteps(0, {red, static_cast<std::size_t>(reds)});
    film.SetSteps(1, {green, static_cast<std::size_t>(greens)});
    film.SetSteps(2, {blue, static_cast<std::size_t>(blues)});
    return 1;
}

int BeginExposing(WORD* red, WORD* green, WORD* blue) {
    const Exposures exposures = film.Begin();
    *red = exposures[0];
    *green = exposures[1];
    *blue = exposures[2];
    return 1;
}

// Below 0: the exposures have changed.
int LookAtFilm(const BYTE* pixels, int width, int lines, int left, int top, int partWidth, int partLines,
               WORD* red, WORD* green, WORD* blue, BYTE bits, int) {
    // Cut off at the right and lower edge: from 10, a part 100 wide in a picture of 80 ends at 80.
    const RECT part{left, top, std::min(left + partWidth, width), std::min(top + partLines, lines)};
    // Answers 0, as for a finished measurement, and leaves the exposures alone.
    if (bits != 8 || left < 0 || top < 0) return 0;
    // The exposures go both ways: in with those used for this look, out with those for the next.
    Exposures exposures{*red, *green, *blue};
    const bool isReady = film.Measure(pixels, width, part, exposures);
    *red = exposures[0];
    *green = exposures[1];
    *blue = exposures[2];
    return isReady ? 0 : -1;
}

}  // namespace
}  // namespace twain

using namespace twain;

BOOL DllMain(HINSTANCE, DWORD reason, void*) {
    // Lets go of the engine that has been kept since the first scan.
    if (reason == DLL_PROCESS_DETACH) driver.reset();
    return TRUE;
}

// Callers find functions by these names alone, so a changed signature must be changed on their
// side too. The three for film have other names outside than in here.
ExportTable ModuleExports() {
    return {
        {"CvMemXfer", CvMemXfer},
        {"CreateDIB", CreateDIB},
        {"ScanAhead", ScanAhead},
        {"OpenCMatch", OpenCMatch},
        {"Negative_SetExposureTable", SetExposureSteps},
        {"Negative_GetExposure", BeginExposing},
        {"Negative_Input", LookAtFilm},
        {scanStateName, GetScanState},
        {"TakeScanError", TakeScanError},
        {"LeaveSheet", LeaveSheet},
    };
}
