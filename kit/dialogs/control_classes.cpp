/*
 * Keeps one table of the kit's window classes, and each other function here works from it. The
 * first living ControlClasses registers all rows with Windows and the last one to go unregisters
 * them, so dialogs that overlap share one registration. FindControlClass looks up the same rows by
 * name, for callers who need the factory behind a class.
 */
#include "kit/dialogs/control_classes.h"

#include <algorithm>
#include <mutex>

#include "kit/dialogs/busy_animation.h"
#include "kit/dialogs/dialog_engine.h"
#include "platform/drawing/gdi.h"
#include "platform/system/text.h"

// Rows with a null factory are windows that live inside a control: they bring their own procedure
// and are registered like the others, but FindControlClass doesn't give them out.
static const SDKControlClass controlClasses[] = {
    {"SDKPushDlg", COLOR_BTNFACE, MakePushDlg},
    {"SDKCheckBox", COLOR_BTNFACE, MakeCheckBox},
    {"SDKRadio", COLOR_BTNFACE, MakeRadio},
    {"SDKPushButton", COLOR_BTNFACE, MakePushButton},
    {"SDKStatic", COLOR_BTNFACE, MakeStatic},
    {"SDKIcon", COLOR_BTNFACE, MakeIcon},
    {"SDKHotLink", COLOR_BTNFACE, MakeHotLink},
    {"SDKTimer", COLOR_BTNFACE, MakeTimer},
    {"SDKAnimate", COLOR_BTNFACE, MakeAnimate},
    {"SDKOwnerDraw", COLOR_BTNFACE, MakeOwnerDraw, CS_DBLCLKS},
    {"SDKEdit", COLOR_WINDOW, MakeEdit},
    {"SDKEditSlider", COLOR_BTNFACE, MakeEditSlider},
    {"SDKHScroll", COLOR_BTNFACE, MakeHScroll},
    {"SDKVScroll", COLOR_BTNFACE, MakeVScroll},
    {"SDKHSlider", COLOR_BTNFACE, MakeHSlider},
    {"SDKComboBox", COLOR_BTNFACE, MakeComboBox},
    {"SDKListBox", COLOR_BTNFACE, MakeListBox},
    {"SDKCheckList", COLOR_BTNFACE, MakeCheckList},
    {"SDKPushFunc", COLOR_BTNFACE, MakePushFunc},
    {"SDKPushProperties", COLOR_BTNFACE, MakePushProperties},
    {"SDKPreviewButton", COLOR_BTNFACE, MakePreviewButton},
    {"SDKPreview", COLOR_BTNFACE, MakePreview, CS_DBLCLKS},
    {"SDKUpdate", COLOR_BTNFACE, MakeUpdate, CS_DBLCLKS},
    {"SDKPrevImg", COLOR_APPWORKSPACE, nullptr, 0, PreviewPartProc},
    {"SDKUpdateImg", COLOR_APPWORKSPACE, nullptr, 0, PreviewPartProc},
    {"SDKRuler", COLOR_BTNFACE, nullptr, 0, PreviewPartProc},
    {busyAnimationClass, COLOR_BTNFACE, nullptr, 0, BusyAnimationProc},
};

const SDKControlClass* FindControlClass(std::string_view name) {
    const auto found =
        std::ranges::find_if(controlClasses, [&](const auto& row) { return EqualNoCase(row.name, name); });
    return found == std::end(controlClasses) || !found->make ? nullptr : found;
}

// ---- Registered while a dialog is open

static std::mutex usersLock;
// Guarded by usersLock. Two nested objects take it 0, 1, 2, 1, 0: classes are registered at the
// first step and unregistered at the last.
static int users = 0;

ControlClasses::ControlClasses() {
    const std::lock_guard lock(usersLock);
    if (users++ > 0) return;
    for (const SDKControlClass& row : controlClasses) {
        WNDCLASS record;
        record.style = row.style;
        record.lpfnWndProc = row.procedure;
        record.hInstance = ThisModule();
        // Windows takes a system colour as a brush when it is the colour's index plus one; without
        // the 1, index 0 would mean no brush.
        record.hbrBackground = static_cast<HBRUSH>(row.background + 1);
        record.lpszClassName = row.name;
        RegisterClass(&record);
    }
}

ControlClasses::~ControlClasses() {
    const std::lock_guard lock(usersLock);
    if (--users > 0) return;
    for (const SDKControlClass& row : controlClasses) UnregisterClass(row.name, ThisModule());
}
