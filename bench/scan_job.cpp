// 50 pages through the scan engine into files, beside what libtiff and libjpeg alone need for them on one core:
// "ours/theirs" should be at most 0.25 for a stack of letters, from the scanner on, and 0.3 for a folder of photographs,
// which must be decoded first. "work/theirs" hardly moves with what else the computer does: a change shows there first.
// All threads together do 1.5 times the work of the codecs in colour and 0.8 times in black and white, so the goal needs six
// idle cores for colour, three else.
//
// "MB_after" is the most memory that a job of so many pages has taken: it mustn't grow with them.
#include <fstream>
#include <stdexcept>

#include "bench/in_turns.h"
#include "platform/com/events.h"
#include "platform/com/objects.h"
#include "platform/system/files.h"
#include "platform/system/ini.h"
#include "platform/system/module.h"
#include "platform/system/paths.h"
#include "platform/system/registry.h"
#include "platform/system/sync.h"
#include "platform/window/message.h"
#include "runtime/testing/scan_host.h"
#include "scanengine/interfaces.h"
#include "sim/simulator.h"
#include "sim/testing/own_computer.h"

#include <jpeglib.h>

namespace {

namespace fs = std::filesystem;

constexpr int pages = 50;
constexpr char settings[] = "setscan.ini", scannerSettings[] = "testdriver-TS-20";

struct Computer : OwnComputer {
    Computer() {
        for (const char* module : {"lynx", "wkfiles"})
            FindExport<HRESULT()>(LoadLibrary(module), "DllRegisterServer")();
        WritePrivateProfileString(scannerSettings, "PageSize", "Letter - 8.5 x 11 in", settings);
        scanner =
            sim::AddScanner("TS-20", {{"Connection", "SCSI 2"}, {"Product", "TS-20"}, {"Paper", "letter"}});
        scanner->TakePaperOut();
    }

    static Computer& Get() {
        static Computer computer;
        return computer;
    }

    void PutLetters(int sheets) const {
        Sleep(300);  // the driver remembers for a moment that there was no paper
        scanner->TakePaperOut();
        scanner->PutPaper("letter*" + std::to_string(sheets));
    }

    std::shared_ptr<sim::Scanner> scanner;
};

void UseDriver(const char* name) {
    WriteRegistryText(HKEY_CURRENT_USER, "Software\\Orrinlatt\\OSKA", "Scanner", name);
}

void ChooseKind(bool isColor) {
    WritePrivateProfileString(scannerSettings, "SamplesPerPixel", isColor ? "3" : "1", settings);
    WritePrivateProfileString(scannerSettings, "BitsPerSample", isColor ? "8" : "1", settings);
    WritePrivateProfileString(scannerSettings, "PhotoMetric", isColor ? "2" : "0", settings);
}

// A capture application that counts its pages.
class Application {
  public:
    Application() {
        CreateObject("lynx.WkEngine", engine_);
        engine_->put_OutputDirectory(BStr(SystemPath(output_.string())));
        Variant source;
        engine_->GetProperty(BStr("PAPERSOURCE"), source.Out());  // loads the driver
        events_ = EventConnection(engine_.Get(), engineEvents,
                                  MakeListener(engineEvents, [this](DISPID event, auto given) {
                                      if (event == ScanError) throw std::runtime_error(given[0].Text());
                                      arrived_ += event == PageReady;
                                      hasEnded_ = event == ScanEnds;
                                  }));
    }

    void Prepare(int sheets = pages) {
        fs::remove_all(output_);
        fs::create_directory(output_);
        Computer::Get().PutLetters(sheets);
        arrived_ = 0;
        hasEnded_ = false;
    }

    void Scan() {
        engine_->Scan(nullptr, nullptr);
        while (!hasEnded_) {
            MSG message;
            MsgWaitForMultipleObjects(0, nullptr, FALSE, 1000, QS_ALLINPUT);
            while (PeekMessage(&message, 0, 0, 0, PM_REMOVE)) DispatchMessage(&message);
        }
    }
    bool HasAllPages(int sheets = pages) const { return arrived_ == sheets; }

