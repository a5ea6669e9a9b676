// "Scan documents": the window of people who scan now and then. Stack after stack goes into one folder; what went wrong is
// said in the window, and the next stack can follow. While nobody does anything there, other programs may scan.
#pragma once

#include <filesystem>
#include <functional>
#include <optional>
#include <vector>

#include "platform/com/events.h"
#include "tools/capture/page_files.h"

class ScanWindow {
  public:
    // `connect` gives an engine, a new one each time; a scanner is its own until it is released.
    using Connect = std::function<ComPtr<IWkEngine>()>;
    // Without a folder it takes the one that the user has chosen in the window, at first "Scans" in his home.
    ScanWindow(Connect connect, const std::string& folder);
    void Show();  // until it is closed

  private:
    static INT_PTR Procedure(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam);
    void OnCommand(int control, int notice);
    IWkEngine& Engine();
    void RestSoon();
    void Rest();
    void Hear(DISPID event, std::span<const Variant> arguments);

    void FindScanner();
    void SetUp(SetupKind dialog);
    void Scan();
    void Stop();
    void OnPage(IWkPage& page);
    void OnEnd();
    void ChooseFolder();
    bool IsAmongPages() const;  // the user, with the keys
    void OpenPage();
    void Open(const std::filesystem::path& target);
    void Close();

    bool UseFolder(const std::filesystem::path& folder);  // false: it's the same; else the list begins anew
    void ShowFolder();
    void SayReady();
    void Say(const std::string& text);
    void SayFailure(const std::string& text, HRESULT code);
    void EnableControls();

    const Connect connect_;
    ComPtr<IWkEngine> engine_;  // while the window is in use
    const bool remembersFolder_;
    std::filesystem::path folder_;
    std::filesystem::path missing_;  // the chosen folder, while it isn't there
    HoldingDisk disk_;
    std::optional<PageFiles> files_;
    std::vector<std::filesystem::path> pages_;  // of the list
    int pagesOfStack_ = 0;
    bool isScanning_ = false;
    HRESULT failure_ = S_OK;  // of this stack
    bool isStopped_ = false;  // by the user
    bool isClosing_ = false;
    HWND dialog_ = 0;
    EventConnection events_;
};
