// What the scanner keeps of itself: counters, and how it was adjusted.

#include "drivers/brisca/plover/driver.h"
#include "kit/driver/errors.h"
#include "kit/module/catch_error.h"

using namespace brisca;

bool PloverDriverC::SeesPaper() {
    if (!State().started || IsScanning() || device_.IsNoDevice()) return false;
    bool sees = false;
    CatchError([&] { sees = device_.HasPaper(); });
    return sees;
}

void PloverDriverC::ReadService(ServiceRecord& service) {
    Log("Read Service Data");
    if (!device_.Understands([&] { device_.ReadService(service); })) throw error::NothingThere;
}

int PloverDriverC::GetTotalCount() {
    if (!State().started || IsScanning()) return totalCount_;
    CatchError([&] {
        ServiceRecord service;
        ReadService(service);
        totalCount_ = static_cast<int>(service.PaperSupply);
    });
    return totalCount_;
}

// The rest goes back as it is at this moment. If the scanner can't tell it, or not all of it, nothing is sent.
void PloverDriverC::SetTotalCount(int count) {
    if (!State().started) return;
    ServiceRecord service;
    ReadService(service);
    if (device_.MissingBytes() > 0) throw error::TransportFailed;
    service.PaperSupply = static_cast<std::uint32_t>(count);
    device_.WriteService(service);
    totalCount_ = count;
}

void PloverDriverC::SetPanelCount(int count) {
    if (!State().started) return;
    PanelReadData now;
    device_.ReadData(PanelKeys, now);
    if (device_.MissingBytes() > 0) throw error::TransportFailed;
    PanelSendData next;
    next.bits1 = now.bits1;
    next.Brightness = now.Brightness;
    next.AEIntensity = now.AEIntensity;
    next.PanelCounter = static_cast<std::uint32_t>(count);
    Log("before Send");
    device_.SendData(PanelKeys, next);
    Log("after Send");
    panelCount_ = count;
}

void PloverDriverC::SendPanelCount() {
    SDKTagBaseC& typed = GetTagByName("ScannerPanelCounter");
    const int count = static_cast<int>(typed.GetCellLong());
    if (count == panelCount_) return;
    const int failure = CatchError([&] { SetPanelCount(count); });
    if (!failure) return;
    typed.SetCellLong(0, panelCount_);
    SDKShowError(this, failure);
}

int PloverDriverC::ShowSetupDialog(HWND parent, int flags) {
    const int end = BriscaDriverC::ShowSetupDialog(parent, flags);
    SendPanelCount();
    return end;
}

int PloverDriverC::ShowMoreDialog(HWND parent, int flags) {
    const int end = BriscaDriverC::ShowMoreDialog(parent, flags);
    SendPanelCount();
    return end;
}
