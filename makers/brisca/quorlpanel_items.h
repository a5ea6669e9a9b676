#define SCAN_PANEL 100

#define PANEL_STATUS 101
#define PANEL_PAGES 102
#define PANEL_BRIGHTNESS_TEXT 103
#define PANEL_BRIGHTNESS 104
#define PANEL_START 105
#define PANEL_STOP 106
#define PANEL_NEW_BATCH 107

#define PANEL_PRESCAN 111
#define PANEL_CONTROLS 112  // the part of the window that is always there
#define PANEL_SHEET 113
#define PANEL_OTHER_SIDE 114
#define PANEL_UNDO 115

// Panels of scanners for cheques have these, too.
#define PANEL_OWN_BACK 116
#define PANEL_BACK_BRIGHTNESS 117
#define PANEL_CONTRAST_TEXT 118
#define PANEL_CONTRAST 119

// Panels of scanners for documents have these, too.
#define PANEL_SIDES 108
#define PANEL_RESOLUTION_TEXT 109
#define PANEL_RESOLUTION 110
#define PANEL_COUNT 120
#define PANEL_IMAGE_TEXT 121
#define PANEL_IMAGE 122
#define PANEL_PAGE_SIZE_TEXT 123
#define PANEL_PAGE_SIZE 124
