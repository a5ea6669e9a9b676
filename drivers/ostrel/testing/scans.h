// Applications at simulated scanners of the family, for the drivers' tests. Each adds how its scanners are started:
//
//     class Godwit : public OstrelScans<sim::S755Scanner> {
//       protected:
//         void Start(const char* form, const std::string& paper);
//     };
#pragma once

#include <gmock/gmock.h>

#include <functional>
#include <random>
#include <variant>

#include "kit/driver/testing/dialog_user.h"
#include "kit/driver/testing/sheets.h"
#include "kit/settings/capabilities.h"
#include "platform/system/time.h"
#include "sim/testing/photograph.h"

using Bytes = std::vector<std::uint8_t>;

namespace setting {
constexpr int DetectPageSize = 1403, Aggressive = 5783, CroppingType = 5717, Deskew = 1110,
              SkewDetected = 1784, DetectedSkewAngle = 5424, YOverscan = 5134, XOverscan = 5786;
constexpr int Adaptive = 1760, Halftones = 4188, Polarity = 1405, Noise = 1762, JpegQuality = 4992,
              Sharpen = 1525, Framing = 5712;
constexpr int EdgeFill = 5808, EdgeFillLeft = 5809, EdgeFillRight = 5810, EdgeFillTop = 5811,
              EdgeFillBottom = 5812;
constexpr int ColourTable = 5707, Dropout = 1410, DropoutBackground = 5640, DropoutThreshold = 5639;
constexpr int Patches = 4192, PatchEffect = 5781, ColourPages = 5792, Ink = 1766;
constexpr int BlankBitonal = 4923, BlankGrayscale = 4924, BlankColor = 4925;
constexpr int Thickness = 5318, LengthCheck = 5319, DoubleFeedAction = 5422, DoubleFeed = 5490,
              Timeout = 1701, EnergySaver = 5426;
constexpr int PageBytes = 1764;
constexpr int ImprintText = 1411, FirstNumber = 1412, Imprinted = 5086;
}  // namespace setting

// ---- What a camera sees

constexpr int letterWidth = 10200, letterLength = 13200;  // 1/1200 inch

// A Letter page in the middle of the scanner's way, on whole dots. No way: it lies on the glass.
inline Bytes PhotographLetter(const std::string& paper, sim::SheetSide side, sim::ImageKind kind,
                              int dotsPerInch, int pathWidth, std::uint8_t backing) {
    const int dot = sim::unitsPerInch / dotsPerInch;
    return AsDelivered(
        sim::Photograph(paper, side,
                        {.xResolution = dotsPerInch,
                         .yResolution = dotsPerInch,
                         .left = pathWidth ? (pathWidth / dot - letterWidth / dot) / 2 * dot : 0,
                         .width = letterWidth,
                         .length = letterLength,
                         .kind = kind,
                         .backing = backing},
                        pathWidth));
}

// The largest difference between two pictures; 255 when they aren't alike in size.
inline int Difference(const Bytes& page, const Bytes& expected) {
    if (page.size() != expected.size()) return 255;
    if (page == expected) return 0;  // much quicker to find out, above all under sanitizers
    int largest = 0;
    const std::uint8_t *one = page.data(), *other = expected.data();
    for (std::size_t i = 0; i < page.size(); ++i) largest = std::max(largest, std::abs(one[i] - other[i]));
    return largest;
}

// ---- Settings that change a page

using Change = std::pair<int, std::variant<LONG, const char*>>;

struct ChangingSetting {
    sim::ImageKind kind;
    const char* paper;
    std::vector<Change> before;
    Change change;
};

