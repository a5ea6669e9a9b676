// The operator at a scan panel, who works while the application's own thread waits for its page.
#pragma once

#include <gtest/gtest.h>

#include <algorithm>
#include <functional>
#include <future>
#include <initializer_list>
#include <string>
#include <thread>
#include <vector>

#include "kit/driver/testing/driver_host.h"
#include "kit/driver/testing/sheets.h"
#include "makers/brisca/quorlpanel_items.h"
#include "platform/controls/common_controls.h"
#include "platform/window/dialog.h"
#include "platform/window/window.h"

constexpr std::initializer_list<int> forSheets = {PANEL_START, PANEL_NEW_BATCH};  // while it waits for them
constexpr std::initializer_list<int> whileItShowsOne = {PANEL_UNDO};

// The panel, once it offers all of these buttons.
inline HWND AwaitPanel(const std::function<HWND()>& find, std::initializer_list<int> buttons) {
    for (int i = 0; i < 500; ++i) {
        const HWND panel = find();
        const auto isOffered = [&](int button) { return IsWindowEnabled(GetDlgItem(panel, button)); };
        if (panel && std::ranges::all_of(buttons, isOffered)) return panel;
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
    }
    ADD_FAILURE() << "The panel offers nothing.";
    return 0;
}

inline HWND AwaitPanel(const std::string& name, std::initializer_list<int> buttons) {
    return AwaitPanel([&] { return FindWindow(nullptr, name.c_str()); }, buttons);
}

inline void PressButtons(HWND panel, const std::vector<int>& buttons) {
    for (const int button : buttons) PostMessage(panel, WM_COMMAND, static_cast<WPARAM>(button), 0);
}

// Brightness that is set while the scan waits is that of the next sheet. The host has its panel and feeds by its button.
template <typename Scanner>
void SetBrightnessWhileTheScanWaits(DriverHost& host, Scanner& scanner, const std::string& name,
                                    const char* paper) {
    std::vector<std::uint8_t> usual;
    for (const int brightness : {128, 250}) {
        Refill(scanner, "");
        const auto hand = std::async(std::launch::async, [&] {
            const HWND panel = AwaitPanel(name, forSheets), slider = GetDlgItem(panel, PANEL_BRIGHTNESS);
            PostMessage(slider, TBM_SETPOS, TRUE, brightness);
            PostMessage(panel, WM_HSCROLL, 0, LPARAM{slider});
            scanner.PutPaper(paper);
            PressButtons(panel, {PANEL_START});
        });
        DeliveredPage page;
        ASSERT_TRUE(host.Scan(page)) << host.ErrorText(host.end);
        EXPECT_NE(page.data, usual);
        usual = page.data;
    }
}
