#include "kit/scan/scan_loop.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "kit/driver/driver.h"
#include "kit/scan/scan_thread.h"

namespace {

enum ScanTypes : int { Automatic = 0, Flatbed = 2, FeederFront = 3, FeederDuplex = 4, FeederBackFirst = 5, FeederBack = 6 };

enum FeederBits : LONG {
    HasFeeder = 1 << 0,
    HasFlatbed = 1 << 1,
    TellsPaper = 1 << 16,
    TriesFeederFirst = 1 << 18,
    StopsByItself = 1 << 27,
};

template <typename Work>
void IgnoringErrors(Work work) {
    try {
        work();
    } catch (int) {
    }
}

}  // namespace

void ScanLoop::Run(int sides, int mode) {
    mode_ = mode;
    sidesToGo_ = sides;
    held_.clear();
    mayUseFlatbed_ = restartBatch_ = endRequested_ = toldCancel_ = toldStop_ = false;
    deviceStops_ = driver_.GetTagLong(tag::Feeder) & StopsByItself;

    for (bool resolved = false;; resolved = true) {
        const std::optional<int> failure = RunBatch(resolved);
        if (cancelRequested) throw error::Cancelled;
        const bool isLoss = failure && *failure != error::NoPage && *failure != error::ScanStopped;
        if (endRequested_ && !isLoss) {
            pages_.Put(std::make_unique<SDKMsgErrorC>(error::NoPage, true));
            throw 0;  // that message is the last one
        }
        if (failure) throw *failure;
        if (stopRequested && sidesToGo_ != 0) throw error::NoPage;
        if (!restartBatch_ || manySheets_) return;
        sidesToGo_ = SidesOfSheet();  // the sheet that asked for it, once more
    }
}

// One batch from its start to its end. What went wrong is the result; the device has been left in order.
std::optional<int> ScanLoop::RunBatch(bool resolved) {
    std::optional<int> failure;
    try {
        for (;;) {
            try {
                if (!resolved) BeginBatch();
                batchActive_ = true;
                StartDevice();
                ScanSheets();
                break;
            } catch (FeederIsEmpty) {
                resolved = false;
            }
        }
    } catch (int code) {
        failure = code;
    }
    if (windowOpen_) IgnoringErrors([&] { driver_.DevEndWindow(mode_); });
    windowOpen_ = false;
    if (batchStarted_) IgnoringErrors([&] { driver_.DevEndBatch(mode_); });
    batchStarted_ = false;
    return failure;
}

void ScanLoop::BeginBatch() {
    ResolveScanType();
    manySheets_ = sidesToGo_ == -1 || sidesToGo_ > SidesOfSheet();
    separatorMode_ = static_cast<int>(driver_.GetTagLong(tag::DetectJobSeparator));
}

// ---- Where the paper comes from

void ScanLoop::UseFlatbed() {
    if (mode_ & ScanPageWise) throw error::NoPage;
    scanType_ = Flatbed;
    sidesToGo_ = 1;
}

bool ScanLoop::PaperReady() {
    try {
        return driver_.DevPaperReady(mode_);
    } catch (int code) {
        if (code != error::NoPage) throw;
        return false;
    }
}

void ScanLoop::ResolveScanType() {
    scanType_ = static_cast<int>(driver_.GetTagLong(tag::ScanType));
    const auto feeder = static_cast<LONG>(driver_.GetTagLong(tag::Feeder));
    if (scanType_ == FeederFront && mayUseFlatbed_) {
        UseFlatbed();
    } else if (scanType_ == Automatic) {
        if (!(feeder & HasFeeder)) {
            if (feeder & HasFlatbed) scanType_ = Flatbed;
        } else if (!(feeder & HasFlatbed)) {
            scanType_ = FeederFront;
        } else if (!(feeder & TellsPaper)) {
            sidesToGo_ = 1;
        } else if (feeder & TriesFeederFirst) {
            mayUseFlatbed_ = true;
            scanType_ = FeederFront;
        } else if (PaperReady()) {
            scanType_ = FeederFront;
        } else {
            UseFlatbed();
        }
    }
    if (scanType_ == Flatbed) sidesToGo_ = 1;
    if (SDKTagBaseC* type = driver_.FindTag(tag::ScanType)) type->SetLong(0, scanType_);
    duplex_ = scanType_ == FeederDuplex || scanType_ == FeederBackFirst;
    frontSide_ = scanType_ != FeederBackFirst && scanType_ != FeederBack;
    SetWindow(frontSide_ ? 1 : -1);
    if (duplex_ && sidesToGo_ != -1) sidesToGo_ += sidesToGo_ % 2;
}