// Those of scanners whose pictures are made on the host.
inline std::vector<ChangingSetting> WithHostSettings(std::vector<ChangingSetting> own) {
    using namespace setting;
    using enum sim::ImageKind;
    constexpr const char *clustered = "64-level 45 degree clustered dot screen",
                         *bayer = "64-level Bayer dither";
    const ChangingSetting shared[] = {
        {Lineart, "photo", {}, {tag::Brightness, 60}},
        {Lineart, "photo", {}, {tag::Brightness, -3}},
        {Lineart, "photo", {}, {Adaptive, 1}},
        {Lineart, "photo", {{Adaptive, 1}}, {tag::Contrast, 90}},
        {Lineart, "photo", {}, {tag::Dither, clustered}},
        {Lineart, "photo", {{tag::Dither, clustered}}, {tag::Dither, bayer}},
        {Lineart, "photo", {{tag::Dither, bayer}}, {tag::Dither, "Error Diffusion"}},
        {Lineart, "newsprint", {}, {Halftones, 1}},
        {Lineart, "form", {}, {Noise, 2}},
        {Lineart, "form", {}, {Polarity, 1}},
        {Lineart, "swatches", {}, {Dropout, 1}},
        {Grey, "swatches", {{Dropout, 1}}, {DropoutThreshold, 20}},
        {Grey, "swatches", {{Dropout, 1}}, {DropoutBackground, 200}},
        {Colour, "skewed", {}, {DetectPageSize, 1}},
        {Colour, "skewed", {{DetectPageSize, 1}}, {Aggressive, 1}},
        {Colour, "skewed", {{DetectPageSize, 1}}, {Deskew, 0}},
        {Colour, "skewed", {}, {CroppingType, 1}},
        {Colour, "letter", {{tag::Compression, 6}}, {JpegQuality, -2}},
        {Colour, "letter", {}, {ColourTable, "Photo"}},
    };
    own.insert(own.end(), std::begin(shared), std::end(shared));
    return own;
}

// ---- An application that thinks again while it waits for the next sheet: yield procedures

inline DriverHost* waiting = nullptr;
inline DWORD thinksUntil = 0;
inline int StopAfterAWhile() {
    if (GetTickCount() > thinksUntil) waiting->Set(tag::ScanAhead, 0);
    return 0;
}
inline int CancelAfterAWhile() {
    return GetTickCount() > thinksUntil ? -1 : 0;
}

// ---- The tests' fixture

template <typename Scanner>
class OstrelScans : public testing::Test {
  protected:
    void TearDown() override {
        host.reset();
        EXPECT_THAT(scanner->Complaints(), testing::IsEmpty());
        testclock::Restore();
    }

    // For tests that wait. Those that don't have enough to do within the scanner's time-outs.
    static void MakeHaste() { testclock::SetSpeed(8); }
    void PutPaper(const std::string& paper) { Refill(*scanner, paper); }
    void SetMode(sim::ImageKind kind) {
        host->SetKind(kind);
        if (kind == sim::ImageKind::Lineart) host->Set(tag::Brightness, 128);  // by a threshold
    }

    // Scan types, and the sides that come of two sheets.
    static std::vector<std::pair<int, std::vector<sim::SheetSide>>> SourcesOf(bool hasBack, bool hasGlass) {
        using enum sim::SheetSide;
        std::vector<std::pair<int, std::vector<sim::SheetSide>>> sources{{scan_type::Feeder, {Front, Front}}};
        if (hasBack) sources.push_back({scan_type::Duplex, {Front, Back, Front, Back}});
        if (hasBack) sources.push_back({scan_type::BackOnly, {Back, Back}});
        if (hasGlass) sources.push_back({scan_type::Flatbed, {Front}});
        return sources;
    }
    // All sheets of the feeder, or what lies on the glass.
    std::vector<DeliveredPage> ScanFrom(int scanType) {
        if (scanType != scan_type::Flatbed) return host->ScanAll();
        std::vector<DeliveredPage> pages(1);
        pages.resize(host->Scan(pages[0]));
        host->driver.Send(message::Flush);
        return pages;
    }

    using Begin = std::function<void(const char* paper, sim::ImageKind kind)>;
    void ExpectEachChangesThePage(const std::vector<ChangingSetting>& settings, const Begin& begin) {
        std::map<std::tuple<std::string, sim::ImageKind, std::vector<Change>>, Bytes> unchanged;
        for (const ChangingSetting& setting : settings) {
            SCOPED_TRACE(std::string(setting.paper) + ", tag " + std::to_string(setting.change.first));
            const auto scan = [&](bool isChanged) {
                begin(setting.paper, setting.kind);
                std::vector<Change> changes = setting.before;
                if (isChanged) changes.push_back(setting.change);
                for (const auto& [tag, value] : changes)
                    std::visit([&, id = tag](auto v) { host->Set(id, v); }, value);
                const auto pages = host->ScanAll();
                EXPECT_EQ(host->end, error::NoPage) << host->ErrorText(host->end);
                return pages.empty() ? Bytes() : pages[0].data;
            };
            Bytes& before = unchanged[{setting.paper, setting.kind, setting.before}];
            if (before.empty()) before = scan(false);
            EXPECT_TRUE(before != scan(true));
        }
    }

