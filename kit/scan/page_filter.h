// A page stage that follows the pages for its subclasses: they change what they care about and let the rest pass.
//
//     class Deskew : public PageFilter {
//         void OnPageStart() override { data_.clear(); PageFilter::OnPageStart(); }
//         void OnData(std::unique_ptr<SDKMsgDataC> data) override { data_.push_back(std::move(data)); }
//         void OnPageEnd() override { ... Put(...); PageFilter::OnPageEnd(); }
//     };
#pragma once

#include "kit/scan/queue.h"
#include "kit/scan/scan_thread.h"

class PageFilter : public PageStage {
  public:
    void Run(SDKQueueC& input, SDKQueueC& output) final;

  protected:
    virtual void OnPageStart() { Put(std::make_unique<SDKMsgWindowStartC>(1)); }
    // Before, between and behind the data. A "bar data ready" comes here, too: it stands behind the tags of a code. So do
    // notes (SDKMsgNoteC).
    virtual void OnTag(SDKMsgPtr tag) { Put(std::move(tag)); }
    virtual void OnData(std::unique_ptr<SDKMsgDataC> data) { Put(std::move(data)); }
    virtual void OnPageEnd() { Put(std::make_unique<SDKMsgWindowDoneC>()); }
    virtual void OnPageBroken() {
    }  // a page ends before it is complete; the error that says so passes on its own
    virtual void OnPageDropped() { OnPageBroken(); }  // ... and the scan goes on, as behind a separator sheet
    virtual void OnScanEnd() {}

    void Put(SDKMsgPtr message) { output_->Put(std::move(message)); }

  private:
    SDKQueueC* output_ = nullptr;
};