// ---- Sheets

void ScanLoop::StartDevice() {
    batchStarted_ = true;
    for (;;) {
        try {
            return driver_.DevStartBatch(mode_);
        } catch (int code) {
            if (code == error::ScanStopped) continue;
            if (code == error::NoPage && mayUseFlatbed_) throw FeederIsEmpty();
            throw;
        }
    }
}

void ScanLoop::ScanSheets() {
    while (batchActive_ && sidesToGo_ != 0) {
        if (ScanWindow()) {
            pages_.Put(std::make_unique<SDKMsgWindowDoneC>());
            AdvanceWindow();
        } else {
            SkipSheet();
        }
        if (window_ == 0 || window_ == 1) {
            ReleaseHeldTags();
            duplex_ = driver_.GetTagLong(tag::ScanType) == FeederDuplex;
        }
        if (!restartBatch_) PassNextPage();
        if (IsSheetBoundary() && EndsAtSheet()) return;
    }
}

bool ScanLoop::IsSheetBoundary() const {
    const bool beginsWithBack = scanType_ == FeederBackFirst || scanType_ == FeederBack;
    return window_ == 0 || window_ == 1 || (beginsWithBack && window_ == -1);
}

bool ScanLoop::EndsAtSheet() const {
    if (endRequested_) return true;
    return !deviceStops_ && (cancelRequested || stopRequested);
}

void ScanLoop::SkipSheet() {
    if (sidesToGo_ > 0) sidesToGo_ = std::max(sidesToGo_ - SidesOfSheet(), 0);
}

// Stages and readers need it between any two pages.
void ScanLoop::PassNextPage() {
    if (runningStages > 0 || (batchActive_ && sidesToGo_ != 0) || endRequested_) {
        pages_.Put(std::make_unique<SDKMsgNextPageC>());
    }
}

// ---- One window. False: it ended without being complete

bool ScanLoop::ScanWindow() {
    windowSkipped_ = false;
    windowOpen_ = true;
    IgnoringErrors([&] { PassRequests(); });
    const bool continues = std::exchange(restartBatch_, false);
    try {
        driver_.DevStartWindow(mode_);
        if (!continues) pages_.Put(std::make_unique<SDKMsgWindowStartC>(1));
        if (windowOpen_) driver_.SendWindowTags();
    } catch (int code) {
        if (code == error::ScanStopped) throw error::General;
        if (code == error::NoPage && mayUseFlatbed_) throw FeederIsEmpty();
        throw;
    }
    bool complete = true;
    if (windowSkipped_) {
        if (!restartBatch_) pages_.Put(std::make_unique<SDKMsgErrorC>(error::ScanStopped));
        complete = windowOpen_ = false;
    }
    if (windowOpen_) complete = ReadWindow();
    driver_.DevEndWindow(mode_);
    mayUseFlatbed_ = false;
    return complete;
}

bool ScanLoop::ReadWindow() {
    for (bool isFirst = true; windowOpen_; isFirst = false) {
        SDKMsgPtr data;
        int code = 0;
        try {
            PassRequests();
            isFirst ? driver_.DevReadFirst(mode_, data) : driver_.DevReadNext(mode_, data);
        } catch (int thrown) {
            code = thrown;
        }
        if (data) pages_.Put(std::move(data));
        if (code == 0) continue;
        if (code != error::EndOfData && code != error::ScanStopped) throw code;
        windowOpen_ = false;
        if (code == error::EndOfData) return true;
        pages_.Put(std::make_unique<SDKMsgErrorC>(error::ScanStopped));
        return false;
    }
    return !windowSkipped_;
}

