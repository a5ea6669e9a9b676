// The page in the driver's own preview, as it was scanned and as the settings would process it. It answers
// previews whose application shows none (kit/preview/page_source.h).
#pragma once

#include <atomic>

#include "runtime/handles.h"

class PreviewPage {
  public:
    PreviewPage() = default;
    ~PreviewPage() { CloseView(); }
    PreviewPage(const PreviewPage&) = delete;
    PreviewPage& operator=(const PreviewPage&) = delete;

    static LRESULT Answer(WPARAM request, LPARAM parameter, LPARAM page);  // for message::SetCallback

    void Drop() {
        scanned = RuntimePage();
        processed = RuntimePage();
    }

    RuntimePage scanned;
    RuntimePage processed;  // 0: there is nothing to process
    std::atomic<bool> isScanning = false;

  private:
    HANDLE Shown() const { return processed ? HANDLE{processed} : HANDLE{scanned}; }
    void OpenView();
    void CloseView();
    LRESULT GetValue(int tag, Rational& value) const;
    LRESULT SetValue(int tag, LONG value);
    LRESULT Paint(const struct PagePaint& request) const;

    HANDLE view_ = 0;
    DWORD zoom_ = 0;  // PackZoom: dots of the preview, and dots of the page that they show
    POINT origin_{};
};

// Shows what went wrong in a module of the runtime, unless a box about an error is open already. Answers the
// error's number; 0 or more: there was none.
int ShowRuntimeError(const ModuleRecord* module, ResultWord result);
