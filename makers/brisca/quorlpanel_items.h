#define SCAN_PANEL 100

#define PANEL_STATUS 101
#define PANEL_PAGES 102
#define PANEL_BRIGHTNESS_TEXT 103
#define PANEL_BRIGHTNESS 104
#define PANEL_START 105
#define PANEL_STOP 106
#define PANEL_NEW_BATCH 107

// Panels of scanners for documents have these, too.
#define PANEL_SIDES 108
#define PANEL_RESOLUTION_TEXT 109
#define PANEL_RESOLUTION 110
