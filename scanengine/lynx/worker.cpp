/*
 * Scans on one thread and tells the application about it on another. PostScan queues a batch:
 * RunScan prepares the session, TakePages gives each image to a PageWriter, and a task on the
 * event thread waits for the file before it delivers the page. ScanAndWait takes a single page
 * without events and throws its failures to the caller. The session is used on the scan thread, a
 * Delivery mostly on the event thread. `stops_` is compared with its value at the time of the
 * order: once it differs, that order is stopped.
 */
#include "scanengine/lynx/worker.h"

#include <algorithm>
#include <cstdlib>
#include <filesystem>

#include "platform/system/errors.h"
#include "platform/system/files.h"
#include "platform/system/meanwhile.h"
#include "platform/system/paths.h"
#include "platform/window/dialog.h"

CScanWorker::CScanWorker(Listeners& listeners, bool isSilent, bool stopsAtDoubleFeeds)
    : listeners_(listeners), isSilent_(isSilent) {
    // Made, used and destroyed on the scan thread, where the session has to live.
    scanThread_.Do([&] { session_.emplace(stopsAtDoubleFeeds); });
}

CScanWorker::~CScanWorker() {
    // Set first: a scan that is running gives up and queued ones do nothing, so the task below
    // soon gets its turn.
    isClosing_ = true;
    scanThread_.Do([this] { session_.reset(); });
}

// --- Scanning ---

void CScanWorker::PostScan(const ScanOrder& order) {
    // Read when the order is given, not when it starts. If it notes 3 and a stop makes that 4
    // while it still waits in the queue, it counts as stopped from its beginning.
    scanThread_.Post([this, order, stopsBefore = stops_.load()] {
        if (!isClosing_) RunScan(order, stopsBefore);
    });
}

// The pages of a scan on their way to the application. The event thread's.
struct CScanWorker::Delivery {
    std::vector<ScannedPage> sheet;       // more of it may come
    std::optional<LONG> brokenSheet;      // of the first page that couldn't be written
    std::optional<CWkException> failure;  // the first one
    bool hasPages = false;                // the application has some
    // Set on the event thread and read on the scan thread, hence atomic.
    std::atomic<bool> hasFailed = false;  // anybody's
};

// A batch is told from its beginning to its end, a single page only when it has failed. When a stack breaks off, whatever has
// ended it, the user hears which sheets have to go in once more.
void CScanWorker::RunScan(const ScanOrder& order, int stopsBefore) {
    // Shared, because the event tasks that use it may run after this method has returned.
    const auto delivery = std::make_shared<Delivery>();
    if (!order.isSinglePage)
        Tell([this] {
            lastPage_.Forget();
            listeners_.Fire(ScanBegins);
        });
    std::optional<CWkException> failure;
    bool hasBegun = false;
    try {
        Prepare(order, order.folder);
        hasBegun = true;
        const Meanwhile scanning(session_->isScanning, true);
        ScanBatch(order, stopsBefore, delivery);
    } catch (...) {
        failure = CaughtException();
    }
    if (hasBegun && (failure || delivery->hasFailed)) session_->Abandon();
    // Asked here and passed on as values, since the event thread has no business with the session.
    const bool missesSheets = hasBegun && session_->TakesSheets();
    const LONG lastSheet = hasBegun ? session_->Sheet() : 0;
    Tell([this, delivery, failure, lastSheet] {
        // Runs after the tasks of all pages, so a page that couldn't be written has already left
        // its sheet here. Otherwise it's the one where the scan ended.
        if (!delivery->brokenSheet) delivery->brokenSheet = lastSheet;
        std::vector<ScannedPage>& sheet = delivery->sheet;
        // After a failure on sheet 5, a waiting front of sheet 4 is complete, as its back won't
        // come any more, and goes out. A front of sheet 5 stays behind, and its file is deleted
        // below.
        const bool isWhole = !failure || (!sheet.empty() && sheet.front().sheet != delivery->brokenSheet);
        if (!delivery->failure && isWhole) HandOver(*delivery, std::exchange(sheet, {}));
        // Only now, because HandOver refuses pages once a failure is noted.
        if (!delivery->failure) delivery->failure = failure;
    });
    // A task of its own: HandOver has put its pages before it in the queue, so the application
    // hears of them before the error.
    Tell([this, delivery, missesSheets] {
        for (const ScannedPage& page : delivery->sheet) DeleteFile(page.fileName.c_str());
        if (!delivery->failure) return;
        FireError(missesSheets ? BreakOff(*delivery->failure, *delivery->brokenSheet) : *delivery->failure);
    });
    Tell([this, delivery, isSinglePage = order.isSinglePage] {
        if (isSinglePage && delivery->hasPages) return;
        // After a failure the last page stays remembered.
        if (!delivery->failure) lastPage_.Forget();
        listeners_.Fire(ScanEnds);
    });
}