// Tells the scanner, once, that the user has had enough.
void ScanLoop::PassRequests() {
    if (cancelRequested && !std::exchange(toldCancel_, true)) {
        mayUseFlatbed_ = false;
        driver_.DevCancel(mode_);
    }
    if (stopRequested && deviceStops_ && !std::exchange(toldStop_, true)) {
        mayUseFlatbed_ = false;
        driver_.DevStopFeeding(mode_);
    }
}

void ScanLoop::SetWindow(int window) {
    SDKTagBaseC* setting = driver_.FindTag(tag::Window);
    if (!setting || setting->GetChoice().GetCount() == 1) window = 0;
    if (setting) setting->SetLong(0, window);
    window_ = window;
}

void ScanLoop::AdvanceWindow() {
    const auto type = driver_.GetTagLong(tag::ScanType);
    const bool bothSides = type == FeederDuplex || type == FeederBackFirst;
    const int count = static_cast<int>(driver_.GetTagLong(window_ < 0 ? tag::WindowCountBack : tag::WindowCountFront, 0, 1));
    int next = window_;
    bool sideDone = window_ == 0;
    if (window_ != 0) {
        const int side = window_ > 0 ? 1 : -1;
        next += side;
        if (std::abs(next) > count) {
            sideDone = true;
            next = bothSides ? -side : side;
        }
    }
    if (sideDone && sidesToGo_ > 0) --sidesToGo_;
    frontSide_ = next >= 0;
    SetWindow(next);
    pages_.Put(std::make_unique<SDKMsgTagLongC>(tag::Window, window_ == 1 ? 0 : window_));
}

void ScanLoop::ReleaseHeldTags() {
    for (SDKMsgPtr& message : std::exchange(held_, {})) {
        if (message->GetType() == SDK_MSG_TAG_LONG) {
            const auto& value = static_cast<SDKMsgTagLongC&>(*message);
            if (SDKTagBaseC* setting = driver_.FindTag(value.tag)) setting->SetLong(0, value.value);
        }
        pages_.Put(std::move(message));
    }
}

// ---- What hooks report in the middle of it

void ScanLoop::OnJobSeparator() {
    enum { Nothing, MarkNextSheet, DropSheet, MarkAndEnd, DropAndEnd, BreakOff, BreakOffAndEnd };
    if (separatorMode_ < MarkNextSheet || separatorMode_ > BreakOffAndEnd) return;
    auto mark = std::make_unique<SDKMsgTagLongC>(tag::JobSeparatorDetected, 1);
    if (separatorMode_ == MarkNextSheet || separatorMode_ == MarkAndEnd) held_.push_back(std::move(mark));
    else pages_.Put(std::move(mark));

    windowSkipped_ = windowSkipped_ || separatorMode_ == DropSheet || separatorMode_ == DropAndEnd;
    endRequested_ =
        endRequested_ || separatorMode_ == MarkAndEnd || separatorMode_ == DropAndEnd || separatorMode_ == BreakOffAndEnd;
    if (separatorMode_ == BreakOffAndEnd) batchActive_ = false;
    if (separatorMode_ >= BreakOff) throw error::ScanStopped;
}

void ScanLoop::OnFeedAction() {
    enum { BeginAgain = 2, EndBatch = 3, EndNow = 4 };
    switch (driver_.GetTagLong(tag::FeedMode, 0, 1)) {
        case BeginAgain:
            windowOpen_ = false;
            windowSkipped_ = restartBatch_ = true;
            break;
        case EndBatch: endRequested_ = true; break;
        case EndNow:
            for (SDKMsgPtr& message : std::exchange(held_, {})) pages_.Put(std::move(message));
            throw error::NoPage;
        default: break;
    }
}

void ScanLoop::InsertSeparatorPage() {
    if (sidesToGo_ == (scanType_ == FeederDuplex ? 2 : 1)) return;
    pages_.Put(std::make_unique<SDKMsgWindowStartC>(1));
    pages_.Put(std::make_unique<SDKMsgTagLongC>(tag::JobSeparatorDetected, 1));
    pages_.Put(std::make_unique<SDKMsgErrorC>(error::ScanStopped));
    pages_.Put(std::make_unique<SDKMsgNextPageC>());
}
