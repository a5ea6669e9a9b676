/*
 * Chooses whether the driver itself or simulated pages answer the device hooks, asks for paper
 * with a second look, and lets waits be broken off. The simulated pages are made when first asked
 * for and then kept.
 */
#include "kit/scan/scan_hooks.h"

#include "kit/device/device.h"
#include "kit/scan/demo_feeder.h"
#include "platform/system/sync.h"

ScanHooks::ScanHooks() : scan_(std::make_unique<ScanThread>(*this)) {}

ScanHooks::~ScanHooks() = default;

DevHooks& ScanHooks::Hooks() {
    return Device().IsNoDevice() ? SimulatedPages() : *this;
}

bool ScanHooks::IsPaperReady(bool keepsAsking) {
    const auto ask = [&] {
        try {
            return Hooks().DevPaperReady();
        } catch (int code) {
            if (code != error::NoPage) throw;
            return false;
        }
    };
    return keepsAsking || Device().IsNoDevice() ? ask() : LookForPaper(ask);
}

bool ScanHooks::LookForPaper(const std::function<bool()>& sensor) {
    constexpr DWORD settles = 150;  // milliseconds
    const DWORD begin = GetTickCount();
    if (sensor()) return true;
    // A no after 20 milliseconds is asked again 150 later; one that took 200 stands. The unsigned
    // difference holds when the tick count wraps.
    if (GetTickCount() - begin >= settles) return false;
    Sleep(settles);
    return sensor();
}

DevHooks& ScanHooks::SimulatedPages() {
    if (!simulatedPages_) simulatedPages_ = MakeSimulatedPages();
    return *simulatedPages_;
}

std::unique_ptr<DevHooks> ScanHooks::MakeSimulatedPages() {
    return std::make_unique<DemoFeeder>(*this);
}

std::unique_ptr<PageStage> ScanHooks::MakeFilters() {
    return nullptr;
}

PageStages ScanHooks::MakeStages() {
    PageStages stages;
    if (auto filters = MakeFilters()) stages.push_back(std::move(filters));
    AddStages(stages);
    return stages;
}

// While no scan runs, a stop is for the question for paper, which is asked in its place.
void ScanHooks::WaitAMoment(int milliseconds) const {
    const bool isScanning = IsScanning();
    if (isScanning)
        scan_->Pause(milliseconds);
    else if (Yield() < 0)
        throw error::Cancelled;
    // In a scan this comes behind the pause, so a stop that falls into it is seen right after;
    // outside one it comes before the sleep.
    if ((isScanning || IsScanThread()) && scan_->IsStopRequested()) throw error::NoPage;
    if (!isScanning) Sleep(static_cast<DWORD>(milliseconds));
}
