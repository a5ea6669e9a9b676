/*
 * Fills the four pages of the parameter dialog and carries what is set on them into one shared
 * IndexParameters. The constructors bind controls to fields, OnOpen fills the lists and sets text
 * limits, OnShown brings controls into line with the values, and OnChange or OnClick completes a
 * change and then calls tell_. Values that do not match a control one to one, such as the bits of
 * the patch mode and the format of counter A, are converted by hand. The digits chosen on the
 * counter page also decide what the page of printed counters shows and enables.
 */
#include "options/marten/pages.h"

#include "options/marten/resource.h"
#include "options/shared/languages.h"

namespace {

// One row for each counter, in the order of parameters.counters, so that one index serves both.
// The five members are all plain ints, so a row with two of them swapped would still compile.
constexpr struct {
    int digits, increment, reset, trigger, format;
} counterControls[indexCounters] = {{DIGITS_A, INCREMENT_A, RESET_A, TRIGGER_A, FORMAT_A},
                                    {DIGITS_B, INCREMENT_B, RESET_B, TRIGGER_B, FORMAT_B},
                                    {DIGITS_C, INCREMENT_C, RESET_C, TRIGGER_C, FORMAT_C},
                                    {DIGITS_D, INCREMENT_D, RESET_D, TRIGGER_D, FORMAT_D}};

// Zero has a text of its own, 1 takes the singular and larger numbers the plural, so 0, 1 and 8
// come from three different resources.
std::string DigitsAsText(LONG digits) {
    if (digits == 0) return Text(TEXT_NOT_IN_USE);
    return Text(digits == 1 ? TEXT_DIGIT : TEXT_DIGITS, {digits});
}

// Takes five resources with consecutive numbers, first to first + 4, and gives each the same
// value. The template keeps the type of that value, so 'M' is handed on as a letter and 8 as a
// number.
template <typename Value>
std::vector<std::string> FiveTexts(UINT first, Value value) {
    std::vector<std::string> texts;
    for (UINT i = 0; i < 5; ++i) texts.push_back(Text(first + i, {value}));
    return texts;
}

}  // namespace

// --- Patch codes ---

namespace {

// Each box has a bit of its own, so they combine in one number: THICKER_CODES and STOP_ON_ERROR
// together give 2 + 8 = 10.
constexpr struct {
    int control;
    LONG bit;
} patchModes[] = {{LESS_INTERFERENCE, 1}, {THICKER_CODES, 2}, {THINNER_CODES, 4}, {STOP_ON_ERROR, 8}};

}  // namespace

PatchPage::PatchPage(IndexParameters& parameters, std::function<void()> tell)
    : ParameterPage(PAGE_PATCH_CODES, parameters, std::move(tell)) {
    Bind({{SEARCH_FRONT, &parameters.searchesFront},
          {SEARCH_BACK, &parameters.searchesBack},
          {PATCH_LEFT, &parameters.patchLeft},
          {PATCH_WIDTH, &parameters.patchWidth},
          {PATCH_LENGTH, &parameters.patchLength}});
}

// The four boxes share one number and so are not bound like the fields above. They are set from
// its bits here and read back in OnClick.
void PatchPage::OnShown() {
    for (const auto& mode : patchModes) SetChecked(mode.control, parameters_.patchMode & mode.bit);
}

// Builds the number anew from the boxes, so a box that was switched off simply adds no bit. Bits
// that are not in patchModes do not survive a click.
void PatchPage::OnClick(int) {
    parameters_.patchMode = 0;
    for (const auto& mode : patchModes)
        if (IsChecked(mode.control)) parameters_.patchMode |= mode.bit;
    tell_();
}

// --- Counters ---

CounterPage::CounterPage(IndexParameters& parameters, std::function<void()> tell)
    : ParameterPage(PAGE_COUNTERS, parameters, std::move(tell)) {
    std::vector<Binding> bindings;
    for (std::size_t i = 0; i < indexCounters; ++i) {
        IndexParameters::Counter& counter = parameters.counters[i];
        const auto& controls = counterControls[i];
        bindings.insert(bindings.end(), {{controls.digits, &counter.digits},
                                         {controls.increment, &counter.increment},
                                         {controls.reset, &counter.reset},
                                         {controls.trigger, &counter.trigger}});
    }
    Bind(std::move(bindings));
}

void CounterPage::OnOpen() {
    constexpr LONG mostDigits = 8;
    std::vector<std::string> lines;
    // Line n stands for n digits, which holds because the lines begin at 0 and leave no number
    // out.
    for (LONG digits = 0; digits <= mostDigits; ++digits) lines.push_back(DigitsAsText(digits));
    for (const auto& controls : counterControls) SetChoices(controls.digits, lines);
}

void CounterPage::OnShown() {
    for (std::size_t i = 0; i < indexCounters; ++i) FitToDigits(i);
}

// FitToDigits takes the digits from parameters_ and not from the list, so the new number must
// already be stored there when this runs. The owner is told last, after the other fields have been
// adjusted.
void CounterPage::OnChange(int control) {
    for (std::size_t i = 0; i < indexCounters; ++i)
        if (control == counterControls[i].digits) FitToDigits(i);
    tell_();
}

