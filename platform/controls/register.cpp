#include "platform/controls/classes.h"

void RegisterControlClasses() {
    const struct {
        const ControlClass& control;
        const char* cursor;
    } classes[] = {
        {buttonClass, IDC_ARROW},    {staticClass, IDC_ARROW},   {editClass, IDC_IBEAM},
        {scrollBarClass, IDC_ARROW}, {listBoxClass, IDC_ARROW},  {comboBoxClass, IDC_ARROW},
        {comboListClass, IDC_ARROW}, {progressClass, IDC_ARROW}, {trackbarClass, IDC_ARROW},
        {upDownClass, IDC_ARROW},    {tabClass, IDC_ARROW},      {toolTipClass, IDC_ARROW},
        {listViewClass, IDC_ARROW},  {treeViewClass, IDC_ARROW}, {richEditClass, IDC_IBEAM},
    };
    for (const auto& [control, cursor] : classes) {
        WNDCLASS record;
        record.style = control.style;
        record.lpfnWndProc = control.procedure;
        record.cbWndExtra = sizeof(void*);
        record.hCursor = LoadCursor(0, cursor);
        record.lpszClassName = control.name;
        RegisterClass(&record);
    }
}
