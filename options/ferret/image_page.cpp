#include "options/ferret/pages.h"
#include "options/ferret/resource.h"
#include "options/shared/languages.h"

ImagePage::ImagePage(const HostRecords& records, int side, const Ranges& ranges, ebvLog& log)
    : VelmorPage(PAGE_IMAGE),
      side_(side),
      ranges_(ranges),
      hasClarix_(records.HasClarix()),
      filterCount_(records.abilities.clarixFilters),
      mainPage_(side, log) {
    title = Text(side ? TEXT_BACK : TEXT_FRONT);
    Bind({{FILTER, &filter_}, {TRACK_BRIGHTNESS, &tracksBrightness_}, {TRACK_CONTRAST, &tracksContrast_}});
}

// --- Values ---

void ImagePage::Fill(const VelmorOptions& options) {
    const SideOptions& side = options.sides[side_];
    method_ = side.method;
    threshold_ = side.threshold;
    filter_ = side.filter;
    tracksBrightness_ = side.tracksBrightness;
    tracksContrast_ = side.tracksContrast;
    autoLevel_ = ranges_.automatic.Hold(method_ == VelmorAuto ? side.level - 1 : side.autoLevel);
    clarixLevel_ = ranges_.clarix.Hold(method_ == VelmorClarix ? side.level - 1 : side.clarixLevel);
    ChooseMethod(method_);
}

void ImagePage::Collect(VelmorOptions& options) {
    FollowMainPage();
    SideOptions& side = options.sides[side_];
    const Levels& levels = method_ == VelmorAuto ? ranges_.automatic : ranges_.clarix;
    const bool isAsShown = side.method == method_ && level_ == levels.Hold(side.level - 1);
    side.method = method_;
    if (method_ == VelmorFixed)
        side.level = 0;
    else if (!isAsShown)
        side.level = level_ + 1;  // the scanner's lowest one can't be chosen here
    side.threshold = threshold_;
    side.filter = filter_;
    side.tracksBrightness = tracksBrightness_;
    side.tracksContrast = tracksContrast_;
    side.autoLevel = autoLevel_;
    side.clarixLevel = clarixLevel_;
}

void ImagePage::VisitValues(const KeepValue& visit) {
    const std::string page = side_ ? "pBCK->" : "pFNT->";
    const std::pair<const char*, LONG*> numbers[] = {{"m_bCanClarix", &hasClarix_},
                                                     {"m_iFilterCNT", &filterCount_},
                                                     {"m_bDTrack", &tracksContrast_},
                                                     {"m_bTrack", &tracksBrightness_},
                                                     {"m_iBinMethod", &method_},
                                                     {"m_iContrast", &level_},
                                                     {"m_iClarixFilter", &filter_},
                                                     {"m_iThreshold", &threshold_},
                                                     {"m_bBack", &isBack_},
                                                     {"m_iMMax", &ranges_.lastMethod},
                                                     {"m_iMMin", &ranges_.firstMethod},
                                                     {"m_iTMin", &ranges_.automatic.smallest},
                                                     {"m_iTMax", &ranges_.automatic.largest},
                                                     {"m_iDMax", &ranges_.clarix.largest},
                                                     {"m_iDMin", &ranges_.clarix.smallest},
                                                     {"m_iTSave", &autoLevel_},
                                                     {"m_iDSave", &clarixLevel_}};
    for (const auto& [key, number] : numbers) visit(page + key, number);
    ranges_.firstMethod = std::clamp<LONG>(ranges_.firstMethod, VelmorFixed, VelmorClarix);
    visit(page + "m_sCaption", &title);

    auto count = static_cast<LONG>(filterNames_.size());
    visit(page + "m_slsClarixFilters.GetCount", &count);
    filterNames_.resize(static_cast<std::size_t>(std::clamp<LONG>(count, 0, FilterNumber)));
    for (std::size_t i = 0; i < filterNames_.size(); ++i)
        visit(page + FillIn("m_slsClarixFilters[%ld]", {i}), &filterNames_[i]);
}

// --- Controls ---

void ImagePage::OnOpen() {
    thresholdBox_.Attach(Window(), BRIGHTNESS_BAR, BRIGHTNESS, {.smallest = 0, .largest = 255});
    mainPage_.Connect(GetParent(Window()));
}