// Sheets are drawn in while earlier pages are being written.
void CScanWorker::ScanBatch(const ScanOrder& order, int stopsBefore,
                            const std::shared_ptr<Delivery>& delivery) {
    PageWriter writer(!session_->WritesRawPages());
    std::exception_ptr failure;
    try {
        TakePages(order, stopsBefore, writer, delivery);
    } catch (...) {
        failure = std::current_exception();
    }
    // Also after a failure, so that the pages already taken are finished. An error in writing
    // takes precedence over that of the scan.
    session_->CheckResult(writer.Finish(), order.folder);
    if (failure) std::rethrow_exception(failure);
}

void CScanWorker::TakePages(const ScanOrder& order, int stopsBefore, PageWriter& writer,
                            const std::shared_ptr<Delivery>& delivery) {
    bool isStopped = false;
    // Besides answering, this passes a stop on to the scanner, once. It answers true only on
    // closing: after a mere stop, the sheets already fed are still worth waiting for.
    const auto isDropped = [&] {
        if (!isStopped && stops_ != stopsBefore) {
            isStopped = true;
            session_->StopFeeding();
        }
        return isClosing_.load();
    };
    // isDropped has to come first, as it sets `isStopped`. With two pages ahead at the stop, the
    // loop goes on until the driver reports none.
    const auto isWanted = [&] { return !isDropped() && !(isStopped && session_->PagesAhead() == 0); };
    for (bool more = true; more && isWanted();) {
        ScannedPage page{MakeUniqueFileName(order.folder)};
        auto image = writer.NewPage();
        if (!session_->ScanJob(*image, page.fileName, more, {isWanted, isDropped})) break;
        if (isStopped && image->Size() == 0) break;  // the driver heard of it before it drew in the sheet
        // Before the image is moved to the writer.
        Describe(page, *image);
        const auto written = writer.Write(std::move(image), page.fileName);
        // Waiting for the file here keeps the events in page order and lets the scan thread go on.
        Tell([this, delivery, page, written] {
            if (written.get() >= 0)
                Deliver(*delivery, page);
            else if (!delivery->brokenSheet)
                delivery->brokenSheet = page.sheet;
        });
        more = more && !order.isSinglePage && !writer.HasFailed() && !delivery->hasFailed;
    }
}

void CScanWorker::Describe(ScannedPage& page, const PageImage& image) const {
    page.micr = session_->GetMicrLine();
    const LONG sheet = image.Tag(tag::Sheet);
    page.sheet = std::abs(sheet);
    // The driver's number is negative while more of the sheet is to come: -3 and then 3 are front
    // and back of sheet 3.
    page.endsSheet = sheet >= 0;
}

ComPtr<IWkPage> CScanWorker::ScanAndWait(const ScanOrder& order, const std::string& fileName) {
    // A given name is made absolute so that it has a parent folder for Prepare to check.
    ScannedPage page{fileName.empty() ? MakeUniqueFileName(order.folder)
                                      : std::filesystem::absolute(LinuxPath(fileName)).string()};
    bool takesSheets = false;
    try {
        scanThread_.Do([&, stopsBefore = stops_.load()] {
            try {
                Prepare(order, std::filesystem::path(page.fileName).parent_path());
                takesSheets = session_->TakesSheets();
                const Meanwhile scanning(session_->isScanning, true);
                ScanSinglePage(stopsBefore, page);
            } catch (...) {
                page.sheet = session_->Sheet();
                // The page that nobody waits for any more may still come: it isn't the next one.
                if (stops_ != stopsBefore && session_->HasScanner()) session_->Abandon();
                throw;
            }
        });
        const ComPtr<IWkPage> object = PageClass().Make(page);
        lastPage_.Remember(object, page);
        return object;
    } catch (...) {
        const CWkException failure = CaughtException();
        // An empty feeder is the normal end of a stack, so there is no advice about sheets to put
        // in again.
        const bool isOver = failure.Code() == NoPageFound;
        if (isOver) lastPage_.Forget();
        throw takesSheets && !isOver ? BreakOff(failure, page.sheet) : failure;
    }
}

void CScanWorker::ScanSinglePage(int stopsBefore, ScannedPage& page) {
    // Unlike in a batch, a stop gives up this page at once, even if it's on its way.
    const auto isWanted = [&] { return !isClosing_ && stops_ == stopsBefore; };
    bool more = false;
    PageImage image;
    if (!session_->ScanJob(image, page.fileName, more, {isWanted, std::not_fn(isWanted)})) {
        // ScanJob answers false for a stop as well as for an empty feeder; they are told apart
        // here.
        if (!isWanted()) session_->CheckResult(MakeResult(error::Cancelled, 0), page.fileName);
        throw session_->NoPaper();
    }
    session_->CheckResult(WritePage(image, page.fileName, !session_->WritesRawPages()), page.fileName);
    Describe(page, image);
}

