// The controls in which the user picks a file, a folder or a drive.
#pragma once

#include <string>
#include <vector>

#include "installer/setup/wizard/page.h"

namespace installer {

void ShowPlace(PageControl& control, const std::string& path);  // points it there, as far as that exists
std::string ChosenPlace(const PageControl& control);            // empty: none

void OpenListedFolder(PageControl& control);  // the one that was double-clicked
void OpenTreeFolder(HWND tree, HANDLE item);  // fills in what is in it

// --- Boxes that choose among kinds of files ---

struct FileFilter {
    std::string name, masks;  // "Pictures", "*.jpg;*.png"
};
std::vector<FileFilter> FileFilters(const PageObject& box);  // none: it is an ordinary one
void ShowFilteredFiles(Page& page, const PageControl& box);  // in its list

// The list that shows what is in the chosen drive or folder. Null: none.
PageControl* LinkedList(Page& page, const PageControl& control);

}  // namespace installer
