// What the program says, in capture.rc.
#pragma once

// Numbers by which the code asks Text for what to say. 100 to 116 are taken here, so a new text
// needs another.
#define TEXT_NO_OPTION 100
#define TEXT_MISSING 101
#define TEXT_SEE_HELP 102
#define TEXT_NO_ENGINE 103
#define TEXT_NO_SCREEN 104
#define TEXT_UNKNOWN 105
#define TEXT_STOPPING 106
#define TEXT_NO_PAPER 107
#define TEXT_ONE_PAGE 108
#define TEXT_PAGES 109
#define TEXT_PAGE 110
#define TEXT_BLACK_AND_WHITE 111
#define TEXT_GREY 112
#define TEXT_COLOUR 113
#define TEXT_NO_FOLDER 114
#define TEXT_PRESS_ENTER 115
#define TEXT_TITLE 116
