/*
 * Drives the engines through their exported functions against simulated scanners, and compares the
 * pages with what sim::Photograph makes of the same sheet. The fixture adds a scanner for each
 * entry of models and leaves it unplugged. Start plugs one in and loads its engine, Scan takes a
 * page from SetScanParameter to StopScan, and TearDown looks for complaints of the scanner before
 * it unplugs it. Scanners, registry, settings files and the test clock outlive a single test, so
 * whoever changes them has to put them back.
 */
#include "engines/engine_api.h"

#include <gmock/gmock.h>

#include <bit>
#include <cstring>
#include <filesystem>
#include <numeric>
#include <span>
#include <thread>

#include "engines/common/ability.h"
#include "engines/common/raw_data.h"
#include "platform/system/files.h"
#include "platform/system/ini.h"
#include "platform/system/paths.h"
#include "platform/system/registry.h"
#include "platform/system/sync.h"
#include "platform/system/time.h"
#include "sim/profiles/corvane.h"
#include "sim/simulator.h"
#include "sim/testing/photograph.h"

namespace {

using sim::ImageKind;
using sim::SheetSide;
using testing::IsEmpty;
using Bytes = std::vector<std::uint8_t>;

// They are known from the start, and switched off.
struct Model {
    const char* name;
    const char* engine;
    std::map<std::string, std::string> settings;
    int threshold = 128;  // of black and white
    int refusal = 119;    // of a window, as the engine tells it
};
// The order counts: tests pick models by index, statuses in TellWhatWentWrongAndGoOn has its rows
// in the same order, and subspan(2) stands for the two engines behind shrew, which has no
// DoCancel.
const Model models[] = {
    {"s15", "shrew.dll", {{"Profile", "shrew"}, {"Product", "OSTREL s15"}, {"Connection", "SCSI 0-2"}}},
    {"s83", "shrew.dll", {{"Profile", "shrew"}, {"Product", "OSTREL s83"}, {"Connection", "SCSI 0-5"}}},
    {"BRYONY",
     "F1872.dll",
     {{"Profile", "tenrec"}, {"Connection", "USB F001:0843"}, {"WarmUp", "100"}},
     70,
     123},
    {"KF655E",
     "dormouse.dll",
     {{"Profile", "dormouse"}, {"Connection", "USB F002:0655"}, {"WarmUp", "100"}},
     128,
     151},
};

class Engines : public testing::Test {
  protected:
    // The scanner of another maker stays plugged in during all tests, so a search has to pass it
    // by. The models are unplugged at once, and Start brings back the one that a test wants.
    static void SetUpTestSuite() {
        sim::AddScanner("of another maker", {{"Connection", "SCSI 0-1"}});
        for (const Model& model : models) {
            auto settings = model.settings;
            // insert leaves a "Glass" alone that a model's own settings may have.
            settings.insert({"Glass", "form"});
            sim::AddScanner(model.name, settings)->Unplug();
        }
    }
    // Complaints needs the scanner, so it's asked before Leave lets go of it. The clock is put
    // back here also for tests that end early or leave it fast.
    void TearDown() override {
        if (scanner) {
            EXPECT_THAT(Complaints(), IsEmpty());
        }
        Leave();
        testclock::Restore();
    }

    // Brings a scanner that earlier tests may have used into a known state: switched off and on,
    // plugged in, and with exactly three sheets, for which the old paper has to go first.
    void Start(const Model& model) {
        Leave();
        scanner = sim::FindScanner(model.name);
        scanner->PowerCycle();
        scanner->PlugIn();
        scanner->TakePaperOut();
        scanner->PutPaper("form*3");
        Load(model);
    }
    // Plays a new program: the old engine is unloaded before the next is loaded. A failed ASSERT
    // leaves only this function, not the test that has called it.
    void Load(const Model& model) {
        engine.reset();
        engine.emplace(model.engine);
        ASSERT_TRUE(*engine) << model.engine;
        ASSERT_TRUE(engine->InitializeDriver()) << engine->Status();
        ASSERT_TRUE(engine->InitializeScanner()) << engine->Status();
        EngineAbilityEx ability;
        ASSERT_TRUE(engine->GetScannerAbilityEx(&ability)) << engine->Status();
    }
    // Works without an engine or a scanner, too, so Start can call it first. The engine says
    // goodbye while its scanner is still plugged in.
    void Leave() {
        if (engine) engine->TerminateDriver();
        engine.reset();
        if (scanner) scanner->Unplug();
        scanner.reset();
    }

    using testing::Test::SetUp;
    // Repeats SetScanParameter as long as the lamp is the reason for its failure; another error
    // ends the loop and fails the test. A success doesn't reset `status`, so after some waiting it
    // still holds ScannerIsWarmingUp, which is therefore as good as 0.
    void SetUp(const EngineScanParam& page) {  // while the lamp warms up
        int status = 0;
        while (!engine->SetScanParameter(&page) && (status = engine->Status()) == engine::ScannerIsWarmingUp)
            Sleep(20);
        EXPECT_TRUE(status == 0 || status == engine::ScannerIsWarmingUp) << status;
    }

    // Reads the page in small pieces, seven lines unless the test wants otherwise, so that the
    // engine has to keep what is left of its own larger reads between two calls. After a failure
    // the rest of the page stays 0, and StopScan is called all the same.
    Bytes Scan(const EngineScanParam& page, std::size_t linesAtOnce = 7) {
        SetUp(page);
        EXPECT_TRUE(engine->StartScan()) << engine->Status();
        // Lines end at whole bytes: 148 dots of one bit take (148 + 7) / 8 = 19.
        const std::size_t line = (std::size_t{page.PixelNum} * page.BitsPerPixel + 7) / 8;
        Bytes data(line * page.LineNum);
        const std::size_t atOnce = line * linesAtOnce;
        for (std::size_t done = 0; done < data.size(); done += atOnce) {
            BYTE status = 1;
            // The last piece may be shorter: of 450 lines, 64 pieces of seven leave two.
            const auto size = static_cast<DWORD>(std::min(atOnce, data.size() - done));
            if (!engine->ReadScan(&status, data.data() + done, size)) {
                ADD_FAILURE() << engine->Status() << " after " << done;
                break;
            }
        }
        EXPECT_TRUE(engine->StopScan()) << engine->Status();
        return data;
    }

    static constexpr int tooCoarse = 37;  // dots per inch, with which a test provokes the scanners
    // What the scanner has objected to, without the objections to the resolution that
    // RefuseWhatTheyCantScan asks for on purpose.
    std::vector<std::string> Complaints() const {
        std::vector<std::string> complaints = scanner->Complaints();
        std::erase_if(complaints, [](const std::string& text) {
            return text.find("resolution is " + std::to_string(tooCoarse)) != std::string::npos;
        });
        return complaints;
    }

