// "Scan documents": the window of people who scan now and then. Stack after stack goes into one folder; what went wrong is
// said in the window, and the next stack can follow.
#pragma once

#include <filesystem>
#include <optional>
#include <vector>

#include "platform/com/events.h"
#include "tools/capture/page_files.h"

class ScanWindow {
  public:
    ScanWindow(IWkEngine& engine, const std::filesystem::path& folder);
    void Show();  // until it is closed

  private:
    static INT_PTR Procedure(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam);
    void OnCommand(int control, int notice);
    void Hear(DISPID event, std::span<const Variant> arguments);

    void FindScanner();
    void SetUp(SetupKind dialog);
    void Scan();
    void Stop();
    void OnPage(IWkPage& page);
    void OnEnd();
    void ChooseFolder();
    void OpenPage();
    void Open(const std::filesystem::path& target);
    void Close();

    void ShowFolder();
    void Say(const std::string& text);
    void EnableControls();

    IWkEngine& engine_;
    std::filesystem::path folder_;
    std::optional<PageFiles> files_;
    std::vector<std::filesystem::path> pages_;  // of the list
    int pagesOfStack_ = 0;
    bool isScanning_ = false;
    bool hasFailed_ = false;
    bool isStopped_ = false;  // by the user
    bool isClosing_ = false;
    HWND dialog_ = 0;
    EventConnection events_;
};
