// Finding pages that nobody has drawn for it: how long that takes, and how many come wrong, by more than a millimetre. Beside
// it "leveret", which knows nothing of the backing.
#include <benchmark/benchmark.h>

#include <chrono>

#include "imaging/leveret.h"
#include "imaging/page_search.h"
#include "imaging/testing/random_sheet.h"
#include "platform/system/module.h"
#include "sim/testing/own_computer.h"

namespace {

const OwnComputer computer;  // with the image libraries

using Search = std::optional<TurnedArea>(const RandomSheet& sheet);

// Chooses the search by how light the backing is: a level of 127 goes to FindPage, which isn't
// told the level, while 128 goes to ScannedSheet, which is.
std::optional<TurnedArea> Ours(const RandomSheet& sheet) {
    constexpr int light = 128;
    if (sheet.backing < light) return FindPage(sheet.Rows(), sheet.dotsPerInch, false);
    // One level for each pixel across the sheet, all equal, since a drawn sheet has a single
    // backing level.
    const std::vector backing(static_cast<std::size_t>(sheet.width),
                              static_cast<std::uint8_t>(sheet.backing));
    return ScannedSheet(sheet.Rows(), sheet.dotsPerInch, {.backing = backing}).Paper();
}

// Turns the library's corners and size into the form that Miss can judge. The midpoint of two
// opposite corners is the centre however the page is turned: (100, 50) and (900, 1150) give (500,
// 600).
std::optional<TurnedArea> Leveret(const RandomSheet& sheet) {
    // Looked up in the first call only, so the times of later sheets hold no loading.
    static const auto detect =
        FindExport<decltype(CalcDetectSkew)>(LoadLibrary("leveret.dll"), "CalcDetectSkew");
    // These three start without values and are read only after detect has returned non-zero, so
    // the early return has to stay ahead of their use.
    double angle;
    PageCorners corners;
    SIZE size;
    const PixelRows rows = sheet.Rows();
    if (!detect(rows.width, rows.lines, static_cast<int>(rows.rowBytes), rows.pixels, &angle, &corners, &size,
                sheet.backing >= 128, 0))
        return std::nullopt;
    return TurnedArea{(corners.topLeft.x + corners.bottomRight.x) / 2.0,
                      (corners.topLeft.y + corners.bottomRight.y) / 2.0, static_cast<int>(size.cx),
                      static_cast<int>(size.cy), angle};
}

void FindSheets(benchmark::State& state, Search* search, SheetKind kind, int mostNoise) {
    constexpr double millimetre = 1 / 25.4;
    constexpr int sheets = 50, resolutions[] = {100, 200, 300, 400};
    int wrong = 0;
    for (auto _ : state) {
        std::chrono::duration<double> time{};
        for (int i = 0; i < sheets; ++i) {
            // Drawn before the clock starts. Level of noise and resolution run in step with i:
            // with mostNoise 12, sheet 13 has noise 0 again but 200 dots an inch, where sheet 0
            // had 100.
            const RandomSheet sheet = DrawRandomSheet(kind, i, resolutions[i % 4], i % (mostNoise + 1));
            const auto start = std::chrono::steady_clock::now();
            const auto found = search(sheet);
            time += std::chrono::steady_clock::now() - start;
            // A page not found counts as wrong, and the test for it comes first because an empty
            // result mustn't be dereferenced.
            wrong += !found || sheet.Miss(*found) > millimetre;
        }
        // The mean for one sheet, so the reported time is that of a single search, not of all 50.
        state.SetIterationTime(time.count() / sheets);
    }
    state.counters["pages"] = sheets;
    state.counters["wrong"] = wrong;
}

// Runs during static initialisation, since the names are put together here and the macro takes no
// such list. The variable exists only to have the lambda called.
[[maybe_unused]] const bool registered = [] {
    const struct {
        const char* name;
        SheetKind kind;
        int mostNoise;
    } kinds[] = {
        {"Letters", SheetKind::Letter, 20},
        {"Cards", SheetKind::Card, 12},
        {"CardsWithDarkBlock", SheetKind::CardWithDarkBlock, 12},
        {"Photographs", SheetKind::Photograph, 12},
        {"DarkSheets", SheetKind::DarkSheet, 12},
    };
    for (const auto& [name, kind, mostNoise] : kinds) {
        for (const auto& [who, search] : {std::pair("", &Ours), std::pair("/leveret", &Leveret)})
            benchmark::RegisterBenchmark((name + std::string(who)).c_str(), FindSheets, search, kind,
                                         mostNoise)
                ->Unit(benchmark::kMillisecond)
                ->UseManualTime()
                ->Iterations(1);
    }
    return true;
}();

}  // namespace
