#include "drivers/brisca/curlew/wyvern.h"

#include <cstdio>

#include "drivers/brisca/maker_files.h"
#include "drivers/brisca/trace.h"
#include "kit/driver/errors.h"
#include "platform/window/window.h"

namespace {

constexpr char file[] = "paneldll.dll";

}  // namespace

bool Wyvern::IsInstalled() {
    return static_cast<bool>(brisca::FindMakerLibrary(file, {"RegisterDriver"}));
}

int Wyvern::Ask(const char* question) const {
    return brisca::AskLibrary<int()>(library_, question);
}

template <typename... Values>
void Wyvern::Say(const char* what, Values... values) const {
    brisca::AskLibrary<void(HANDLE, Values...)>(library_, what, registered_, values...);
}

void Wyvern::ForgetPressed() const {
    brisca::AskLibrary<void(int)>(library_, "SetPanelStatusInfo", int{Nothing});
}

// ---- From the driver's opening to its end

void Wyvern::Register(const std::string& program) {
    library_ = brisca::FindMakerLibrary(file, {"RegisterDriver"});
    if (!library_) return;
    registered_ = library_.Find<HANDLE()>("RegisterDriver")();
    if (IsThere()) Say("AttachPanel");
    Say("SendMeToPanel", program.c_str());
}

void Wyvern::Attach(const std::string& place) {
    int adapter = 0, target = -1;
    if (std::sscanf(place.c_str(), "SCSI %d-%d", &adapter, &target) != 2) {
        adapter = 0;
        if (std::sscanf(place.c_str(), "SCSI %d", &target) != 1) adapter = target = -1;
    }
    Say("SetSimulationMode", place.empty() ? 1 : 0);
    Say("SendScsiIdToPanel", adapter, target);
}

void Wyvern::Leave() {
    Say("DetachPanel");
    Say("UnregisterDriver");
    library_ = {};
}

// ---- Its windows and buttons

bool Wyvern::IsThere() const {
    return library_ && FindWindow("WyvernPanel", nullptr);
}

bool Wyvern::CanStart() const {
    return FindWindow(nullptr, "WYVERNPANELDIALOG") != HWND{0};
}

bool Wyvern::HasScanner() const {
    return Ask("GetPanelStatusInfo") == Busy;
}

bool Wyvern::CountsOnly() const {
    return Ask("GetCountOnlyStatus") != 0;
}

void Wyvern::Tell(Status status) const {
    if (!library_) return;
    const int value = status == Waiting;  // it may start
    brisca::Log("SendDriverStatusToPanel(%d, %d)", {int{status}, value});
    Say("SendDriverStatus", int{status}, value);
}

void Wyvern::Await() const {
    Say("ShowPanel", 1);
    ForgetPressed();
    Tell(Waiting);
}

brisca::ScanPanel::Buttons Wyvern::TakeButtons() const {
    const int pressed = Ask("GetPanelStatusInfo");
    if (pressed != Go && pressed != Cancel) return {};
    ForgetPressed();  // it would say so again, to the next scan, too
    return {.start = pressed == Go,
            .stop = pressed == Cancel,
            .newBatch = pressed == Go && Ask("GetSeparatorStatus") != 0};
}

Wyvern::Look Wyvern::ShowSheet() const {
    enum Answer { Fine = 1, Cancelled, NotFound, NotChecked };
    auto* show = library_.Find<int(HANDLE, int, int)>("PrescanDialog");
    if (!show || !Ask("IsPrescanChecked")) return Look::None;
    const int answer = show(registered_, 0, 1);
    switch (answer) {
        case Fine: return Look::Passes;
        case Cancelled: return Look::Stopped;
        case NotFound:
        case NotChecked: return Look::None;
        default: brisca::Log("Prescan result = %d", {answer}); throw error::UnknownSense;
    }
}

std::string Wyvern::FindHelpFile() const {
    char path[MAX_PATH] = "";
    brisca::AskLibrary<void(char*)>(library_, "GetDriverHelpPath", +path);
    return path;
}
