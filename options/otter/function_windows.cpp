/*
 * Runs small dialogs that edit one side's image parameters in members of their own. ShowSide notes
 * the side, has the derived window load its members and shows it; a click on Apply takes the
 * controls, stores the members into the options and calls back. Filters and gamma tables have
 * classes of their own, while factors, thresholds and deskewing share one class driven by a table
 * of rows. The windows keep references to the options, and some to the scanner, so both must
 * outlive them.
 */
#include "options/otter/function_windows.h"

#include <algorithm>

#include "options/otter/popups.h"
#include "options/otter/resource.h"
#include "options/shared/languages.h"

FunctionWindow::FunctionWindow(UINT number, ImageOptions& options, std::function<void()> applied)
    : OptionDialog(number), options_(options), applied_(std::move(applied)) {}

// side_ has to be set before Load, because the gamma and parameter windows ignore the side they
// are handed and look up their values by side_.
void FunctionWindow::ShowSide(std::size_t side) {
    side_ = side;
    Load(options_.sides[side]);
    Show();
}

// Take comes before Store, which reads the window's members, and the callback comes last so that
// it finds the options already changed.
void FunctionWindow::OnClick(int control) {
    if (control != FUNCTION_APPLY) return;
    Take();
    Store(options_.sides[side_]);
    applied_();
}

namespace {

// --- A filter by its name ---

class FilterWindow final : public FunctionWindow {
  public:
    FilterWindow(FilterKind kind, const ImageScanner& scanner, ImageOptions& options,
                 std::function<void()> applied)
        : FunctionWindow(WINDOW_FILTER, options, std::move(applied)),
          kind_(kind),
          scanner_(scanner),
          names_(ListFilters(scanner.filterFolder, kind)) {
        Bind({{FILTER_NAMES, &line_}});
    }

  private:
    void OnOpen() override {
        // The entry for no filter goes into a copy, so names_ stays free of it and a line number
        // is one higher than the index in names_.
        std::vector<std::string> lines = names_;
        lines.insert(lines.begin(), Text(TEXT_NO_FILTER));
        SetChoices(FILTER_NAMES, lines);
    }
    void Load(const SideOptions& side) override {
        const auto found = std::ranges::find(names_, side.*FilterFile(kind_));
        line_ = found == names_.end() ? 0 : static_cast<LONG>(found - names_.begin()) + 1;
    }
    void Store(SideOptions& side) override {
        const std::string name = line_ > 0 ? names_[static_cast<std::size_t>(line_) - 1] : "";
        const bool isThere = UseFilter(scanner_.filterFolder, name, kind_, side, scanner_.usual.sides[side_]);
        side.*(kind_ == ColourFilter ? &SideOptions::usesColourFilter : &SideOptions::usesGreyFilter) =
            isThere;
    }

    const FilterKind kind_;
    const ImageScanner& scanner_;
    const std::vector<std::string> names_;
    LONG line_ = 0;
};

// --- Gamma tables ---

class GammaWindow final : public FunctionWindow {
  public:
    GammaWindow(GammaImages images, ImageOptions& options, std::function<void()> applied)
        : FunctionWindow(WINDOW_GAMMA, options, std::move(applied)),
          images_(images),
          sliders_(tables_, images,
                   {{{LABEL_FUNCTION_RED, FUNCTION_RED_BAR, FUNCTION_RED},
                     {LABEL_FUNCTION_GREEN, FUNCTION_GREEN_BAR, FUNCTION_GREEN},
                     {LABEL_FUNCTION_BLUE, FUNCTION_BLUE_BAR, FUNCTION_BLUE},
                     {LABEL_FUNCTION_BLACK, FUNCTION_BLACK_BAR, FUNCTION_BLACK}}}) {
        Bind({{FUNCTION_SPLIT, &tables_.splitColours}});
    }

  private:
    void OnOpen() override {
        sliders_.Attach(Window());
        Reveal(FUNCTION_SPLIT, images_ == GammaImages::Colour);
        if (images_ == GammaImages::Grey) SetWindowText(Window(), Text(TEXT_GAMMA_OF_GREYS).c_str());
    }
    void Load(const SideOptions&) override { tables_ = options_.gamma.sides[side_]; }
    void OnShown() override {
        sliders_.Show();
        sliders_.Arrange(true);
    }
    void OnChange(int) override {
        sliders_.Compute();
        sliders_.Arrange(true);
        tables_.sourceType = FunctionTable;
    }
    bool OnMessage(UINT message, WPARAM wParam, LPARAM lParam, LRESULT&) override {
        if (!sliders_.Receive(message, wParam, lParam)) return false;
        // The grey window leaves sourceType as it was loaded; only the colour window marks the
        // side as computed by function.
        if (images_ == GammaImages::Colour) tables_.sourceType = FunctionTable;
        return true;
    }
    // Tables from elsewhere stay as long as nobody moves a slider.
    void Store(SideOptions& side) override {
        const bool isColour = images_ == GammaImages::Colour;
        // The copy goes back before TakeGammaTables, which gets no argument and can work only from
        // what the options hold. Without the modified mark the configuration's Save would refuse
        // to write.
        options_.gamma.sides[side_] = tables_;
        options_.gamma.modified = true;
        options_.TakeGammaTables();
        side.*(isColour ? &SideOptions::usesColourGamma : &SideOptions::usesGreyGamma) = 1;
    }

