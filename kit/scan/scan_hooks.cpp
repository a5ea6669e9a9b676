#include "kit/scan/scan_hooks.h"

ScanHooks::ScanHooks() : scan_(std::make_unique<ScanThread>(*this)) {}

ScanHooks::~ScanHooks() = default;

std::vector<std::unique_ptr<PageStage>> ScanHooks::MakeStages() {
    return {};
}

void ScanHooks::PauseBetweenTries() const {
    scan_->Pause(500);
    if (scan_->IsStopRequested()) throw error::NoPage;
}