    std::shared_ptr<sim::Scanner> scanner;
    std::optional<Engine> engine;
};

// A part of 4 by 3 inches, away from the edges, so that a wrong offset shows. At 150 dots per inch
// it has 1200 * 150 / 300 = 600 dots in each of 450 lines. Calibrates is set because one engine
// evens out its sensor only on demand.
EngineScanParam Page(ImageKind kind, BYTE method, int resolution) {
    EngineScanParam page;
    page.Left = 150;
    page.Top = 75;
    page.Width = 1200;
    page.Length = 900;
    page.PixelNum = static_cast<WORD>(page.Width * resolution / 300);
    page.LineNum = static_cast<WORD>(page.Length * resolution / 300);
    page.ScanMethod = method;
    page.ExtScanParam = engine::ext::Calibrates;
    page.ScanMode = kind == ImageKind::Colour ? engine::ColourByLine
                    : kind == ImageKind::Grey ? engine::Grey
                                              : engine::LineArt;
    page.BitsPerPixel = kind == ImageKind::Colour ? 24 : kind == ImageKind::Grey ? 8 : 1;
    return page;
}

// What a camera over the paper would see, which goes through the middle of the feeder.
constexpr int feederWidth = 2630 * 4;

// The picture that a faultless scan would give. Its measures are four times as fine as the page's:
// a left edge of 150 becomes 600. On the glass no paper width is passed, as the sheet doesn't lie
// in the middle there.
Bytes Photograph(const EngineScanParam& page, SheetSide side, ImageKind kind, int resolution,
                 int threshold = 128) {
    return sim::Photograph("form", side,
                           {.xResolution = resolution,
                            .yResolution = resolution,
                            .left = page.Left * 4,
                            .top = page.Top * 4,
                            .width = page.Width * 4,
                            .length = page.Length * 4,
                            .kind = kind,
                            .threshold = threshold},
                           page.ScanMethod == engine::Glass ? 0 : feederWidth)
        .data;
}

TEST_F(Engines, DeliverWhatACameraOverThePaperSees) {
    for (const Model& model : models) {
        Start(model);
        for (const BYTE method : {engine::Glass, engine::Feeder}) {
            for (const ImageKind kind : {ImageKind::Lineart, ImageKind::Grey, ImageKind::Colour}) {
                for (const int resolution : {150, 300}) {
                    SCOPED_TRACE(std::string(model.name) + ", method " + std::to_string(method) +
                                 ", image type " + std::to_string(static_cast<int>(kind)) + ", " +
                                 std::to_string(resolution) + " dpi");
                    // Six pages come from the feeder for each model, but Start has put in three
                    // sheets only.
                    if (method == engine::Feeder) scanner->PutPaper("form");
                    const EngineScanParam page = Page(kind, method, resolution);
                    EXPECT_TRUE(Scan(page) ==
                                Photograph(page, SheetSide::Front, kind, resolution, model.threshold));
                }
            }
        }
        // The next Start replaces `scanner`, so TearDown would see the complaints of the last
        // model alone.
        EXPECT_THAT(Complaints(), IsEmpty());
    }
}

TEST_F(Engines, GiveTheBackOfASheetBehindItsFront) {
    Start(models[0]);
    for (const int resolution : {100, 300}) {  // a large back waits in a file
        for (const ImageKind kind : {ImageKind::Lineart, ImageKind::Colour}) {
            EngineScanParam page = Page(kind, engine::BothSides, resolution);
            page.Left = page.Top = 0;
            page.Width = 2550;
            page.Length = 3300;
            page.PixelNum = static_cast<WORD>(page.Width * resolution / 300);
            page.LineNum = static_cast<WORD>(page.Length * resolution / 300);
            scanner->PutPaper("form");
            // A single sheet serves two calls of Scan: the first gives its front, the second, with
            // the same page, its back.
            EXPECT_TRUE(Scan(page) == Photograph(page, SheetSide::Front, kind, resolution)) << resolution;
            BYTE hasPaper = 0;
            // The back that waits counts as paper, or programs would stop their loop behind the
            // front.
            EXPECT_TRUE(engine->GetADFStatus(&hasPaper) && hasPaper);
            std::thread([&] {  // as applications do that fetch each page on one of its own
                EXPECT_TRUE(Scan(page) == Photograph(page, SheetSide::Back, kind, resolution)) << resolution;
            })
                .join();
            // The back was fetched on another thread; this call shows that the engine is no longer
            // held for that one.
            EXPECT_TRUE(engine->LampOn()) << engine->Status();
        }
    }
    EXPECT_FALSE(std::filesystem::exists(LinuxPath(TempFolder() + "\\RearPage.raw")));
}

TEST_F(Engines, ScanNoPageThatNobodyHasDescribed) {
    for (const Model& model : models) {
        Start(model);
        BYTE status = 0, data[8];
        // Engines may refuse in StartScan or only in ReadScan, and either will do. What counts is
        // that no data comes and that the reason is 151.
        EXPECT_FALSE(engine->StartScan() && engine->ReadScan(&status, data, sizeof(data))) << model.name;
        EXPECT_EQ(engine->Status(), 151);
        engine->StopScan();
    }
}

// Before the scan: nobody gets the page before, or memory that nobody has written.
TEST_F(Engines, RefuseWhatTheyCantScan) {
    for (const Model& model : models) {
        SCOPED_TRACE(model.name);
        Start(model);
        EngineScanParam page = Page(ImageKind::Colour, engine::Glass, 100);
        const Bytes colour = Scan(page);
        page.ScanMode = engine::Colour;
        // Colour and ColourByLine must give the same bytes.
        EXPECT_TRUE(Scan(page) == colour);

        // Status is asked right behind the call that fails, since it tells the last error and
        // clears it.
        const auto expectRefusal = [&](int status) {
            EXPECT_FALSE(engine->SetScanParameter(&page))
                << int{page.ScanMode} << ", " << int{page.BitsPerPixel};
            EXPECT_EQ(engine->Status(), status);
        };
        constexpr int wrongKind = 117;
        constexpr std::pair<BYTE, BYTE> wrong[] = {
            {engine::LineArt, 8}, {engine::Grey, 24}, {engine::Grey, 16}, {engine::ColourByLine, 8}, {5, 24}};
        // Each pair has a mode and a depth that don't fit together; the last has a mode beyond
        // ColourByLine, which is 4. The rest of the page is fine, so nothing else can cause the
        // 117.
        for (const auto& [mode, bits] : wrong) {
            page.ScanMode = mode;
            page.BitsPerPixel = bits;
            expectRefusal(wrongKind);
        }
        // A valid kind of page again, so that the resolution is the only thing wrong. The number
        // for it differs from engine to engine.
        page = Page(ImageKind::Lineart, engine::Glass, tooCoarse);  // which the scanner itself refuses
        expectRefusal(model.refusal);
    }
}

// Who ends or begins anew behind a front leaves the scanner to others, and nobody gets the back as his page.
TEST_F(Engines, ForgetTheBackThatNobodyFetches) {
    using Begin = const EngineFunction<BOOL()> Engine::*;
    // Three ways to drop a page, called through a pointer to member. Each gets a fresh start and
    // leaves a back unfetched, as only the front is scanned before.
    for (const Begin begin :
         {&Engine::TerminateDriver, &Engine::InitializeDriver, &Engine::InitializeScanner}) {
        Start(models[0]);
        Scan(Page(ImageKind::Grey, engine::BothSides, 150));
        EXPECT_TRUE(((*engine).*begin)());
        testclock::SetSpeed(20);
        // The lamp is switched on from another thread, which fails while the engine still belongs
        // to the one that scanned the front.
        std::thread([&] { EXPECT_TRUE(engine->LampOn()); }).join();
        testclock::SetSpeed(1);
        // One of the three calls has closed the driver, so both steps are done again for all of
        // them. The glass page that follows would show an old back at once.
        engine->InitializeDriver();
        engine->InitializeScanner();
        const EngineScanParam page = Page(ImageKind::Grey, engine::Glass, 100);
        EXPECT_TRUE(Scan(page) == Photograph(page, SheetSide::Front, ImageKind::Grey, 100));
    }
}

TEST_F(Engines, TakeTheSamePageInFinerUnitsAndWithOtherGains) {
    constexpr WORD isFine = 0x0040, setsGains = 0x0080;
    Start(models[2]);
    const EngineScanParam usual = Page(ImageKind::Grey, engine::Glass, 150);
    const Bytes plain = Scan(usual);
    EngineScanParam fine = usual;
    fine.ExtScanParam |= isFine;
    // Only the place and size are in finer units, eight to the old one: a width of 1200 becomes
    // 9600. The dots and lines stay as they are, so the page must come out the same.
    for (WORD* measure : {&fine.Left, &fine.Top, &fine.Width, &fine.Length})
        *measure = static_cast<WORD>(8 * *measure);
    EXPECT_TRUE(Scan(fine) == plain);

    EngineScanParam bright = usual;
    bright.ExtScanParam |= setsGains;
    // The numbers lie in bytes 0, 2 and 4 of `own`; the bytes between them stay 0.
    for (const std::size_t colour : {0, 1, 2}) bright.own[2 * colour] = 120;  // percent
    const Bytes brighter = Scan(bright);
    EXPECT_TRUE(brighter != plain);
    // Scanned twice, the page must not get brighter again: gains go by what the scanner found, not
    // by the last ones set.
    EXPECT_TRUE(Scan(bright) == brighter);
    Load(models[2]);  // the next program's pages are as before, too
    EXPECT_TRUE(Scan(usual) == plain);
    // The gains are in force already when the program ends without a scan, so ending has to undo
    // them, or the next program's page would differ from `plain`.
    SetUp(bright);  // for a page that isn't scanned then
    engine->TerminateDriver();
    Load(models[2]);
    EXPECT_TRUE(Scan(usual) == plain);

    // The flag says that the resolutions count, so their 0 must be refused rather than worked out
    // from dots and size.
    EngineScanParam none = usual;
    none.ExtScanParam |= engine::ext::HasResolutions;  // which are 0
    EXPECT_FALSE(engine->SetScanParameter(&none));
    EXPECT_EQ(engine->Status(), 151);
}

TEST_F(Engines, ForgetTheBackOfASheetThatJams) {
    Start(models[0]);
    EngineScanParam page = Page(ImageKind::Colour, engine::BothSides, 300);
    // At 300 dots per inch a line is one unit, so both get the same number.
    page.Length = page.LineNum = 3000;  // its back waits in a file
    scanner->FailPage(1, sim::Trouble::Jam);
    SetUp(page);
    Bytes data(std::size_t{3} * page.PixelNum * page.LineNum);
    BYTE status = 0;
    EXPECT_FALSE(engine->StartScan() &&
                 engine->ReadScan(&status, data.data(), static_cast<DWORD>(data.size())));
    engine->StopScan();
    // Asked only behind StopScan: the jam has to outlast the clearing up, and no later error may
    // take its place.
    EXPECT_EQ(engine->Status(), 103);
    EXPECT_FALSE(std::filesystem::exists(LinuxPath(TempFolder() + "\\RearPage.raw")));
    // If the engine still held the page, this call would hand out its data. One byte is enough to
    // tell.
    EXPECT_FALSE(engine->ReadScan(&status, data.data(), 1));  // that page is over
    scanner->PutPaper("form");
    // The first page after the jam must be a front. A back kept from the failed sheet would turn
    // up here and shift all pages behind it by one side.
    EXPECT_TRUE(Scan(page) == Photograph(page, SheetSide::Front, ImageKind::Colour, 300));
    EXPECT_TRUE(Scan(page) == Photograph(page, SheetSide::Back, ImageKind::Colour, 300));
}

// This scanner sees twice as many lines then as are wanted.
TEST_F(Engines, MakeGreyPagesSmallerWhereTheScannerCant) {
    Start(models[2]);
    // 300 dots in each of 225 lines. The photograph below has 150 lines per inch and so 450 of
    // them, which the engine has to join in pairs.
    const EngineScanParam page = Page(ImageKind::Grey, engine::Glass, 75);
    const Bytes data = Scan(page);
    const Bytes seen = sim::Photograph("form", SheetSide::Front,
                                       {.xResolution = 75,
                                        .yResolution = 150,
                                        .left = page.Left * 4,
                                        .top = page.Top * 4,
                                        .width = page.Width * 4,
                                        .length = page.Length * 4,
                                        .kind = ImageKind::Grey})
                           .data;
    ASSERT_EQ(data.size() * 2, seen.size());
    int furthest = 0;
    for (std::size_t i = 0; i < data.size(); ++i) {
        const std::size_t upper = i / page.PixelNum * 2 * page.PixelNum + i % page.PixelNum;
        furthest = std::max(furthest, std::abs(data[i] - (seen[upper] + seen[upper + page.PixelNum]) / 2));
    }
    // Means may be rounded up or down, so a difference of 1 is allowed.
    EXPECT_LE(furthest, 1);
}

TEST_F(Engines, MakePagesOfTheWantedSizeOfThoseThatTheScannerCan) {
    for (const Model& model : models) {
        SCOPED_TRACE(model.name);
        Start(model);
        // The finest resolution without enlarging, as the simulated models have it.
        const int highest = model.name == std::string_view("s15") ? 300 : 600;
        // One inch square, with twice as many dots as the scanner can see: 600 by 600 at 300 per
        // inch, or 1200 by 1200 at 600. No resolution is given, so the engine has to work it out
        // from these numbers.
        const auto page = [&](engine::ScanMode mode) {
            EngineScanParam large =
                Page(mode == engine::Grey ? ImageKind::Grey : ImageKind::Lineart, engine::Glass, 300);
            large.ScanMode = mode;
            large.Width = large.Length = 300;
            large.PixelNum = large.LineNum = static_cast<WORD>(2 * highest);
            return large;
        };
        const std::size_t width = page(engine::Grey).PixelNum;
        const Bytes grey = Scan(page(engine::Grey));
        const Bytes seen = Photograph(page(engine::Grey), SheetSide::Front, ImageKind::Grey, highest);
        // Twice the dots both ways make four times as many. The loop below reads `seen` by an
        // index taken from `grey`, so the test stops here if the sizes don't fit.
        ASSERT_EQ(grey.size(), 4 * seen.size());
        bool isLarger = true;
        for (std::size_t i = 0; i < grey.size(); ++i)
            isLarger &= grey[i] == seen[i / width / 2 * width / 2 + i % width / 2];
        EXPECT_TRUE(isLarger);

        const Bytes bits = Scan(page(engine::LineArt));
        bool isBlackWhereDark = true;
        // Eight dots share a byte, the first in the highest bit: dot 9 is bit 6 of byte 1. One
        // running index does for both pages only because 600 and 1200 are multiples of 8, so that
        // no line has spare bits at its end.
        for (std::size_t i = 0; i < grey.size(); ++i)
            isBlackWhereDark &= (bits[i / 8] >> (7 - i % 8) & 1) == (grey[i] < model.threshold) ||
                                grey[i] == 127;  // the middle of one engine
        EXPECT_TRUE(isBlackWhereDark);

        int black = 0;  // photographs get a pattern
        for (const std::uint8_t byte : Scan(page(engine::Halftone))) black += std::popcount(byte);
        // A pattern can't be compared dot by dot, but it should have as much black as the grey
        // page: a dot of 0 counts as 1, one of 51 as 0.8, one of 255 as nothing. The counts may
        // differ by a twentieth.
        const double darkness = std::accumulate(
            grey.begin(), grey.end(), 0.0, [](double sum, int dot) { return sum + (255 - dot) / 255.0; });
        EXPECT_NEAR(black, darkness, darkness / 20);
    }

    // One model has colours at 300 dots per inch only.
    Start(models[0]);
    WritePrivateProfileString("SCSI", "OSTREL s15", "NIN8Cyhf", "cvdrv.ini");
    const EngineScanParam small = Page(ImageKind::Colour, engine::Glass, 150);
    const Bytes data = Scan(small);
    // Null deletes the entry, so that other tests find this model without it. It has to stay until
    // the scan is over.
    WritePrivateProfileString("SCSI", "OSTREL s15", nullptr, "cvdrv.ini");
    const Bytes seen = Photograph(small, SheetSide::Front, ImageKind::Colour, 300);
    ASSERT_EQ(4 * data.size(), seen.size());
    // Bytes in a line of the photograph, which has 1200 dots where the page has 600: 6 * 600 =
    // 3600. A line of the page has half of that.
    const std::size_t line = std::size_t{6} * small.PixelNum;
    int furthest = 0;
    for (std::size_t i = 0; i < data.size(); ++i) {
        const std::size_t at = i / (line / 2) * 2 * line + i % (line / 2) / 3 * 6 + i % 3;
        const int mean = (seen[at] + seen[at + 3] + seen[at + line] + seen[at + line + 3]) / 4;
        furthest = std::max(furthest, std::abs(data[i] - mean));
    }
    EXPECT_LE(furthest, 1);
}

TEST_F(Engines, MakeBlackAndWhitePagesLighter) {
    for (const Model& model : models) {
        Start(model);
        EngineScanParam page = Page(ImageKind::Lineart, engine::Glass, 150);
        const auto blackDots = [&](int brightness) {
            page.Brightness = static_cast<signed char>(brightness);
            int dots = 0;
            for (const std::uint8_t byte : Scan(page)) dots += std::popcount(byte);
            return dots;
        };
        // Black is a 1 bit, so a lighter page has fewer of them. The two values lie far apart
        // because only the direction is tested, not the amount.
        EXPECT_LT(blackDots(60), blackDots(-60)) << model.name;
    }
}

// What lies behind its end is white.
TEST_F(Engines, KeepTheLastLinesOfAShortSheet) {
    Start(models[3]);
    // Takes away the three forms that Start has put in, or the first of them would be scanned
    // instead of the cheque.
    scanner->TakePaperOut();
    scanner->PutPaper("cheque");
    EngineScanParam page = Page(ImageKind::Grey, engine::Feeder, 150);
    page.Left = page.Top = 0;
    // Asks for 11 inches, 1650 lines at 150 per inch. The photograph has the same size in its
    // finer units, 4800 by 13200, and shows white below the paper.
    page.Length = 3300;
    page.LineNum = 1650;
    const sim::Picture seen = sim::Photograph(
        "cheque", SheetSide::Front,
        {.xResolution = 150, .yResolution = 150, .width = 4800, .length = 13200, .kind = ImageKind::Grey},
        feederWidth);
    // All lines are asked for in one call, so the paper ends within it, and the engine has to fill
    // the rest of this buffer with white.
    EXPECT_TRUE(Scan(page, page.LineNum) == seen.data);
}

TEST_F(Engines, ApplyTheCallersToneTable) {
    for (const Model& model : models) {
        Start(model);
        EngineScanParam page = Page(ImageKind::Colour, engine::Glass, 100);
        const Bytes plain = Scan(page);
        Bytes negative(256);
        for (int level = 0; level < 256; ++level) negative[level] = static_cast<std::uint8_t>(255 - level);
        for (const bool wasSwitchedOff : {false, true}) {
            // A scanner that was switched off has lost its tables, and the lamp is cold again.
            // SetUp waits for it and has the engine send everything anew.
            if (wasSwitchedOff) scanner->PowerCycle();
            SetUp(page);
            // The page is read by hand below, since Scan would begin with SetScanParameter, which
            // puts the plain tones back. Channel 2 is green.
            ASSERT_TRUE(engine->SetGammaTable(negative.data(), 2, 256));
            Bytes data(plain.size());
            BYTE status = 1;
            EXPECT_TRUE(engine->StartScan() &&
                        engine->ReadScan(&status, data.data(), static_cast<DWORD>(data.size())));
            EXPECT_TRUE(engine->StopScan());
            bool isGreenNegative = true;
            // Only the second byte of each dot may have changed; red and blue show that the table
            // has gone to no other channel.
            for (std::size_t i = 0; i < data.size(); ++i)
                isGreenNegative &= data[i] == (i % 3 == 1 ? 255 - plain[i] : plain[i]);
            EXPECT_TRUE(isGreenNegative) << model.name << wasSwitchedOff;
        }
        Load(model);
        EXPECT_TRUE(Scan(page) == plain);  // the next page has its own, whichever program scans it
        // Goes from black and white to grey and back, so that a table turned round for one kind
        // would spoil the next page if it stayed.
        for (const ImageKind kind : {ImageKind::Lineart, ImageKind::Grey, ImageKind::Lineart}) {
            page = Page(kind, engine::Glass, 150);  // some scanners want to be told darkness for one of them
            EXPECT_TRUE(Scan(page) == Photograph(page, SheetSide::Front, kind, 150, model.threshold))
                << model.name;
        }
    }
}

TEST_F(Engines, TellWhatWentWrongAndGoOn) {
    // Each one gets the scanner in good order and spoils it behind the first page.
    const std::function<void(sim::Scanner&)> troubles[] = {
        [](sim::Scanner& scanner) { scanner.FailPage(1, sim::Trouble::Jam); },
        [](sim::Scanner& scanner) { scanner.TakePaperOut(); },
        [](sim::Scanner& scanner) { scanner.UnplugAfter(5000); },
    };
    // One row for each model, one column for each trouble. An empty feeder is 105 but 151 with the
    // last engine, which refuses the page in SetScanParameter already. A lost scanner is 129 on
    // SCSI and 250 on USB.
    constexpr int statuses[][3] = {{103, 105, 129}, {103, 105, 129}, {103, 105, 250}, {103, 151, 250}};
    const EngineScanParam page = Page(ImageKind::Grey, engine::Feeder, 150);
    Bytes data(std::size_t{page.PixelNum} * page.LineNum);
    for (std::size_t model = 0; model < std::size(models); ++model) {
        for (std::size_t trouble = 0; trouble < std::size(troubles); ++trouble) {
            SCOPED_TRACE(std::string(models[model].name) + ", trouble " + std::to_string(trouble));
            Start(models[model]);
            // A good page first: it warms the lamp, so that SetScanParameter further down can't
            // fail for that reason and hide the trouble.
            Scan(page);
            troubles[trouble](*scanner);
            BYTE read = 0;
            // The trouble may show in any of the three calls, and && stops at the first that
            // fails, so Status belongs to that one.
            EXPECT_FALSE(engine->SetScanParameter(&page) && engine->StartScan() &&
                         engine->ReadScan(&read, data.data(), static_cast<DWORD>(data.size())));
            EXPECT_EQ(engine->Status(), statuses[model][trouble]);
            engine->StopScan();
            scanner->PlugIn();
            scanner->PutPaper("form");
            // The same engine goes on without being loaded again: an error must not leave it
            // stuck.
            EXPECT_TRUE(Scan(page) == Photograph(page, SheetSide::Front, ImageKind::Grey, 150));
        }
    }
}

TEST_F(Engines, SayThatAScannerDoesntBegin) {
    constexpr int scan = 0x1B, notReady = 101;
    for (const Model& model : models) {
        SCOPED_TRACE(model.name);
        Start(model);
        const EngineScanParam page = Page(ImageKind::Grey, engine::Glass, 150);
        SetUp(page);
        // Sense key 2 with code 4, 1 means in SCSI that the device isn't ready yet but is getting
        // there. It's set behind SetUp, so that the page has been accepted and StartScan is the
        // first to meet it.
        scanner->AnswerWith(scan, {2, 4, 1});
        EXPECT_FALSE(engine->StartScan());
        EXPECT_EQ(engine->Status(), notReady);
        engine->StopScan();
        EXPECT_TRUE(Scan(page) == Photograph(page, SheetSide::Front, ImageKind::Grey, 150));
    }
}

// While one scans, the others hear that the scanner is busy, some of them after a while.
TEST_F(Engines, ServeOneCallerAtATime) {
    for (const Model& model : models) {
        SCOPED_TRACE(model.name);
        Start(model);
        const EngineScanParam page = Page(ImageKind::Grey, engine::Glass, 150);
        SetUp(page);
        ASSERT_TRUE(engine->StartScan()) << engine->Status();
        // Its answer isn't looked at, as engines may refuse or ignore it. It must only leave the
        // running scan as it is.
        engine->StartScan();  // once is enough
        testclock::SetSpeed(20);
        std::thread([&] {
            // Both come from a thread that doesn't own the scan. The second would also reset the
            // scanner in the middle of the page if it were let through.
            EXPECT_FALSE(engine->LampOn());
            EXPECT_FALSE(engine->InitializeScanner());
        }).join();
        testclock::SetSpeed(1);
        Bytes line(page.PixelNum);
        BYTE status = 0;
        // The refused calls have done the scan no harm: its owner can still read, and ends after
        // one line of 450.
        EXPECT_TRUE(engine->ReadScan(&status, line.data(), page.PixelNum)) << engine->Status();
        ASSERT_TRUE(engine->StopScan());
        // The same call as before now succeeds, as StopScan has let go of the engine.
        std::thread([&] { EXPECT_TRUE(engine->LampOn()); }).join();
    }
}

TEST_F(Engines, GoOnBehindAThreadThatEndsInTheMiddleOfAPage) {
    Start(models[0]);
    const EngineScanParam page = Page(ImageKind::Grey, engine::Glass, 150);
    std::thread([&] {
        // The thread leaves with its scan open and never calls StopScan, so the engine is still
        // held by an owner that can't come back.
        SetUp(page);
        EXPECT_TRUE(engine->StartScan()) << engine->Status();
    }).join();
    Sleep(100);  // until the kernel has forgotten it, too
    // The calling thread isn't the owner, but must get the engine all the same, and the half-done
    // scan has to be cleared away before the next page.
    EXPECT_TRUE(engine->InitializeDriver()) << engine->Status();
    EXPECT_TRUE(engine->InitializeScanner()) << engine->Status();
    EXPECT_TRUE(Scan(page) == Photograph(page, SheetSide::Front, ImageKind::Grey, 150));
}

// Programs show the sheet that they have scanned and stay open. Few ask whether there is another one.
TEST_F(Engines, AreFreeForOtherProgramsBehindTheLastSheet) {
    std::string programs = std::getenv("SCANNING_MODULES");
    // SCANNING_MODULES may hold several folders with colons between them; the first is taken, "/a"
    // of "/a:/b". Without a colon find gives npos, and min keeps the whole text.
    programs.resize(std::min(programs.find(':'), programs.size()));
    for (const Model& model : models) {
        Start(model);
        // The other program is a process of its own, so only what the engine shares between
        // processes can keep it out. It's told the engine by the file name without ".dll".
        const std::string other = programs + "/acquire " +
                                  std::filesystem::path(model.engine).stem().string() +
                                  " --dpi 50 --folder " + LinuxPath("C:\\Pages");
        // With one sheet left the engine stays with this program, and the other must fail; with
        // none left it must succeed, though this program hasn't called TerminateDriver or
        // LeaveStack.
        for (const std::size_t left : {1u, 0u}) {
            scanner->TakePaperOut();
            scanner->PutPaper(left ? "form*2" : "form");
            Scan(Page(ImageKind::Grey, engine::Feeder, 150));
            EXPECT_EQ(std::system(other.c_str()) == 0, left == 0) << model.name;
        }
    }
}

TEST_F(Engines, CanBeCancelledByAnotherThread) {
    for (const Model& model : std::span(models).subspan(2)) {
        SCOPED_TRACE(model.name);
        Start(model);
        const EngineScanParam page = Page(ImageKind::Colour, engine::Glass, 300);
        SetUp(page);
        ASSERT_TRUE(engine->StartScan()) << engine->Status();
        // DoCancel has returned before ReadScan is called, so the engine must remember it until
        // then.
        std::thread([&] { EXPECT_TRUE(engine->DoCancel()); }).join();
        Bytes data(std::size_t{3} * page.PixelNum * page.LineNum);
        BYTE status = 0;
        const BOOL isRead = engine->ReadScan(&status, data.data(), static_cast<DWORD>(data.size()));
        EXPECT_FALSE(isRead);
        // A cancelled page is ended like any other, and without an error. The scan behind it shows
        // that the cancelling doesn't last into the next page.
        EXPECT_TRUE(engine->StopScan());
        EXPECT_TRUE(Scan(page) == Photograph(page, SheetSide::Front, ImageKind::Colour, 300));
    }
}

TEST_F(Engines, GiveUpAScannerThatHangsWhenTheyAreCancelled) {
    for (const Model& model : std::span(models).subspan(2)) {
        SCOPED_TRACE(model.name);
        Start(model);
        const EngineScanParam page = Page(ImageKind::Grey, engine::Glass, 150);
        SetUp(page);
        ASSERT_TRUE(engine->StartScan()) << engine->Status();
        // Only behind StartScan, so that it is the reading that hangs.
        scanner->StopAnswering();
        testclock::SetSpeed(20);
        std::atomic<bool> isOver = false;
        std::thread user([&] {
            // An impatient user: asks again and again, and hears each time that it didn't work,
            // because the scanner gives no answer to the cancelling either.
            for (; !isOver; Sleep(1000)) EXPECT_FALSE(engine->DoCancel());
        });
        Bytes data(std::size_t{page.PixelNum} * page.LineNum);
        BYTE status = 0;
        const auto start = std::chrono::steady_clock::now();
        EXPECT_FALSE(engine->ReadScan(&status, data.data(), static_cast<DWORD>(data.size())));
        // Must come before the join, or the loop of the other thread would never end.
        isOver = true;
        // The scanner is still silent, so it can't be told to stop. The engine has to give up by
        // itself, and within the ten seconds checked below.
        EXPECT_FALSE(engine->StopScan());
        EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(10));
        user.join();
        testclock::SetSpeed(1);
        // Brings the scanner back. The same engine must find it again without InitializeScanner.
        scanner->PlugIn();
        EXPECT_TRUE(Scan(page) == Photograph(page, SheetSide::Front, ImageKind::Grey, 150));
    }
}

