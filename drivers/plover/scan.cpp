// Sheet by sheet: fed, photographed on both sides at once, read.
#include "drivers/plover/driver.h"
#include "drivers/plover/imaging/page_work.h"
#include "kit/scan/page_repair.h"

using namespace brisca;

// Waits while the scanner isn't ready, then clears the paper path of a sheet that may still lie
// there, and only then sets the mode for the batch.
void PloverDriverC::DevStartBatch() {
    constexpr int longestWait = 30'000;  // milliseconds
    // Left over from a stopped batch, it would end this one at its first sheet.
    stopsFeeding_ = false;
    KeepTrying(longestWait, {error::NotReady}, [&] { device_.SendCmd(scsi::TestUnitReadyCDB()); });
    device_.SendCmd(scsi::ObjectPositionCDB(scsi::Position::Unload));
    DefineScanMode();
}

void PloverDriverC::DevStartWindow() {
    if (!Scan().IsSheetStart()) return;  // the back was photographed together with the front
    if (stopsFeeding_) throw error::NoPage;
    sheet_.Begin(GetLineLayout());
    device_.SendCmd(scsi::ObjectPositionCDB(scsi::Position::Load));
    constexpr std::uint8_t windows[] = {FrontWindow, BackWindow};
    // One scan command names both windows when both sides are wanted.
    const auto wanted = std::span(windows).first(Scan().IsDuplex() ? 2 : 1);
    device_.SendCmdWrite(scsi::ScanCDB(static_cast<int>(wanted.size())), wanted);
}

void PloverDriverC::SendWindowTags() {
    const KeyValue front(GetTag(tag::Window), 1);
    SDKDriverBaseC::SendWindowTags();
    // After the base class, whose tags these replace: they describe what the scanner sends, not
    // what the application will get.
    const SIZE scanned = GetScannedDots();
    PutTag(tag::ImageWidth, scanned.cx);
    PutTag(tag::ImageLength, scanned.cy);
    PutTag(tag::BitsPerSample, 8);
    PutTag(tag::LineAlignment, 4);
    if (IsImageType(ColourImage)) PutTag(tag::PlanarConfiguration, repair::linesOfColours);
    PutTag(tag::PageSide, Scan().IsFrontSide() ? 0 : 1);
}

void PloverDriverC::DevReadNext(SDKMsgPtr& data) {
    sheet_.Read(device_, Scan().IsFrontSide(), data);
}

void PloverDriverC::DevEndBatch() {
    device_.SendCmd(scsi::ObjectPositionCDB(scsi::Position::Unload));
}

void PloverDriverC::DevCancel() {
    DevStopFeeding();
}

// A sheet under way can still be read; the flag ends the batch when the next one would begin.
void PloverDriverC::DevStopFeeding() {
    stopsFeeding_ = true;
    device_.SendCmd(StopBatchCDB());
}

std::vector<std::unique_ptr<PageStage>> PloverDriverC::MakeStages() {
    std::vector<std::unique_ptr<PageStage>> stages;
    // In front of the usual stages, so that they never see the side tag.
    stages.push_back(MakePageStage(*this));
    for (auto& stage : SDKDriverBaseC::MakeStages()) stages.push_back(std::move(stage));
    return stages;
}
