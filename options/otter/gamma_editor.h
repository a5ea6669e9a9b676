// Changes gamma tables: for each side by a function, and all of them by files.
#pragma once

#include <memory>

#include "options/otter/gamma.h"
#include "options/shared/dialog.h"
#include "options/shared/number_box.h"

class GammaSidePage final : public OptionDialog {
  public:
    GammaSidePage(GammaConfiguration::Side& side, const std::string& caption);
    void Load();  // from the tables

  private:
    enum Mode : LONG { Linear, Inverted, Function, UserDefined };
    struct Row {
        int label, bar, field;
        LONG value = 0;
        NumberBox box{};
    };

    void OnOpen() override;
    void OnShown() override;
    void OnChange(int control) override;
    void OnClick(int control) override;
    bool OnMessage(UINT message, WPARAM wParam, LPARAM lParam, LRESULT& answer) override;
    void Compute();
    void Refresh();

    GammaConfiguration::Side& side_;
    LONG mode_ = Function;
    std::array<Row, 4> rows_;  // red (or all colours), green, blue; black level
};

class GammaDescriptionPage final : public OptionDialog {
  public:
    explicit GammaDescriptionPage(GammaConfiguration& gamma);
    void Load();

  private:
    void OnOpen() override;
    void OnChange(int control) override;

    GammaConfiguration& gamma_;
    std::string text_;
};

class GammaEditor final : public OptionDialog {
  public:
    explicit GammaEditor(const GammaConfiguration& gamma);

    GammaConfiguration gamma;

  private:
    void OnOpen() override;
    void OnClick(int control) override;
    bool OnApply() override;
    void Import();
    void Export();

    GammaSidePage front_, back_;
    GammaDescriptionPage description_;
};
