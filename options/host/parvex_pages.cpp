#include "options/host/parvex_pages.h"

#include "options/host/resource.h"

// --- Sides ---

namespace {

constexpr struct {
    int control;
    const char* property;
    DWORD images;  // 0: a side, not its images
} radios[] = {{1140, "SIDE_RADIO_SIMPLEX", 0},
              {1141, "SIDE_RADIO_DUPLEX", 0},
              {1142, "CAMERA_FRONT_BW", FrontBlackAndWhite},
              {1143, "CAMERA_FRONT_GRAY", FrontGrey},
              {1144, "CAMERA_FRONT_COL", FrontColour},
              {1145, "CAMERA_BACK_BW", BackBlackAndWhite},
              {1146, "CAMERA_BACK_GRAY", BackGrey},
              {1147, "CAMERA_BACK_COL", BackColour}};
constexpr int simplex = 1140, duplex = 1141;
constexpr DWORD frontImages = FrontBlackAndWhite | FrontGrey | FrontColour,
                backImages = BackBlackAndWhite | BackGrey | BackColour;

}  // namespace

SidesPage::SidesPage(std::function<DWORD()> find, std::function<DWORD(DWORD)> choose)
    : OptionDialog(PAGE_SIDES), find_(std::move(find)), choose_(std::move(choose)) {}

void SidesPage::OnOpen() {
    for (const auto& radio : radios) SetProp(Item(radio.control), radio.property, 1);
    OnActivate();
}

void SidesPage::OnActivate() {
    images_ = find_();
    ShowImages();
}

// Of several kinds the last one is shown.
void SidesPage::ShowImages() {
    DWORD shown = 0;
    for (const DWORD side : {frontImages, backImages})
        for (const auto& radio : radios)
            if (radio.images & side & images_) shown = (shown & ~side) | radio.images;
    for (const auto& radio : radios)
        if (radio.images) SetChecked(radio.control, shown & radio.images);
    SetChecked(simplex, !(images_ & backImages));
    SetChecked(duplex, images_ & backImages);
}

void SidesPage::OnClick(int control) {
    if (control == simplex) images_ &= ~backImages;
    if (control == duplex && !(images_ & backImages)) images_ |= BackBlackAndWhite;
    for (const auto& radio : radios) {
        if (radio.control != control || !radio.images) continue;
        images_ = (images_ & ~(radio.images & frontImages ? frontImages : backImages)) | radio.images;
    }
    images_ = choose_(images_);
    ShowImages();
    MarkChanged();
}

// --- The endorser ---

EndorserPage::EndorserPage() : OptionDialog(PAGE_ENDORSER) {
    Bind({{1160, &isOff}, {1161, &text}});
}

void EndorserPage::OnOpen() {
    constexpr std::pair<int, const char*> properties[] = {{1160, "ENDORSER_DISABLE_ALL"},
                                                          {1162, "ENDORSER_NOTIFY_FRAME"},
                                                          {1163, "ENDORSER_NOTIFY_ICON"},
                                                          {1164, "ENDORSER_NOTIFY_EDIT"}};
    for (const auto& [control, property] : properties) SetProp(Item(control), property, 1);
    for (const int control : {1162, 1163, 1164}) Reveal(control, false);
}
