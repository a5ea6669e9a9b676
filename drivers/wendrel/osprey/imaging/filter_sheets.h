// What becomes of the pictures of a sheet: straightened and cropped as the front's first one was found to lie, kept in
// colour or made black and white, left out when nothing is on them, both sides joined to one page.
#pragma once

#include <array>
#include <map>

#include "drivers/wendrel/osprey/driver.h"
#include "drivers/wendrel/osprey/imaging/drop_colours.h"
#include "kit/scan/whole_page_stage.h"

// What the scan tells of each picture.
struct PictureNote {
    int number = 0;           // wendrel::WindowNumber
    int sheet = 0;            // from 1 on
    int filters = 0;          // their number in ChosenFilters
    int backLevel = 0;        // of what shows behind the paper
    bool isOneSided = false;  // the sheet: a control sheet may have asked for that
};

struct SheetFilters {
    ScanPlan plan;
    PictureFilters colour{};  // for pages that stay in colour
    ColorDistinctionParams colours{};
    std::optional<DroppedColours> dropped{};
    BlankDistinctionParams blanks{};
    ComposeParams placement{};
};

class FilterSheets final : public WholePageStage {
  public:
    FilterSheets(const MinkLibrary& mink, SheetFilters how, const ChosenFilters<PictureFilters>& chosen,
                 SkipLog& log)
        : mink_(mink), how_(std::move(how)), chosen_(chosen), log_(log) {}

  private:
    struct Picture : PictureNote {
        WholePage page{};
        PageImage image{};  // 8 bits count light

        bool IsFront() const { return number < wendrel::BackWindow; }
    };

    void Process(WholePage page) override;
    PageImage TakeImage(WholePage& page, int window) const;
    void Filter(Picture& picture);
    void FilterByColour(Picture& picture);
    ZELK_IMG_PRM ParametersFor(const Picture& picture, const PictureFilter& filter) const;
    bool LeavesOut(const Picture& picture);
    bool IsBlank(const Picture& picture);
    void TellSize(const Picture& picture, ZELK_IMG_PRM& how) const;
    void Join(Picture picture);
    void Finish(Picture picture);

    const MinkLibrary& mink_;
    const SheetFilters how_;
    const ChosenFilters<PictureFilters>& chosen_;
    SkipLog& log_;

    PictureFilters pictures_;  // of the page at hand
    PaperOnImage paper_;       // once it was looked for

    // Of the sheet at hand
    struct Lie {
        ZELK_IMG_PRM found;  // by the filter
        int width, dotsPerInch;
    };
    int sheet_ = 0;
    std::map<int, Lie> lies_;        // by the pictures' numbers
    std::map<int, Picture> fronts_;  // that wait for their backs
    bool isColourSheet_ = false;
    bool wasBlank_ = false;  // the first picture of the side
};
