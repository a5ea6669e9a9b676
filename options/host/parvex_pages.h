// The pages that a Parvex scanner's driver has of its own. Their controls carry the window properties by which otter finds
// them.
#pragma once

#include "options/host/main_page.h"
#include "options/otter.h"

// What is scanned of each side. `choose` has the scanner look at a choice, and answers what it makes of it.
class SidesPage final : public OptionDialog {
  public:
    SidesPage(DWORD images, std::function<DWORD(DWORD)> choose);

  private:
    void OnOpen() override;
    void OnClick(int control) override;
    void ShowImages();

    DWORD images_;
    const std::function<DWORD(DWORD)> choose_;
};

// What is printed on each sheet.
class EndorserPage final : public OptionDialog {
  public:
    EndorserPage();

    bool isOff = false;
    std::string text;

  private:
    void OnOpen() override;
};
