// All that becomes of the images, as a tree. A line is changed by a double click or the Enter key.
#pragma once

#include "options/otter/image_options.h"
#include "options/otter/pages.h"
#include "options/otter/preview.h"

struct ImageLine;

class ImagePage final : public ParvexPage {
  public:
    struct Scanner {
        ImageOptions &smallest, &largest, &usual;
        bool hasBack, hasGamma;
        std::string filterFolder;
        const Driver& driver;
        ebvLog& log;
    };
    ImagePage(const Scanner& scanner, std::function<void()> applied);
    void VisitValues(const KeepValue& visit) override;

    // From the gamma page, and what it shows.
    void TakeGamma(const GammaConfiguration& gamma, const std::array<LONG, 2>& uses);

    std::array<LONG, 2> UsesGamma() const;

    ImageOptions options;

  private:
    enum View : LONG { EachSide, BothSides };
    struct ShownLine {
        const ImageLine* line;
        std::size_t side;
        HANDLE item;
    };

    void OnOpen() override;
    void OnShown() override;
    void OnChange(int control) override;
    void OnClick(int control) override;
    bool OnMessage(UINT message, WPARAM wParam, LPARAM lParam, LRESULT& answer) override;

    void BuildTree();
    void TellMainPage();  // the host's
    bool IsOffered(const ImageLine& line, std::size_t side);
    std::string TextOf(const ImageLine& line, std::size_t side);
    const ShownLine* Selected() const;

    bool Edit(const ShownLine& shown);  // false: it has nothing to change
    bool EditNumber(const ShownLine& shown);
    void ChooseFilter(const ShownLine& shown);
    void ChooseColour(const ShownLine& shown);
    void SetRatios(const ShownLine& shown);
    void SetAll(const ImageLine& line, std::size_t side, LONG number);
    std::vector<std::size_t> SidesOf(std::size_t side) const;  // that change with it

    const Scanner scanner_;
    LONG view_ = EachSide;
    std::vector<ShownLine> lines_;
    PreviewWindow preview_;
};
