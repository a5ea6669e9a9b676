// FROMQELM: reads a page in memory as if it were scanned. It's started with the page's handle.
#include <algorithm>

#include "runtime/lw1.h"
#include "runtime/page.h"
#include "runtime/pipe/modules.h"

namespace {

// Start binds the page, StartScan goes back to its first byte, WaitPageData describes it to the
// next module, and ReadData hands it out block by block. As the page itself isn't used up, another
// StartScan delivers it again.
class PageSource : public BuiltInModule {
    ResultWord Take(UINT message, WPARAM param1, LPARAM param2) override {
        switch (message) {
            case message::Start:
                // Shared ownership: the page stays readable here when its handle is released in
                // the meantime.
                page_ = FindHandle<Page>(static_cast<HANDLE>(param2));
                return page_ ? 0 : Failure(error::BadParameter);
            case message::StartScan: position_ = 0; return page_ ? 0 : Failure(error::NoPage);
            case message::SetLong:  // the page knows its own format
            case message::SetPageSource: return 0;
            case message::WaitPageData: {
                const ModuleRecord& output = block->output;
                if (!output.procedure) return 0;
                ModuleRecord next;
                output.Send(message::BeginWindow, 0, &next);
                page_->SendTagsTo(output);
                return 0;
            }
            case message::ReadData: return Read(WantedBytes(param1, param2));
        }
        return LW1_SendMessage(block, message, param1, param2);
    }

    ResultWord Read(std::span<BYTE> buffer) {
        const PageBytes& data = page_->Data();
        // 70000 bytes read into a buffer of 32768 come as 32768, 32768 and 4464; the call after
        // that reports EndOfData.
        const std::size_t size = std::min(buffer.size(), data.size() - position_);
        if (size == 0) return Failure(error::EndOfData);
        // Converters may change the bytes of the buffer where they are, so they get a copy and the
        // page keeps its own.
        std::copy_n(data.begin() + static_cast<std::ptrdiff_t>(position_), size, buffer.begin());
        position_ += size;
        const ResultWord result =
            LW1_SendMessage(block, message::ReadData, size, reinterpret_cast<LPARAM>(buffer.data()));
        // An error from the modules that took the block replaces the byte count.
        return result < 0 ? result : static_cast<ResultWord>(size);
    }

    std::shared_ptr<Page> page_;
    std::size_t position_ = 0;
};

}  // namespace

std::unique_ptr<BuiltInModule> MakeFromQelm(std::string_view) {
    return std::make_unique<PageSource>();
}
