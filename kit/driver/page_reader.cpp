#include "kit/driver/page_reader.h"

#include <algorithm>
#include <cstring>

#include "kit/driver/driver.h"
#include "kit/settings/palette.h"
#include "platform/system/time.h"

namespace {

constexpr int counterTags[] = {1770, 1771, 1772};

}  // namespace

// ---- Waiting

// The next message. The application may have ended the scan when it comes back, and begun another one: that one's messages are
// for others.
SDKMsgPtr PageReader::Wait() {
    constexpr int breath = 100;  // milliseconds
    const int scan = endedScans_;
    for (;;) {
        const int answer = driver_.Yield();
        if (scan != endedScans_ || state_ == State::Idle) throw error::Cancelled;
        if (driver_.TakeWishToFlush()) {
            Flush();
            throw error::Cancelled;
        }
        if (answer < 0) {
            if (!HasPage()) Flush();
            throw answer;
        }
        const auto others = driver_.LetOthersIn();
        if (SDKMsgPtr message = driver_.Scan().Get(breath)) return message;
    }
}

// ... that isn't about a setting.
SDKMsgPtr PageReader::Next() {
    for (;;) {
        SDKMsgPtr message = Wait();
        if (!Apply(*message)) return message;
    }
}

// ... of those that take the pages.
ResultWord PageReader::Tell(UINT message, WPARAM param1, LPARAM param2) {
    const int scan = endedScans_;
    const ResultWord answer = driver_.Tell(message, param1, param2);
    if (scan != endedScans_) throw error::Cancelled;
    return answer;
}

PageReader::Side::Side(const PageReader& pages) {
    SDKTagBaseC* const window = pages.side_ ? pages.driver_.FindTag(tag::Window) : nullptr;
    if (window && window->GetLong() != *pages.side_) window_.emplace(*window, *pages.side_);
}

void PageReader::ResetWindow() {
    ForgetSide();
    driver_.ResetWindow();
}

// ---- Asking for a page

void PageReader::StartScan(Ask ask) {
    if (HasPage()) return;
    if (SDKTagBaseC* separator = driver_.FindTag(tag::JobSeparatorDetected);
        separator && ask == Ask::FirstPage)
        separator->SetLong(0, 0);
    Search search{ask};
    do {
        if (state_ == State::Idle) BeginScan(search);
    } while (SearchOn(search));
}

void PageReader::BeginScan(Search& search) {
    {
        const auto others = driver_.LetOthersIn();
        claim_.Hold(driver_.Device().Place());
    }
    isBrokenOff_ = false;
    try {
        StartThread(search.ask);
    } catch (...) {
        ReleaseUnlessFed();
        throw;
    }
    state_ = State::Scanning;
    lostPages_ = 0;
    search.hasBegun = true;
}

void PageReader::StartThread(Ask ask) {
    if (!std::exchange(hasStack_, true)) {
        driver_.Scan().BeginStack();
        driver_.OnStackStart();
    }
    driver_.Numbers().EnsureKept();
    const int most = driver_.ScansAhead() ? static_cast<int>(driver_.GetTagLong(tag::ScanAheadMaxPages)) : 1;
    driver_.Scan().Start(most == 0 ? -1 : most, ask == Ask::FirstPage ? ScanBatch : ScanPageWise);
}

// False: the search is over, with a page or without.
bool PageReader::SearchOn(Search& search) {
    SDKMsgPtr message = Next();
    switch (message->GetType()) {
        case SDK_MSG_WINDOW_START:
            state_ = State::PageOpen;
            hasSheet_ = !driver_.Scan().IsFlatbed();
            ForgetNoPage();  // the back of this sheet may be next
            return false;
        case SDK_MSG_NEXTPAGE: return true;
        case SDK_MSG_PAGELEFTOUT:
            hasSheet_ = !driver_.Scan().IsFlatbed();
            driver_.Scan().ReleaseWindow();
            return search.leftOut = true;
        case SDK_MSG_SCAN_DONE: EndScan(); return SearchBehindScan(search);
        case SDK_MSG_ERROR: {
            const SDKMsgErrorC& error = To<SDKMsgErrorC>(*message);
            LeavePage(error.code);
            if (error.code != error::NoPage) throw error.code;
            if (!MayLookAgain(error, search)) ReportNoPage();
            return true;
        }
        default: FailUnexpected(std::move(message));
    }
}

