/*
 * Lets the user set how the scanner feeds sheets and fills the missing parts of a page, and start
 * its maintenance. Fill copies the options into members that the controls and stored values work
 * on, and Collect copies them back. OnShown lists the double feed modes that the scanner has,
 * hides what it lacks and closes the gaps. OnClick needs that list to turn a line into a mode, so
 * OnShown has to run first.
 */
#include <algorithm>

#include "options/ferret/pages.h"
#include "options/ferret/resource.h"
#include "options/shared/languages.h"

DevicePage::DevicePage(const HostRecords& records, Maintenance& maintenance)
    : VelmorPage(PAGE_DEVICE),
      maintenance_(maintenance),
      knowsPlaces_(records.abilities.doubleFeedSensor != 0),
      lastDoubleFeedMode_(records.abilities.lastDoubleFeedMode),
      canSkipLengthControl_(records.abilities.canSkipLengthControl != 0),
      canFeedByHand_(records.abilities.canFeedByHand != 0) {
    // DOUBLE_FEED isn't bound, because its list can leave modes out and a line is then not the
    // mode's number.
    Bind({{NO_LENGTH_CONTROL, &skipsLengthControl_},
          {BY_HAND, &feedsByHand_},
          {FILL_SHORT, &fillsBelowShort_},
          {FILL_SKEWED, &fillsBesideSkewed_}});
}

void DevicePage::Fill(const VelmorOptions& options) {
    doubleFeedMode_ = options.doubleFeedMode;
    feedsByHand_ = options.feedsByHand;
    skipsLengthControl_ = options.skipsLengthControl;
    fillsBelowShort_ = options.sides[0].fillsBelowShort;
    fillsBesideSkewed_ = options.sides[0].fillsBesideSkewed;
}

// Both fills go into sides[0] alone, as Fill reads them from there.
void DevicePage::Collect(VelmorOptions& options) {
    options.doubleFeedMode = doubleFeedMode_;
    options.feedsByHand = feedsByHand_;
    options.skipsLengthControl = skipsLengthControl_;
    options.sides[0].fillsBelowShort = fillsBelowShort_;
    options.sides[0].fillsBesideSkewed = fillsBesideSkewed_;
}

// The visitor gets addresses, so one list can serve for reading the members and for writing them.
void DevicePage::VisitValues(const KeepValue& visit) {
    visit("pDEV->m_iNoDFModes", &lastDoubleFeedMode_);
    visit("pDEV->m_bCanNoLCtrl", &canSkipLengthControl_);
    visit("pDEV->m_bCanManual;", &canFeedByHand_);
    visit("pDEV->m_iDFMode", &doubleFeedMode_);
    visit("pDEV->m_bManually", &feedsByHand_);
    visit("pDEV->m_bNoLengthCheck", &skipsLengthControl_);
    visit("pDEV->m_iFC", &fillsBelowShort_);
    visit("pDEV->m_iDFC", &fillsBesideSkewed_);
}

void DevicePage::OnOpen() {
    for (const int list : {FILL_SHORT, FILL_SKEWED}) SetChoices(list, {Text(TEXT_WHITE), Text(TEXT_BLACK)});
}

void DevicePage::OnShown() {
    std::vector<std::string> lines;
    doubleFeedModes_.clear();
    for (LONG mode = DoubleFeedActive; mode <= std::min<LONG>(lastDoubleFeedMode_, DoubleFeedInactive);
         ++mode) {
        const bool isPlace = mode == DoubleFeedAtStart || mode == DoubleFeedBehindStart;
        if (isPlace && !knowsPlaces_) continue;
        doubleFeedModes_.push_back(mode);
        lines.push_back(Text(TEXT_DOUBLE_FEEDS + static_cast<UINT>(mode)));
    }
    SetChoices(DOUBLE_FEED, lines);
    SetLine(DOUBLE_FEED, static_cast<LONG>(std::ranges::find(doubleFeedModes_, doubleFeedMode_) -
                                           doubleFeedModes_.begin()));
    for (const int control : {LABEL_DOUBLE_FEED, DOUBLE_FEED}) Reveal(control, lastDoubleFeedMode_ > 0);
    Reveal(GROUP_FEEDER, lastDoubleFeedMode_ || canSkipLengthControl_ || canFeedByHand_);
    Reveal(NO_LENGTH_CONTROL, canSkipLengthControl_);
    Reveal(BY_HAND, canFeedByHand_);

    for (const int control : {GROUP_CALIBRATION, LAST_CALIBRATION, CALIBRATE})
        Reveal(control, maintenance_.Has(Service::Calibration));
    for (const int control : {GROUP_CLEANING, LAST_CLEANING, CLEAN})
        Reveal(control, maintenance_.Has(Service::Cleaning));
    SetText(LAST_CALIBRATION, maintenance_.TellLast(Service::Calibration));
    SetText(LAST_CLEANING, maintenance_.TellLast(Service::Cleaning));
    // Comes last, because it goes by which group boxes are visible now.
    CloseGaps();
}

// Groups that the scanner doesn't have leave no room.
void DevicePage::CloseGaps() {
    const std::vector<int> groups[] = {
        {GROUP_FEEDER, LABEL_DOUBLE_FEED, DOUBLE_FEED, NO_LENGTH_CONTROL, BY_HAND},
        {GROUP_FILL, LABEL_FILL_SHORT, FILL_SHORT, LABEL_FILL_SKEWED, FILL_SKEWED},
        {GROUP_CALIBRATION, LAST_CALIBRATION, CALIBRATE},
        {GROUP_CLEANING, LAST_CLEANING, CLEAN}};
    // Dialog units become pixels: with a font 16 pixels high, 5 and 4 become 10 and 8.
    RECT space = {0, 5, 0, 4};  // above the first, and between them
    MapDialogRect(Window(), &space);
    int top = static_cast<int>(space.top);
    for (const std::vector<int>& group : groups) {
        const RECT box = PlaceOf(group.front());
        // The window's own style is asked, since IsWindowVisible would also say no while the page
        // itself is hidden.
        if (!(GetWindowLong(Item(group.front()), GWL_STYLE) & WS_VISIBLE)) continue;
        // The shift is measured from where the box stands now, so a second run moves nothing.
        for (const int control : group) MoveUp(control, static_cast<int>(box.top) - top);
        top += static_cast<int>(box.bottom - box.top + space.bottom);
    }
}

void DevicePage::OnClick(int control) {
    if (control == DOUBLE_FEED) {
        const LONG line = GetLine(DOUBLE_FEED);
        if (line >= 0) doubleFeedMode_ = doubleFeedModes_[static_cast<std::size_t>(line)];
        MarkChanged();
        return;
    }
    if (control != CALIBRATE && control != CLEAN) return;
    maintenance_.Run(control == CLEAN ? Service::Cleaning : Service::Calibration, Window());
    // Shows the new date of the last run.
    OnShown();
}
