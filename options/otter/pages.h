// The pages of the scanner's set-up. Each works on a copy of the options; the provider takes it when the sheet is applied.
#pragma once

#include "options/otter/driver.h"
#include "options/shared/number_box.h"
#include "options/shared/paged_provider.h"

class ParvexPage : public OptionPage {
  public:
    using OptionPage::OptionPage;

    // What the host can keep of a page while it's open, and give back.
    using KeepValue = std::function<void(const char* key, LONG& value)>;
    virtual void VisitValues(const KeepValue& visit) = 0;
};

class DevicePage final : public ParvexPage {
  public:
    DevicePage(const Driver& driver, const DeviceAbilities& abilities, ebvLog& log);
    void VisitValues(const KeepValue& visit) override;

    DeviceOptions options;

  private:
    void OnOpen() override;
    void OnShown() override;
    void OnChange(int control) override;
    void OnClick(int control) override;
    bool OnMessage(UINT message, WPARAM wParam, LPARAM lParam, LRESULT& answer) override;
    void CloseGaps();
    void EnableChoices();
    void TellEndorserPage();  // the host's

    struct Number {
        DeviceOption option;
        int bar, field;
        NumberBox box{};
    };

    const Driver& driver_;
    const DeviceAbilities& abilities_;
    ebvLog& log_;
    std::array<Number, 3> numbers_;
    bool isEndorserOff_ = false;  // by the index mode
};
