/*
 * Puts a limit on waiting for a command by means of an event that each request creates and owns.
 * After a timeout, Abort sends the abort and waits once more; a request that still hasn't ended
 * moves to a list shared by the process, so its memory stays valid.
 */
#include "platform/scsi/aspi_request.h"

#include <mutex>
#include <new>
#include <utility>

#include "platform/system/lasting.h"
#include "platform/system/sync.h"
#include "platform/system/time.h"

namespace {

struct Abandoned {
    std::mutex lock;
    std::vector<std::unique_ptr<AspiRequest>> requests;
};

// Until it ends after all.
void GiveUp(std::unique_ptr<AspiRequest> request) {
    static Lasting<Abandoned> abandoned;
    const std::lock_guard lock(abandoned->lock);
    // Sweeps out requests that have ended since, so their memory is freed when the next one is
    // given up.
    std::erase_if(abandoned->requests, [](const auto& old) { return old->EndsWithin(0); });
    abandoned->requests.push_back(std::move(request));
}

}  // namespace

AspiRequest::AspiRequest() {
    command.flags = aspi::Notify;
    // Manual reset: once set it stays set, and EndsWithin can be asked repeatedly.
    command.event = CreateEvent(nullptr, TRUE, FALSE, nullptr);
    if (!command.event) throw std::bad_alloc();
}

AspiRequest::~AspiRequest() {
    CloseHandle(command.event);
}

bool AspiRequest::EndsWithin(int milliseconds) const {
    constexpr DWORD late = 100, moment = 1000;
    const auto endsIn = [this](DWORD wait) {
        return WaitForSingleObject(command.event, wait) == WAIT_OBJECT_0;
    };
    const auto longest = static_cast<DWORD>(milliseconds), start = GetTickCount();
    // The unsigned difference below stays right when the tick count wraps.
    if (endsIn(longest)) return true;
    // A program that was stopped for so long wakes up with the answer still on its way.
    return GetTickCount() - start > longest + late && endsIn(moment);
}

void AspiRequest::Abort(std::unique_ptr<AspiRequest>& request, decltype(&SendASPI32Command) send,
                        int milliseconds) {
    AspiAbort abort;
    abort.adapter = request->command.adapter;
    abort.command = &request->command;
    send(&abort);
    if (!request->EndsWithin(milliseconds)) GiveUp(std::exchange(request, std::make_unique<AspiRequest>()));
}
