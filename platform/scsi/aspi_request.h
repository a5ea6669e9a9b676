// A command for SendASPI32Command that ends in time, whatever the scanner does:
//
//     auto request = std::make_unique<AspiRequest>();
//     request->command.target = 3;
//     ...
//     if (send(&request->command) == aspi::Pending && !request->EndsWithin(10'000))
//         AspiRequest::Abort(request, send, 5'000);
#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "platform/scsi/aspi.h"

struct AspiRequest {
    AspiCommand command;             // asks for its event
    std::vector<std::uint8_t> copy;  // its data, unless they are
    std::shared_ptr<void> owner;     // in a buffer that is held for it

    AspiRequest();  // throws std::bad_alloc
    ~AspiRequest();
    AspiRequest(const AspiRequest&) = delete;
    AspiRequest& operator=(const AspiRequest&) = delete;

    bool EndsWithin(int milliseconds) const;  // to send it once more, reset its event before

    // A command that doesn't even end when it's aborted is left alone with its memory, which the adapter may still
    // write to, and `request` is a new one. `send` is the SendASPI32Command that its user has found.
    static void Abort(std::unique_ptr<AspiRequest>& request, decltype(&SendASPI32Command) send,
                      int milliseconds);
};
