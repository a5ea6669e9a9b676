/*
 * Turns ControlClass descriptions into registered window classes. The built-in controls are
 * registered from one table without a module, each with its cursor. A ModuleControls object
 * registers a module's own set and remembers the names, so that its destructor can take them back.
 */
#include "platform/controls/classes.h"

namespace {

bool Register(const ControlClass& control, HINSTANCE module, UINT style, const char* cursor) {
    WNDCLASS record;
    record.style = style;
    record.lpfnWndProc = control.procedure;
    // Each window gets room for one pointer of its own.
    record.cbWndExtra = sizeof(void*);
    record.hInstance = module;
    record.hCursor = LoadCursor(0, cursor);
    record.hbrBackground = control.background;
    record.lpszClassName = control.name;
    return RegisterClass(&record) != 0;
}

}  // namespace

void RegisterControlClasses() {
    const struct {
        const ControlClass& control;
        const char* cursor;
    } classes[] = {
        {buttonClass, IDC_ARROW},    {staticClass, IDC_ARROW},   {editClass, IDC_IBEAM},
        {scrollBarClass, IDC_ARROW}, {listBoxClass, IDC_ARROW},  {comboBoxClass, IDC_ARROW},
        {comboListClass, IDC_ARROW}, {progressClass, IDC_ARROW}, {trackbarClass, IDC_ARROW},
        {upDownClass, IDC_ARROW},    {tabClass, IDC_ARROW},      {listViewClass, IDC_ARROW},
        {treeViewClass, IDC_ARROW},  {richEditClass, IDC_IBEAM},
    };
    for (const auto& [control, cursor] : classes) Register(control, 0, control.style, cursor);
}

ModuleControls::ModuleControls(HINSTANCE module, std::span<const ControlClass> classes) : module_(module) {
    for (const ControlClass& control : classes)
        if (Register(control, module, control.style & ~CS_GLOBALCLASS, IDC_ARROW))
            names_.push_back(control.name);
}

ModuleControls::~ModuleControls() {
    for (const std::string& name : names_) UnregisterClass(name.c_str(), module_);
}
