// Colours that vanish from forms, a few at once: "MCDControl.dll". The scanner's user gives a name to those of each kind of
// form that he has.
//
// The list stands in the scanner's settings file, and is read or changed as those of comm_ui.h are.
#pragma once

#include "makers/comm_ui/comm_ui.h"

struct MCDCondition {
    char name[4 * longestCommUIName + 1] = "";
    LONG hues[3] = {-1, -1, -1};  // degrees, from red over green (120) to blue (240); -1: no colour
    LONG tolerance = 0;           // degrees, to both sides
};
struct MCDConditions {
    LONG count = 0;
    MCDCondition items[20];
};
int MCDEditConditions(HWND owner, const char* file, MCDConditions* conditions, LONG* chosen);