void ImagePage::OnShown() {
    std::vector<std::string> methods, filters = {Text(TEXT_NO_FILTER)};
    for (LONG method = ranges_.firstMethod; method <= std::min<LONG>(ranges_.lastMethod, VelmorClarix);
         ++method)
        methods.push_back(Text(TEXT_METHODS + static_cast<UINT>(method)));
    for (LONG filter = 1; filter <= std::min<LONG>(filterCount_, FilterNumber); ++filter) {
        const auto name = static_cast<std::size_t>(filter - 1);
        filters.push_back(name < filterNames_.size() ? filterNames_[name] : Text(TEXT_FILTER, {filter}));
    }
    SetChoices(METHOD, methods);
    SetLine(METHOD, method_ - ranges_.firstMethod);
    SetChoices(FILTER, filters);
    SetLine(FILTER, filter_);
    for (const int control : {LABEL_FILTER, FILTER, TRACK_BRIGHTNESS, TRACK_CONTRAST})
        Reveal(control, hasClarix_);
    thresholdBox_.Set(threshold_);
    SetText(BRIGHTNESS_RANGE, Text(TEXT_RANGE, {0, 255}));
    ShowLevel();
}

void ImagePage::ShowLevel() {
    const bool hasLevel = method_ != VelmorFixed;
    const Levels levels = method_ == VelmorAuto     ? ranges_.automatic
                          : method_ == VelmorClarix ? ranges_.clarix
                                                    : Levels{0, 0};
    levelBox_.Attach(Window(), CONTRAST_BAR, CONTRAST,
                     {.smallest = levels.smallest, .largest = levels.largest});
    levelBox_.Set(level_);
    for (const int control : {LABEL_CONTRAST, CONTRAST_BAR, CONTRAST}) Enable(control, hasLevel);
    SetText(CONTRAST_RANGE, hasLevel ? Text(TEXT_RANGE, {levels.smallest, levels.largest}) : "");
}

void ImagePage::ChooseMethod(LONG method) {
    method_ = method;
    level_ = method == VelmorAuto ? autoLevel_ : method == VelmorClarix ? clarixLevel_ : 0;
}

void ImagePage::SetLevel(LONG level) {
    level_ = level;
    if (method_ == VelmorAuto) autoLevel_ = level;
    if (method_ == VelmorClarix) clarixLevel_ = level;
}

// --- The host's main page ---

bool ImagePage::SharesLevel() const {
    return method_ == VelmorAuto || (method_ == VelmorClarix && !ranges_.hasOwnClarixLevel);
}

void ImagePage::FollowMainPage() {
    if (const auto slider = mainPage_.Brightness()) {
        const LONG largest = std::min<LONG>(slider->largest, 255);
        const bool isInside = slider->value >= slider->smallest && slider->value <= largest;
        threshold_ = isInside ? slider->value : slider->smallest;
        thresholdBox_.Attach(Window(), BRIGHTNESS_BAR, BRIGHTNESS,
                             {.smallest = slider->smallest, .largest = largest});
        thresholdBox_.Set(threshold_);
        SetText(BRIGHTNESS_RANGE, Text(TEXT_RANGE, {slider->smallest, largest}));
    }
    if (!SharesLevel()) return;
    if (const auto slider = mainPage_.Contrast()) {
        const Levels& levels = method_ == VelmorAuto ? ranges_.automatic : ranges_.clarix;
        const LONG usual = method_ == VelmorAuto ? 5 : 13;
        SetLevel(levels.Hold(slider->value) == slider->value ? slider->value : levels.Hold(usual));
        levelBox_.Set(level_);
    }
}

void ImagePage::LeadMainPage() {
    mainPage_.SetBrightness(threshold_);
    if (SharesLevel()) mainPage_.SetContrast(level_);
}

void ImagePage::ShowNewValues() {
    VelmorPage::ShowNewValues();
    LeadMainPage();
}

// --- What the user does ---

void ImagePage::OnClick(int control) {
    if (control != METHOD) return;
    ChooseMethod(ranges_.firstMethod + std::max<LONG>(GetLine(METHOD), 0));
    ShowLevel();
    LeadMainPage();
    MarkChanged();
}

bool ImagePage::OnMessage(UINT message, WPARAM wParam, LPARAM lParam, LRESULT&) {
    if (thresholdBox_.Receive(message, wParam, lParam)) {
        threshold_ = thresholdBox_.Get();
    } else if (levelBox_.Receive(message, wParam, lParam)) {
        SetLevel(levelBox_.Get());
    } else {
        return false;
    }
    LeadMainPage();
    MarkChanged();
    return true;
}