// What the scanner has of the sheets that are missing comes again with them.
CWkException CScanWorker::BreakOff(const CWkException& failure, LONG sheet) {
    isBrokenOff_ = true;
    return lastPage_.WithAdvice(failure, sheet);
}

// A folder that can't take pages is noticed before the scanner has moved any paper.
void CScanWorker::Prepare(const ScanOrder& order, const std::string& folder) {
    const DWORD attributes = GetFileAttributes(folder.c_str());
    // A folder that denies its attributes may still exist. INVALID_FILE_ATTRIBUTES has all bits
    // set, so it passes as a directory below, and the attempt to write decides.
    const bool isMissing = attributes == INVALID_FILE_ATTRIBUTES && GetLastError() != ERROR_ACCESS_DENIED;
    if (isMissing || !(attributes & FILE_ATTRIBUTE_DIRECTORY))
        throw CWkException(TEXT_NO_FOLDER, ShownPath(folder));
    const auto now = TryToWriteInto(folder);
    if (!now)
        throw CWkException(EngineCode(TEXT_SCANNER_FAILED),
                           EngineText(TEXT_CLOSED_FOLDER, ShownPath(folder)) + "\n[" +
                               std::to_string(static_cast<WORD>(error::WriteFailed)) + "]");
    // Only when the folder changes: for A, A, B, A it's cleared at the first, third and fourth
    // scan.
    if (std::exchange(clearedFolder_, folder) != folder) ClearLeftovers(folder, *now);
    session_->NeedScanner();
    // BreakOff sets this on another thread. The flush needs a loaded driver, so it follows
    // NeedScanner, and it comes before the new scan begins.
    if (isBrokenOff_.exchange(false)) session_->Abandon();
    session_->UsePaper(order.paper);
    session_->BeginScan(order.isSinglePage);
}

bool CScanWorker::RunSetup(HWND owner, SetupKind kind, Paper& paper) {
    bool isAccepted = false;
    scanThread_.DoTurningMessages([&] {
        try {
            isAccepted = session_->RunSetup(owner, kind, paper);
        } catch (const ChoiceCancelled&) {
        } catch (...) {
            // Shown here instead of thrown: the caller gets false, as for a cancelled dialog.
            MessageBox(owner, CaughtException().what(), EngineText(TEXT_PRODUCT).c_str(), MB_ICONEXCLAMATION);
        }
    });
    return isAccepted;
}

// --- Events ---

void CScanWorker::Tell(std::function<void()> fire, bool isNext) {
    if (isSilent_) return;
    const auto task = [this, fire = std::move(fire)] {
        try {
            fire();
        } catch (...) {
            // An exception that left the task would end the process, as nothing on the event
            // thread catches it.
            FireError(CaughtException());
        }
    };
    isNext ? eventThread_.PostNext(task) : eventThread_.Post(task);
}

// The pages of a sheet go together: it can only be scanned again as a whole.
void CScanWorker::Deliver(Delivery& delivery, const ScannedPage& page) {
    std::vector<ScannedPage>& sheet = delivery.sheet;
    std::vector<ScannedPage> ready;
    // If -3 is followed by 4, the held front of sheet 3 goes out now, ahead of page 4.
    if (!sheet.empty() && sheet.front().sheet != page.sheet) ready.swap(sheet);  // its back was blank
    sheet.push_back(page);
    if (page.endsSheet) std::ranges::move(std::exchange(sheet, {}), std::back_inserter(ready));
    HandOver(delivery, ready);
}

// Each page in a task of its own: the application may release the control when it hears of one.
void CScanWorker::HandOver(Delivery& delivery, const std::vector<ScannedPage>& pages) {
    std::vector<ComPtr<IWkPage>> objects;
    try {
        // Once something has failed, later pages join those left in `sheet`, whose files RunScan
        // deletes at the end.
        if (delivery.failure) throw *delivery.failure;
        // All objects are made before the first event, so a sheet goes out whole or not at all.
        for (const ScannedPage& page : pages) objects.push_back(pageClass_.Make(page));
    } catch (...) {
        delivery.failure = CaughtException();
        delivery.hasFailed = true;
        delivery.sheet.insert(delivery.sheet.end(), pages.begin(), pages.end());
        return;
    }
    delivery.hasPages |= !pages.empty();
    // Backwards, because each task goes to the front of the queue: posted as 2, 1, 0, they run as
    // 0, 1, 2.
    for (std::size_t page = pages.size(); page-- > 0;) {
        const auto fire = [this, object = objects[page], page = pages[page]] {
            lastPage_.Remember(object, page);
            listeners_.Fire(PageReady, {object});
        };
        Tell(fire, true);
    }
}
