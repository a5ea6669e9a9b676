#include "kit/driver/page_reader.h"

#include <algorithm>
#include <cstring>

#include "kit/driver/driver.h"
#include "kit/settings/palette.h"
#include "platform/system/time.h"

namespace {

constexpr int counterTags[] = {1763, 1770, 1771, 1772};

SDKMsgErrorC& AsError(SDKMsgC& message) {
    return static_cast<SDKMsgErrorC&>(message);
}

}  // namespace

// ---- Asking for a page

void PageReader::StartScan(bool first) {
    if (HasPage()) return;
    if (SDKTagBaseC* separator = driver_.FindTag(tag::JobSeparatorDetected); separator && first)
        separator->SetLong(0, 0);
    for (bool started = false, leftOut = false;;) {
        if (state_ == State::Idle) {
            const bool ahead = driver_.ScansAhead();
            const int pages = ahead ? static_cast<int>(driver_.GetTagLong(tag::ScanAheadMaxPages)) : 1;
            driver_.Scan().Start(pages == 0 ? -1 : pages, first ? ScanBatch : ScanPageWise);
            state_ = State::Scanning;
            lostPages_ = 0;
            started = true;
        }
        SDKMsgPtr message = driver_.Scan().Get();
        if (Apply(*message)) continue;
        switch (message->GetType()) {
            case SDK_MSG_WINDOW_START:
                state_ = State::PageOpen;
                ForgetNoPage();  // the back of this sheet may be next
                return;
            case SDK_MSG_SCAN_DONE:
                EndScan();
                if (leftOut && !MayFeedNext()) ReportNoPage();
                if (started && !leftOut) return;
                if (!first && driver_.Scan().IsFlatbed()) ReportNoPage();  // what lies there has been scanned
                break;
            case SDK_MSG_PAGELEFTOUT:
                driver_.Scan().ReleaseWindow();
                leftOut = true;
                break;
            case SDK_MSG_ERROR: {
                const SDKMsgErrorC& error = AsError(*message);
                LeavePage(error.code);
                if (error.code != error::NoPage) throw error.code;
                if (MayLookAgain(error, first && !started)) break;
                ReportNoPage();
            }
            case SDK_MSG_NEXTPAGE: break;
            default: FailUnexpected(std::move(message));
        }
    }
}

// When a scan has brought no page that anybody wants, the next sheet's turn has come.
bool PageReader::MayFeedNext() const {
    const ScanThread& scan = driver_.Scan();
    return !scan.IsFlatbed() && !scan.IsStopRequested();
}

// A user who stops a scan may want the next one at once, and there is paper.
void PageReader::ReportNoPage() {
    if (!driver_.Scan().IsStopRequested()) lastNoPage_ = GetTickCount();
    throw error::NoPage;
}

