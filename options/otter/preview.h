// Scanned images beside what one of the functions makes of them. A window of its own has the function's parameters.
#pragma once

#include "options/otter/function_windows.h"

class PreviewWindow final : public OptionDialog {
  public:
    // The options are the page's own; `changed` comes when the user has applied others.
    PreviewWindow(const ImageScanner& scanner, ImageOptions& options, std::function<void()> changed);
    ~PreviewWindow() override;

    static bool IsOffered(const Driver& driver);
    void Open(HWND owner, PreviewFunction function);
    void Follow();  // what the page has changed, when it's open

  private:
    void OnOpen() override;
    void OnChange(int control) override;
    void OnClick(int control) override;
    bool OnMessage(UINT message, WPARAM wParam, LPARAM lParam, LRESULT& answer) override;
    void OpenParameters();
    void Process(bool fits);
    void Arrange();
    void End();

    std::size_t Side() const { return image_ % 2; }

    const ImageScanner& scanner_;
    ImageOptions& options_;
    const std::function<void()> changed_;
    HWND owner_ = 0;
    PreviewFunction function_ = FilterColours;
    std::unique_ptr<FunctionWindow> parameters_;
    ParvexPreview images_;
    LONG image_ = 0;  // the front of the first sheet, its back, and so on
    LONG first_ = 0, last_ = 0;
    std::array<LONG, 2> rotations_{};  // that the scanner had
};
