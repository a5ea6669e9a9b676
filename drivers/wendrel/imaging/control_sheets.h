// Sheets with a patch code (imaging/mink.h), found among the pages of scanners that deliver them like all others.
#pragma once

#include <atomic>

#include "drivers/wendrel/imaging/mink_library.h"
#include "kit/scan/whole_page_stage.h"

// What the scan tells of each sheet, with its first side.
struct SheetNote {
    int number;
    bool isMirrored;
};

// What the stage has found, for the scan thread.
struct LatestSheet {
    std::atomic<int> number = 0;
    std::atomic<int> code = 0;  // enum ControlSheet
};

// How the scanner delivers a sheet.
struct SheetPicture {
    int dotsPerInch;
    int firstEdge;  // that was fed first, as GetFeedOrientation tells it
    bool isMirrored = false, isNegative = false;
};
int ReadControlSheet(const MinkLibrary& mink, const PageImage& image, const SheetPicture& picture);

class FindControlSheets final : public WholePageStage {
  public:
    FindControlSheets(const MinkLibrary& mink, LatestSheet& latest, const SheetPicture& picture,
                      bool leavesThemOut)
        : mink_(mink), latest_(latest), picture_(picture), leavesThemOut_(leavesThemOut) {}

  private:
    void Process(WholePage page) override;
    int LookAt(WholePage& page);

    const MinkLibrary& mink_;
    LatestSheet& latest_;
    SheetPicture picture_;
    const bool leavesThemOut_;
    bool isControlSheet_ = false;  // and so is its back
};
