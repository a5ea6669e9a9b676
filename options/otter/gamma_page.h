// Which sides have gamma tables, and what they look like.
#pragma once

#include "options/otter/gamma.h"
#include "options/otter/pages.h"

class GammaPage final : public ParvexPage {
  public:
    using Changed = std::function<void(const GammaPage& page)>;
    using FindUses = std::function<std::array<LONG, 2>()>;
    GammaPage(bool hasBack, FindUses findUses, Changed changed, std::function<void()> applied);
    void VisitValues(const KeepValue&) override {}  // the host keeps none of it

    GammaConfiguration gamma;
    std::array<LONG, 2> uses{};  // front, back

  private:
    void OnActivate() override;
    void OnShown() override;
    void OnChange(int control) override;
    void OnClick(int control) override;
    bool OnMessage(UINT message, WPARAM wParam, LPARAM lParam, LRESULT& answer) override;

    const bool hasBack_;
    const FindUses findUses_;  // the image page changes them, too
    const Changed changed_;
};
