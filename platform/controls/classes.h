// All control classes, for the one place that registers them.
#pragma once

#include "platform/controls/control.h"

extern const ControlClass buttonClass;
extern const ControlClass staticClass;
extern const ControlClass editClass;
extern const ControlClass richEditClass;
extern const ControlClass scrollBarClass;
extern const ControlClass listBoxClass;
extern const ControlClass comboBoxClass;
extern const ControlClass comboListClass;
extern const ControlClass progressClass;
extern const ControlClass trackbarClass;
extern const ControlClass upDownClass;
extern const ControlClass tabClass;
extern const ControlClass listViewClass;
extern const ControlClass treeViewClass;