// Another thread that asks for paper meanwhile waits for its end.
TEST_F(Engines, LetACalibrationTakeItsTime) {
    constexpr int objectPosition = 0x31;
    Start(models[0]);
    // DoCalibration isn't among the functions of Engine, so it is looked up. GetModuleHandle
    // doesn't hold the library; it stays loaded because `engine` has it.
    const auto calibrate = FindExport<BOOL(int, int, int)>(GetModuleHandle("shrew.dll"), "DoCalibration");
    testclock::SetSpeed(20);
    // Late answers make the calibration long enough for another call to fall into it.
    scanner->AnswerLate(std::chrono::milliseconds(500));
    std::thread calibration([&] { EXPECT_TRUE(calibrate(1, 0, 0)); });
    while (scanner->CountOf(objectPosition) == 0) Sleep(1);
    // The loop above has seen a command of the calibration, so this call surely begins behind its
    // start. It has to wait and then succeed, not report a busy scanner.
    BYTE hasPaper = 0;
    EXPECT_TRUE(engine->GetADFStatus(&hasPaper) && hasPaper);
    calibration.join();
}

// While others are there, and its program goes on.
TEST_F(Engines, FindAScannerThatIsSwitchedOnLate) {
    // Stays alive to the end of the test, so shrew.dll is never unloaded, and Load below gets the
    // same copy, which has already looked once and found nothing.
    Engine early("shrew.dll");
    early.InitializeDriver();
    EXPECT_FALSE(early.InitializeScanner());
    // Kept in the fixture's own member, so that TearDown checks and unplugs it like the others.
    // Load needs models[0] only for the name of the engine.
    scanner = sim::AddScanner("late", {{"Profile", "shrew"}, {"Connection", "SCSI 3-2"}, {"Glass", "form"}});
    Load(models[0]);
    const EngineScanParam page = Page(ImageKind::Colour, engine::Glass, 100);
    EXPECT_TRUE(Scan(page) == Photograph(page, SheetSide::Front, ImageKind::Colour, 100));
}

