// The control that shows a page of HTML from a file.
#pragma once

#include <string>

#include "platform/types.h"

namespace installer {

inline constexpr char htmlViewClass[] = "WizardHtmlView";
inline constexpr UINT HVN_LINK = 1;  // WM_COMMAND: a link was clicked

void RegisterHtmlView();

struct HtmlRefresh {
    int seconds = 0;
    std::string address;  // empty: the page stays
};

void LoadHtml(HWND view, const std::string& file);      // shows nothing when it can't be read
void ShowHtmlText(HWND view, const std::string& text);  // plain text
void ShowHtmlPart(HWND view, const std::string& name);  // scrolls there
std::string HtmlFile(HWND view);
std::string HtmlTitle(HWND view);
std::string ClickedLink(HWND view);
HtmlRefresh RefreshOfHtml(HWND view);

}  // namespace installer
