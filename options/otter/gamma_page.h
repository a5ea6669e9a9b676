// Which sides have gamma tables for their colours, and what these look like.
#pragma once

#include "options/otter/image_options.h"
#include "options/otter/pages.h"

class GammaPage final : public ParvexPage {
  public:
    // The options are those of the image page, which shows them, too.
    GammaPage(ImageOptions& options, bool hasBack, std::function<void()> changed);
    void VisitValues(const KeepValue&) override {}  // the host keeps none of it

  private:
    void OnActivate() override { Show(); }
    void OnOpen() override;
    void OnShown() override;
    void OnChange(int control) override;
    void OnClick(int control) override;
    bool OnMessage(UINT message, WPARAM wParam, LPARAM lParam, LRESULT& answer) override;
    std::string TellSource() const;

    ImageOptions& options_;
    const bool hasBack_;
    const std::function<void()> changed_;
};
