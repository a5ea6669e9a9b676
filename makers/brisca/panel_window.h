// The window of a scan panel, with the controls that its resource script has. While the operator looks at a sheet, it
// is larger and shows it.
#pragma once

#include <atomic>
#include <mutex>
#include <string>
#include <vector>

#include "makers/brisca/quorlpanel.h"
#include "platform/drawing/gdi_object.h"

struct PanelOwner {
    void* driver;
    PanelCallback* callback;
    std::string name;  // of the scanner

    LONG Ask(int request, LPARAM value = 0, LPARAM argument = 0, char* text = nullptr) const {
        return callback(driver, argument, request, value, text);
    }
};

// Lives on the thread that made it. Others change what is atomic here and have the window look at it.
class PanelWindow {
  public:
    PanelWindow(PanelOwner driver, std::string settings)
        : owner(std::move(driver)), settings_(std::move(settings)) {}

    void Open(HWND window);
    void Close();
    void Refresh();
    void OnItem(int item, int news);
    void OnSlider(HWND slider);
    void OnCloseButton();
    void OnKey(UINT message, WPARAM key);  // before its control gets it
    void CountSheet();

    const PanelOwner owner;
    HHOOK keys = 0;
    std::atomic<int> state = PanelReady, pages = 0;
    std::atomic<int> buttons = 0;  // pressed since somebody asked
    std::atomic<bool> showsFirst = false;
    std::atomic<bool> countsOnly = false;

    // ---- A sheet that the operator looks at

    std::atomic<bool> isShowing = false;
    std::atomic<bool> isSeen = false;      // it is on the screen
    std::atomic<bool> isOutdated = false;  // its picture, since something was changed
    std::atomic<int> side = 0;
    std::atomic<int> sides = 1;
    void TakePicture(const BITMAPINFO* page);  // on any thread

  private:
    void RefreshSettings() const;
    void RefreshList(int item, int setting) const;
    void RefreshSheet();
    void ChangeSize(bool isLarge);
    void Write(int setting, LONG value);
    void Count(bool goesOn);

    std::string Translated(const char* english) const;
    bool Has(int item) const;
    void Enable(int item, bool enable) const;
    bool IsChecked(int item) const;
    void RestorePlace() const;
    void WritePlace(const char* key, LONG value) const;

    const std::string settings_;
    HWND window_ = 0;
    SIZE large_{}, small_{}, view_{};
    bool isLarge_ = false;
    bool isCounting_ = false;
    int loneKey_ = 0;  // Control or Shift, held without another one, as the button that it stands for
    int sheets_ = 0;
    GdiObject shown_;
    std::mutex lock_;
    std::vector<std::uint32_t> next_;  // to be shown, as large as its place
};
