// Pages as they are on their way to an engine: one byte a dot.
#pragma once

#include <string>
#include <vector>

#include "platform/types.h"

struct Picture {
    int width = 0;
    int height = 0;
    std::vector<BYTE> darkness;  // 0 is white; after the last step the size of each dot

    Picture(int wide, int high) : width(wide), height(high), darkness(Place(0, high)) {}
    BYTE& At(int x, int y) { return darkness[Place(x, y)]; }
    BYTE At(int x, int y) const { return darkness[Place(x, y)]; }

  private:
    std::size_t Place(int x, int y) const {
        return static_cast<std::size_t>(y) * static_cast<std::size_t>(width) + static_cast<std::size_t>(x);
    }
};

// Any usual kind of image file. Throws std::runtime_error with words for the user, as the next one does.
Picture ReadPicture(const std::string& path);
void SavePicture(const Picture& picture, const std::string& path);  // PNG

// From white to black in even steps, and below them without steps.
Picture DrawWedge();
inline constexpr int wedgeSteps = 17, wedgeStepSide = 96;