  private:
    const ApartmentScope apartment_;
    const fs::path output_ = Computer::Get().folder / "pages";
    ComPtr<IWkEngine> engine_;
    EventConnection events_;
    int arrived_ = 0;
    bool hasEnded_ = false;
};

// ---- Memory over a long stack: comes first, since pages leave memory behind that the kernel may take back

// The most that the program has had since the last question.
double PeakMegabytes() {
    double kilobytes = 0;
    std::ifstream status("/proc/self/status");
    for (std::string word; status >> word;)
        if (word == "VmHWM:") status >> kilobytes;
    std::ofstream("/proc/self/clear_refs") << 5;
    return kilobytes / 1024;
}

void Memory(benchmark::State& state) {
    Computer::Get();
    UseDriver("TESTDRIVER");
    ChooseKind(state.range(0) == 24);
    Application application;
    for (auto _ : state) {
        for (const int sheets : {pages, 10 * pages}) {
            application.Prepare(sheets);
            PeakMegabytes();
            application.Scan();
            if (!application.HasAllPages(sheets)) state.SkipWithError("pages are missing");
            state.counters["MB_after_" + std::to_string(sheets)] = PeakMegabytes();
        }
    }
}
BENCHMARK(Memory)->ArgName("bits")->Arg(1)->Arg(24)->Unit(benchmark::kMillisecond)->Iterations(1);

// ---- What any program would need for the same pages: libtiff and libjpeg alone, on one core

struct Photograph {
    JDIMENSION width = 0;
    JDIMENSION length = 0;
    std::vector<BYTE> rows;
};

// Through libjpeg's plain interface; its errors end the program.
class PlainJpeg {
  public:
    static std::vector<BYTE> Encode(const Photograph& photograph) {
        jpeg_compress_struct codec;
        jpeg_error_mgr errors;
        codec.err = jpeg_std_error(&errors);
        jpeg_create_compress(&codec);
        BYTE* coded = nullptr;
        unsigned long size = 0;
        jpeg_mem_dest(&codec, &coded, &size);
        codec.image_width = photograph.width;
        codec.image_height = photograph.length;
        codec.input_components = 3;
        codec.in_color_space = JCS_RGB;
        jpeg_set_defaults(&codec);
        jpeg_set_quality(&codec, 80, TRUE);
        jpeg_start_compress(&codec, TRUE);
        while (codec.next_scanline < codec.image_height) {
            JSAMPROW row =
                const_cast<BYTE*>(&photograph.rows[std::size_t{3} * photograph.width * codec.next_scanline]);
            jpeg_write_scanlines(&codec, &row, 1);
        }
        jpeg_finish_compress(&codec);
        jpeg_destroy_compress(&codec);
        const std::vector<BYTE> file(coded, coded + size);
        std::free(coded);
        return file;
    }

