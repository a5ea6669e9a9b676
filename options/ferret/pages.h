// The pages of the scanner's set-up. Each takes its values from the options and puts them back when the sheet is applied.
#pragma once

#include <algorithm>
#include <map>
#include <variant>

#include "options/ferret/index_library.h"
#include "options/ferret/main_page_link.h"
#include "options/ferret/maintenance.h"
#include "options/ferret/records.h"
#include "options/shared/number_box.h"
#include "options/shared/paged_provider.h"
#include "platform/drawing/gdi_object.h"

class VelmorPage : public OptionPage {
  public:
    using OptionPage::OptionPage;

    virtual void Fill(const VelmorOptions& options) = 0;
    virtual void Collect(VelmorOptions& options) = 0;

    // What the host can keep of a page while it's open, and give back.
    using KeepValue = std::function<void(const std::string& key, std::variant<LONG*, std::string*> value)>;
    virtual void VisitValues(const KeepValue& /*visit*/) {}

    // What nobody has opened or filled from outside has nothing to say: the host's own pages may have changed it.
    bool HasValues() const { return isGiven_ || Window(); }
    void ShowGivenValues() {
        isGiven_ = true;
        ShowNewValues();
    }
    virtual void ShowNewValues() { Show(); }  // that aren't the user's

  private:
    bool isGiven_ = false;
};

class DevicePage final : public VelmorPage {
  public:
    DevicePage(const HostRecords& records, Maintenance& maintenance);
    void Fill(const VelmorOptions& options) override;
    void Collect(VelmorOptions& options) override;
    void VisitValues(const KeepValue& visit) override;

  private:
    void OnOpen() override;
    void OnShown() override;
    void OnClick(int control) override;
    void CloseGaps();

    Maintenance& maintenance_;
    const bool knowsPlaces_;  // of double feeds on the sheet
    LONG lastDoubleFeedMode_, canSkipLengthControl_, canFeedByHand_;
    LONG doubleFeedMode_ = 0, feedsByHand_ = 0, skipsLengthControl_ = 0;
    LONG fillsBelowShort_ = 0, fillsBesideSkewed_ = 0;
    std::vector<LONG> doubleFeedModes_;  // a line of the list each
};

class ImagePage final : public VelmorPage {
  public:
    struct Levels {
        LONG smallest, largest;
        LONG Hold(LONG level) const { return std::clamp(level, smallest, std::max(smallest, largest)); }
    };
    struct Ranges {
        LONG firstMethod, lastMethod;
        Levels automatic, clarix;
        bool hasOwnClarixLevel;  // although the host's main page has a contrast
    };
    ImagePage(const HostRecords& records, int side, const Ranges& ranges, ebvLog& log);
    void Fill(const VelmorOptions& options) override;
    void Collect(VelmorOptions& options) override;
    void VisitValues(const KeepValue& visit) override;
    void ShowNewValues() override;

  private:
    void OnOpen() override;
    void OnShown() override;
    void OnActivate() override { FollowMainPage(); }
    void OnClick(int control) override;
    bool OnMessage(UINT message, WPARAM wParam, LPARAM lParam, LRESULT& answer) override;
    void ShowLevel();
    void ChooseMethod(LONG method);
    void SetLevel(LONG level);
    bool SharesLevel() const;
    void FollowMainPage();
    void LeadMainPage();

    const int side_;
    Ranges ranges_;
    LONG hasClarix_, filterCount_, isBack_ = side_;
    LONG method_ = 0, level_ = 0, threshold_ = 0, filter_ = 0;
    LONG tracksBrightness_ = 0, tracksContrast_ = 0;
    LONG autoLevel_ = 0, clarixLevel_ = 0;
    std::vector<std::string> filterNames_;
    NumberBox thresholdBox_, levelBox_;
    MainPageLink mainPage_;
};

class IndexPage final : public VelmorPage {
  public:
    IndexPage(const HostRecords& records, IndexLibrary& library);
    void Fill(const VelmorOptions& options) override;
    void Collect(VelmorOptions& options) override;

  private:
    void OnOpen() override;
    void OnShown() override;
    void OnChange(int control) override;
    void OnClick(int control) override;
    void ShowIndex();

    struct SetUp {
        IndexControlBlock control{};
        IndexParameterBlock parameters{};
        bool operator==(const SetUp&) const = default;
    };
    SetUp& PresentSetUp();

    const HostRecords& records_;
    IndexLibrary& library_;
    LONG confirm_ = 0, view_ = 0, mode_ = 0;
    std::map<LONG, SetUp> setUps_;         // of the modes that the user has looked at
    std::optional<IndexValues> counters_;  // that he has changed
    std::optional<std::string> lastIndex_;
    GdiObject fixedPitch_;  // so that the values of the index stand below each other
};

// IDOK: `values` are the user's.
INT_PTR EditCounters(HWND owner, IndexValues& values, const IndexParameters& parameters, LONG mode);
