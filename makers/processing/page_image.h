// A page as the engines' callers hold it: made from one in the runtime's memory, or by a chain from another.
#pragma once

#include "makers/processing/engine.h"
#include "runtime/handles.h"

class PageImage final : public Object<ByPlace<IPageSource>, ByPlace<IPageImage>> {
  public:
    PageImage() = default;
    PageImage(const PageImage& before, const std::vector<ComPtr<IEngine>>& engines);

    // The object behind the interface; null when it is another module's.
    static PageImage* Of(IPageImage* image) { return dynamic_cast<PageImage*>(image); }

  private:
    HRESULT put_Page(HANDLE page) override;
    HRESULT get_Output(ModuleRecord** module) override;
    HRESULT get_Results(ICodes** codes) override;

    static ResultWord Deliver(void* block, UINT message, WPARAM param1, LPARAM param2);
    void SendHead(const ModuleRecord& output);
    ResultWord SendNext(const ModuleRecord& output);

    HANDLE handle_ = 0;  // the page that the runtime keeps
    Page page_;
    OpenModule output_;
    std::size_t sent_ = 0;       // bytes
    std::vector<BYTE> in4Bits_;  // what is sent, of pages in 16 greys
};