    static void Decode(const std::vector<BYTE>& file, Photograph& photograph) {
        jpeg_decompress_struct codec;
        jpeg_error_mgr errors;
        codec.err = jpeg_std_error(&errors);
        jpeg_create_decompress(&codec);
        jpeg_mem_src(&codec, file.data(), file.size());
        jpeg_read_header(&codec, TRUE);
        jpeg_start_decompress(&codec);
        photograph.width = codec.output_width;
        photograph.length = codec.output_height;
        photograph.rows.resize(std::size_t{3} * codec.output_width * codec.output_height);
        while (codec.output_scanline < codec.output_height) {
            JSAMPROW row = &photograph.rows[std::size_t{3} * photograph.width * codec.output_scanline];
            jpeg_read_scanlines(&codec, &row, 1);
        }
        jpeg_finish_decompress(&codec);
        jpeg_destroy_decompress(&codec);
    }
};

void PlainGroup4(const sim::Picture& picture) {
    const std::unique_ptr<TIFF, decltype(&TIFFClose)> file(TIFFOpen("/dev/null", "w"), TIFFClose);
    TIFFSetField(file.get(), TIFFTAG_IMAGEWIDTH, picture.width);
    TIFFSetField(file.get(), TIFFTAG_IMAGELENGTH, picture.rows);
    TIFFSetField(file.get(), TIFFTAG_ROWSPERSTRIP, picture.rows);
    TIFFSetField(file.get(), TIFFTAG_COMPRESSION, COMPRESSION_CCITTFAX4);
    TIFFSetField(file.get(), TIFFTAG_PHOTOMETRIC, PHOTOMETRIC_MINISWHITE);
    TIFFWriteEncodedStrip(file.get(), 0, const_cast<BYTE*>(picture.data.data()),
                          static_cast<tmsize_t>(picture.data.size()));
}

// Letters as the scanner delivers them.
void CodeLetters(bool isColor) {
    sim::Window window;
    window.xResolution = window.yResolution = 200;
    window.width = 17 * sim::unitsPerInch / 2;
    window.length = 11 * sim::unitsPerInch;
    if (isColor) window.kind = sim::ImageKind::Colour;
    const auto picture = sim::TakePicture(sim::ReadStack("letter").front(), sim::SheetSide::Front, window);
    const Photograph rows{static_cast<JDIMENSION>(picture->width),
                          static_cast<JDIMENSION>(picture->rows),
                          {picture->data.begin(), picture->data.end()}};
    for (int page = 0; page < pages; ++page) {
        if (isColor)
            benchmark::DoNotOptimize(PlainJpeg::Encode(rows));
        else
            PlainGroup4(*picture);
    }
}

void TimeJob(benchmark::State& state, const std::function<void()>& codecsAlone) {
    Application application;
    InTurns(
        state,
        [&] {
            application.Scan();
            if (!application.HasAllPages()) state.SkipWithError("pages are missing");
        },
        codecsAlone, [&] { application.Prepare(); });
}

// ---- A folder of photographs

std::vector<BYTE> TakePhotograph() {
    sim::Window window;
    window.xResolution = window.yResolution = 300;
    window.width = 17 * sim::unitsPerInch / 2;
    window.length = 11 * sim::unitsPerInch;
    window.kind = sim::ImageKind::Colour;
    const auto picture = sim::TakePicture(sim::ReadStack("photo").front(), sim::SheetSide::Front, window);
    return PlainJpeg::Encode({static_cast<JDIMENSION>(picture->width),
                              static_cast<JDIMENSION>(picture->rows),
                              {picture->data.begin(), picture->data.end()}});
}

void FolderOfPhotographs(benchmark::State& state) {
    const fs::path folder = Computer::Get().folder / "photographs";
    const std::vector<BYTE> file = TakePhotograph();
    fs::create_directory(folder);
    for (int page = 0; page < pages; ++page)
        WriteWholeFile((folder / (std::to_string(page) + ".jpg")).string(),
                       {reinterpret_cast<const char*>(file.data()), file.size()});
    UseDriver("SPARROW");
    WritePrivateProfileString("SPARROW", "Tag 1813", "0", settings);
    WritePrivateProfileString("SPARROW", "Tag 1814", folder.c_str(), settings);

    Photograph photograph;
    TimeJob(state, [&] {
        for (int page = 0; page < pages; ++page) {
            PlainJpeg::Decode(file, photograph);
            benchmark::DoNotOptimize(PlainJpeg::Encode(photograph));
        }
    });
}
BENCHMARK(FolderOfPhotographs)->Unit(benchmark::kMillisecond)->UseManualTime()->Iterations(8);

// ---- A stack of letters

void WholeJob(benchmark::State& state) {
    const bool isColor = state.range(0) == 24;
    Computer::Get();
    UseDriver("TESTDRIVER");
    ChooseKind(isColor);
    TimeJob(state, [&] { CodeLetters(isColor); });
}
BENCHMARK(WholeJob)
    ->ArgName("bits")
    ->Arg(1)
    ->Arg(24)
    ->Unit(benchmark::kMillisecond)
    ->UseManualTime()
    ->Iterations(10);

// The same letters from the driver into one buffer, and away: no job can be quicker than the simulated scanner.
void ScannerAlone(benchmark::State& state) {
    const bool isColor = state.range(0) == 24;
    Computer& computer = Computer::Get();
    ScanHost host("testdriver");
    host.Set(tag::SamplesPerPixel, isColor ? 3 : 1);
    host.Set(tag::BitsPerSample, isColor ? 8 : 1);
    host.Set(tag::PageSize, "Letter - 8.5 x 11 in");
    host.Set(tag::ScanAhead, 1);
    std::vector<BYTE> buffer(0x8000);
    InTurns(
        state,
        [&] {
            int arrived = 0;
            while (LW1_RunModule(&host.driver, buffer.data(), 0x8000) >= 0) ++arrived;
            if (arrived != pages) state.SkipWithError("pages are missing");
        },
        [&] { CodeLetters(isColor); }, [&] { computer.PutLetters(pages); });
}
BENCHMARK(ScannerAlone)
    ->ArgName("bits")
    ->Arg(1)
    ->Arg(24)
    ->Unit(benchmark::kMillisecond)
    ->UseManualTime()
    ->Iterations(10);

}  // namespace
