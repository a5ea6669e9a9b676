// The controls in which the user picks a file, a folder or a drive.
#pragma once

#include <string>

#include "installer/setup/wizard/page.h"

namespace installer {

void ShowPlace(PageControl& control, const std::string& path);  // points it there, as far as that exists
std::string ChosenPlace(const PageControl& control);            // empty: none

void OpenListedFolder(PageControl& control);  // the one that was double-clicked
void OpenTreeFolder(HWND tree, HANDLE item);  // fills in what is in it

}  // namespace installer
