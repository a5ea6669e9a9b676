// Brightness and contrast of one side on the host's own main page. When it has them, the image page follows them and sets
// them.
#pragma once

#include <optional>
#include <vector>

#include "options/shared/log.h"

class MainPageLink {
  public:
    MainPageLink(int side, ebvLog& log) : side_(side), log_(log) {}
    void Connect(HWND sheet);  // once for each window of the page

    struct Slider {
        LONG smallest, largest, value;
    };
    // Nothing without such a slider, or while the host has disabled it. All of them begin at 0.
    std::optional<Slider> Brightness() const { return Read(brightness); }
    std::optional<Slider> Contrast() const { return Read(contrast); }
    void SetBrightness(LONG value) { Write(brightness, value); }
    void SetContrast(LONG value) { Write(contrast, value); }

  private:
    struct Place {  // in the table of controls
        const char* line;
        std::size_t front, back, reverse;
    };
    static const Place brightness, contrast;
    HWND SliderOf(const Place& place) const;
    bool IsReversed(const Place& place) const;
    std::optional<Slider> Read(const Place& place) const;
    void Write(const Place& place, LONG value);
    void Tell(const Place& place, const Slider& slider) const;

    const int side_;
    ebvLog& log_;
    std::vector<HWND> controls_;  // empty: there is no link
};
