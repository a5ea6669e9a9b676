#include "drivers/wendrel/osprey/message_window.h"

#include "kit/module/text.h"
#include "platform/system/sync.h"
#include "platform/system/threads.h"
#include "platform/window/dialog.h"
#include "platform/window/message.h"

MessageWindow::MessageWindow(const std::string& text)
    : thread_([this, text, caption = Localised("Warning")] {
          threadId_ = GetCurrentThreadId();
          MessageBox(0, text.c_str(), caption.c_str(), MB_OK);
          isOpen_ = false;
      }) {}

void MessageWindow::AwaitReader() const {
    while (isOpen_ && !noticed_.Passed()) Sleep(20);
}

MessageWindow::~MessageWindow() {
    for (; isOpen_; Sleep(20)) PostThreadMessage(threadId_, WM_QUIT, 0, 0);
    thread_.join();
}