    // Two sheets come from any of the scanners, whatever is chosen. `begin` puts them into its feeder.
    void ExpectAnyMixtureWorks(unsigned seed, const std::vector<const char*>& scanners,
                               const std::vector<std::pair<int, std::vector<LONG>>>& choices,
                               const std::function<void(const char*)>& begin) {
        std::mt19937 random(seed);
        const auto pick = [&](const auto& values) { return values[random() % values.size()]; };
        for (int mixture = 0; mixture < 30; ++mixture) {
            begin(pick(scanners));
            std::string told;
            for (int i = 0; i < 25; ++i) {
                const int window = pick(std::vector{0, 0, 1, 2, -1, -2});
                const auto& [tag, values] = choices[random() % choices.size()];
                const LONG value = pick(values);
                host->Set(tag::Window, window);
                host->Set(tag, value);
                told +=
                    std::to_string(window) + ":" + std::to_string(tag) + "=" + std::to_string(value) + " ";
            }
            host->Set(tag::Window, 0);
            SCOPED_TRACE(std::to_string(mixture) + ": " + told);
            const auto pages = host->ScanAll();
            EXPECT_EQ(host->end, error::NoPage) << host->ErrorText(host->end);
            EXPECT_GE(pages.size(), 2u);
            ASSERT_THAT(scanner->Complaints(), testing::IsEmpty());
        }
    }

    // ---- Scanners that feed ahead by themselves, and print

    std::vector<std::string> Printed() const {  // since the start
        const std::vector<std::string> lines = scanner->Printed();
        return {lines.begin() + static_cast<std::ptrdiff_t>(printedBefore), lines.end()};
    }

    void ExpectImprintsCountOn() {
        testclock::SetLocalTime({.wYear = 2004, .wMonth = 5, .wDay = 25, .wHour = 12, .wMinute = 30});
        host->Set(setting::ImprintText, "Batch %05S %3-Y");
        host->Set(setting::FirstNumber, 7);
        PutPaper("letter*3");
        const auto pages = host->ScanAll();
        ASSERT_THAT(pages, testing::SizeIs(3)) << host->ErrorText(host->end);
        EXPECT_EQ(pages[2].texts.at(setting::Imprinted), "Batch 00009 2004-05-25");
        PutPaper("letter*2");
        EXPECT_THAT(host->ScanAll(), testing::SizeIs(2)) << host->ErrorText(host->end);
        std::vector<std::string> expected;
        for (const char* number : {"07", "08", "09", "10", "11"})
            expected.push_back(std::string("Batch 000") + number + " 2004-05-25");
        EXPECT_EQ(Printed(), expected);

        // Who cancels leaves sheets that were fed ahead, with their numbers.
        host->Set(tag::ScanAhead, 1);
        scanner->FeedAhead(3);
        PutPaper("letter*6");
        DeliveredPage page;
        EXPECT_TRUE(host->Scan(page)) << host->ErrorText(host->end);
        host->driver.Send(message::Flush);
        scanner->FeedAhead(0);
        host->Set(tag::ScanAhead, 0);
        PutPaper("letter");
        EXPECT_THAT(host->ScanAll(), testing::SizeIs(1)) << host->ErrorText(host->end);
        const std::vector<std::string> lines = Printed();
        EXPECT_GT(lines.back(), lines[lines.size() - 2]);
        EXPECT_GE(lines.size(), expected.size() + 5);
    }

    // No sheet is fed for it.
    void ExpectCantPrint(const char* text, const char* problem) {
        host->Set(setting::ImprintText, text);
        PutPaper("letter");
        EXPECT_THAT(host->ScanAll(), testing::IsEmpty());
        EXPECT_THAT(host->ErrorText(host->end), testing::HasSubstr(problem));
        EXPECT_EQ(scanner->SheetsLeft(), 1u);
    }

