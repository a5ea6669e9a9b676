// What a scanner's user adds to what its maker offers: page sizes and tone curves of his own. The maker's drivers share
// this library, "TarqScnCommUI.dll".
//
// Both lists stand in the scanner's settings file. With a null `chosen` they are only read; else a dialog lets the user
// change them and choose an item. `chosen` is -1 when there is none, and stays as it is when the user cancels. An answer
// other than 0 is a failure.
#pragma once

#include "platform/types.h"

inline constexpr int longestCommUIName = 33;  // characters, of up to 4 bytes

struct CommUISize {
    char name[4 * longestCommUIName + 1] = "";
    LONG width = 0;  // tenths of a millimetre
    LONG length = 0;
};
struct CommUISizes {
    LONG count = 0;
    CommUISize items[12];
};
struct CommUISizeLimits {
    LONG minimumWidth, maximumWidth;
    LONG minimumLength, maximumLength;
};
int CommUICustomSize(HWND owner, const char* file, const CommUISizeLimits* limits, CommUISizes* sizes,
                     LONG* chosen);

struct CommUICurve {
    DWORD gamma = 10;        // tenths; more makes the middle tones lighter
    DWORD brightness = 100;  // percent
    DWORD contrast = 100;
    DWORD reserved = 0;
};
struct CommUINamedCurve {
    char name[4 * longestCommUIName + 1] = "";
    CommUICurve curve;
};
struct CommUICurves {
    LONG count = 0;
    CommUINamedCurve items[50];
};
enum CommUICurveKind : BYTE { CommUIGrey = 0, CommUIColour = 1 };
int CommUICustomGamma(HWND owner, const char* file, BYTE kind, CommUICurves* curves, LONG* chosen);

// One table for grey, one for each colour. They count ink: 255 is black.
struct CommUITables {
    BYTE ink[3][256];
};
int CommUIGetGammaTable(CommUICurve curve, BYTE kind, CommUITables* tables);
