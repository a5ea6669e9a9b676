/*
 * Holds one page, taken from a runtime handle or made by running engines over a copy of another
 * image's page, and delivers it as a module that answers messages. A scan must go in order:
 * StartScan rewinds, WaitPageData sends the tags and prepares the bytes, and repeated ReadData
 * calls send them piece by piece, with sent_ keeping the place in between. Codes that engines left
 * in the page are copied into COM objects when results are asked for.
 */
#include "makers/processing/page_image.h"

#include <algorithm>

#include "runtime/lw1.h"

PageImage::PageImage(const PageImage& before, const std::vector<ComPtr<IEngine>>& engines)
    : handle_(before.handle_), page_(before.page_) {
    // Nothing to work on, but handle_ is already copied, so such a page can still be delivered
    // from the runtime's memory.
    if (page_.pixels.IsEmpty()) return;
    // Order matters: an engine sees the page as the one before it left it.
    for (const ComPtr<IEngine>& engine : engines) engine->Process(page_);
}

HRESULT PageImage::put_Page(HANDLE page) {
    LONG orientation = 0;
    // Reading a tag also tests the handle; on failure the page held so far stays as it was.
    if (LW1_GetPageTag(page, tag::Orientation, &orientation) < 0) return E_HANDLE;
    handle_ = page;
    // Assigning a whole new Page also drops the codes found in the previous one.
    page_ = {.pixels = Pixels::Of(page), .turn = TurnOfOrientation(orientation)};
    return S_OK;
}

// ---- Output

HRESULT PageImage::get_Output(ModuleRecord** module) {
    ModuleRecord& output = output_.record;
    // Opened on the first request only; a record that has its procedure is used again.
    if (!output.procedure && LW1_OpenModule(0, Deliver, &output) < 0) return E_FAIL;
    // Deliver is static and finds its way back to this object through driver. The record handed
    // out belongs to this object, so it can't be used for longer than the object lives.
    static_cast<SDKHandleBlock*>(output.context)->driver = this;
    *module = &output;
    return S_OK;
}

ResultWord PageImage::Deliver(void* block, UINT message, WPARAM param1, LPARAM param2) {
    const auto& module = *static_cast<SDKHandleBlock*>(block);
    auto* image = static_cast<PageImage*>(module.driver);
    switch (message) {
        case message::StartScan: image->sent_ = 0; return 0;
        case message::WaitPageData: image->SendHead(module.output); return 0;
        case message::ReadData: return image->SendNext(module.output);
        default: return LW1_SendMessage(block, message, param1, param2);
    }
}

// Pages in a form that engines don't know leave as they came.
void PageImage::SendHead(const ModuleRecord& output) {
    // Packed once per page here, because SendNext reads from it on each call.
    in4Bits_ = page_.pixels.In4Bits();
    ModuleRecord next;
    output.Send(message::BeginWindow, 0, &next);
    LW1_SendPageTags(handle_, &output);
    // The bytes will go out just as the runtime holds them, so the tags already sent still
    // describe them.
    if (page_.pixels.IsEmpty()) return;
    // Sent after the runtime's tags because these values may differ by now: the pixels held here
    // are uncompressed with the first bit highest, and engines may have changed the size.
    for (const auto& [tag, value] :
         {std::pair(tag::Compression, 1), std::pair(tag::FillOrder, 1),
          std::pair(tag::ImageWidth, page_.pixels.Width()), std::pair(tag::ImageLength, page_.pixels.Rows())})
        output.Send(message::SetLong, tag, value);
}

ResultWord PageImage::SendNext(const ModuleRecord& output) {
    constexpr std::size_t most = 0x8000;
    std::span<const BYTE> data = in4Bits_.empty() ? page_.pixels.Data() : in4Bits_;
    if (page_.pixels.IsEmpty()) {
        const BYTE* first = nullptr;
        std::size_t size = 0;
        LW1_GetPageData(handle_, &first, &size);
        data = {first, size};
    }
    // At most 32768 bytes go at a time: 70000 bytes leave as 32768, 32768 and 4464, and the next
    // call finds an empty part and answers EndOfData.
    const auto part = data.subspan(sent_, std::min(most, data.size() - sent_));
    if (part.empty()) return MakeResult(error::EndOfData, 0);
    // Counted before sending, so a part whose sending fails isn't sent again by the next ReadData.
    sent_ += part.size();
    const ResultWord result = output.Send(message::ReadData, part.size(), part.data());
    return result < 0 ? result : static_cast<ResultWord>(part.size());
}

// ---- Results

namespace {

class Barcode final : public Object<ByPlace<IBarcode>> {
  public:
    explicit Barcode(Code code) : code_(std::move(code)) {}

  private:
    static HRESULT Answer(LONG value, LONG* result) {
        *result = value;
        return S_OK;
    }
    HRESULT get_Text(BSTR* text) override { return AnswerText(code_.text, text); }
    HRESULT get_TypeMask(LONG* mask) override { return Answer(code_.typeMask, mask); }
    HRESULT get_Left(LONG* dots) override { return Answer(code_.place.left, dots); }
    HRESULT get_Top(LONG* dots) override { return Answer(code_.place.top, dots); }
    HRESULT get_Width(LONG* dots) override { return Answer(code_.place.right - code_.place.left, dots); }
    HRESULT get_Length(LONG* dots) override { return Answer(code_.place.bottom - code_.place.top, dots); }

    const Code code_;
};

// A typeMask of 0 marks a patch code, since its detector fills in the text alone. Its value is
// that text, while the value of a barcode is an object with text, type and place.
class FoundCode final : public Object<ByPlace<ICode>> {
  public:
    explicit FoundCode(Code code) : code_(std::move(code)) {}

  private:
    HRESULT get_Name(BSTR* name) override {
        return AnswerText(code_.typeMask ? "Barcode" : "Patchcode", name);
    }
    HRESULT get_Value(VARIANT* value) override {
        Variant answer = code_.text;
        if (code_.typeMask) answer = Variant(static_cast<IDispatch*>(MakeObject<Barcode>(code_).Get()));
        *value = answer.Detach();
        return S_OK;
    }

    const Code code_;
};

class FoundCodes final : public Object<ByPlace<ICodes>> {
  public:
    explicit FoundCodes(std::vector<Code> codes) : codes_(std::move(codes)) {}

  private:
    HRESULT get_Item(LONG index, ICode** code) override {
        // Indexes start at 1: with three codes, 1 to 3 are good, and 0 and 4 give DISP_E_BADINDEX.
        if (index < 1 || index > static_cast<LONG>(codes_.size())) return DISP_E_BADINDEX;
        *code = MakeObject<FoundCode>(codes_[index - 1]).Detach();
        return S_OK;
    }
    HRESULT get_Count(LONG* count) override {
        *count = static_cast<LONG>(codes_.size());
        return S_OK;
    }

    const std::vector<Code> codes_;
};

}  // namespace

// The list is a copy of the codes at this moment, so a later put_Page doesn't change it. Without
// codes it is a list with a count of 0.
HRESULT PageImage::get_Results(ICodes** codes) {
    *codes = MakeObject<FoundCodes>(page_.codes).Detach();
    return S_OK;
}
