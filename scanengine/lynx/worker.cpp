#include "scanengine/lynx/worker.h"

#include <filesystem>

#include "platform/system/files.h"
#include "platform/system/paths.h"
#include "platform/window/dialog.h"
#include "scanengine/lynx/pages.h"

CScanWorker::CScanWorker(Listeners& listeners, bool isSilent) : listeners_(listeners), isSilent_(isSilent) {
    scanThread_.Do([this] { session_.emplace(); });
}

CScanWorker::~CScanWorker() {
    isClosing_ = true;
    scanThread_.Do([this] { session_.reset(); });
}

// --- Scanning ---

void CScanWorker::PostScan(const ScanOrder& order) {
    scanThread_.Post([this, order, stopsBefore = stops_.load()] {
        if (!isClosing_) RunScan(order, stopsBefore);
    });
}

// A batch is told from its beginning to its end, a single page only when it has failed.
void CScanWorker::RunScan(const ScanOrder& order, int stopsBefore) {
    if (!order.isSinglePage) Tell([this] { listeners_.Fire(ScanBegins); });
    try {
        ScanBatch(order, stopsBefore);
    } catch (...) {
        Tell([this, error = CaughtException()] { FireError(error); });
        if (session_->HasScanner()) session_->Abandon();
    }
    Tell([this, isSinglePage = order.isSinglePage] {
        const bool hasPage = std::exchange(hasToldPage_, false);
        if (!isSinglePage || !hasPage) listeners_.Fire(ScanEnds);
    });
}

// Sheets are drawn in while earlier pages are being written. When that fails, whatever ended the scan, the user hears
// which of them have to go in once more.
void CScanWorker::ScanBatch(const ScanOrder& order, int stopsBefore) {
    Prepare(order, order.folder);
    PageWriter writer(!session_->WritesRawPages());
    std::exception_ptr failure;
    try {
        TakePages(order, stopsBefore, writer);
    } catch (...) {
        failure = std::current_exception();
    }
    if (const ResultWord written = writer.Finish(); written < 0) {
        const std::string next = std::to_string(writer.PagesKept() + 1);
        throw session_->Failure(written, order.folder,
                                order.isSinglePage ? "" : EngineText(TEXT_SCAN_AGAIN, next));
    }
    if (failure) std::rethrow_exception(failure);
}

void CScanWorker::TakePages(const ScanOrder& order, int stopsBefore, PageWriter& writer) {
    bool isStopped = false;
    const auto isDropped = [&] {
        if (!isStopped && stops_ != stopsBefore) {
            isStopped = true;
            session_->StopFeeding();
        }
        return isClosing_.load();
    };
    const auto isWanted = [&] { return !isDropped() && !(isStopped && session_->PagesAhead() == 0); };
    for (bool more = true; more && isWanted();) {
        ScannedPage page{MakeUniqueFileName(order.folder), {}};
        auto image = writer.NewPage();
        if (!session_->ScanJob(*image, page.fileName, more, {isWanted, isDropped})) break;
        if (isStopped && image->Size() == 0) break;  // the driver heard of it before it drew in the sheet
        page.micr = session_->GetMicrLine();
        const auto written = writer.Write(std::move(image), page.fileName);
        Tell([this, page, written] {
            if (written.get() < 0) return;
            const auto object = CreatePageObject(page.fileName, page.micr);
            hasToldPage_ = true;  // before the application can release the control
            listeners_.Fire(PageReady, {object});
        });
        more = more && !order.isSinglePage && !writer.HasFailed();
    }
}

ScannedPage CScanWorker::ScanAndWait(const ScanOrder& order, const std::string& fileName) {
    ScannedPage page;
    page.fileName = fileName.empty() ? MakeUniqueFileName(order.folder)
                                     : std::filesystem::absolute(LinuxPath(fileName)).string();
    scanThread_.Do([&, stopsBefore = stops_.load()] {
        try {
            ScanSinglePage(order, stopsBefore, page);
        } catch (...) {
            // The page that nobody waits for any more may still come: it isn't the next one.
            if (stops_ != stopsBefore && session_->HasScanner()) session_->Abandon();
            throw;
        }
    });
    return page;
}

void CScanWorker::ScanSinglePage(const ScanOrder& order, int stopsBefore, ScannedPage& page) {
    Prepare(order, std::filesystem::path(page.fileName).parent_path());
    const auto isWanted = [&] { return !isClosing_ && stops_ == stopsBefore; };
    bool more = false;
    PageImage image;
    if (!session_->ScanJob(image, page.fileName, more, {isWanted, std::not_fn(isWanted)})) {
        if (!isWanted()) session_->CheckResult(MakeResult(error::Cancelled, 0), page.fileName);
        throw session_->NoPaper();
    }
    session_->CheckResult(WritePage(image, page.fileName, !session_->WritesRawPages()), page.fileName);
    page.micr = session_->GetMicrLine();
}

// A folder that can't take pages is noticed before the scanner has moved any paper.
void CScanWorker::Prepare(const ScanOrder& order, const std::string& folder) {
    const DWORD attributes = GetFileAttributes(folder.c_str());
    if (attributes == INVALID_FILE_ATTRIBUTES || !(attributes & FILE_ATTRIBUTE_DIRECTORY))
        throw CWkException(TEXT_NO_FOLDER, ShownPath(folder));
    ClearLeftovers(folder);
    if (!CanWriteInto(folder)) session_->CheckResult(error::WriteFailed, ShownPath(folder));
    session_->NeedScanner();
    session_->UsePaper(order.paper);
    session_->BeginScan(order.isSinglePage);
}

bool CScanWorker::RunSetup(HWND owner, SetupKind kind, Paper& paper) {
    bool isAccepted = false;
    scanThread_.DoTurningMessages([&] {
        try {
            isAccepted = session_->RunSetup(owner, kind, paper);
        } catch (...) {
            MessageBox(owner, CaughtException().what(), EngineText(TEXT_PRODUCT).c_str(), MB_ICONEXCLAMATION);
        }
    });
    return isAccepted;
}

// --- Events ---

void CScanWorker::Tell(std::function<void()> fire) {
    if (isSilent_) return;
    eventThread_.Post([this, fire = std::move(fire)] {
        try {
            fire();
        } catch (...) {
            FireError(CaughtException());
        }
    });
}