    const GammaImages images_;
    // Must stay declared before sliders_, which is built from it: members are built in the order
    // of their declaration.
    GammaConfiguration::Side tables_;
    GammaSliders sliders_;
};

// --- Numbers and choices that stand in the image page's lines, too ---

struct Parameter {
    // Finds both the row's text and its ImageLine. A row with a bar is a number, one with a button
    // a colour or grey, and one with neither is bound directly to its control: {5700, 16351,
    // 16151, 16150} has a bar, {5633, 16391, 16191, 0, 16189} a button, {5701, 0, 16152} neither.
    UINT line;
    int label;  // 0: the control itself, a check box
    int control;
    int bar = 0;     // of numbers
    int button = 0;  // of colours
};

// Rows in these tables must follow the dialog from top to bottom, because CloseGaps takes a row's
// height from the control of the next row.
constexpr Parameter factors[] = {{5611, LABEL_FUNCTION_RED, FUNCTION_RED, FUNCTION_RED_BAR},
                                 {5612, LABEL_FUNCTION_GREEN, FUNCTION_GREEN, FUNCTION_GREEN_BAR},
                                 {5613, LABEL_FUNCTION_BLUE, FUNCTION_BLUE, FUNCTION_BLUE_BAR}};
constexpr Parameter thresholds[] = {
    {5700, 16351, 16151, 16150}, {5701, 0, 16152}, {5702, 16355, 16155, 16154},
    {5703, 16358, 16158, 16157}, {5704, 0, 16159}, {5705, 16360, 16160},
    {5706, 16364, 16164, 16163}};
constexpr Parameter deskewing[] = {{5622, 16351, 16151, 16162},    {5623, 16355, 16155, 16168},
                                   {5624, 16353, 16153, 16169},    {5621, 16359, 16159, 16170},
                                   {5625, 16361, 16161, 16165},    {5626, 16363, 16163, 16167},
                                   {5627, 16364, 16164, 16172},    {5631, 16384, 16184, 16183},
                                   {5636, 16387, 16187, 16186},    {5629, 16375, 16175, 16176},
                                   {5628, 16374, 16174, 16173},    {5634, 16378, 16178},
                                   {5635, 16379, 16179},           {5633, 16391, 16191, 0, 16189},
                                   {5632, 16394, 16194, 0, 16192}, {5619, 0, 16182}};

class ParameterWindow final : public FunctionWindow {
  public:
    ParameterWindow(UINT number, std::span<const Parameter> parameters, std::optional<SideField> use,
                    const ImageScanner& scanner, ImageOptions& options, std::function<void()> applied)
        : FunctionWindow(number, options, std::move(applied)), scanner_(scanner), use_(use) {
        // All rows go in before the bindings are collected, since these point into rows_ and a
        // later push_back could move the rows away from under them.
        for (const Parameter& parameter : parameters) rows_.push_back({parameter, LineOf(parameter.line)});
        std::vector<Binding> bindings;
        for (Row& row : rows_)
            if (!row.parameter.bar && !row.parameter.button)
                bindings.push_back({row.parameter.control, &row.value});
        Bind(std::move(bindings));
    }

  private:
    struct Row {
        Parameter parameter;
        const ImageLine& line;
        LONG value = 0;
        NumberBox box{};
    };

