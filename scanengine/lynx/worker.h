// The two threads behind a control. The scan thread owns the session and everything that the scanner's driver
// does; the event thread makes the page objects and speaks to the application, which may take its time.
#pragma once

#include <atomic>
#include <optional>
#include <string>

#include "platform/com/server.h"
#include "platform/window/input.h"
#include "scanengine/interfaces.h"
#include "scanengine/lynx/pages.h"
#include "scanengine/lynx/session.h"
#include "scanengine/lynx/task_thread.h"

// What the control's settings ask for when a scan is ordered.
struct ScanOrder {
    std::string folder;
    Paper paper;
    bool isSinglePage = false;
};

class CScanWorker {
  public:
    using Listeners = EventSource<engineEvents>;

    // A silent one tells nothing.
    CScanWorker(Listeners& listeners, bool isSilent, bool stopsAtDoubleFeeds);
    // Drops a page that is on its way. What has been scanned before is still told.
    ~CScanWorker();

    void PostScan(const ScanOrder& order);
    // One page, into the named file or, without a name, into a new one.
    ComPtr<IWkPage> ScanAndWait(const ScanOrder& order, const std::string& fileName);
    // A batch takes no further sheet; who waits for a page waits no longer.
    void Stop() { ++stops_; }

    // Turns the message loop until the dialog has been closed. What goes wrong is shown to the operator.
    bool RunSetup(HWND owner, SetupKind kind, Paper& paper);

    void StopAtDoubleFeeds(bool isWanted) {  // from the next scan on
        scanThread_.Post([this, isWanted] { session_->StopAtDoubleFeeds(isWanted); });
    }

    void TakeScanner(const std::string& name, Paper& paper) {
        scanThread_.Do([&] { session_->TakeScanner(name, paper); });
    }

    void StopSharing(const std::string& name) {
        scanThread_.Do([&] { CScanSession::StopSharing(name); });
    }

    // Asks the session of the selected scanner; also while a scan runs.
    template <typename Question>
    auto Ask(const Question& question) {
        return scanThread_.Ask([&] {
            session_->NeedScanner();
            return question(*session_);
        });
    }

  private:
    void RunScan(const ScanOrder& order, int stopsBefore);
    struct Delivery;
    void ScanBatch(const ScanOrder& order, int stopsBefore, const std::shared_ptr<Delivery>& delivery);
    void TakePages(const ScanOrder& order, int stopsBefore, PageWriter& writer,
                   const std::shared_ptr<Delivery>& delivery);
    void ScanSinglePage(int stopsBefore, ScannedPage& page);  // its file has a name
    void Describe(ScannedPage& page, const PageImage& image) const;
    CWkException BreakOff(const CWkException& failure, LONG sheet);
    void Prepare(const ScanOrder& order, const std::string& folder);

    void Tell(std::function<void()> fire, bool isNext = false);
    void Deliver(Delivery& delivery, const ScannedPage& page);
    void HandOver(Delivery& delivery, const std::vector<ScannedPage>& pages);
    void FireError(const CWkException& error) {
        listeners_.Fire(ScanError, {error.Message(), LONG{error.Code()}});
    }

    Listeners& listeners_;
    const bool isSilent_;
    std::atomic<bool> isClosing_ = false;
    std::atomic<int> stops_ = 0;  // so far; a scan ends at the first one after its order

    std::atomic<bool> isBrokenOff_ = false;  // and the next scan begins with whole sheets
    LastPage lastPage_;
    PageClass pageClass_;  // the event thread's
    TaskThread eventThread_;
    std::string clearedFolder_;  // the scan thread's, as the session
    std::optional<CScanSession> session_;
    TaskThread scanThread_;  // ends first: its last words are still heard
};
