#include "drivers/ostrel/feeder.h"

#include "kit/module/catch_error.h"

void OstrelFeederC::ClearScanner() {
    jobHasEnded_ = true;
    CatchError([&] {
        items_.Order("GX");
        items_.Order("CB");
    });
}

void OstrelFeederC::BeginJob(bool startsTransport) {
    jobHasEnded_ = false;
    if (!startsTransport) return;
    try {
        items_.StartTransport();
    } catch (int code) {
        EndJob();
        throw code == error::CommandFailed ? error::NoPage : code;
    }
}

void OstrelFeederC::EndJob() {
    if (std::exchange(jobHasEnded_, true)) return;
    CatchError([&] { items_.Order("GX"); });
}

std::size_t OstrelFeederC::Receive(std::span<std::uint8_t> room, const SDKMsgDataC::Buffer& owner) {
    constexpr int image = 0;
    const std::lock_guard alone(device_.CommandLock());
    bool isEnd = false;
    try {
        device_.SendCmdRead(ostrel::ReadCDB(image, static_cast<int>(room.size())), room, owner);
    } catch (int code) {
        if (code != error::ShortRead) throw;
        isEnd = true;
    }
    const std::size_t received = room.size() - std::min(device_.MissingBytes(), room.size());
    bytesLeft_ = isEnd ? 0 : bytesLeft_ - received;
    return received;
}

void OstrelFeederC::ResetWindow() {
    const int next = IsScanning() ? -1 : nextNumber_.exchange(-1);
    if (next >= 0 && IsOn("ImprinterEnable")) {
        unsigned& dialogs = State().openDialogs;
        const unsigned before = std::exchange(dialogs, dialogs | ImprinterDialog);
        GetTagByName("ImprinterInitialValueStr").SetAscii(std::to_string(next));
        dialogs = before;
    }
    OstrelDriverC::ResetWindow();
}