// Numbers that have become too long keep their last digits.
void CounterPage::FitToDigits(std::size_t counter) {
    const auto& controls = counterControls[counter];
    const auto digits = static_cast<std::size_t>(parameters_.counters[counter].digits);
    for (const int control : {controls.increment, controls.reset, controls.trigger})
        Enable(control, digits > 0);
    // Without digits the fields are disabled, but their text stays as it was.
    if (digits == 0) return;
    for (const int control : {controls.reset, controls.trigger}) {
        LimitText(control, static_cast<int>(digits));
        const std::string text = GetText(control);
        // The limit is not relied on for text that is already there. With 3 digits, "12345" has 5
        // letters, so the first 5 - 3 = 2 go and "345" remains.
        if (text.size() > digits) SetText(control, text.substr(text.size() - digits));
    }
}

// --- Printed counters ---

PrintCounterPage::PrintCounterPage(IndexParameters& parameters, std::function<void()> tell)
    : ParameterPage(PAGE_PRINT_COUNTERS, parameters, std::move(tell)) {
    auto& counters = parameters.counters;
    // The format of counter A is missing here because its list has just two lines, whose positions
    // are not format numbers. OnShown and OnClick translate between them.
    Bind({{FORMAT_B, &counters[1].format},
          {FORMAT_C, &counters[2].format},
          {FORMAT_D, &counters[3].format},
          {BEFORE_D, &counters[3].delimiter},
          {BEFORE_C, &counters[2].delimiter},
          {BEFORE_B, &counters[1].delimiter},
          {BEFORE_A, &counters[0].delimiter},
          {BEFORE_FIXED_TEXT, &parameters.fixedDelimiter}});
}

void PrintCounterPage::OnOpen() {
    SetChoices(FORMAT_A, {Text(TEXT_NOT_COUNTED), Text(TEXT_COUNTED_WITH_ZEROS)});
    for (const int list : {FORMAT_B, FORMAT_C, FORMAT_D})
        SetChoices(list, FiveTexts(TEXT_COUNTER_FORMATS, 0));
    for (const int edit : {BEFORE_D, BEFORE_FIXED_TEXT}) LimitText(edit, 1);
    for (const int edit : {BEFORE_C, BEFORE_B, BEFORE_A}) LimitText(edit, 3);
}

void PrintCounterPage::OnShown() {
    SetLine(FORMAT_A, parameters_.counters[0].format != NotPrinted);
    ShowDigits();
}

void PrintCounterPage::OnActivate() {
    ShowDigits();
}

// As the page before has left them.
void PrintCounterPage::ShowDigits() {
    for (int i = 0; i < indexCounters; ++i) {
        const LONG digits = parameters_.counters[static_cast<std::size_t>(i)].digits;
        // The control numbers must run on from SHOWN_DIGITS_A in the order of the counters. A
        // counter without digits has nothing to print, so its format list is disabled.
        SetText(SHOWN_DIGITS_A + i, DigitsAsText(digits));
        Enable(counterControls[i].format, digits > 0);
    }
}

void PrintCounterPage::OnClick(int) {
    parameters_.counters[0].format = GetLine(FORMAT_A) ? ZeroPadded : NotPrinted;
    tell_();
}

// --- Printed flags ---

PrintFlagPage::PrintFlagPage(IndexParameters& parameters, std::function<void()> tell)
    : ParameterPage(PAGE_PRINT_FLAGS, parameters, std::move(tell)) {
    Bind({{FORMAT_SEQUENCE, &parameters.sequenceFormat},
          {FORMAT_LEVEL, &parameters.levelFormat},
          {FORMAT_MODE, &parameters.modeFormat},
          {FORMAT_MOMENTARY, &parameters.momentaryFormat},
          {FORMAT_LATCHED, &parameters.latchedFormat},
          {FORMAT_FIXED_TEXT, &parameters.fixedLetters},
          {FLAG_DELIMITER, &parameters.flagDelimiter}});
}

void PrintFlagPage::OnOpen() {
    SetChoices(FORMAT_SEQUENCE, FiveTexts(TEXT_NUMBER_FORMATS, 8));
    for (const int list : {FORMAT_LEVEL, FORMAT_MODE}) SetChoices(list, FiveTexts(TEXT_NUMBER_FORMATS, 2));
    SetChoices(FORMAT_MOMENTARY, FiveTexts(TEXT_FLAG_FORMATS, 'M'));
    SetChoices(FORMAT_LATCHED, FiveTexts(TEXT_FLAG_FORMATS, 'L'));
    std::vector<std::string> lengths = {Text(TEXT_NUMBER_FORMATS), Text(TEXT_LETTER, {1})};
    for (int letters = 2; letters <= 15; ++letters) lengths.push_back(Text(TEXT_LETTERS, {letters}));
    SetChoices(FORMAT_FIXED_TEXT, lengths);
    LimitText(FLAG_DELIMITER, 1);
}

void PrintFlagPage::OnChange(int control) {
    // KeepPrintable comes first, so that the owner is told only once the field has its final text.
    if (control == FLAG_DELIMITER) KeepPrintable(FLAG_DELIMITER);
    tell_();
}
