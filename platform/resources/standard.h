// The constants that every resource script knows by name: styles, flags, languages.
#pragma once

#include "platform/controls/common_controls.h"
#include "platform/controls/controls.h"
#include "platform/system/languages.h"
#include "platform/window/dialog.h"
#include "platform/window/menu.h"
#include "platform/window/window.h"
