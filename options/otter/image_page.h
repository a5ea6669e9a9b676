// All that becomes of the images, as a tree. A line is changed by a double click or the Enter key.
#pragma once

#include "options/otter/pages.h"
#include "options/otter/popups.h"
#include "options/otter/preview.h"

class ImagePage final : public ParvexPage {
  public:
    // `offersImages`: the user chooses between black and white, grey and colours here, and not on the host's own pages.
    ImagePage(const ImageScanner& scanner, bool hasBack, bool offersImages);
    void VisitValues(const KeepValue& visit) override;
    void Follow();  // when somebody else has changed the options

    ImageOptions options;

  private:
    enum View : LONG { EachSide, BothSides, Functions };
    struct ShownLine {
        const ImageLine* line = nullptr;
        std::size_t side = 0;
        HANDLE item = 0;
    };

    void OnOpen() override;
    void OnShown() override;
    void OnClick(int control) override;
    bool OnMessage(UINT message, WPARAM wParam, LPARAM lParam, LRESULT& answer) override;

    // --- The tree ---
    void Refresh();
    void BuildTree(std::vector<ShownLine> lines);
    std::vector<ShownLine> FindLines() const;
    std::vector<ShownLine> FindOpenLines() const;
    static bool IsSame(const ShownLine& a, const ShownLine& b) {
        return a.line == b.line && a.side == b.side;
    }
    bool IsOffered(const ImageLine& line, std::size_t side) const;
    bool IsOn(const ShownLine& shown) const;  // it's switched on, and has lines below it
    std::string TextOf(const ImageLine& line, std::size_t side) const;
    const ShownLine* Selected() const;
    bool IsPointedAt(const ShownLine& shown) const;

    // --- What the user does ---
    void Edit(const ShownLine& shown);
    std::optional<LONG> AskForNumber(const ShownLine& shown);
    bool ChooseFilter(const ShownLine& shown);  // false: the user has thought better of it
    bool SetRatios(const ShownLine& shown);
    void SetAll(const ImageLine& line, std::size_t side, LONG number);
    void SetCameras(std::size_t side, LONG camera);
    PopupPlace PlaceOf(const ShownLine& shown) const;
    std::vector<std::size_t> SidesOf(std::size_t side) const;  // that change with it
    void TellMainPage();                                       // the host's

    const ImageScanner scanner_;
    const bool hasBack_, offersImages_;
    std::vector<View> views_;
    LONG view_ = 0;  // one of them
    std::vector<ShownLine> lines_;
    std::optional<std::vector<HWND>> mainPage_;
    PreviewWindow preview_;
};
