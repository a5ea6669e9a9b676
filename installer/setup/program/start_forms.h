// What the user sees until the first page: the product's picture and how far the preparations are.
#pragma once

#include <functional>
#include <string>

#include "installer/script/messages.h"
#include "platform/system/time.h"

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
    // The product's picture greets the user: however fast the pages load, he can see it.
    void KeepPicture(const std::function<void()>& handleMessages) const;

  private:
    HWND ShowPicture(const std::string& file);

    HBITMAP picture_ = 0;
    HWND splash_ = 0;
    HWND preparing_ = 0;
    const DWORD shown_ = GetTickCount();
};

}  // namespace installer
