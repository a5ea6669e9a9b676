// A scanned page, and what the options of the image page make of it. A click on one of them magnifies both.
#pragma once

#include "options/otter/image_options.h"
#include "options/shared/dialog.h"

class PreviewWindow final : public OptionDialog {
  public:
    PreviewWindow(const Driver& driver, ebvLog& log);

    static bool IsOffered(const Driver& driver);
    void Open(HWND owner, const ImageOptions& options);
    void Follow(const ImageOptions& options);  // when it's open

  private:
    enum Kind : LONG { Colour, Grey, BlackAndWhite };

    void OnOpen() override;
    void OnChange(int control) override;
    void OnClick(int control) override;
    bool OnMessage(UINT message, WPARAM wParam, LPARAM lParam, LRESULT& answer) override;
    void Process();
    void Arrange();
    void Draw(LPARAM drawItem, const void* bitmap) const;
    void Magnify(int view);

    const Driver& driver_;
    ebvLog& log_;
    ImageOptions options_;
    ParvexPreview images_;
    LONG image_ = 0, kind_ = Colour;  // image: the front of the first sheet, its back, and so on
    LONG first_ = 0;
    int magnification_ = 1;
    double centreX_ = 0.5, centreY_ = 0.5;  // of the page
};
