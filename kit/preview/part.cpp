/*
 * Connects a window with the object behind it through the window's user data. Create stores the
 * pointer once CreateWindow has returned, and the destructor takes it out again; a message that
 * comes before or after goes to DefWindowProc. In between, PreviewPartProc hands messages to
 * OnMessage inside Attempt.
 */
#include "kit/preview/part.h"

#include "kit/dialogs/control_classes.h"
#include "kit/dialogs/dialog_engine.h"
#include "kit/preview/preview.h"
#include "platform/window/dialog.h"

PreviewPart::~PreviewPart() {
    if (window_) SetWindowLongPtr(window_, GWLP_USERDATA, 0);
}

void PreviewPart::Create(const char* className, DWORD style, const RECT& area) {
    const HWND control = preview_.Window();
    place_ = area;
    window_ = CreateWindow(className, "", WS_CHILD | WS_VISIBLE | style, area.left, area.top,
                           area.right - area.left, area.bottom - area.top, control,
                           static_cast<HMENU>(GetDlgCtrlID(control)), ThisModule(), nullptr);
    if (!window_) throw error::General;
    SetWindowLongPtr(window_, GWLP_USERDATA, reinterpret_cast<LPARAM>(this));
}

void PreviewPart::Place(const RECT& area) {
    if (area == place_) return;
    place_ = area;
    MoveWindow(window_, area.left, area.top, area.right - area.left, area.bottom - area.top, TRUE);
}

SIZE PreviewPart::GetSize() const {
    RECT client;
    GetClientRect(window_, &client);
    return {std::max<LONG>(client.right, 1), std::max<LONG>(client.bottom, 1)};
}

LRESULT PreviewPartProc(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    auto* part = reinterpret_cast<PreviewPart*>(GetWindowLongPtr(window, GWLP_USERDATA));
    if (!part) return DefWindowProc(window, message, wParam, lParam);
    // OnMessage may let other messages run, as a message box does, and these can drop the last
    // other reference to the part. This one keeps the object alive until the call is over.
    const std::shared_ptr<PreviewPart> held = part->shared_from_this();
    LRESULT answer = 0;
    Attempt(part->preview_.Driver(), [&] { answer = part->OnMessage(message, wParam, lParam); });
    return answer;
}

LRESULT PreviewPart::OnMessage(UINT message, WPARAM wParam, LPARAM lParam) {
    return DefWindowProc(window_, message, wParam, lParam);
}
