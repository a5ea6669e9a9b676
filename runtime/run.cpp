// Runs: one page from a module through its outputs, a buffer a round.
#include <algorithm>
#include <utility>

#include "platform/system/handles.h"
#include "runtime/lw1.h"
#include "runtime/module.h"

namespace {

// One page's run. It keeps its own copy of the record, so the caller's may change meanwhile. Start
// comes first, then Round until it gives 0 or less, then End once, and only if Start gave 0.
class Run : public HandleObject {
  public:
    explicit Run(const ModuleRecord& module) : module_(module) {}

    ResultWord Start();
    ResultWord Round(void* buffer, UINT size);
    ResultWord End();

  private:
    const ModuleRecord module_;
    // Set anew by each Round, so it tells how the last one ended.
    bool complete_ = false;
};

ResultWord Run::Start() {
    // An error that End held back is told here once, before anything is sent to the module.
    if (const auto module = Module::Of(module_.context); module && module->errorForNextRun) {
        return std::exchange(module->errorForNextRun, 0);
    }
    ResultWord result = module_.Send(message::StartScan);
    if (result < 0) return result;
    ModuleRecord next;
    result = module_.Send(message::BeginDocument, 0, &next);
    if (result >= 0) result = module_.Send(message::WaitPageData);
    if (result >= 0) return 0;
    // Sent even when BeginDocument itself failed. Its result is dropped, so that the caller sees
    // the first error.
    module_.Send(message::EndDocument);
    return result;
}

ResultWord Run::Round(void* buffer, UINT size) {
    // A buffer of 100000 bytes still gets at most 32768 a round.
    const ResultWord result = module_.Send(message::ReadData, std::min(size, 0x8000u), buffer);
    // ErrorNumber makes a bare -4522 and one with a module number in it count alike.
    complete_ = ErrorNumber(result) == error::EndOfData;
    return result;
}

// Only a page that came to its end is told so; without that, a writer throws away what it has.
ResultWord Run::End() {
    const ResultWord written = complete_ ? module_.Send(message::BeginData) : 0;
    const ResultWord ended = module_.Send(message::EndDocument);
    // A failure to finish the page outranks one from EndDocument, which was sent either way.
    if (written < 0) return written;
    if (ended >= 0) return 0;
    if (!complete_) return ended;
    // The page is fine. An empty feeder shows again at the next start.
    const auto module = Module::Of(module_.context);
    if (module && ErrorNumber(ended) != error::NoPage) module->errorForNextRun = ended;
    return 0;
}

}  // namespace

ResultWord QelRunStart(ModuleRecord* module, HANDLE* run) {
    if (!run || !module || !module->procedure) return MakeResult(error::BadParameter, 0);
    *run = 0;
    auto started = std::make_shared<Run>(*module);
    const ResultWord result = started->Start();
    // A run that failed to start gets no handle, and the caller's stays 0.
    if (result == 0) *run = AddHandle(std::move(started));
    return result;
}

ResultWord QelRunRound(HANDLE run, void* buffer, UINT size, UINT) {
    const auto started = FindHandle<Run>(run);
    return started ? started->Round(buffer, size) : MakeResult(error::BadParameter, 0);
}

ResultWord QelRunEnd(HANDLE run) {
    const auto started = FindHandle<Run>(run);
    if (!started) return MakeResult(error::BadParameter, 0);
    // The handle goes first, whatever End then answers.
    RemoveHandle(run);
    return started->End();
}

ResultWord LW1_RunModule(ModuleRecord* module, void* buffer, UINT size) {
    if (!buffer || size == 0) return MakeResult(error::BadParameter, 0);
    HANDLE run = 0;
    ResultWord result = QelRunStart(module, &run);
    if (result < 0) return result;
    // Each round writes from the buffer's start again, so the data doesn't gather there.
    do {
        result = QelRunRound(run, buffer, size);
    } while (result > 0);
    const ResultWord ended = QelRunEnd(run);
    if (result == 0) return MakeResult(error::EndOfData, 0);  // a module that has nothing to give
    // The end of data is the normal way out, so End's answer counts; another error outranks it.
    return ErrorNumber(result) == error::EndOfData ? ended : result;
}
