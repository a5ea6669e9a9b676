#include "options/otter/gamma_page.h"

#include <algorithm>

#include "options/otter/curves.h"
#include "options/otter/gamma_editor.h"
#include "options/otter/resource.h"
#include "options/shared/languages.h"

GammaPage::GammaPage(bool hasBack, FindUses findUses, Changed changed, std::function<void()> applied)
    : ParvexPage(PAGE_GAMMA, std::move(applied)),
      hasBack_(hasBack),
      findUses_(std::move(findUses)),
      changed_(std::move(changed)) {
    title = Text(TEXT_GAMMA);
    Bind({{USE_ON_FRONT, &uses[0]}, {USE_ON_BACK, &uses[1]}});
}

void GammaPage::OnActivate() {
    uses = findUses_();
    Show();
}

void GammaPage::OnShown() {
    for (const int control : {USE_ON_BACK, GROUP_BACK, CURVES_BACK}) Reveal(control, hasBack_);
    const auto textOf = [&](LONG type) {
        switch (type) {
            case FileTable: return gamma.description.empty() ? Text(TEXT_FROM_FILE) : gamma.description;
            case FunctionTable: return Text(TEXT_FUNCTION);
            case LinearTable: return Text(TEXT_LINEAR);
            case InvertedTable: return Text(TEXT_INVERTED);
            default: return Text(TEXT_USER_DEFINED);
        }
    };
    const bool isSame = !hasBack_ || gamma.sides[0].sourceType == gamma.sides[1].sourceType;
    std::string text = isSame ? textOf(gamma.sides[0].sourceType) : Text(TEXT_DIFFERENT);
    std::ranges::replace(text, '|', '\n');
    SetText(GAMMA_TEXT, text);
    for (const int control : {GAMMA_TEXT, GAMMA_EDIT}) Enable(control, uses[0] || uses[1]);
    for (const int control : {CURVES_FRONT, CURVES_BACK}) InvalidateRect(Item(control), nullptr, FALSE);
}

void GammaPage::OnChange(int) {
    changed_(*this);
    OnShown();
}

void GammaPage::OnClick(int control) {
    if (control != GAMMA_EDIT) return;
    gamma.syncSides = !hasBack_;
    GammaEditor editor(gamma);
    if (editor.Run(Window()) != IDOK) return;
    gamma = editor.gamma;
    MarkChanged();
    changed_(*this);
    OnShown();
}

bool GammaPage::OnMessage(UINT message, WPARAM wParam, LPARAM lParam, LRESULT&) {
    if (message != WM_DRAWITEM) return false;
    const std::size_t side = wParam == CURVES_BACK;
    uses[side] ? DrawCurves(lParam, gamma.sides[side]) : DrawNoCurves(lParam);
    return true;
}
