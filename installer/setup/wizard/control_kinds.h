// What each kind of control does on a page. The story of a kind stands together in control_kinds.cpp; what happens on its events
// is said by the handlers of page files (page_handlers.cpp).
#pragma once

#include <string>

#include "installer/setup/wizard/page.h"

namespace installer {

struct ControlKind {
    Kind kind;
    void (*command)(Page& page, PageControl& control, UINT code);  // of WM_COMMAND
    // With the contents that the page file gives it.
    void (*fill)(Page& page, PageControl& control) = nullptr;
    // Refreshed before each display: with the value of its variable, if it is bound to one.
    void (*show)(Page& page, PageControl& control, const std::string* value) = nullptr;
    DWORD (*style)(const PageControl& control) = nullptr;  // besides that of its class
    void (*draw)(Page& page, const PageControl& control, HDC dc, RECT area) = nullptr;
};

const ControlKind& KindOf(const PageControl& control);

}  // namespace installer
