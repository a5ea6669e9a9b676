// The pages that a Parvex scanner's driver has of its own. Their controls carry the window properties by which otter finds
// them.
#pragma once

#include "options/host/main_page.h"
#include "options/otter.h"

// What is scanned of each side. `find` answers what has been chosen, here or on otter's pages; `choose` has the scanner look
// at a choice, and answers what it makes of it.
class SidesPage final : public OptionDialog {
  public:
    SidesPage(std::function<DWORD()> find, std::function<DWORD(DWORD)> choose);

  private:
    void OnOpen() override;
    void OnActivate() override;
    void OnClick(int control) override;
    void ShowImages();

    DWORD images_ = 0;
    const std::function<DWORD()> find_;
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
