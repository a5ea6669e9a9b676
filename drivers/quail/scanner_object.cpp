#include "drivers/quail/scanner_object.h"

#include <algorithm>
#include <condition_variable>
#include <mutex>
#include <optional>
#include <thread>

#include "kit/module/catch_error.h"
#include "kit/module/module.h"
#include "makers/lumbrisk/scan_object.h"
#include "platform/com/server.h"
#include "platform/system/files.h"
#include "platform/system/module.h"
#include "platform/system/sound.h"
#include "platform/system/time.h"
#include "platform/window/dialog.h"
#include "runtime/protocol.h"

namespace {

constexpr int noScanObject = -4701, noConnection = -4702, notImplemented = -4703, objectFailed = -4704;

// Milliseconds
constexpr int longestConnect = 30'000, longestPage = 120'000, longestEnd = 10'000;

enum class PageEnd { None, Written, Ended, Failed };
enum class Task { Scan, Abort };

void CheckObject(HRESULT result) {
    if (SUCCEEDED(result)) return;
    switch (result) {
        case E_NOTIMPL: throw notImplemented;
        case E_NOINTERFACE: throw noConnection;
        case E_ABORT: throw error::Cancelled;
        case E_FAIL: throw objectFailed;
        case E_OUTOFMEMORY: throw error::OutOfMemory;
        default: throw noScanObject;
    }
}

}  // namespace

// What the caller's thread, the worker and the object's events share. It lives as long as one of them.
struct ScannerObject::Session {
    Session(bool onlyLooks, std::string imageFile) : onlyLooks(onlyLooks), imageFile(std::move(imageFile)) {}

    // False: the time is over.
    template <typename Ready>
    bool Wait(int milliseconds, const Breathe& breathe, Ready ready) {
        constexpr std::chrono::milliseconds breath{50};
        const Deadline deadline(static_cast<DWORD>(milliseconds));
        std::unique_lock guard(lock);
        while (!changed.wait_for(guard, breath, ready)) {
            if (deadline.Passed()) return false;
            guard.unlock();
            if (breathe) breathe();
            guard.lock();
        }
        return true;
    }
    template <typename Change>
    void Set(Change change) {
        const std::lock_guard guard(lock);
        change();
        changed.notify_all();
    }

    void Ask(Task next, const ScanRequest* page = nullptr) {
        Set([&] {
            task = next;
            if (page) request = *page;
            pageEnd = PageEnd::None;
        });
    }
    // For the worker. Nothing: the session ends.
    std::optional<Task> NextTask() {
        std::unique_lock guard(lock);
        changed.wait(guard, [&] { return task || isClosing; });
        return isClosing ? std::nullopt : std::exchange(task, std::nullopt);
    }
    bool HasPaper() {
        const std::lock_guard guard(lock);
        return hasPaper;
    }
    // Behind an Abort.
    bool WaitForEnd() {
        return Wait(longestEnd, nullptr,
                    [&] { return pageEnd == PageEnd::Ended || pageEnd == PageEnd::Failed; });
    }

    const bool onlyLooks;
    const std::string imageFile;
    std::thread thread;

    std::mutex lock;  // everything below
    std::condition_variable changed;
    std::optional<int> opened;  // 0, or why not
    std::optional<Task> task;
    ScanRequest request;
    PageEnd pageEnd = PageEnd::None;
    bool hasPaper = false;
    bool isClosing = false, hasEnded = false;
};

namespace {

struct EventRow {
    LONG kind;
    UINT sound;
    bool hasPaper;
    PageEnd pageEnd;
    LONG answer;
};
constexpr EventRow eventRows[] = {
    {scan_event::PaperIn, MB_OK, true, PageEnd::None, S_OK},
    {scan_event::PaperOut, MB_ICONEXCLAMATION, false, PageEnd::None, S_OK},
    {scan_event::PageFailed, MB_ICONQUESTION, false, PageEnd::Failed, E_FAIL},
    {scan_event::PageWritten, MB_ICONQUESTION, false, PageEnd::Written, S_OK},
    {scan_event::PageEnded, MB_ICONQUESTION, false, PageEnd::Ended, S_OK},
};

// Hears the object's events on whichever thread it sends them.
class EventListener final : public Object<IDispatch> {
  public:
    using Hear = std::function<void(const EventRow&)>;
    explicit EventListener(Hear hear) : hear_(std::move(hear)) {}

  private:
    void* FindInterface(REFIID id) override {
        return Object::FindInterface(id == scanObjectEvents ? IDispatch::iid : id);
    }
    HRESULT GetTypeInfoCount(UINT* count) override { return *count = 0, E_NOTIMPL; }
    HRESULT GetTypeInfo(UINT, LCID, ITypeInfo**) override { return E_NOTIMPL; }
    HRESULT GetIDsOfNames(REFIID, WCHAR**, UINT, LCID, DISPID*) override { return E_NOTIMPL; }
    HRESULT Invoke(DISPID event, REFIID, LCID, WORD, DISPPARAMS* arguments, VARIANT* result, EXCEPINFO*,
                   UINT*) override {
        if (event != scanEvent || arguments->cArgs == 0) return E_NOTIMPL;
        const LONG kind = arguments->rgvarg[arguments->cArgs - 1].lVal;
        const auto row = std::ranges::find(eventRows, kind, &EventRow::kind);
        const bool isKnown = row != std::end(eventRows);
        if (isKnown) {
            MessageBeep(row->sound);
            hear_(*row);
        }
        const LONG answer = isKnown ? row->answer : kind == scan_event::Refused ? E_FAIL : S_OK;
        if (result) *result = Variant(answer).Detach();
        return S_OK;
    }