    void ExpectTroubleIsTold() {
        constexpr int endsJob = 1, startOfTransport = 0x1B;
        host->Set(tag::ScanType, scan_type::Duplex);
        host->Set(setting::Thickness, 2);
        host->Set(setting::DoubleFeedAction, endsJob);
        const std::vector<Fault> faults = {
            {"jam", [&] { scanner->FailPage(2, sim::Trouble::Jam); }},
            {"Two sheets were fed at once.", [&] { scanner->FailPage(2, sim::Trouble::DoubleFeed); }},
            {"cover is open", [&] { scanner->OpenCover(true); }},
            {"check its cable", [&] { scanner->UnplugAfter(100'000); }},
            {"was switched on or reset", [&] { scanner->PowerCycleAfter(100'000); }},
            {"No page", [&] { scanner->TakePaperOut(); }},
            {"Recalibration required",
             [&] {
                 scanner->AnswerWith(startOfTransport, {5, 0x86, 0});
             }},
        };
        ExpectTellsFaults(*host, *scanner, faults, 2);
    }

    void ExpectStopAndCancelEndTheWaitForPaper() {
        waiting = &*host;
        for (const auto procedure : {&StopAfterAWhile, &CancelAfterAWhile}) {
            PutPaper("letter");
            host->Set(tag::ScanAhead, 1);
            DeliveredPage page;
            ASSERT_TRUE(host->Scan(page)) << host->ErrorText(host->end);
            const DWORD start = GetTickCount();
            thinksUntil = start + 10'000;
            host->driver.Send(message::SetLong, tag::YieldProcedure, reinterpret_cast<LPARAM>(procedure));
            EXPECT_FALSE(host->ScanNext(page));
            EXPECT_LT(GetTickCount() - start, 22'000u);
            host->driver.Send(message::Flush);
            host->driver.Send(message::SetLong, tag::YieldProcedure, LPARAM{0});
            host->Set(tag::ScanAhead, 0);
            PutPaper("letter");
            EXPECT_THAT(host->ScanAll(), testing::SizeIs(1)) << host->ErrorText(host->end);
        }
    }

    std::shared_ptr<Scanner> scanner;
    std::optional<DriverHost> host;
    std::size_t printedBefore = 0;
};

// Somebody who works with the dialogs of these drivers, too.
template <typename Scans>
class WithDialogs : public Scans, protected DialogUser {
  protected:
    // Buttons of the settings, and of the scanner's control behind them.
    enum Buttons {
        ScannerControl = 1051,
        Imprinter = 1052,
        ColourDetection = 1054,
        Calibrate = 1340,
        Log = 1341
    };

    // `use` works in a dialog that the scanner's settings have a button for.
    void OpenFromSettings(int button, std::function<void(HWND)> use) {
        user.onDialog([&, use](HWND settings) {
            OpenInner(settings, button, use);
            Click(settings, IDOK);
        });
        this->host->driver.Send(message::ShowSetupDialog, 0, LPARAM{2});
    }

    // Five sheets lie in the feeder.
    void ExpectPreviewIsPrinted(const char* text, const char* firstLine,
                                std::function<void(HWND)> chooseMore = {}) {
        constexpr int prints = 1500, format = 1501, first = 1502, preview = 1512;
        testclock::SetLocalTime({.wYear = 2004, .wMonth = 5, .wDay = 25, .wHour = 12, .wMinute = 30});
        std::string shown, tooLong;
        bool stayed = false;
        OpenFromSettings(Imprinter, [&](HWND imprinter) {
            Click(imprinter, prints);
            Type(imprinter, format, std::string(41, 'x').c_str());
            tooLong = Text(imprinter, preview);
            Click(imprinter, IDOK);
            stayed = IsWindowVisible(imprinter) != FALSE;
            Type(imprinter, format, text);
            if (chooseMore) chooseMore(imprinter);
            Type(imprinter, first, "98");
            shown = Text(imprinter, preview);
        });
        EXPECT_TRUE(stayed);
        EXPECT_EQ(user.messages().back().caption, "Imprinter Error");
        EXPECT_THAT(tooLong, testing::HasSubstr("exceeds maximum length of 40 characters"));
        EXPECT_THAT(this->host->ScanAll(), testing::SizeIs(5)) << this->host->ErrorText(this->host->end);
        std::string printed;
        for (const std::string& line : this->Printed()) printed += (printed.empty() ? "" : "\n") + line;
        EXPECT_EQ(printed, shown);
        EXPECT_THAT(shown, testing::HasSubstr(firstLine));
    }

    // One of the sheets in the feeder.
    void ExpectTestPage() {
        constexpr int test = 1513;
        const std::size_t sheets = this->scanner->SheetsLeft();
        user.answer("begin the print test", IDOK);
        OpenFromSettings(Imprinter, [&](HWND imprinter) { Click(imprinter, test); });
        EXPECT_THAT(this->Printed(), testing::ElementsAre("test pattern"));
        EXPECT_EQ(this->scanner->SheetsLeft(), sheets - 1);
    }
};
