// Small windows that lie over a line of the image page and change its value. They answer nothing when the user leaves them
// with Escape; a click elsewhere takes the value.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "platform/types.h"

struct PopupPlace {
    HWND owner;
    RECT line;  // on the screen
};

std::optional<LONG> ChooseLine(const PopupPlace& place, const std::vector<std::string>& lines, LONG line);
std::optional<LONG> ChooseNumber(const PopupPlace& place, LONG smallest, LONG largest, LONG number);
std::optional<LONG> ChooseBySlider(const PopupPlace& place, LONG smallest, LONG largest, LONG number);
std::optional<LONG> ChooseColourBeside(const PopupPlace& place, LONG colour);

// --- Dialogs ---

std::optional<LONG> ChooseGrey(HWND owner, LONG level);
void DrawColour(LPARAM drawItem, LONG colour);  // in a field with a frame

struct SideRatios {  // of the long side to the short one, in hundredths; 0: not checked
    LONG largest = 0, smallest = 0;
};
std::optional<SideRatios> ChooseRatios(HWND owner, SideRatios ratios);
