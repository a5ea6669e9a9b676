#include "platform/system/debug.h"

#include <cstdio>
#include <cstdlib>

static std::mutex captureLock;
static DebugCapture* capture = nullptr;

static bool IsVisible() {
    static const bool visible = [] {
        const char* const wish = std::getenv("SCANNING_DEBUG");
        return wish && *wish;
    }();
    return visible;
}

bool IsTraced() {
    const std::lock_guard guard(captureLock);
    return capture || IsVisible();
}

void OutputDebugString(const char* text) {
    if (!text) return;
    const std::string_view line = text;
    if (IsVisible()) std::fprintf(stderr, "%s%s", text, line.ends_with('\n') ? "" : "\n");
    const std::lock_guard guard(captureLock);
    for (DebugCapture* one = capture; one; one = one->outer_) {
        const std::lock_guard textGuard(one->lock_);
        one->text_ += text;
    }
}

DebugCapture::DebugCapture() : outer_(capture) {
    const std::lock_guard guard(captureLock);
    capture = this;
}

DebugCapture::~DebugCapture() {
    const std::lock_guard guard(captureLock);
    capture = outer_;
}

std::string DebugCapture::Text() const {
    const std::lock_guard guard(lock_);
    return text_;
}
