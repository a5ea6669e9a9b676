#include "platform/scsi/aspi_request.h"

#include <mutex>
#include <new>
#include <utility>

#include "platform/system/lasting.h"
#include "platform/system/sync.h"

namespace {

struct Abandoned {
    std::mutex lock;
    std::vector<std::unique_ptr<AspiRequest>> requests;
};

// Until it ends after all.
void GiveUp(std::unique_ptr<AspiRequest> request) {
    static Lasting<Abandoned> abandoned;
    const std::lock_guard lock(abandoned->lock);
    std::erase_if(abandoned->requests, [](const auto& old) { return old->EndsWithin(0); });
    abandoned->requests.push_back(std::move(request));
}

}  // namespace

AspiRequest::AspiRequest() {
    command.flags = aspi::Notify;
    command.event = CreateEvent(nullptr, TRUE, FALSE, nullptr);
    if (!command.event) throw std::bad_alloc();
}

AspiRequest::~AspiRequest() {
    CloseHandle(command.event);
}

bool AspiRequest::EndsWithin(int milliseconds) const {
    return WaitForSingleObject(command.event, static_cast<DWORD>(milliseconds)) == WAIT_OBJECT_0;
}

void AspiRequest::Abort(std::unique_ptr<AspiRequest>& request, decltype(&SendASPI32Command) send,
                        int milliseconds) {
    AspiAbort abort;
    abort.adapter = request->command.adapter;
    abort.command = &request->command;
    send(&abort);
    if (!request->EndsWithin(milliseconds)) GiveUp(std::exchange(request, std::make_unique<AspiRequest>()));
}
