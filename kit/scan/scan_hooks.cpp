#include "kit/scan/scan_hooks.h"

#include "platform/system/sync.h"

ScanHooks::ScanHooks() : scan_(std::make_unique<ScanThread>(*this)) {}

ScanHooks::~ScanHooks() = default;

std::unique_ptr<PageStage> ScanHooks::MakeFilters() {
    return nullptr;
}

PageStages ScanHooks::MakeStages() {
    PageStages stages;
    if (auto filters = MakeFilters()) stages.push_back(std::move(filters));
    AddStages(stages);
    return stages;
}

void ScanHooks::WaitAMoment(int milliseconds) const {
    if (!IsScanning()) {
        if (Yield() < 0) throw error::Cancelled;
        return Sleep(static_cast<DWORD>(milliseconds));
    }
    scan_->Pause(milliseconds);
    if (scan_->IsStopRequested()) throw error::NoPage;
}
