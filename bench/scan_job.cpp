// A stack of letters from the scanner through the scan engine into files, beside the codecs alone on the same
// pages. The whole job should take at most a quarter longer: while a page is compressed and written, the next
// one is scanned.
#include <benchmark/benchmark.h>

#include <cstdlib>
#include <filesystem>

#include "platform/com/events.h"
#include "platform/com/objects.h"
#include "platform/system/ini.h"
#include "platform/system/module.h"
#include "platform/system/paths.h"
#include "platform/system/registry.h"
#include "platform/system/sync.h"
#include "platform/window/message.h"
#include "runtime/lw1.h"
#include "scanengine/interfaces.h"
#include "sim/simulator.h"

namespace {

namespace fs = std::filesystem;

constexpr int pages = 50;
constexpr char settings[] = "setscan.ini", scannerSettings[] = "testdriver-TS-20";

// A computer of its own, with a simulated scanner.
struct Computer {
    Computer() {
        std::string name = fs::temp_directory_path() / "scan_job.XXXXXX";
        folder = mkdtemp(name.data());
        setenv("SCANNING_ROOT", (folder / "root").c_str(), 1);
        setenv("SCANNING_MODULES", (fs::read_symlink("/proc/self/exe").parent_path() / "../modules").c_str(),
               0);
        for (const char* module : {"lynx", "wkfiles"})
            FindExport<HRESULT()>(LoadLibrary(module), "DllRegisterServer")();
        WriteRegistryText(HKEY_CURRENT_USER, "Software\\Orrinlatt\\OSKA", "Scanner", "TESTDRIVER");
        WritePrivateProfileString(scannerSettings, "PageSize", "Letter - 8.5 x 11 in", settings);
        scanner =
            sim::AddScanner("TS-20", {{"Connection", "SCSI 2"}, {"Product", "TS-20"}, {"Paper", "letter"}});
        scanner->TakePaperOut();
    }
    ~Computer() { fs::remove_all(folder); }

    static Computer& Get() {
        static Computer computer;
        return computer;
    }

    fs::path folder;
    std::shared_ptr<sim::Scanner> scanner;
};

void ChooseKind(bool isColor) {
    WritePrivateProfileString(scannerSettings, "SamplesPerPixel", isColor ? "3" : "1", settings);
    WritePrivateProfileString(scannerSettings, "BitsPerSample", isColor ? "8" : "1", settings);
    WritePrivateProfileString(scannerSettings, "PhotoMetric", isColor ? "2" : "0", settings);
}

void WholeJob(benchmark::State& state) {
    Computer& computer = Computer::Get();
    ChooseKind(state.range(0) == 24);

    const ApartmentScope apartment;
    ComPtr<IWkEngine> engine;
    CreateObject("lynx.WkEngine", engine);
    const fs::path output = computer.folder / "pages";
    engine->put_OutputDirectory(BStr(SystemPath(output.string())));
    int arrived = 0;
    bool hasEnded = false;
    const EventConnection events(engine.Get(), engineEvents,
                                 MakeListener(engineEvents, [&](DISPID event, auto arguments) {
                                     if (event == ScanError) state.SkipWithError(arguments[0].Text().c_str());
                                     arrived += event == PageReady;
                                     hasEnded = event == ScanEnds;
                                 }));
    for (auto _ : state) {
        state.PauseTiming();
        Sleep(300);  // the driver remembers for a moment that there was no paper
        fs::remove_all(output);
        fs::create_directory(output);
        computer.scanner->PutPaper("letter*" + std::to_string(pages));
        arrived = 0;
        hasEnded = false;
        state.ResumeTiming();
        engine->Scan(nullptr, nullptr);
        while (!hasEnded) {
            MSG message;
            MsgWaitForMultipleObjects(0, nullptr, FALSE, 1000, QS_ALLINPUT);
            while (PeekMessage(&message, 0, 0, 0, PM_REMOVE)) DispatchMessage(&message);
        }
        if (arrived != pages) state.SkipWithError("pages are missing");
    }
}

ResultWord Swallow(void*, UINT, WPARAM, LPARAM) {
    return 0;
}

void ScannerAlone(benchmark::State& state) {
    Computer& computer = Computer::Get();
    ChooseKind(state.range(0) == 24);
    ModuleRecord driver, end;
    LW1_OpenModule(0, Swallow, &end);
    LW1_OpenModule(0, "TESTDRIVER", &driver);
    LW1_LinkModule(&driver, 0, LPARAM{0});
    driver.Send(message::ReadSettings, 0, settings);
    driver.Send(message::SetLong, tag::ScanAhead, LPARAM{1});
    driver.Send(message::SetOutput, reinterpret_cast<WPARAM>(&end));
    std::vector<BYTE> block(8192);
    for (auto _ : state) {
        state.PauseTiming();
        Sleep(300);
        computer.scanner->PutPaper("letter*" + std::to_string(pages));
        state.ResumeTiming();
        for (int page = 0; page < pages; ++page) {
            if (LW1_RunModule(&driver, block.data(), 8192) < 0) state.SkipWithError("a page is missing");
        }
    }
    LW1_CloseModule(&driver);
    LW1_CloseModule(&end);
}

void CodecsAlone(benchmark::State& state) {
    Computer::Get();
    const bool isColor = state.range(0) == 24;
    sim::Window window;
    window.xResolution = window.yResolution = 200;
    window.width = 17 * sim::unitsPerInch / 2;
    window.length = 11 * sim::unitsPerInch;
    if (isColor) window.kind = sim::ImageKind::Colour;
    const auto picture = sim::TakePicture(sim::ReadStack("letter").front(), sim::SheetSide::Front, window);
    ModuleRecord end, codecs;
    LW1_OpenModule(0, Swallow, &end);
    LW1_OpenPipe(isColor ? "BGR2RGB|RAS2JPG" : "RAS2RUN|RUN2G4", &end, &codecs);
    const std::pair<int, LONG> format[] = {
        {tag::ImageWidth, picture->width},
        {tag::ImageLength, picture->rows},
        {tag::SamplesPerPixel, isColor ? 3 : 1},
        {tag::BitsPerSample, isColor ? 8 : 1},
        {tag::PhotometricInterpretation, isColor ? 2 : 0},
        {tag::Compression, 1},
    };
    std::vector<BYTE> block(8192);
    for (auto _ : state) {
        for (int page = 0; page < pages; ++page) {
            ModuleRecord next;
            codecs.Send(message::BeginDocument, 0, &next);
            for (const auto& [tag, value] : format) codecs.Send(message::SetLong, tag, LPARAM{value});
            for (std::size_t at = 0; at < picture->data.size(); at += block.size()) {
                const std::size_t size = std::min(block.size(), picture->data.size() - at);
                std::copy_n(&picture->data[at], size, block.data());
                codecs.Send(message::ReadData, size, block.data());
            }
            codecs.Send(message::EndData);
            codecs.Send(message::EndDocument);
        }
    }
    LW1_ClosePipe(&codecs);
    LW1_CloseModule(&end);
}

#define COMPARE(job) \
    BENCHMARK(job)->ArgName("bits")->Arg(1)->Arg(24)->Unit(benchmark::kMillisecond)->UseRealTime()
COMPARE(WholeJob);
COMPARE(CodecsAlone);
COMPARE(ScannerAlone);

}  // namespace
