// A page stage that works on whole pages: each is held back until all of it has come.
//
//     class Invert final : public WholePageStage {
//         void Process(WholePage page) override {
//             PageImage image = page.TakeImage();
//             for (std::uint8_t& byte : image.data->Data()) byte = ~byte;
//             page.SetImage(std::move(image));
//             Deliver(std::move(page));
//         }
//     };
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "kit/scan/page_filter.h"
#include "kit/scan/page_image.h"

struct WholePage {
    // An attribute, as the last message about it says; what nobody has said is as in TIFF files.
    LONG operator[](int tag) const;
    void Set(int tag, LONG value);
    void Set(int tag, Rational value);
    void Set(int tag, std::string text);
    std::optional<LONG> Take(int tag);  // for tags that go no further
    // What the scan thread has told this stage of the page: PutNote(SideNote{...}) there, TakeNote<SideNote>() here.
    template <typename Note>
    std::optional<Note> TakeNote();
    void TakeOver(int tag, WholePage& other);  // what the other one says, if it says anything

    bool IsRaw() const { return (*this)[tag::Compression] <= 1; }
    PageImage TakeImage(std::size_t alignment = 1);  // of a raw page; rows are padded to `alignment` bytes
    void SetImage(PageImage image);                  // with its size and kind

    std::vector<SDKMsgPtr> head;    // before the data
    PagePieces data;                // none: a page without data
    std::vector<SDKMsgPtr> behind;  // bar codes, for one

  private:
    void Replace(std::unique_ptr<SDKMsgTagC> attribute);
};

template <typename Note>
std::optional<Note> WholePage::TakeNote() {
    std::optional<Note> note;  // the last one counts
    const auto take = [&](const SDKMsgPtr& message) {
        const Note* const wanted = NoteIn<Note>(*message);
        if (wanted) note = *wanted;
        return wanted != nullptr;
    };
    std::erase_if(head, take);
    std::erase_if(behind, take);
    return note;
}

class WholePageStage : public PageFilter {
  protected:
    // Every page comes here, also one without data. What isn't delivered is left out. One page may become several, or be
    // delivered with a later one; the last chance is OnScanEnd.
    virtual void Process(WholePage page) = 0;
    void Deliver(WholePage page);

    void OnPageStart() final;
    void OnTag(SDKMsgPtr tag) final;
    void OnData(std::unique_ptr<SDKMsgDataC> data) final { page_.data.push_back(std::move(data)); }
    void OnPageEnd() final;
    void OnPageBroken() final { isOpen_ = false; }
    void OnPageDropped() final;  // the application hears of it by its attributes and the error
    void OnScanEnd() override;   // overriders call this behind their last page

  private:
    void PutPage(WholePage page);

    WholePage page_;
    bool isOpen_ = false;
    int delivered_ = 0;       // since the last page came
    bool beginsJob_ = false;  // the next page that is delivered: one before it had the mark, and was left out
};
