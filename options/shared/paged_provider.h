// A provider with pages for the host's set-up. A sheet applies its pages one after the other; together they are a set of
// options, so they are taken once all of them have been applied.
//
//     class PaperProvider : public PagedProvider<PaperPage> {
//         void MakePages() override { paper_ = AddPage<PaperPage>(scanner_); }
//         void TakePages() override { Send(paper_->options); }
//     };
#pragma once

#include <algorithm>
#include <functional>
#include <memory>

#include "options/shared/dialog.h"
#include "options/shared/ext_opt.h"

class OptionPage : public OptionDialog {
  public:
    using OptionDialog::OptionDialog;
    void TellWhenApplied(std::function<void()> tell) { tell_ = std::move(tell); }

  private:
    bool OnApply() final {
        tell_();
        return true;
    }
    std::function<void()> tell_;
};

template <typename Page>
class PagedProvider : public OptionProvider {
  protected:
    using OptionProvider::OptionProvider;

    virtual void MakePages() = 0;
    virtual void TakePages() = 0;

    template <typename Kind, typename... Arguments>
    Kind* AddPage(Arguments&&... arguments) {
        auto page = std::make_unique<Kind>(std::forward<Arguments>(arguments)...);
        page->TellWhenApplied([this] { TakeWhenAllApplied(); });
        return static_cast<Kind*>(pages_.emplace_back(std::move(page)).get());
    }

    INT_PTR ShowPages(const std::string& title) {  // as RunSheet
        MakePages();
        std::vector<OptionDialog*> dialogs;
        for (const auto& page : pages_) dialogs.push_back(page.get());
        return RunSheet(parent_, title, dialogs);
    }

    void GivePages(AddOptionPage* addPage, INT_PTR context) {  // to the host's sheet
        MakePages();
        for (const auto& page : pages_) {
            const PROPSHEETPAGE description = page->MakePage();
            if (addPage) addPage(&description, context);
        }
    }

    // What the open pages show, as with "Apply".
    void TakeShown() {
        for (const auto& page : pages_) page->Take();
        if (!pages_.empty()) TakePages();
    }

    std::vector<std::unique_ptr<Page>> pages_;  // to be cleared before what they work on goes

  private:
    void TakeWhenAllApplied() {
        if (!std::ranges::all_of(pages_, &OptionDialog::IsApplied)) return;
        TakePages();
        for (const auto& page : pages_) page->AwaitApply();
    }
};