// The scan has ended, and there was no page in it, or none that anybody wants.
bool PageReader::SearchBehindScan(const Search& search) {
    if (search.leftOut && !MayFeedNext()) ReportNoPage();
    if (search.hasBegun && !search.leftOut) return false;
    const bool isGlassAlone = driver_.GetTagLong(tag::ScanType) == scan_type::Flatbed;
    if (search.ask == Ask::NextPage && isGlassAlone) ReportNoPage();  // what lies there has been scanned
    return true;
}

// When a scan has brought no page that anybody wants, the next sheet's turn has come.
bool PageReader::MayFeedNext() const {
    const ScanThread& scan = driver_.Scan();
    return !scan.IsFlatbed() && !scan.IsStopRequested();
}

// A user who stops a scan may want the next one at once, and there is paper.
void PageReader::NoteNoPage() {
    EndStack();
    if (!driver_.Scan().IsStopRequested()) lastNoPage_ = GetTickCount();
}

void PageReader::ReportNoPage() {
    NoteNoPage();
    throw error::NoPage;
}

// An old "no page" may have been true before the user put paper in, but not that a separator has ended the job.
bool PageReader::MayLookAgain(const SDKMsgErrorC& error, const Search& search) const {
    return search.ask == Ask::FirstPage && !search.hasBegun && !error.retry &&
           static_cast<int>(lastMessage_ - error.time) > static_cast<int>(NoPageTimeout());
}

NextPageAnswer PageReader::NextPage(int mode) {
    if (SDKTagBaseC* separator = driver_.FindTag(tag::JobSeparatorDetected)) separator->SetLong(0, 0);
    for (;;) {
        const TagLong source = driver_.GetTagLong(tag::Feeder);
        if (!(mode & 1) || !(source & feeder::code::Feeder)) return FeederNotAsked;
        if (NoPageIsNews()) return NoPageNow;
        if (AsksForPaper(source)) {
            if (HasPaper()) return PageWaiting;
            NoteNoPage();
            return NoPageNow;
        }
        try {
            StartScan(Ask::NextPage);
        } catch (int code) {
            if (code != error::NoPage) throw;
            return NoPageNow;
        }
        if (state_ == State::PageOpen) return PageWaiting;
        if (state_ != State::Idle) throw error::General;
    }
}

// Where the scanner can tell, an idle one is asked before it starts. The other cases need a scan to find out:
// a flatbed to fall back to, manual feeding, separator sheets.
bool PageReader::AsksForPaper(TagLong source) {
    const TagLong separators = driver_.GetTagLong(tag::DetectJobSeparator);
    return state_ == State::Idle && !(source & feeder::code::TriesFeederFirst) &&
           driver_.GetTagLong(tag::FeedMode) <= 1 && driver_.GetTagLong(tag::ManualFeed) == 0 &&
           separators != 2 && (separators < 4 || separators > 6);
}

bool PageReader::HasPaper() {
    const bool hasPaper = driver_.Scan().HasPaper(driver_.KeepsAskingForPaper());
    while (const SDKMsgPtr message = driver_.Scan().Get(0)) {
        if (message->GetType() == SDK_MSG_ERROR) throw To<SDKMsgErrorC>(*message).code;
        if (!Apply(*message)) throw error::General;
    }
    return hasPaper;
}

DWORD PageReader::NoPageTimeout() const {
    return static_cast<DWORD>(driver_.GetTagLong(tag::NoPageTimeout, 0, 250));
}

bool PageReader::NoPageIsNews() const {
    return GetTickCount() - lastNoPage_ < NoPageTimeout();
}

void PageReader::ForgetNoPage() {
    lastNoPage_ = GetTickCount() - 3'600'000;
}

// ---- Reading it

// Whether more of the page comes: data, or the error that breaks it off, are in `current_` then. `hasSome`: when the
// application breaks the wait off, what has been read has to reach it first.
bool PageReader::HasMore(bool hasSome) {
    while (!current_) {
        SDKMsgPtr message;
        try {
            message = Wait();
        } catch (int) {
            if (!hasSome) throw;
            return false;
        }
        if (Apply(*message)) continue;
        switch (message->GetType()) {
            case SDK_MSG_WINDOW_DONE: EndPage(); return false;
            case SDK_MSG_BARDATAREADY:
                if (const ResultWord answer = Tell(message::BarDataReady, 0, 0)) throw answer;
                break;
            case SDK_MSG_DATA:
            case SDK_MSG_ERROR:
                current_ = std::move(message);
                used_ = 0;
                break;
            default: driver_.OnReadError(error::General); FailUnexpected(std::move(message));
        }
    }
    return true;
}

