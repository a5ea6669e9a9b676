/*
 * Processes bands on a thread of its own. Tarvick creates the worker, puts its two events into the
 * request and returns the thread; after that, setting go runs one band and done reports it. Any
 * other command at go ends the loop and frees the worker. Both sides use the same request, so it
 * must outlive the thread.
 */
#include "makers/tarvick/tarvick.h"

#include <exception>
#include <memory>

#include "makers/tarvick/process.h"
#include "platform/system/module.h"
#include "platform/system/sync.h"
#include "platform/system/threads.h"

namespace {

struct Worker {
    explicit Worker(RureZevRequest& request) : request(request) {}
    ~Worker() {
        for (const HANDLE handle : {go, done, thread}) {
            if (handle) CloseHandle(handle);
        }
    }
    Worker(const Worker&) = delete;
    Worker& operator=(const Worker&) = delete;

    void Run() {
        while (WaitForSingleObject(go, INFINITE) == WAIT_OBJECT_0 &&
               request.command == RureZevRequest::ProcessBand) {
            // The flag changes command itself, so it must be written anew before the next go.
            if (!Succeeds()) request.command |= RureZevRequest::Failed;
            SetEvent(done);
        }
    }
    bool Succeeds() const {
        // An exception leaving the thread would end the whole process.
        try {
            return Process(request);
        } catch (const std::exception&) {
            return false;
        }
    }

    RureZevRequest& request;
    const HANDLE go = CreateEvent(nullptr, FALSE, FALSE, nullptr);
    // Stays set until it is reset, which the worker doesn't do; go resets itself, so one signal
    // runs one band.
    const HANDLE done = CreateEvent(nullptr, TRUE, FALSE, nullptr);
    HANDLE thread = 0;
};

DWORD RunWorker(void* worker) {
    std::unique_ptr<Worker>(static_cast<Worker*>(worker))->Run();
    return 0;
}

}  // namespace

HANDLE Tarvick(RureZevRequest* request) {
    if (!request) return noWorker;
    auto worker = std::make_unique<Worker>(*request);
    // Suspended, so that the worker and request are complete before it runs.
    worker->thread = CreateThread(nullptr, 0, RunWorker, worker.get(), CREATE_SUSPENDED, nullptr);
    if (!worker->thread || !worker->go || !worker->done) return noWorker;
    request->go = worker->go;
    request->done = worker->done;
    // Read before resuming: from then on the thread owns the worker and may delete it.
    const HANDLE thread = worker.release()->thread;
    ResumeThread(thread);
    return thread;
}

ExportTable ModuleExports() {
    return {{"Tarvick", Tarvick}};
}