TEST_F(Engines, FindAScannerOverAspiToo) {
    Start(models[1]);
    // Adapter 0 and target 5 are the place of this model, "SCSI 0-5" in its settings.
    ASSERT_TRUE(engine->ChooseSCSIScannerByID(0, 5));
    ASSERT_TRUE(engine->InitializeScanner()) << engine->Status();
    const EngineScanParam page = Page(ImageKind::Colour, engine::Glass, 100);
    EXPECT_TRUE(Scan(page) == Photograph(page, SheetSide::Front, ImageKind::Colour, 100));
    // 255 in either place leaves the choice to the engine. On its way it meets target 1, the other
    // maker's, before it comes to 5.
    for (const auto& [adapter, target] : {std::pair(255, 255), {255, 0}, {0, 255}}) {  // it searches
        ASSERT_TRUE(engine->ChooseSCSIScannerByID(adapter, target));
        ASSERT_TRUE(engine->InitializeScanner()) << engine->Status();  // and passes the other maker's by
        EXPECT_TRUE(Scan(page) == Photograph(page, SheetSide::Front, ImageKind::Colour, 100));
    }
}

// One SetScanParameter is for all of them, and their paper sensor needs its time.
TEST_F(Engines, ScanStacksOfShortSheetsToTheirEnd) {
    constexpr int testUnitReady = 0x00;
    // Sense key 1 tells of a command that was carried out after all, with a rounded value. The
    // engine must not take it for a failure.
    constexpr sim::Sense rounded{1, 0x37, 0};  // and done all the same
    for (const Model& model : models) {
        SCOPED_TRACE(model.name);
        Start(model);
        scanner->AnswerWith(testUnitReady, rounded);
        EXPECT_TRUE(engine->InitializeScanner()) << engine->Status();
        // Only this model is used for both sides here, so its three sheets give six pages, the
        // others' three.
        const int sides = model.name == std::string_view("s15") ? 2 : 1;
        const EngineScanParam page =
            Page(ImageKind::Grey, sides == 2 ? engine::BothSides : engine::Feeder, 150);
        // Three lines of 600 grey dots, 1800 bytes, which the scanner keeps back at the end of
        // each page.
        const std::size_t missing = std::size_t{3} * page.PixelNum;
        scanner->Behave({.bounce = std::chrono::milliseconds(150), .missing = missing});
        // Stands before the loop, so that each further sheet has to do with the settings of the
        // first.
        SetUp(page);
        int pages = 0;
        for (BYTE hasPaper = 0, status = 0; engine->GetADFStatus(&hasPaper) && hasPaper; ++pages) {
            Bytes data(std::size_t{page.PixelNum} * page.LineNum);
            EXPECT_TRUE(engine->StartScan() &&
                        engine->ReadScan(&status, data.data(), static_cast<DWORD>(data.size())))
                << engine->Status();
            EXPECT_TRUE(engine->StopScan());
            // Counting from 0, odd pages are backs when there are two sides. With one side the
            // remainder is always 0.
            const SheetSide side = pages % sides ? SheetSide::Back : SheetSide::Front;
            Bytes seen = Photograph(page, side, ImageKind::Grey, 150);
            // The lines that never came must be white, not left as the 0 with which `data` began.
            std::fill(seen.end() - static_cast<std::ptrdiff_t>(missing), seen.end(), std::uint8_t{0xFF});
            EXPECT_TRUE(data == seen);
        }
        // Fewer pages mean that the bouncing paper sensor was believed too early, more that an
        // empty feeder was taken for full.
        EXPECT_EQ(pages, 3 * sides);
        // The scanner outlives this test, so its habits are put back.
        scanner->Behave({});
    }
}

