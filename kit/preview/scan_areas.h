// The scan windows of a driver and their parts, as its settings keep them: front windows 1, 2 ..., back
// windows -1, -2 ..., and window 0 while both sides are set up together.
#pragma once

#include <string>
#include <vector>

#include "kit/driver/driver.h"
#include "kit/preview/hit.h"

class ScanAreas {
  public:
    explicit ScanAreas(SDKDriverBaseC& driver) : driver_(driver) {}

    PageScale GetScale();  // of the chosen page size

    ScanPlace GetSelected();
    void Select(ScanPlace place);
    bool HasNext(int step);                  // to the selected window, by number
    void SelectNext(int step);               // ... and round
    void SelectBeside(int step, Axis axis);  // as they lie on the page

    // Everything that a preview draws, the selected window last. Parts are placed on the page.
    std::vector<ScanPlace> GetShown();
    RECT GetDots(ScanPlace place, const PageScale& scale);
    void SetDots(ScanPlace place, const RECT& dots, const PageScale& scale, KeepArea keep);
    bool CanChange();  // the selected one
    std::string GetLabel(ScanPlace place);

    // These select what they made or left. False: there is no such window to be had, and nothing has changed.
    bool CanAddWindow(int side);
    bool AddWindow(int side, const RECT& dots, const PageScale& scale);  // 1 front, -1 back
    bool AddPart(const PageScale& scale);                                // to the selected window
    // Only the last one of its kind; a side's only window becomes the whole page.
    bool Delete(ScanPlace place);

    int NextSide();  // for a window that is drawn with the mouse
    int CountWindows(int side);
    int CountParts(int window);

  private:
    std::vector<int> GetWindows();
    SDKTagBaseC* CountTag(int side);
    int MostWindows(int side);
    void Reset(ScanPlace place);
    InchArea ReadInches(ScanPlace place);
    RECT ReadDots(ScanPlace place, const PageScale& scale);  // as the settings have it
    POINT GetOriginOfParts(int window, const PageScale& scale);
    void WriteDots(ScanPlace place, const RECT& dots, const PageScale& scale, KeepArea keep);

    SDKDriverBaseC& driver_;
};
