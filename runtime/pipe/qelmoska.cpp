// QELMOSKA: collects what a module delivers in a page in memory, for previews. It's started with the page's
// handle.
#include "runtime/lw1.h"
#include "runtime/page.h"
#include "runtime/pipe/modules.h"

namespace {

// Start has to come first, with the handle of a page. From then on tags, rows and the page's end
// go into that Page and no further, while messages that aren't handled here take the default way.
class PageCollector : public BuiltInModule {
    ResultWord Take(UINT message, WPARAM param1, LPARAM param2) override {
        if (message == message::Start) {
            // Sharing the ownership keeps the page alive for as long as the collector holds it.
            page_ = FindHandle<Page>(static_cast<HANDLE>(param2));
            return page_ ? 0 : Failure(error::BadParameter);
        }
        if (!page_) return LW1_SendMessage(block, message, param1, param2);
        switch (message) {
            case message::SetLong: page_->SetTag(LOWORD(param1), static_cast<LONG>(param2)); return 0;
            case message::SetRational:
                page_->SetResolution(LOWORD(param1), *reinterpret_cast<const Rational*>(param2));
                return 0;
            case message::SetWords:
                if (LOWORD(param1) == tag::ColorMap) {
                    const auto* colors = reinterpret_cast<const WORD*>(param2);
                    page_->SetColorMap({colors, colors + HIWORD(param1)});
                }
                return 0;
            case message::SetText:
            case message::SetCount:
            // Taken and dropped: SetWords brings its own count, so nothing is lost with SetCount.
            case message::SetBytes: return 0;
            case message::ReadData:
                // The number of bytes is a 16-bit word, so one message brings at most 65535 and a
                // page arrives in many pieces.
                page_->Append(reinterpret_cast<const void*>(param2), LOWORD(param1));
                return 0;
            case message::EndData: page_->End(); return 0;
        }
        return LW1_SendMessage(block, message, param1, param2);
    }

    std::shared_ptr<Page> page_;
};

}  // namespace

std::unique_ptr<BuiltInModule> MakeQelmOska(std::string_view) {
    return std::make_unique<PageCollector>();
}