// Programs that hear of a command that takes long may call the engine at once.
TEST_F(Engines, AreBusyForWhoIsAskedWhetherTheyGoOn) {
    // AskWhileWaiting takes a plain function pointer, and a lambda can only become one when it
    // captures nothing. What it needs is therefore static.
    static const Engine* asked = nullptr;
    static int refused = 0;
    for (const Model& model : models) {
        SCOPED_TRACE(model.name);
        Start(model);
        const EngineScanParam page = Page(ImageKind::Grey, engine::Glass, 150);
        SetUp(page);
        asked = &*engine;
        refused = 0;
        engine->AskWhileWaiting([](DWORD) -> BOOL {
            // Counts a turn only when all four calls were refused; if one of them got through, &&
            // would stop there and nothing be added. TRUE lets the command go on.
            refused +=
                !asked->DoCancel() && !asked->StopScan() && !asked->LampOn() && !asked->InitializeDriver();
            return TRUE;
        });
        ASSERT_TRUE(engine->StartScan());
        // Slow answers come in only for the reading, which then takes long enough for the function
        // to be asked.
        scanner->AnswerLate(std::chrono::milliseconds(250));
        Bytes data(std::size_t{page.PixelNum} * page.LineNum);
        BYTE status = 0;
        EXPECT_TRUE(engine->ReadScan(&status, data.data(), static_cast<DWORD>(data.size())));
        EXPECT_TRUE(engine->StopScan());
        // Taken back before the next model replaces the engine to which `asked` points.
        engine->AskWhileWaiting(nullptr);
        // Without this the test would also pass when the function was never asked.
        EXPECT_GT(refused, 0);
        EXPECT_TRUE(data == Photograph(page, SheetSide::Front, ImageKind::Grey, 150));
    }
}

