// Previews after a change of the settings.
#include "kit/preview/preview_update.h"
#include "kit/module/catch_error.h"
#include "kit/processing/page_buffer.h"
#include "kit/scan/queue.h"

namespace {

// The page as a scan would deliver it now; 0 when it would stay as it is.
HANDLE ProcessPage(SDKDriverBaseC& driver, HANDLE page) {
    const auto stages = driver.MakeStages();
    if (stages.empty()) return 0;
    auto messages = std::make_unique<SDKQueueC>();
    if (const int result = driver.RunStoredImage(page, *messages); result < 0) throw result;
    for (const auto& stage : stages) {
        auto output = std::make_unique<SDKQueueC>();
        stage->Run(*messages, *output);
        messages = std::move(output);
    }
    PageBuffer processed;
    for (;;) {
        const SDKMsgPtr message = messages->Get();
        switch (message->GetType()) {
            case SDK_MSG_DATA: processed.Add(To<SDKMsgDataC>(*message).Data()); break;
            case SDK_MSG_ERROR: throw To<SDKMsgErrorC>(*message).code;
            case SDK_MSG_PAGELEFTOUT: return 0;  // nothing would remain to be seen
            case SDK_MSG_SCAN_DONE: processed.End(); return processed.Detach();
            default: processed.Take(*message);
        }
    }
}

}  // namespace

LRESULT SDKUpdatePreviewFunc(SDKDriverBaseC* driver, LPARAM) {
    const int result = CatchError([&] {
        if (const HANDLE page = driver->GetPreviewPage())
            driver->ShowProcessedPreview(ProcessPage(*driver, page));
    });
    ++driver->previewChange;
    driver->UpdateControls(false);
    return result;
}
