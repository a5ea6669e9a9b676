// What the user sees until the first page: the product's picture and how far the preparations are.
#pragma once

#include <string>

#include "installer/script/messages.h"

namespace installer {

class StartForms {
  public:
    // Without the picture file there is only the progress.
    StartForms(const Messages& messages, const std::string& picture);
    ~StartForms();
    StartForms(const StartForms&) = delete;
    StartForms& operator=(const StartForms&) = delete;

    HWND Window() const { return preparing_; }
    void SetSteps(int count);
    void Advance();

  private:
    HWND ShowPicture(const std::string& file);

    HBITMAP picture_ = 0;
    HWND splash_ = 0;
    HWND preparing_ = 0;
};

}  // namespace installer
