// quorldlg.dll: the dialog in which users draw the tone curves of a scanner, one for each channel.
#pragma once

#include "platform/types.h"

struct ToneDialogCaller {
    DWORD size = sizeof(ToneDialogCaller);
    LANGID language = 0;
    const char* caption = "";
    void* context = nullptr;
    void (*onStart)(HWND dialog,
                    void* context) = nullptr;  // the controls are there; may be missing, as all three
    void (*onHelp)(HWND dialog, void* context) = nullptr;  // who presses F1 wants to read about it
    // Puts a text into the user's language. Answers its length; without a buffer, the room it needs.
    int (*translate)(const char* text, char* buffer, int size, void* context) = nullptr;
};

// All arrays have one element a channel. The dialog changes curves, factors and modes.
struct ToneDialogChannels {
    DWORD size = sizeof(ToneDialogChannels);
    const ToneDialogCaller* caller = nullptr;
    int count = 0;
    const char* const* names = nullptr;
    int levels = 256;
    BYTE* const* curves = nullptr;
    int highestLevel = 255;
    float* factors = nullptr;
    float lowestFactor = 0, highestFactor = 0;
    int* usesCurve = nullptr;  // 0: its factor makes the curve
    const DWORD* colours = nullptr;
};

// 0; or ERROR_CANCELLED, and nothing has changed; or another error. `font`: null for the usual one.
int ShowGammaDialogA(HWND parent, ToneDialogChannels* channels, const char* font, int points);
