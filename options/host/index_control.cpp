/*
 * Plays the part of the scanner's index logic, sheet by sheet. Feed looks for a patch code, counts
 * the sheet, performs the actions that the control block ties to the patch, and prints the index
 * on the paper. Perform and Count call each other, as an action can count and a count can trigger
 * an event; one set of events for each sheet ends that chain. Counters, level, mode and flags stay
 * in values_ from sheet to sheet, while Outcome tells the caller about this sheet alone.
 */
#include "options/host/index_control.h"

#include <algorithm>
#include <cmath>

#include "imaging/mink.h"
#include "platform/system/optional_library.h"
#include "sim/picture.h"

namespace {

// Translates what mink recognizes into index events. A result that isn't in this table counts as
// no patch code.
constexpr struct {
    ControlSheet sheet;
    IndexEvent event;
} patchEvents[] = {{SeparateJobs, PatchT}, {ScanBothSides, PatchII},   {ScanWithoutHalftone, PatchIII},
                   {ScanOneSide, PatchI},  {ScanWithPattern, PatchIV}, {ScanWithErrorDiffusion, PatchVI}};

}  // namespace

void PrintOnSheet(sim::Sheet& sheet, const std::string& text) {
    // The old drawing is captured by value and called first, so that what was on the sheet remains
    // and several texts can be added one after another.
    sheet.front = [front = sheet.front, text, width = sheet.width, length = sheet.length](cairo_t* page) {
        constexpr double points = 72.0 / sim::unitsPerInch, size = 14, margin = 18;
        front(page);
        cairo_save(page);
        cairo_select_font_face(page, "monospace", CAIRO_FONT_SLANT_NORMAL, CAIRO_FONT_WEIGHT_BOLD);
        cairo_set_font_size(page, size);
        cairo_set_source_rgb(page, 0.1, 0.1, 0.5);
        cairo_text_extents_t extents;
        cairo_text_extents(page, text.c_str(), &extents);
        // Centred, with the baseline 18 points above the lower edge: on a sheet 612 points wide, a
        // text of 100 points begins at 256.
        cairo_move_to(page, (width * points - extents.x_advance) / 2, length * points - margin);
        cairo_show_text(page, text.c_str());
        cairo_restore(page);
    };
    sheet.name += " " + text;  // equal sheets no longer look the same
}

IndexSetup MakeFirstIndex() {
    IndexSetup blocks;
    IndexParameters parameters;
    parameters.searchesFront = 1;
    parameters.levelFormat = ZeroPadded;
    parameters.flagDelimiter = "-";
    // All counters get a step, but Count passes over those without digits, so only the two set up
    // below run.
    for (IndexParameters::Counter& counter : parameters.counters) counter.increment = 1;
    parameters.counters[0].digits = parameters.counters[1].digits = 3;
    parameters.counters[0].format = parameters.counters[1].format = ZeroPadded;
    parameters.counters[0].delimiter = ".";
    WriteParameters(blocks.parameters, parameters);
    IndexActions newChapter;
    // Perform takes two actions for each counter, so + 2 is the step of the second one. A sheet
    // with patch code II thus raises the chapter, resets the page and isn't itself counted as a
    // page.
    newChapter[HasActions] = newChapter[IncrementCounter + 2] = newChapter[ResetCounter] =
        newChapter[KeepCounters] = 1;
    WriteActions(blocks.control, PatchII, newChapter);
    return blocks;
}

IndexControl::IndexControl(const IndexControlBlock& actions, const IndexParameterBlock& parameters)
    : actions_(actions), parameters_(ReadParameters(parameters)) {
    for (std::size_t i = 0; i < values_.counters.size(); ++i)
        values_.counters[i] = parameters_.counters[i].reset;
}

