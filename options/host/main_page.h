// The first page of a driver's set-up: brightness and contrast. Its controls carry the window properties by which option
// libraries find them.
#pragma once

#include <array>
#include <functional>

#include "options/shared/dialog.h"

class MainPage final : public OptionDialog {
  public:
    struct Tone {
        LONG largest;
        std::array<LONG, 2> sides;  // front, back
        bool isReversed = false;
    };
    enum ToneKind { Brightness, Contrast };

    explicit MainPage(std::function<void(const MainPage&)> applied);

    std::array<Tone, 2> tones = {{{255, {}}, {127, {}}}};

  private:
    void OnOpen() override;
    void OnShown() override;
    void OnChange(int control) override;
    void OnClick(int control) override;
    bool OnMessage(UINT message, WPARAM wParam, LPARAM lParam, LRESULT& answer) override;
    bool OnApply() override;
    void ShowSliders();

    const std::function<void(const MainPage&)> applied_;
};