TEST_F(Engines, MixColoursAsTheCallerWants) {
    Start(models[0]);
    EngineScanParam page = Page(ImageKind::Colour, engine::Glass, 150);
    const Bytes plain = Scan(page);
    page.ExtScanParam = engine::ext::IsExtended | engine::ext::HasMatrix;
    // Behind the first number come three rows: 0 100 0, 100 0 0 and 0 0 100. So the new red is the
    // old green and the other way round, while blue stays.
    const std::int16_t swapped[] = {100, 0, 100, 0, 100,
                                    0,   0, 0,   0, 100};  // a hundred is one; red and green change places
    // Begins at an odd byte of `own`, where 16-bit numbers can't be stored directly on every
    // processor; memcpy doesn't mind. The 20 bytes end at byte 24 of 35.
    std::memcpy(page.own + 5, swapped, sizeof(swapped));
    Bytes mixed = Scan(page);
    // Changing the two colours back must give the plain page, byte for byte.
    for (std::size_t i = 0; i < mixed.size(); i += 3) std::swap(mixed[i], mixed[i + 1]);
    EXPECT_TRUE(mixed == plain);
    BYTE status = 0;
    // Started again without SetScanParameter: the matrix has to hold for further pages of the same
    // settings.
    EXPECT_TRUE(engine->StartScan() &&  // once more the same
                engine->ReadScan(&status, mixed.data(), static_cast<DWORD>(mixed.size())));
    EXPECT_TRUE(engine->StopScan());
    for (std::size_t i = 0; i < mixed.size(); i += 3) std::swap(mixed[i], mixed[i + 1]);
    EXPECT_TRUE(mixed == plain);
    Load(models[0]);  // the next program wants none
    page.ExtScanParam = 0;
    EXPECT_TRUE(Scan(page) == plain);
}

