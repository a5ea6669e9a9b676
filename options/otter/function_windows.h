// The small windows beside the preview: the parameters of the function that it shows, for one side. "Apply" puts them into
// the options and switches the function on.
#pragma once

#include <memory>

#include "options/otter/gamma_sliders.h"
#include "options/otter/image_lines.h"
#include "options/shared/dialog.h"

class FunctionWindow : public OptionDialog {
  public:
    void ShowSide(std::size_t side);

  protected:
    FunctionWindow(UINT number, ImageOptions& options, std::function<void()> applied);

    virtual void Load(const SideOptions& side) = 0;
    virtual void Store(SideOptions& side) = 0;
    void OnClick(int control) override;

    std::size_t side_ = 0;
    ImageOptions& options_;

  private:
    const std::function<void()> applied_;
};

std::unique_ptr<FunctionWindow> MakeFunctionWindow(PreviewFunction function, const ImageScanner& scanner,
                                                   ImageOptions& options, std::function<void()> applied);