// An old "no page" may have been true before the user put paper in, but not that a separator has ended the job.
bool PageReader::MayLookAgain(const SDKMsgErrorC& error, bool first) const {
    return first && !error.retry &&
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
            lastNoPage_ = GetTickCount();
            return NoPageNow;
        }
        try {
            StartScan(false);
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
    const bool hasPaper = driver_.Scan().HasPaper();
    while (const SDKMsgPtr message = driver_.Scan().GetWaiting()) {
        if (message->GetType() == SDK_MSG_ERROR) throw AsError(*message).code;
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

void PageReader::WaitPageData() {
    if (state_ != State::PageOpen) throw error::General;
    for (;;) {
        SDKMsgPtr message = driver_.Scan().Get();
        if (Apply(*message)) continue;
        switch (message->GetType()) {
            case SDK_MSG_WINDOW_DONE:  // a page without data
                driver_.Scan().ReleaseWindow();
                state_ = State::Scanning;
                return;
            case SDK_MSG_ERROR: driver_.ResetWindow(); [[fallthrough]];
            case SDK_MSG_DATA:
                current_ = std::move(message);
                used_ = 0;
                state_ = State::DataPending;
                return;
            default: FailUnexpected(std::move(message));
        }
    }
}

ResultWord PageReader::ReadData(std::span<BYTE> buffer) {
    if (state_ == State::PageOpen) WaitPageData();
    if (state_ == State::Scanning) FailReading(error::EndOfData);
    if (state_ != State::DataPending) FailReading(error::General);

    std::size_t copied = 0;
    while (copied < buffer.size()) {
        if (!current_) {
            try {
                current_ = driver_.Scan().Get();
            } catch (int) {  // the application breaks the wait off; what there is has to reach it first
                if (copied == 0) throw;
                break;
            }
            used_ = 0;
        }
        if (current_->GetType() == SDK_MSG_DATA) {
            const auto rest = static_cast<SDKMsgDataC&>(*current_).Data().subspan(used_);
            const std::size_t count = std::min(buffer.size() - copied, rest.size());
            std::memcpy(buffer.data() + copied, rest.data(), count);
            copied += count;
            used_ += count;
            if (count == rest.size()) current_.reset();
            continue;
        }
        SDKMsgPtr message = std::move(current_);
        if (Apply(*message)) continue;
        if (message->GetType() == SDK_MSG_WINDOW_DONE) {
            driver_.Scan().ReleaseWindow();
            state_ = State::Scanning;
            break;
        }
        if (message->GetType() == SDK_MSG_BARDATAREADY) {
            if (const ResultWord answer = driver_.Tell(message::BarDataReady, 0, 0)) throw answer;
            continue;
        }
        if (message->GetType() == SDK_MSG_ERROR) {
            LeavePage(AsError(*message).code);
            FailReading(AsError(*message).code);
        }
        driver_.OnReadError(error::General);
        FailUnexpected(std::move(message));
    }
    if (buffer.empty()) return 0;
    if (copied == 0) FailReading(error::EndOfData);
    const ResultWord answer =
        driver_.Tell(message::ReadData, copied, reinterpret_cast<LPARAM>(buffer.data()));
    if (answer < 0) driver_.OnReadError(answer);
    return answer < 0 ? answer : static_cast<ResultWord>(copied);
}

void PageReader::FailReading(int code) {
    driver_.OnReadError(code);
    throw code;
}

// A page that is broken off leaves the scan running; other errors end it.
void PageReader::LeavePage(int code) {
    if (code != error::ScanStopped) return EndScan();
    driver_.Scan().ReleaseWindow();
    state_ = State::Scanning;
    driver_.ResetWindow();
}

void PageReader::EndScan() {
    driver_.Scan().Join();
    state_ = State::Idle;
    driver_.ResetWindow();
}

void PageReader::FailUnexpected(SDKMsgPtr message) {
    current_ = std::move(message);
    Flush();
    throw error::General;
}

// ---- Leaving it

void PageReader::AbandonPage() {
    if (HasPage()) Flush();
}

void PageReader::FinishDocument() {
    while (state_ != State::Idle) {
        SDKMsgPtr message = driver_.Scan().Get();
        if (Apply(*message)) continue;
        switch (message->GetType()) {
            case SDK_MSG_NEXTPAGE: state_ = State::Scanning; return;
            case SDK_MSG_SCAN_DONE: EndScan(); return;
            case SDK_MSG_ERROR: LeavePage(AsError(*message).code); throw AsError(*message).code;
            default: FailUnexpected(std::move(message));
        }
    }
}

void PageReader::Flush() {
    if (state_ == State::Idle) return;
    ScanThread& scan = driver_.Scan();
    scan.Cancel();
    SDKMsgPtr message = current_ ? std::move(current_) : scan.GetToTheEnd();
    for (; !EndsScan(*message); message = scan.GetToTheEnd()) {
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
        case SDK_MSG_TAG_LONG: answer = Apply(static_cast<const SDKMsgTagLongC&>(message)); break;
        case SDK_MSG_TAG_RAT: answer = Apply(static_cast<const SDKMsgTagRatC&>(message)); break;
        case SDK_MSG_TAG_ASCII: answer = Apply(static_cast<const SDKMsgTagAsciiC&>(message)); break;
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
    if (const auto* counter = std::ranges::find(counterTags, message.tag); counter != std::end(counterTags)) {
        counters_[counter - std::begin(counterTags)] = message.value;
    }
    const ResultWord answer = driver_.Tell(message::SetLong, message.tag, message.value);
    StoreReported(driver_, message.tag, [&](SDKTagBaseC& tag) { tag.SetLong(0, message.value); });
    return answer;
}

ResultWord PageReader::Apply(const SDKMsgTagRatC& message) {
    const ResultWord answer =
        driver_.Tell(message::SetRational, message.tag, reinterpret_cast<LPARAM>(&message.value));
    StoreReported(driver_, message.tag, [&](SDKTagBaseC& tag) { tag.SetRat(0, message.value); });
    return answer;
}

ResultWord PageReader::Apply(const SDKMsgTagAsciiC& message) {
    const ResultWord answer =
        driver_.Tell(message::SetText, message.tag, reinterpret_cast<LPARAM>(message.text.c_str()));
    StoreReported(driver_, message.tag, [&](SDKTagBaseC& tag) { tag.SetAscii(message.text); });
    return answer;
}

// Three runs of 16-bit levels: red, green, blue.
ResultWord PageReader::SendColorMap() {
    const int depth = static_cast<int>(driver_.GetTagLong(tag::BitsPerSample));
    const int levels = PaletteLevels(depth, static_cast<int>(driver_.GetTagLong(tag::ScanBitsPerPixel)));
    const int size = PaletteSize(depth);
    std::vector<WORD> map;
    for (int colour = 0; colour < 3; ++colour) {
        for (int entry = 0; entry < size; ++entry) map.push_back(PaletteValue(levels, entry, colour));
    }
    const int count = static_cast<int>(map.size());
    const ResultWord answer = driver_.Tell(message::SetCount, tag::ColorMap, count);
    if (answer < 0) return answer;
    return driver_.Tell(message::SetWords, TagParameter(tag::ColorMap, count),
                        reinterpret_cast<LPARAM>(map.data()));
}