std::optional<IndexEvent> IndexControl::ReadPatchCode(const sim::Sheet& sheet) const {
    static const OptionalLibrary mink("mink.dll", {"ImgFltRecognizeControlSheet"});
    const auto recognize = mink.Find<decltype(ImgFltRecognizeControlSheet)>("ImgFltRecognizeControlSheet");
    const std::pair<bool, sim::SheetSide> sides[] = {{parameters_.searchesFront, sim::SheetSide::Front},
                                                     {parameters_.searchesBack, sim::SheetSide::Back}};
    for (const auto& [isSearched, side] : sides) {
        // Without mink's function no patch code is found, and every sheet is simply counted.
        if (!isSearched || !recognize) continue;
        constexpr int dotsPerInch = 100,
                      rowStep = 32 * sim::unitsPerInch / dotsPerInch;  // rows of whole 32 bits
        const sim::Window window{.xResolution = dotsPerInch,
                                 .yResolution = dotsPerInch,
                                 .width = (sheet.width + rowStep - 1) / rowStep * rowStep,
                                 .length = sheet.length};
        sim::Picture picture = *TakePicture(sheet, side, window);
        ZELK_IMG_INF image;
        image.pOrgImg = picture.data.data();
        image.dwWidth = static_cast<DWORD>(picture.width);
        image.dwHeight = static_cast<DWORD>(picture.rows);
        image.bitsPixel = 1;
        image.dataDIB = 0;
        image.imgDpiX = image.imgDpiY = dotsPerInch;
        const int found = recognize(&image, 0, 0, 0);
        // The front comes first, and the first code found wins; the back is looked at only if the
        // front gave none.
        for (const auto& row : patchEvents)
            if (row.sheet == found) return row.event;
    }
    return {};
}

IndexControl::Outcome IndexControl::Feed(sim::Sheet& sheet) {
    Outcome outcome;
    Events happened;
    // The momentary flag holds for one sheet, so it is cleared before any action can set it.
    values_.isMomentary = false;
    const auto patch = ReadPatchCode(sheet);
    // The sheet is counted before the patch's actions, so a reset among them has the last word.
    // KeepCounters leaves out both the sequence and the first counter.
    if (!patch || !ReadActions(actions_, *patch)[KeepCounters]) {
        ++values_.sequence;
        Count(0, happened, outcome);
    }
    outcome.patch = patch;
    if (patch) Perform(*patch, happened, outcome);
    // Asked after the actions: a patch that turns the endorser off already keeps its own sheet
    // blank, and one that turns it on has it printed.
    if (!isEndorserOn_) return outcome;
    outcome.index = PrintIndex(parameters_, values_) + PrintedFixedText(parameters_);
    PrintOnSheet(sheet, outcome.index);
    return outcome;
}

// Each event happens once a sheet, whatever its actions lead to.
void IndexControl::Perform(int event, Events& happened, Outcome& outcome) {
    // Without this, two counters whose triggers raise each other could go on forever.
    if (happened[static_cast<std::size_t>(event)]) return;
    happened.set(static_cast<std::size_t>(event));
    const IndexActions actions = ReadActions(actions_, event);
    if (!actions[HasActions]) return;
    for (std::size_t i = 0; i < indexCounters; ++i) {
        const int action = IncrementCounter + 2 * static_cast<int>(i);
        // Reset comes before the step, so with both actions, a reset value of 0 and an increment
        // of 1 the counter ends at 1. A reset alone doesn't test the trigger.
        if (actions[action + 1]) values_.counters[i] = parameters_.counters[i].reset;
        if (actions[action]) Count(i, happened, outcome);
    }
    if (actions[SetMode]) values_.mode = actions[NextMode];
    if (actions[SetMomentaryFlag]) values_.isMomentary = true;
    if (actions[SetLatchedFlag]) values_.isLatched = true;
    if (actions[ResetLatchedFlag]) values_.isLatched = false;
    if (actions[EndorserOn]) isEndorserOn_ = true;
    if (actions[EndorserOff]) isEndorserOn_ = false;
    // Several events can happen on one sheet; what one of them has asked for, a later one doesn't
    // take back.
    outcome.isDiscarded |= actions[DiscardSheet] != 0;
    outcome.isLast |= actions[StopScanning] != 0;
    if (!actions[SetLevel]) return;
    values_.level = actions[NextLevel];
    // A new level is an event of its own, and its actions come after all others of this event.
    Perform(LevelSet + static_cast<int>(values_.level), happened, outcome);
}

void IndexControl::Count(std::size_t counter, Events& happened, Outcome& outcome) {
    const IndexParameters::Counter& set = parameters_.counters[counter];
    if (!set.digits) return;
    constexpr LONG mostDigits = 9;
    // Three digits give a limit of 1000, so 999 and a step of 1 become 0. Nine digits are the most
    // whose limit still fits a LONG, and the sum is made in long long so that it can't overflow.
    const auto limit = static_cast<long long>(std::pow(10, std::min(set.digits, mostDigits)));
    LONG& value = values_.counters[counter];
    value = static_cast<LONG>((value + static_cast<long long>(set.increment)) % limit);
    // Compared after the wrap, and only when the counter lands exactly on the trigger; a larger
    // step can jump over it.
    if (value == set.trigger) Perform(CounterTriggered + static_cast<int>(counter), happened, outcome);
}
