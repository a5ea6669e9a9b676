// The pages of the parameter dialog. All of them work on the same parameters.
#pragma once

#include <functional>

#include "options/shared/dialog.h"
#include "options/shared/index_blocks.h"

// Holds a reference to parameters that belong to the dialog, and derived pages bind pointers into
// them. The owner must therefore outlive its pages, and may assign new values to the object but
// not replace it.
class ParameterPage : public OptionDialog {
  public:
    // `tell` hears of every change.
    ParameterPage(UINT number, IndexParameters& parameters, std::function<void()> tell)
        : OptionDialog(number), parameters_(parameters), tell_(std::move(tell)) {}

  protected:
    // Enough for a page whose bound fields need no further work. An override must call tell_
    // itself, after its own changes, or the preview and the Apply button stay behind.
    void OnChange(int) override { tell_(); }

    IndexParameters& parameters_;
    const std::function<void()> tell_;
};

class PatchPage final : public ParameterPage {
  public:
    PatchPage(IndexParameters& parameters, std::function<void()> tell);

  private:
    void OnShown() override;
    void OnClick(int control) override;
};

class CounterPage final : public ParameterPage {
  public:
    CounterPage(IndexParameters& parameters, std::function<void()> tell);

  private:
    void OnOpen() override;
    void OnShown() override;
    void OnChange(int control) override;
    void FitToDigits(std::size_t counter);
};

// Depends on digits set by another page, hence OnActivate as well as OnShown.
class PrintCounterPage final : public ParameterPage {
  public:
    PrintCounterPage(IndexParameters& parameters, std::function<void()> tell);

  private:
    void OnOpen() override;
    void OnShown() override;
    void OnActivate() override;
    void OnClick(int control) override;
    void ShowDigits();
};

class PrintFlagPage final : public ParameterPage {
  public:
    PrintFlagPage(IndexParameters& parameters, std::function<void()> tell);

  private:
    void OnOpen() override;
    void OnChange(int control) override;
};
