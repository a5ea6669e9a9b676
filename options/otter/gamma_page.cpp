/*
 * Shows for each side whether gamma tables are used for its colours, with their curves and their
 * source, and opens the editor for them. It works directly on options that it shares with another
 * page, so each change is reported through changed_ and then shown by OnShown, which brings all
 * controls up to date. Without a back, that side's controls are hidden and its values ignored.
 */
#include "options/otter/gamma_page.h"

#include <algorithm>

#include "options/otter/curves.h"
#include "options/otter/gamma_description.h"
#include "options/otter/gamma_editor.h"
#include "options/otter/resource.h"
#include "options/shared/languages.h"

GammaPage::GammaPage(ImageOptions& options, bool hasBack, std::function<void()> changed)
    : ParvexPage(PAGE_GAMMA), options_(options), hasBack_(hasBack), changed_(std::move(changed)) {
    title = Text(TEXT_GAMMA);
    Bind({{USE_ON_FRONT, &options_.sides[0].usesColourGamma},
          {USE_ON_BACK, &options_.sides[1].usesColourGamma}});
}

std::string GammaPage::TellSource() const {
    const GammaConfiguration& gamma = options_.gamma;
    const LONG type = gamma.sides[0].sourceType;
    // One text can't name two sources; a back that isn't there doesn't count.
    if (hasBack_ && type != gamma.sides[1].sourceType) return Text(TEXT_DIFFERENT);
    std::string description = gamma.description;
    std::ranges::replace(description, '|', '\n');
    // Only tables from a file are told by the description; an empty one falls back to the type's
    // name.
    return type == FileTable && !description.empty() ? description : NameOfType(type);
}

void GammaPage::OnOpen() {
    constexpr DWORD startLines = 32;
    LibraryLog().Write(startLines, "PPG_Gamma initialized with Helpfile %s", {HelpFile()});
}

void GammaPage::OnShown() {
    for (const int control : {USE_ON_BACK, GROUP_BACK, CURVES_BACK, LEVELS_BACK}) Reveal(control, hasBack_);
    SetText(GAMMA_TEXT, TellSource());
    const bool isUsed = options_.sides[0].usesColourGamma || (hasBack_ && options_.sides[1].usesColourGamma);
    for (const int control : {GAMMA_TEXT, GAMMA_EDIT}) Enable(control, isUsed);
    for (const int control : {CURVES_FRONT, CURVES_BACK}) InvalidateRect(Item(control), nullptr, FALSE);
}

void GammaPage::OnChange(int) {
    changed_();
    OnShown();
}

void GammaPage::OnClick(int control) {
    if (control != GAMMA_EDIT) return;
    // Without a back the editor has one page for both sides, else one for each. It has to be set
    // before the editor opens, as that takes a copy.
    options_.gamma.syncSides = !hasBack_;
    EditGamma(Window(), options_, GammaImages::Colour, [this] {
        MarkChanged();
        changed_();
        OnShown();
    });
}

bool GammaPage::OnMessage(UINT message, WPARAM wParam, LPARAM lParam, LRESULT&) {
    if (message != WM_DRAWITEM) return false;
    // Has to come before the curves: below, all controls but CURVES_BACK count as the front's
    // curves.
    if (wParam == LEVELS_FRONT || wParam == LEVELS_BACK) return DrawLevels(lParam, false), true;
    const std::size_t side = wParam == CURVES_BACK;
    options_.sides[side].usesColourGamma ? DrawCurves(lParam, options_.gamma.sides[side], GammaImages::Colour)
                                         : DrawNoCurves(lParam);
    return true;
}
