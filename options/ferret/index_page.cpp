#include <array>

#include "options/ferret/pages.h"
#include "options/ferret/resource.h"
#include "options/shared/languages.h"
#include "platform/system/text.h"
#include "platform/system/western_text.h"

namespace {

std::vector<std::string> TextsFrom(UINT first, UINT count) {
    std::vector<std::string> texts;
    for (UINT i = 0; i < count; ++i) texts.push_back(Text(first + i));
    return texts;
}

// The record's texts, each with its zero.
std::string AsView(const std::string& record, LONG view) {
    std::string shown;
    if (view == ViewBytes) {
        for (const char byte : record) shown += FillIn("%02X ", {static_cast<BYTE>(byte)});
        return shown;
    }
    UINT field = TEXT_INDEX_FIELDS;
    for (std::size_t place = 0; place < record.size(); ++field) {
        const std::string text = record.c_str() + place;
        place += text.size() + 1;
        if (view == ViewVariables) shown += FromWestern(FillIn("%-16s", {ToWestern(Text(field))}));
        shown += text + (view == ViewWords ? " " : "\r\n");
    }
    return shown;
}

}  // namespace

// --- The page ---

IndexPage::IndexPage(const HostRecords& records, IndexLibrary& library)
    : VelmorPage(PAGE_INDEX), records_(records), library_(library) {
    Bind({{CONFIRM, &confirm_}, {VIEW, &view_}, {MODE, &mode_}});
}

void IndexPage::Fill(const VelmorOptions& options) {
    confirm_ = options.confirm;
    view_ = options.view;
    mode_ = options.indexMode;
    counters_.reset();
    setUps_.clear();
    SetUp& present = setUps_[mode_];
    if (records_.data->indexControl) present.control = *records_.data->indexControl;
    if (records_.data->indexParameters) present.parameters = *records_.data->indexParameters;
}

void IndexPage::Collect(VelmorOptions& options) {
    options.confirm = confirm_;
    options.view = view_;
    options.indexMode = mode_;
    if (counters_ && records_.data->indexValues) WriteValues(*records_.data->indexValues, *counters_);
    counters_.reset();  // sheets go on counting
    const SetUp& chosen = PresentSetUp();
    if (records_.data->indexControl) *records_.data->indexControl = chosen.control;
    if (records_.data->indexParameters) *records_.data->indexParameters = chosen.parameters;
}

void IndexPage::OnOpen() {
    std::vector<std::string> modes;
    for (int mode = 1; mode <= indexModes; ++mode) modes.push_back(Text(TEXT_MODE, {mode}));
    SetChoices(MODE, modes);
    SetChoices(CONFIRM, TextsFrom(TEXT_CONFIRMS, 3));
    SetChoices(VIEW, TextsFrom(TEXT_VIEWS, 4));
    LOGFONT font;
    const auto pageFont = static_cast<HFONT>(SendMessage(Item(LAST_INDEX), WM_GETFONT, 0, 0));
    if (GetObject(pageFont, sizeof(font), &font)) {
        CopyText("Courier New", font.lfFaceName, LF_FACESIZE);
        fixedPitch_ = GdiObject(CreateFontIndirect(&font));
        SendMessage(Item(LAST_INDEX), WM_SETFONT, fixedPitch_, TRUE);
    }
    const bool canSetUp = library_ && records_.data->indexControl && records_.data->indexParameters;
    for (const int control : {LABEL_MODE, MODE, CONFIGURE}) Enable(control, canSetUp);
    Enable(COUNTERS, records_.data->indexValues != nullptr);
}

void IndexPage::OnShown() {
    ShowIndex();
}

void IndexPage::ShowIndex() {
    SetText(LAST_INDEX, !lastIndex_           ? Text(TEXT_PRESS_REFRESH)
                        : lastIndex_->empty() ? Text(TEXT_NO_INDEX)
                                              : AsView(*lastIndex_, view_));
}

// Of the chosen mode. The first look finds what is stored for it.
IndexPage::SetUp& IndexPage::PresentSetUp() {
    const auto [place, isNew] = setUps_.try_emplace(mode_);
    if (isNew) {
        library_.UseBlocks(&place->second.control, &place->second.parameters);
        library_.ReadMode(mode_);
    }
    return place->second;
}

void IndexPage::OnChange(int control) {
    if (control == VIEW) ShowIndex();
}

void IndexPage::OnClick(int control) {
    if (control == REFRESH) {
        std::array<char, 1000> record{};
        const LONG length = records_.host->lastIndex
                                ? records_.host->lastIndex(record.data(), static_cast<LONG>(record.size()))
                                : 0;
        lastIndex_ = std::string(record.data(), static_cast<std::size_t>(std::clamp<LONG>(length, 0, 1000)));
        ShowIndex();
    } else if (control == CONFIGURE) {
        SetUp& setUp = PresentSetUp();
        const SetUp before = setUp;
        library_.UseBlocks(&setUp.control, &setUp.parameters);  // the host may have lent its own since
        library_.SelectMode(mode_);
        library_.Configure();
        if (setUp != before) MarkChanged();
    } else if (control == COUNTERS) {
        IndexValues counters = counters_.value_or(ReadValues(*records_.data->indexValues));
        if (EditCounters(Window(), counters, ReadParameters(PresentSetUp().parameters), mode_) == IDOK) {
            counters_ = counters;
            MarkChanged();
        }
    }
}

// --- Counters ---

namespace {

class CounterDialog final : public OptionDialog {
  public:
    CounterDialog(IndexValues& values, const IndexParameters& parameters, LONG mode)
        : OptionDialog(DIALOG_COUNTERS), parameters_(parameters), mode_(mode) {
        Bind({{COUNTER_A, &values.counters[0]},
              {COUNTER_B, &values.counters[1]},
              {COUNTER_C, &values.counters[2]},
              {COUNTER_D, &values.counters[3]},
              {MOMENTARY, &values.isMomentary},
              {LATCHED, &values.isLatched},
              {LEVEL, &values.level},
              {SEQUENCE, &values.sequence}});
    }

  private:
    void OnOpen() override {
        constexpr int fields[indexCounters][2] = {
            {COUNTER_A, DIGITS_A}, {COUNTER_B, DIGITS_B}, {COUNTER_C, DIGITS_C}, {COUNTER_D, DIGITS_D}};
        constexpr LONG levels = 4, mostDigits = 8;
        SetWindowText(Window(), Text(TEXT_COUNTERS, {mode_ + 1}).c_str());
        for (std::size_t i = 0; i < indexCounters; ++i) {
            const LONG digits = parameters_.counters[i].digits;
            Enable(fields[i][0], digits > 0);
            LimitText(fields[i][0], static_cast<int>(digits));
            SetText(fields[i][1], digits == 0   ? Text(TEXT_NOT_IN_USE)
                                  : digits == 1 ? Text(TEXT_DIGIT)
                                                : Text(TEXT_DIGITS, {digits}));
        }
        LimitText(SEQUENCE, mostDigits);
        std::vector<std::string> lines;
        for (LONG level = 0; level < levels; ++level) lines.push_back(Text(TEXT_LEVEL, {level}));
        SetChoices(LEVEL, lines);
    }

    const IndexParameters& parameters_;
    const LONG mode_;
};

}  // namespace

INT_PTR EditCounters(HWND owner, IndexValues& values, const IndexParameters& parameters, LONG mode) {
    return CounterDialog(values, parameters, mode).Run(owner);
}