    void OnOpen() override {
        for (Row& row : rows_) {
            const auto& [line, label, control, bar, button] = row.parameter;
            SetText(label ? label : control, Text(line));
            if (bar)
                row.box.Attach(Window(), bar, control,
                               {.smallest = NumberIn(scanner_.smallest, row.line, side_),
                                .largest = NumberIn(scanner_.largest, row.line, side_)});
            if (!label || row.line.choices.empty()) continue;
            std::vector<std::string> choices;
            for (const UINT choice : row.line.choices) choices.push_back(Text(choice));
            SetChoices(control, choices);
        }
        CloseGaps();
    }
    // What the scanner doesn't have leaves no room.
    void CloseGaps() {
        // Sums the heights of the missing rows so far. With controls at 10, 40 and 70 and Apply at
        // 100, a missing second row makes the gap 30: the third moves to 40, Apply to 70, and the
        // window gets 30 shorter.
        int gap = 0;
        for (std::size_t i = 0; i < rows_.size(); ++i) {
            const auto& [line, label, control, bar, button] = rows_[i].parameter;
            const int next = i + 1 < rows_.size() ? rows_[i + 1].parameter.control : int{FUNCTION_APPLY};
            // Both tops are read before either control is moved, so this is the distance in the
            // dialog as laid out. The last row is measured against Apply.
            const LONG height = PlaceOf(next).top - PlaceOf(control).top;
            // Equal limits leave nothing to choose, so such a row counts as missing.
            const bool isThere = NumberIn(scanner_.smallest, rows_[i].line, side_) !=
                                 NumberIn(scanner_.largest, rows_[i].line, side_);
            for (const int each : {label, control, bar, button}) {
                if (!each) continue;
                Reveal(each, isThere);
                MoveUp(each, gap);
            }
            if (!isThere) gap += height;
        }
        MoveUp(FUNCTION_APPLY, gap);
        RECT area;
        GetWindowRect(Window(), &area);
        SetWindowPos(Window(), 0, 0, 0, area.right - area.left, area.bottom - area.top - gap,
                     SWP_NOMOVE | SWP_NOZORDER | SWP_NOACTIVATE);
    }
    void Load(const SideOptions&) override {
        for (Row& row : rows_) row.value = NumberIn(options_, row.line, side_);
    }
    void OnShown() override {
        for (Row& row : rows_) {
            // Numbers and colours aren't bound, so they are brought to the screen here. A colour
            // is only marked for repainting; OnMessage draws it.
            if (row.parameter.bar) row.box.Set(row.value);
            if (row.parameter.button) InvalidateRect(Item(row.parameter.control), nullptr, FALSE);
        }
    }
    void Store(SideOptions& side) override {
        // Hidden rows are stored as well, with the value that Load gave them.
        for (const Row& row : rows_) SetNumber(FindValue(side, *row.line.field), row.value);
        // The thresholds come without such a field, so applying them sets no switch.
        if (use_) SetNumber(FindValue(side, *use_), 1);
    }
    void OnClick(int control) override {
        for (Row& row : rows_) {
            if (row.parameter.button != control) continue;
            PopupPlace place{Window(), {}};
            GetWindowRect(Item(control), &place.line);
            const auto chosen = row.line.form == ImageLine::Grey ? ChooseGrey(Window(), row.value)
                                                                 : ChooseColourBeside(place, row.value);
            // An empty answer keeps the old value. A new one stays in the row until Apply.
            if (chosen) row.value = *chosen;
            return OnShown();
        }
        FunctionWindow::OnClick(control);
    }
    bool OnMessage(UINT message, WPARAM wParam, LPARAM lParam, LRESULT&) override {
        for (Row& row : rows_) {
            // WM_DRAWITEM carries the control's number in wParam. A grey is one level for all
            // three channels: 0x80 * 0x010101 is 0x808080.
            if (message == WM_DRAWITEM && static_cast<int>(wParam) == row.parameter.control)
                return DrawColour(lParam,
                                  row.line.form == ImageLine::Grey ? row.value * 0x010101 : row.value),
                       true;
            if (!row.parameter.bar || !row.box.Receive(message, wParam, lParam)) continue;
            // Copied at once, because Store reads the row and not the box.
            row.value = row.box.Get();
            return true;
        }
        return false;
    }

    const ImageScanner& scanner_;
    const std::optional<SideField> use_;
    std::vector<Row> rows_;
};

}  // namespace

std::unique_ptr<FunctionWindow> MakeFunctionWindow(PreviewFunction function, const ImageScanner& scanner,
                                                   ImageOptions& options, std::function<void()> applied) {
    const auto make = [&](UINT number, std::span<const Parameter> parameters, std::optional<SideField> use) {
        return std::make_unique<ParameterWindow>(number, parameters, use, scanner, options, applied);
    };
    switch (function) {
        case FilterColours: return std::make_unique<FilterWindow>(ColourFilter, scanner, options, applied);
        case FilterGreys: return std::make_unique<FilterWindow>(GreyFilter, scanner, options, applied);
        case GammaOfColours: return std::make_unique<GammaWindow>(GammaImages::Colour, options, applied);
        case GammaOfGreys: return std::make_unique<GammaWindow>(GammaImages::Grey, options, applied);
        case GreyOfColours: return make(WINDOW_FACTORS, factors, &SideOptions::usesKFactors);
        case MakeBlackAndWhite: return make(WINDOW_THRESHOLD, thresholds, {});
        // Leaves the switch for the return below, which gives any other value a window, too.
        case Deskew: break;
    }
    return make(WINDOW_DESKEW, deskewing, &DeskewOptions::doDeskew);
}
