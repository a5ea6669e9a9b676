// The wizard's icon in the notification area. Where a machine has none, it is only kept in mind.
#pragma once

#include <functional>
#include <string>

#include "installer/script/host.h"

namespace installer {

class TrayIcon {
  public:
    explicit TrayIcon(std::function<void()> onClick);
    ~TrayIcon();
    TrayIcon(const TrayIcon&) = delete;
    TrayIcon& operator=(const TrayIcon&) = delete;

    bool IsVisible() const { return visible_; }
    void Show(const std::string& hint);
    void Hide();
    void ShowBalloon(const std::string& title, const std::string& text, BalloonIcon icon, int seconds);

  private:
    static LRESULT Procedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam);

    const std::function<void()> onClick_;
    HWND window_ = 0;  // hears the clicks
    bool visible_ = false;
    std::string hint_;
};

}  // namespace installer
