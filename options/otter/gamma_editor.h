// Changes gamma tables: for each side by a function, and all of them by files.
#pragma once

#include "options/otter/gamma_sliders.h"
#include "options/otter/image_options.h"
#include "options/shared/dialog.h"

// `changed` comes each time the options have got other tables, with OK and with "Apply".
void EditGamma(HWND owner, ImageOptions& options, GammaImages images, const std::function<void()>& changed);

class GammaSidePage final : public OptionDialog {
  public:
    GammaSidePage(GammaConfiguration::Side& side, const std::string& caption, GammaImages images,
                  std::function<void()> changed);
    void Load();  // from the tables

  private:
    enum Mode : LONG { Linear, Inverted, Function, UserDefined };

    void OnOpen() override;
    void OnShown() override;
    void OnChange(int control) override;
    void OnClick(int control) override;
    bool OnMessage(UINT message, WPARAM wParam, LPARAM lParam, LRESULT& answer) override;
    void Compute();
    void Refresh();
    void Draw(int control, LPARAM drawItem) const;

    GammaConfiguration::Side& side_;
    const GammaImages images_;
    const std::function<void()> changed_;
    LONG mode_ = Function;
    GammaSliders sliders_;
};

class GammaDescriptionPage final : public OptionDialog {
  public:
    GammaDescriptionPage(GammaConfiguration& gamma, std::function<void()> changed);
    void Load();

  private:
    void OnOpen() override;
    void OnChange(int control) override;

    GammaConfiguration& gamma_;
    const std::function<void()> changed_;
    std::string text_;
};

class GammaEditor final : public OptionDialog {
  public:
    using Applied = std::function<void(const GammaConfiguration& gamma)>;
    GammaEditor(const GammaConfiguration& gamma, GammaImages images, Applied applied);

  private:
    void OnOpen() override;
    void OnClick(int control) override;
    bool OnApply() override;
    void SetChanged(bool isChanged);
    void NameTables(GammaConfiguration& gamma) const;
    void CopyFrontToBack();
    void Import();
    void Export();

    GammaConfiguration gamma_;
    GammaConfiguration given_;  // as it was opened, applied or imported: these tables keep their names
    const GammaImages images_;
    const Applied applied_;
    bool isChanged_ = false;
    GammaSidePage front_, back_;
    GammaDescriptionPage description_;
};