TEST_F(Engines, ReadPicturesOutOfFlashMemory) {
    // What the first two models have in their memory, in this order: 6 and 18 bytes.
    const Bytes pictures[] = {{1, 3, 5, 2, 4, 6}, {1, 1, 1, 2, 2, 2, 3, 3, 3, 4, 4, 4, 5, 5, 5, 6, 6, 6}};
    for (std::size_t i = 0; i < std::size(pictures); ++i) {
        // Only one model may be plugged in at a time here, since nobody tells the engine which one
        // to take.
        Leave();
        scanner = sim::FindScanner(models[i].name);
        scanner->PlugIn();
        const HMODULE module = LoadLibrary("shrew.dll");  // which nobody has told anything yet
        Bytes info(40), data(pictures[i].size());
        EXPECT_TRUE(FindExport<BOOL(BYTE*)>(module, "ReadFlashRAMInfo")(info.data()));
        // Byte 2 of the answer holds the length of the picture, which fits into it as both are
        // short.
        EXPECT_EQ(info[2], data.size());
        EXPECT_TRUE(FindExport<BOOL(BYTE*, DWORD, int)>(module, "ReadFlashRAMData")(
            data.data(), static_cast<DWORD>(data.size()), 1));
        EXPECT_EQ(data, pictures[i]);
        // Unloading makes the next turn begin with an engine that knows no scanner yet.
        FreeLibrary(module);
    }

    const auto other = sim::FindScanner(models[0].name);  // which would be found first
    other->PlugIn();
    const HMODULE module = LoadLibrary("shrew.dll");
    // Both models are plugged in now, s83 still from the loop. The length of 18 shows that the
    // chosen target was asked, not the first one found.
    EXPECT_TRUE(FindExport<BOOL(int, int)>(module, "ChooseSCSIScannerByID")(0, 5));
    Bytes info(40);
    EXPECT_TRUE(FindExport<BOOL(BYTE*)>(module, "ReadFlashRAMInfo")(info.data()));
    EXPECT_EQ(info[2], pictures[1].size());
    FreeLibrary(module);
    // TearDown knows only `scanner`, so this one has to be unplugged here.
    other->Unplug();
}

TEST(ShortAnswers, AreFilledUp) {
    engine::InquiryData scanner;
    std::ranges::fill(scanner.Span(), std::uint8_t{0});
    // The only fields that aren't 0. They count in hundreds: 6 is 600 dots per inch.
    scanner.MaxOpticalResolution = scanner.MaxDigitalResolution = 6;
    // Fills what an old or terse scanner leaves at 0. The sizes expected below are in 1/300 inch:
    // 2550 is 8.5 inches, 4200 is 14.
    AddWhatIsMissing(scanner);
    EngineAbilityEx ability;
    FillAbilityEx(scanner, "USB", ability);
    EXPECT_EQ(ability.opticalResolution, 600);
    EXPECT_EQ(ability.highestY, 600);
    EXPECT_EQ(ability.glassWidth, 2550);
    EXPECT_EQ(ability.feederLength, 4200);
    EXPECT_EQ(ability.halftoneNumbers[4], 5);
}

