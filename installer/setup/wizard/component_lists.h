// The product's components in the wizard: as a check list, or as a tree with a menu on each icon.
#pragma once

#include "installer/script/components.h"
#include "installer/script/messages.h"
#include "platform/types.h"
#include "platform/window/window_messages.h"

namespace installer {

// --- Check list ---

void PrepareCheckList(HWND list);
void AddCheckItem(HWND list, const std::string& text, bool checked);
void CheckItem(HWND list, int item, bool checked);
std::string CheckItemText(HWND list, int item);
std::string CheckedItems(HWND list);  // each followed by "$NEWLINE$", as variables hold them
bool IsItemChecked(HWND list, int item);

void FillComponentCheckList(HWND list, const Components& components);
std::string ComponentOfItem(const Components& components, int item);  // in that list; empty: none
void ApplyCheckListToComponents(HWND list, Components& components);

// --- Tree ---

// Posted to the tree's parent after a click: the tree in wParam, the place in it in lParam. The second one after Space.
inline constexpr UINT componentClicked = WM_APP + 1, componentToggled = WM_APP + 2;

// The node of "Paper\A4", made with those above it where they are missing.
HANDLE AddTreePath(HWND tree, const std::string& path);

void PrepareComponentTree(HWND tree);
void FillComponentTree(HWND tree, const Components& components);
HANDLE NextTreeItem(HWND tree, WPARAM relation, HANDLE item);  // TVGN_...
// The name of the component at an item, or of the level that it stands for; empty: none is selected.
std::string ComponentOfNode(HWND tree, HANDLE item, const Components& components);
std::string SelectedComponent(HWND tree, const Components& components);
std::string TreePath(HWND tree, HANDLE item);  // the texts from the root down, joined by "\"
std::string TreeText(HWND tree, HANDLE item);
void SelectTreeText(HWND tree, const std::string& text);  // the first item that says so

void ToggleComponent(HWND tree, HANDLE item, Components& components);  // with all in it
// Asks for the choice of the component at the item, at a place on the screen. False: nothing was changed.
bool ShowComponentMenu(HWND tree, HANDLE item, POINT at, Components& components, const Messages& messages);

}  // namespace installer