void PageReader::WaitPageData() {
    if (isBrokenOff_) throw error::Cancelled;
    if (state_ != State::PageOpen) throw error::General;
    if (!HasMore()) return;  // a page without data
    if (current_->GetType() == SDK_MSG_ERROR) ResetWindow();
    state_ = State::DataPending;
}

ResultWord PageReader::ReadData(std::span<BYTE> buffer) {
    if (isBrokenOff_) throw error::Cancelled;
    if (state_ == State::PageOpen) WaitPageData();
    if (state_ == State::Scanning) FailReading(error::EndOfData);
    if (state_ != State::DataPending) FailReading(error::General);
    if (buffer.empty()) return 0;

    std::size_t copied = 0;
    while (copied < buffer.size() && HasMore(copied > 0)) copied += CopyData(buffer.subspan(copied));
    if (copied == 0) FailReading(error::EndOfData);
    const ResultWord answer =
        driver_.Tell(message::ReadData, copied, reinterpret_cast<LPARAM>(buffer.data()));
    if (answer < 0) driver_.OnReadError(answer);
    return answer < 0 ? answer : static_cast<ResultWord>(copied);
}

// Of `current_`, or throws the error that it is.
std::size_t PageReader::CopyData(std::span<BYTE> buffer) {
    if (current_->GetType() == SDK_MSG_ERROR) {
        const int code = To<SDKMsgErrorC>(*std::exchange(current_, nullptr)).code;
        LeavePage(code);
        FailReading(code);
    }
    const auto rest = To<SDKMsgDataC>(*current_).Data().subspan(used_);
    const std::size_t count = std::min(buffer.size(), rest.size());
    std::memcpy(buffer.data(), rest.data(), count);
    used_ += count;
    if (count == rest.size()) current_.reset();
    return count;
}

void PageReader::FailReading(int code) {
    driver_.OnReadError(code);
    throw code;
}

// ---- Leaving it

void PageReader::EndPage() {
    driver_.Scan().ReleaseWindow();
    state_ = State::Scanning;
    ReleaseUnlessFed();  // nobody may ask what comes behind the glass
}

void PageReader::EndScan() {
    driver_.Scan().Join();
    state_ = State::Idle;
    ReleaseUnlessFed();
    ++endedScans_;
    ResetWindow();
}

// A page that is broken off leaves the scan running; other errors end it.
void PageReader::LeavePage(int code) {
    if (code == error::ScanStopped) {
        EndPage();
        return ResetWindow();
    }
    EndScan();
    if (code == error::NoPage) EndStack();
}

void PageReader::FailUnexpected(SDKMsgPtr message) {
    current_ = std::move(message);
    StopScan();
    throw error::General;
}

// Nobody has to ask for the end of a page whose data have all been read.
void PageReader::AbandonPage() {
    if (!HasPage()) return;
    const bool isPartRead = state_ == State::PageOpen || current_;
    state_ = State::Scanning;
    if (isPartRead || HasMore()) StopScan();
}

void PageReader::FinishDocument() {
    if (state_ == State::Idle) return;
    SDKMsgPtr message = Next();
    switch (message->GetType()) {
        case SDK_MSG_NEXTPAGE: state_ = State::Scanning; return ResetWindow();
        case SDK_MSG_SCAN_DONE: return EndScan();
        case SDK_MSG_ERROR: LeavePage(To<SDKMsgErrorC>(*message).code); throw To<SDKMsgErrorC>(*message).code;
        default: FailUnexpected(std::move(message));
    }
}

// Who begins anew asks anew.
void PageReader::Flush() {
    isBrokenOff_ = isBrokenOff_ || HasPages();
    beginsAnew_ = true;
    StopScan();
    EndStack();
    ForgetNoPage();
}

void PageReader::ClaimScanner() {
    claim_.Release();
    claim_.Hold(driver_.Device().Place());
}

// Before its first sheet there is no stack.
void PageReader::ReleaseUnlessFed() {
    if (!hasSheet_) claim_.Release();
}

void PageReader::EndStack() {
    hasSheet_ = false;
    claim_.Release();
    if (std::exchange(hasStack_, false)) driver_.OnStackEnd();
}