// Scanners keep their serial number and counters where callers may write, too.
TEST_F(Engines, LoseNothingThatTheScannerKeeps) {
    constexpr int read = 0x28, send = 0x2A, nothingToReport = 123;
    // In SCSI's terms an unreadable medium, and a parameter that the device doesn't accept.
    constexpr sim::Sense fault{3, 0x11, 0}, refusal{5, 0x26, 0};
    for (const Model& model : models) {
        SCOPED_TRACE(model.name);
        Start(model);
        // The library is loaded already, so this gives the same copy that `engine` has set up and
        // only counts one more user, whom FreeLibrary takes away at the end.
        const HMODULE module = LoadLibrary(model.engine);
        const auto write = FindExport<BOOL(const BYTE*)>(module, "WriteNVMData");
        const auto readBack = FindExport<BOOL(BYTE*)>(module, "ReadNVMData");
        const auto test = FindExport<BOOL()>(module, "TestNVM");
        Bytes record(128), now(128);
        std::iota(record.begin(), record.begin() + 40, std::uint8_t{1});
        // Reads back into `record` itself. The scanner may keep some fields as they were, so what
        // it holds now, not what was sent, is the measure for later.
        ASSERT_TRUE(write(record.data()) && readBack(record.data()));
        if (model.engine != std::string_view("dormouse.dll")) {  // which has no such test
            scanner->AnswerWith(read, fault, 1, 1);
            EXPECT_FALSE(test());
        }
        // A test that breaks off on a fault must still leave the memory as it was.
        EXPECT_TRUE(readBack(now.data()) && now == record);
        scanner->AnswerWith(send, refusal);
        EXPECT_FALSE(write(now.data()));
        // A refused write has to leave an error. 123 is what the USB engines answer when all is
        // well.
        EXPECT_NE(engine->Status(), nothingToReport);

        scanner->Unplug();
        // Fails, and isn't asked why, so its error is still there when the scanner comes back. The
        // next call that succeeds has to clear it.
        EXPECT_FALSE(engine->LampOn());
        scanner->PlugIn();
        if (model.engine != std::string_view("shrew.dll")) {  // which keeps an error until it is asked
            EXPECT_TRUE(engine->LampOn());
            EXPECT_EQ(engine->Status(), nothingToReport);
        }
        FreeLibrary(module);
    }
}

// Calls for makers, which few programs make.
TEST_F(Engines, LookAfterTheScanner) {
    constexpr char settings[] = "Software\\TamselData\\TWAIN";
    // Set before the engines are loaded, as they look at it when they begin. The files checked at
    // the end depend on it.
    WriteRegistryNumber(HKEY_LOCAL_MACHINE, settings, "DEBUGLEVEL", 1);
    for (const Model& model : models) {
        SCOPED_TRACE(model.name);
        Start(model);
        SetUp(Page(ImageKind::Grey, engine::Glass, 150));  // the lamp is on
        const HMODULE module = LoadLibrary(model.engine);
        // Makes the type of the function from the arguments it's given, so these must have exactly
        // the exported types: 15 goes as int, an array as a pointer. A missing export counts as a
        // failure.
        const auto call = [&]<typename... Arguments>(const char* name, Arguments... arguments) {
            auto* function = FindExport<BOOL(Arguments...)>(module, name);
            return function && function(arguments...);
        };
        RawDataRecord sensor;
        EXPECT_TRUE(call("GetRawDataInfo", &sensor)) << engine->Status();
        // Half the width of the glass in dots of the sensor: 1275 at 300 per inch, 2550 at 600.
        const int middle = 1275 * (model.name == std::string_view("s15") ? 1 : 2);
        EXPECT_NEAR(sensor.highestAt[0], middle, middle / 4);  // it sees most there
        EXPECT_LT(sensor.lowest[2], sensor.average[2]);
        EXPECT_TRUE(call("TestNVM"));
        EXPECT_TRUE(call("SetPowerSaveTime", 15)) << engine->Status();
        BYTE matrix[40] = {};
        // A mark behind the end of what the engine may write. If it's no longer 7, the engine has
        // gone too far.
        matrix[38] = 7;  // behind the record
        if (model.engine != std::string_view("shrew.dll")) {
            EXPECT_TRUE(call("GetColorMatrix", matrix) && matrix[0] == 3 && matrix[38] == 7);
        }
        EXPECT_TRUE(call("LampOff"));
        FreeLibrary(module);
    }
    // The loop has ended with the dormouse model, which is still plugged in and set up, so these
    // calls reach it.
    const HMODULE dormouse = LoadLibrary("dormouse.dll");
    char text[20] = "";
    EXPECT_TRUE(FindExport<BOOL(const char*, int)>(dormouse, "SetLCD_String")("Ready to scan", 13));
    EXPECT_EQ(FindExport<int(char*, int)>(dormouse, "GetLCD_String")(text, sizeof(text)), 13);
    EXPECT_STREQ(text, "Ready to scan");
    BYTE setting = 0;
    EXPECT_TRUE(FindExport<BOOL(int, int)>(dormouse, "SetControlPanelParm")(1, 7) &&
                FindExport<BOOL(int, BYTE*)>(dormouse, "GetControlPanelParm")(1, &setting));
    EXPECT_EQ(setting, 7);
    // Five bytes can't hold the 13 letters, so the answer is 0 rather than a part of the text.
    EXPECT_EQ(FindExport<int(char*, int)>(dormouse, "GetLCD_String")(text, 5), 0);
    const auto readButton = FindExport<BOOL(BYTE*)>(dormouse, "ReadPushButton");
    // Filled with 9, so that a 0 shows the engine has really written there.
    BYTE button[16] = {9, 9};
    const auto begin = std::chrono::steady_clock::now();
    EXPECT_TRUE(readButton(button) && button[0] == 0);
    EXPECT_LT(std::chrono::steady_clock::now() - begin, std::chrono::seconds(5)) << "nobody presses one";
    // The cast works because the last model started is simulated by this class. The number of the
    // button comes back in byte 1.
    std::dynamic_pointer_cast<sim::CorvaneScanner>(scanner)->PressButton(2);
    EXPECT_TRUE(readButton(button) && button[0] == 129 && button[1] == 2);
    FreeLibrary(dormouse);

    // The log only grows, and each entry ends with its number, so this looks at the last error
    // written. It lies in the Windows folder as no SAVEPATH is set.
    EXPECT_THAT(ReadWholeFile(WindowsFolder() + "\\debug.txt").value_or(""),
                testing::EndsWith("error 151\r\n"));
    for (const std::string& file :
         {WindowsFolder() + "\\Prnu.dat", TempFolder() + "\\KF1555\\table.data",
          TempFolder() + "\\shrew\\PrnuRawImg.dat", TempFolder() + "\\shrew\\PRNU.dat"})
        EXPECT_TRUE(ReadWholeFile(file).value_or("").starts_with("ILAC")) << file;
    // The registry outlives the test; otherwise the engines would go on writing files in those
    // that follow.
    WriteRegistryNumber(HKEY_LOCAL_MACHINE, settings, "DEBUGLEVEL", 0);
}

}  // namespace
