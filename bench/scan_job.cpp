// A stack of letters from the scanner through the scan engine into files, beside the codecs alone on the same
// pages. `times_codecs` should be at most 1.25 on a computer that does nothing else: while pages are
// compressed and written, the next ones are scanned.
//
// And a folder of photographs, which must be decoded first. `work_times_codecs` counts the work of all processors
// together and should be at most 1.5: the rest is what the pages' way through the runtime costs.
#include <benchmark/benchmark.h>

#include <chrono>
#include <ctime>
#include <stdexcept>

#include "platform/com/events.h"
#include "platform/com/objects.h"
#include "platform/system/files.h"
#include "platform/system/ini.h"
#include "platform/system/module.h"
#include "platform/system/paths.h"
#include "platform/system/registry.h"
#include "platform/system/sync.h"
#include "platform/window/message.h"
#include "runtime/lw1.h"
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

    void Prepare() {
        Sleep(300);  // the driver remembers for a moment that there was no paper
        fs::remove_all(output_);
        fs::create_directory(output_);
        Computer::Get().scanner->TakePaperOut();
        Computer::Get().scanner->PutPaper("letter*" + std::to_string(pages));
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
    bool HasAllPages() const { return arrived_ == pages; }

  private:
    const ApartmentScope apartment_;
    const fs::path output_ = Computer::Get().folder / "pages";
    ComPtr<IWkEngine> engine_;
    EventConnection events_;
    int arrived_ = 0;
    bool hasEnded_ = false;
};

ResultWord Swallow(void*, UINT, WPARAM, LPARAM) {
    return 0;
}

// The engine's converters, fed with the same page from memory again and again.
class Codecs {
  public:
    explicit Codecs(bool isColor)
        : format_{{tag::SamplesPerPixel, isColor ? 3 : 1},
                  {tag::BitsPerSample, isColor ? 8 : 1},
                  {tag::PhotometricInterpretation, isColor ? 2 : 0},
                  {tag::Compression, 1}} {
        sim::Window window;
        window.xResolution = window.yResolution = 200;
        window.width = 17 * sim::unitsPerInch / 2;
        window.length = 11 * sim::unitsPerInch;
        if (isColor) window.kind = sim::ImageKind::Colour;
        picture_ = sim::TakePicture(sim::ReadStack("letter").front(), sim::SheetSide::Front, window);
        format_.insert(format_.end(),
                       {{tag::ImageWidth, picture_->width}, {tag::ImageLength, picture_->rows}});
        LW1_OpenModule(0, Swallow, &end_);
        LW1_OpenPipe(isColor ? "BGR2RGB|RAS2JPG" : "RAS2RUN|RUN2G4", &end_, &pipe_);
    }
    ~Codecs() {
        LW1_ClosePipe(&pipe_);
        LW1_CloseModule(&end_);
    }

    void Run() {
        for (int page = 0; page < pages; ++page) {
            ModuleRecord next;
            pipe_.Send(message::BeginDocument, 0, &next);
            for (const auto& [tag, value] : format_) pipe_.Send(message::SetLong, tag, LPARAM{value});
            for (std::size_t at = 0; at < picture_->data.size(); at += block_.size()) {
                const std::size_t size = std::min(block_.size(), picture_->data.size() - at);
                std::copy_n(&picture_->data[at], size, block_.data());
                pipe_.Send(message::ReadData, size, block_.data());
            }
            pipe_.Send(message::EndData);
            pipe_.Send(message::EndDocument);
        }
    }

  private:
    std::vector<std::pair<int, LONG>> format_;
    decltype(sim::TakePicture({}, {}, {})) picture_;
    ModuleRecord end_, pipe_;
    std::vector<BYTE> block_ = std::vector<BYTE>(8192);
};

template <typename Work>
double Seconds(const Work& work) {
    const auto start = std::chrono::steady_clock::now();
    work();
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

// ---- A folder of photographs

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

    Application application;
    Photograph photograph;
    double job = 0, codecsAlone = 0;
    for (auto _ : state) {
        application.Prepare();
        const std::clock_t start = std::clock();
        for (int page = 0; page < pages; ++page) {
            PlainJpeg::Decode(file, photograph);
            benchmark::DoNotOptimize(PlainJpeg::Encode(photograph));
        }
        const std::clock_t scan = std::clock();
        state.SetIterationTime(Seconds([&] { application.Scan(); }));
        if (!application.HasAllPages()) state.SkipWithError("pages are missing");
        codecsAlone += static_cast<double>(scan - start);
        job += static_cast<double>(std::clock() - scan);
    }
    state.counters["codecs_ms"] =
        1000 * codecsAlone / CLOCKS_PER_SEC / static_cast<double>(state.iterations());
    state.counters["work_times_codecs"] = job / codecsAlone;
}
BENCHMARK(FolderOfPhotographs)->Unit(benchmark::kMillisecond)->UseManualTime()->Iterations(3);

// ---- A stack of letters

void WholeJob(benchmark::State& state) {
    const bool isColor = state.range(0) == 24;
    Computer::Get();
    UseDriver("TESTDRIVER");
    ChooseKind(isColor);
    Application application;
    Codecs codecs(isColor);
    double job = 0, codecsAlone = 0;
    for (auto _ : state) {
        application.Prepare();
        codecsAlone += Seconds([&] { codecs.Run(); });
        const double seconds = Seconds([&] { application.Scan(); });
        if (!application.HasAllPages()) state.SkipWithError("pages are missing");
        state.SetIterationTime(seconds);
        job += seconds;
    }
    state.counters["codecs_ms"] = 1000 * codecsAlone / static_cast<double>(state.iterations());
    state.counters["times_codecs"] = job / codecsAlone;
}
BENCHMARK(WholeJob)
    ->ArgName("bits")
    ->Arg(1)
    ->Arg(24)
    ->Unit(benchmark::kMillisecond)
    ->UseManualTime()
    ->Iterations(5);

}  // namespace