void PageReader::StopScan() {
    if (state_ == State::Idle) return;
    ScanThread& scan = driver_.Scan();
    scan.Cancel();
    const auto next = [&] {
        const auto others = driver_.LetOthersIn();
        return scan.Get();
    };
    SDKMsgPtr message = current_ ? std::move(current_) : next();
    for (; !EndsScan(*message); message = next()) {
        if (const auto* tag = As<SDKMsgTagLongC>(*message)) CountUnread(*tag);
        lostPages_ += message->GetType() == SDK_MSG_WINDOW_DONE;
        if (EndsPage(*message)) scan.ReleaseWindow();
    }
    EndScan();
}

// ---- What the scanner reports about a page: the next module hears it first, then the driver's own setting
// takes it

bool PageReader::Apply(const SDKMsgC& message) {
    ResultWord answer = 0;
    switch (message.GetType()) {
        case SDK_MSG_TAG_LONG: answer = Apply(To<SDKMsgTagLongC>(message)); break;
        case SDK_MSG_TAG_RAT: answer = Apply(To<SDKMsgTagRatC>(message)); break;
        case SDK_MSG_TAG_ASCII: answer = Apply(To<SDKMsgTagAsciiC>(message)); break;
        case SDK_MSG_NOTE: break;  // its stage isn't there, or the page was broken off
        default: return false;
    }
    if (answer < 0) throw answer;
    return true;
}

namespace {

template <typename Store>
void StoreReported(SDKDriverBaseC& driver, int id, Store store) {
    SDKTagBaseC* tag = driver.FindTag(id);
    if (tag && tag->AcceptsReportedValue()) store(*tag);
}

}  // namespace

ResultWord PageReader::Apply(const SDKMsgTagLongC& message) {
    if (message.tag == tag::ColorMap) return SendColorMap();
    Count(message);
    const ResultWord answer = Tell(message::SetLong, message.tag, message.value);
    Store(message);
    return answer;
}

void PageReader::Store(const SDKMsgTagLongC& message) {
    if (message.tag == tag::Window) {
        side_ = message.value;
        return;
    }
    const Side side(*this);
    StoreReported(driver_, message.tag, [&](SDKTagBaseC& tag) { tag.SetLong(0, message.value); });
}

void PageReader::Count(const SDKMsgTagLongC& message) {
    const auto* counter = std::ranges::find(counterTags, message.tag);
    if (counter != std::end(counterTags)) counters_[counter - std::begin(counterTags)] = message.value;
}

// Its sheet went through the scanner, though nobody reads the page.
void PageReader::CountUnread(const SDKMsgTagLongC& message) {
    Count(message);
    if (IsSheetCount(message)) Store(message);
}

ResultWord PageReader::Apply(const SDKMsgTagRatC& message) {
    const ResultWord answer =
        Tell(message::SetRational, message.tag, reinterpret_cast<LPARAM>(&message.value));
    const Side side(*this);
    StoreReported(driver_, message.tag, [&](SDKTagBaseC& tag) { tag.SetRat(0, message.value); });
    return answer;
}

ResultWord PageReader::Apply(const SDKMsgTagAsciiC& message) {
    const ResultWord answer =
        Tell(message::SetText, message.tag, reinterpret_cast<LPARAM>(message.text.c_str()));
    const Side side(*this);
    StoreReported(driver_, message.tag, [&](SDKTagBaseC& tag) { tag.SetAscii(message.text); });
    return answer;
}

// Three runs of 16-bit levels: red, green, blue.
ResultWord PageReader::SendColorMap() {
    const Side side(*this);
    const int depth = static_cast<int>(driver_.GetTagLong(tag::BitsPerSample));
    const int levels = PaletteLevels(depth, static_cast<int>(driver_.GetTagLong(tag::ScanBitsPerPixel)));
    const int size = PaletteSize(depth);
    std::vector<WORD> map;
    for (int colour = 0; colour < 3; ++colour) {
        for (int entry = 0; entry < size; ++entry) map.push_back(PaletteValue(levels, entry, colour));
    }
    const int count = static_cast<int>(map.size());
    const ResultWord answer = Tell(message::SetCount, tag::ColorMap, count);
    if (answer < 0) return answer;
    return Tell(message::SetWords, TagParameter(tag::ColorMap, count), reinterpret_cast<LPARAM>(map.data()));
}
