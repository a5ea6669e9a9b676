// Sheet after sheet. A side's raw picture comes with its first window: the front's before the back's, or a block of each in
// turn. Nothing is told with it, so bytes are counted.
#include <algorithm>

#include "drivers/ostrel/fulmar/driver.h"

void FulmarDriverC::DevStartWindow() {
    if (!Scan().IsSheetStart()) return;
    if (sheets_++ > 0 && !DevPaperReady()) throw error::NoPage;
    ++sheetsOfBatch_;
    const std::size_t size = lineBytes_ * static_cast<std::size_t>(lines_);
    held_.clear();
    for (const Side side : {Front, Back}) {
        const bool comes = Scan().IsDuplex() || side == CurrentSide();
        sides_[side] = {.buffer = comes ? SDKMsgDataC::NewBuffer(size) : nullptr, .left = comes ? size : 0};
    }
}

void FulmarDriverC::SendWindowTags() {
    OstrelDriverC::SendWindowTags();
    const int window = CurrentWindow();
    PutTag(raw::Window, window);
    PutTag(GetTagByName("LastPageSide").GetId(), window < 0);
    PutTag(GetTagByName("LastPageID").GetId(), sheetsOfBatch_);
    if (std::abs(window) > 1) return;

    PutTag(tag::SamplesPerPixel, bits_ == 24 ? 3 : 1);
    PutTag(tag::BitsPerSample, std::min<LONG>(bits_, 8));
    PutTag(tag::Compression, raw::Untouched);
    PutTag(tag::ImageWidth, width_);
    PutTag(tag::ImageLength, lines_);
    PutTag(raw::Resolution, resolution_);
    if (Scan().IsFlatbed()) return;  // a page lies in its corner, else in the middle of the way
    const KeyValue picture(GetTag(tag::Window), GetPictureOfPage(*this, window));
    const LONG page = (GetPageDimensions(*this, false).width * SDKRatC(resolution_)).Whole();
    PutTag(raw::Left, std::max<LONG>((way_ - page) / 2, 0));
    PutTag(raw::Top, (overscan_ * resolution_ + 150) / 300);  // rounded
}

void FulmarDriverC::DevReadFirst(SDKMsgPtr& data) {
    if (std::abs(CurrentWindow()) > 1) throw error::EndOfData;  // made of the side's picture, too
    DevReadNext(data);
}

void FulmarDriverC::DevReadNext(SDKMsgPtr& data) {
    const Side side = CurrentSide();
    const bool comeInTurn = Scan().IsDuplex() && scanner_.Ex5_InterlacedDuplex;
    if (side == Back && !held_.empty()) {
        data = std::move(held_.front());
        held_.pop_front();
    } else {
        data = ReadBlock(side);
        if (comeInTurn && side == Front && sides_[Back].left > 0) held_.push_back(ReadBlock(Back));
    }
    if (sides_[side].left == 0 && (side == Front || held_.empty())) throw error::EndOfData;
}

// Whole lines, or what the scanner has of them. All of a side's lie one after the other, so that nobody has to put them together.
SDKMsgPtr FulmarDriverC::ReadBlock(Side side) {
    const std::size_t most = TakesLargePieces() ? 0x80000 : 0x10000;
    Reception& reception = sides_[side];
    const std::size_t length = std::min(most / lineBytes_ * lineBytes_, reception.left);
    const std::span<std::uint8_t> place(reception.buffer.get() + reception.received, length);
    const std::lock_guard alone(device_.CommandLock());  // until it is known how much has come
    device_.SendCmdRead(engine::ReadCDB(engine::Read::Image, length), place, reception.buffer);
    const std::size_t come = length - std::min(device_.MissingBytes(), length);
    if (come == 0) return nullptr;
    reception.received += come;
    reception.left -= come;
    return std::make_unique<SDKMsgDataC>(reception.buffer, place.first(come));
}

// The sheet is through with the first picture of its last side: nobody knows before whether it was one.
void FulmarDriverC::DevEndWindow() {
    if (Scan().IsDuplex() && Scan().IsFrontSide()) return ReportDoubleFeed(false, false);
    if (std::abs(CurrentWindow()) > 1) return ReportDoubleFeed(isDoubleFeed_, false);
    const TimeoutScope patient(device_, 30'000);
    device_.SendCmd(scsi::ReleaseUnitCDB());
    CheckDoubleFeed();
}

// On USB the scanner has reported it with the sheet's last bytes, on SCSI it has to be asked.
void FulmarDriverC::CheckDoubleFeed() {
    if (!device_.IsStillImage() && GetTagLong("DFLength") != 0) {
        constexpr int noQualifier = 0;
        std::uint8_t isDouble[1] = {};
        device_.SendCmdRead(engine::ReadCDB(engine::Read::DoubleFeed, std::size(isDouble), noQualifier),
                            isDouble);
        if (isDouble[0]) device_.hasDoubleFeed = true;
    }
    isDoubleFeed_ = device_.hasDoubleFeed.exchange(false);
    ReportDoubleFeed(isDoubleFeed_, true);
    if (isDoubleFeed_ && GetTagLong("DFAction")) throw error::DoubleFeed;
}

// Also behind an error: the next batch finds the scanner free.
void FulmarDriverC::DevEndBatch() {
    held_.clear();
    sides_ = {};
    const TimeoutScope brief(device_, 1000);
    if (!device_.IsNoDevice()) device_.SendCmd(scsi::ReleaseUnitCDB());
}