    const Hear hear_;
};

bool CanBeMade(const std::string& file) {
    const bool isMade = WriteWholeFile(file, "");
    DeleteFile(file.c_str());
    return isMade;
}

// Why no page came, where the object tells it. An empty file is one that had no room.
int ReasonIn(const std::string& imageFile) {
    const auto left = ReadWholeFile(imageFile);
    if (left == "" || (!left && !CanBeMade(imageFile))) return error::WriteFailed;
    return left == pageWithoutMemory ? error::OutOfMemory : error::Cancelled;
}

void StartPage(IScanObject& scanner, const ScanRequest& request) {
    CheckObject(scanner.put_Resolution(request.resolution));
    CheckObject(scanner.put_Mode(request.mode));
    CheckObject(scanner.put_Brightness(request.brightness));
    CheckObject(scanner.put_Contrast(request.contrast));
    CheckObject(scanner.put_Deskews(request.deskews));
    CheckObject(scanner.put_DetectsSize(request.detectsSize));
    CheckObject(scanner.Scan());
}

}  // namespace

// ---- The worker: only it calls the object

void ScannerObject::Work(const std::shared_ptr<Session>& session) {
    const ApartmentScope apartment(COINIT_MULTITHREADED);
    const auto hear = [session](const EventRow& event) {
        session->Set([&] {
            session->hasPaper = event.hasPaper;
            if (event.pageEnd != PageEnd::None) session->pageEnd = event.pageEnd;
        });
    };
    ComPtr<IScanObject> scanner;
    EventConnection events;
    const int failure = CatchError([&] {
        CheckObject(CreateObject(scanObjectClass, scanner));
        if (!session->onlyLooks) {
            events = {scanner.Get(), scanObjectEvents, MakeObject<EventListener>(hear)};
            CheckObject(events.Result());
        }
        CheckObject(scanner->Open());
        if (session->onlyLooks) return CheckObject(scanner->Close());
        CheckObject(scanner->put_ImageFile(BStr(session->imageFile)));
        CheckObject(scanner->put_StatusText(BStr("Scanning...")));
    });
    session->Set([&] { session->opened = failure; });
    if (failure || session->onlyLooks) return;

    while (const auto task = session->NextTask()) {
        if (*task == Task::Scan && CatchError([&] { StartPage(*scanner, session->request); }) == 0) continue;
        scanner->Abort();
        if (*task == Task::Scan) session->Set([&] { session->pageEnd = PageEnd::Failed; });
    }
    if (session->HasPaper()) {
        session->Set([&] { session->pageEnd = PageEnd::None; });
        if (SUCCEEDED(scanner->Abort())) session->WaitForEnd();
    }
    scanner->Close();
}

// ---- The caller's side

std::shared_ptr<ScannerObject::Session> ScannerObject::Start(const std::string& imageFile, bool onlyLooks,
                                                             const Breathe& breathe) {
    const auto session = std::make_shared<Session>(onlyLooks, imageFile);
    session->thread = std::thread([session] {
        Work(session);
        session->Set([&] { session->hasEnded = true; });
    });
    const int failure = CatchError([&] {
        if (!session->Wait(longestConnect, breathe, [&] { return session->opened.has_value(); }))
            throw error::NoConfiguration;
    });
    if (failure == 0 && session->opened == 0 && !onlyLooks) return session;
    End(session);
    if (failure) throw failure;
    return session->opened == 0 ? session : nullptr;
}

// A thread that doesn't come back from the object is left behind, and with it this module.
void ScannerObject::End(const std::shared_ptr<Session>& session) {
    session->Set([&] { session->isClosing = true; });
    if (session->Wait(longestEnd, nullptr, [&] { return session->hasEnded; })) return session->thread.join();
    LoadLibrary(ModulePath(ThisModule()).c_str());
    session->thread.detach();
}

bool ScannerObject::IsThere() {
    return CatchError([] {
               if (!Start("", true, nullptr)) throw error::NoConfiguration;
           }) == 0;
}

void ScannerObject::Open(const std::string& imageFile, const Breathe& breathe) {
    Close();
    session_ = Start(imageFile, false, breathe);
    if (!session_) throw error::NoConfiguration;
}

void ScannerObject::Close() {
    if (const auto session = std::exchange(session_, nullptr)) End(session);
}

bool ScannerObject::HasPaper() const {
    return session_ && session_->HasPaper();
}

void ScannerObject::Scan(const ScanRequest& request, const Breathe& breathe) {
    Session& session = *session_;
    session.Ask(Task::Scan, &request);
    PageEnd end = PageEnd::None;
    const int failure = CatchError([&] {
        session.Wait(longestPage, breathe, [&] { return (end = session.pageEnd) != PageEnd::None; });
    });
    if (end == PageEnd::Written) return;
    if (end != PageEnd::None) throw ReasonIn(session.imageFile);
    session.Ask(Task::Abort);
    if (!session.WaitForEnd()) Close();
    throw failure ? failure : noScanObject;
}
