/*
 * Sends each message from the scanner through a chain of repair steps and collects what comes out
 * for the application. A step may hold a message, swallow it or pass several for one, so
 * PageQueue::Get feeds the chain until something has arrived at its end. The steps keep their
 * state between messages and share none; they learn about a page from the tags that pass them,
 * which therefore must come before its data.
 */
#include "kit/scan/page_repair.h"

#include <algorithm>

#include "runtime/lw1.h"

void PageAttributes::Note(const SDKMsgC& message) {
    // Values are kept from page to page until a new tag replaces them.
    if (const auto* const number = As<SDKMsgTagLongC>(message)) values_[number->tag] = number->value;
}

// Without any tags a page counts as raw, with one sample of one bit.
LONG PageAttributes::operator[](int tag) const {
    if (const auto found = values_.find(tag); found != values_.end()) return found->second;
    switch (tag) {
        case tag::ImageWidth: return 1728;
        case tag::BitsPerSample:
        case tag::Compression:
        case tag::SamplesPerPixel:
        case tag::PlanarConfiguration: return 1;
        default: return 0;
    }
}

// ---- HoldHead

// Users hear which sheet a page was of that breaks off before it has begun.
static bool TellsNoSheet(const SDKMsgPtr& message) {
    const auto* const number = As<SDKMsgTagLongC>(*message);
    return !number || number->tag != tag::Sheet;
}

void HoldHead::PassHeld() {
    holding_ = false;
    // The list is emptied before its messages move on.
    for (SDKMsgPtr& message : std::exchange(held_, {})) Pass(std::move(message));
}

void HoldHead::Take(SDKMsgPtr message) {
    const SDKMsgTypeE type = message->GetType();
    const auto* const number = As<SDKMsgTagLongC>(*message);
    if (type == SDK_MSG_WINDOW_START || (number && number->tag == repair::HoldPage)) holding_ = true;

    // The tag itself is swallowed. Tags and the page start that are still held vanish with the
    // page.
    if (number && number->tag == repair::DropPage) {
        dropping_ = number->value != 0;
        if (dropping_) held_.clear();
        return;
    }
    if (EndsScan(*message)) {
        // After an error only the sheet number survives of the held head; after a regular end all
        // of it is passed. Either way it goes ahead of the message that ends the scan.
        if (type != SDK_MSG_SCAN_DONE) std::erase_if(held_, TellsNoSheet);
        PassHeld();
        holding_ = dropping_ = false;
        return Pass(std::move(message));
    }
    // Of a dropped page its end leaves as "left out" and errors pass. The next page message ends
    // the dropping and is swallowed, too.
    if (dropping_) {
        if (type == SDK_MSG_ERROR) return Pass(std::move(message));
        if (type == SDK_MSG_WINDOW_DONE) Pass(std::make_unique<SDKMsgPageLeftOutC>());
        if (type == SDK_MSG_NEXTPAGE) holding_ = dropping_ = false;
        return;
    }
    // The head must leave before the message that releases it, or data would come ahead of its
    // page start.
    if (type == SDK_MSG_DATA || type == SDK_MSG_WINDOW_DONE || type == SDK_MSG_ERROR) PassHeld();
    if (holding_ && type != SDK_MSG_NEXTPAGE) {
        held_.push_back(std::move(message));
        return;
    }
    Pass(std::move(message));
}

// ---- OrderColourLines

void OrderColourLines::Clear() {
    for (Lines& lines : colours_) lines.clear();
    for (Lines& lines : laterPages_) lines.clear();
}

void OrderColourLines::Take(SDKMsgPtr message) {
    switch (message->GetType()) {
        case SDK_MSG_DATA: return TakeData(::Take<SDKMsgDataC>(message));
        case SDK_MSG_WINDOW_START:
            isEmpty_ = true;
            // Lines for later pages stay, as this may be the page they wait for.
            for (Lines& lines : colours_) lines.clear();
            break;
        // Comes before the page end is passed, since it may still send data.
        case SDK_MSG_WINDOW_DONE: EndPage(); break;
        default:
            if (EndsScan(*message)) Clear();
    }
    Pass(std::move(message));
}

void OrderColourLines::TakeData(std::unique_ptr<SDKMsgDataC> data) {
    isEmpty_ = false;
    // Late lines: -2 is stored as channel 2 and sorted by colour when its page takes it.
    if (data->channel < 0) {
        data->channel = -data->channel;
        laterPages_[2].push_back(std::move(data));
        return;
    }
    if (data->channel > 4) {
        // Channel 7 goes to the first stream as 3, channel 12 to the second as 4.
        const int stream = data->channel > 8 ? 1 : 0;
        data->channel = (data->channel - 1) % 4 + 1;
        laterPages_[stream].push_back(std::move(data));
        return;
    }
    if (data->channel == 0 || data->channel == 4) return Pass(std::move(data));

    colours_[data->channel - 1].push_back(std::move(data));
    // Waits until each colour has a line, then sends one of each, so 3, 1, 2 leaves as 1, 2, 3.
    if (std::ranges::any_of(colours_, [](const Lines& lines) { return lines.empty(); })) return;
    for (Lines& lines : colours_) {
        Pass(std::move(lines.front()));
        lines.pop_front();
    }
}

// A page that had no data of its own gets what came with the pages before it.
void OrderColourLines::EndPage() {
    if (std::exchange(isEmpty_, false)) {
        const auto waiting =
            std::ranges::find_if(laterPages_, [](const Lines& lines) { return !lines.empty(); });
        if (waiting != laterPages_.end()) {
            // The stream is detached first because TakeData may add to these lists while the loop
            // runs.
            for (auto& data : std::exchange(*waiting, {})) TakeData(std::move(data));
        }
    }
    // Lines without their partners in the other colours are dropped.
    for (Lines& lines : colours_) lines.clear();
}

// ---- FixPhotometric

void FixPhotometric::BeginData() {
    constexpr LONG ycbcr = 6;
    isFirst_ = inverts_ = false;
    const bool isColour = page_.Samples() == 3;
    LONG photometric = page_[tag::PhotometricInterpretation];
    if (page_.IsRaw()) {
        // Raw grey with 1 is inverted and announced as 0; raw colour with 0 is inverted and
        // announced as 2.
        inverts_ = photometric == (isColour ? 0 : 1);
        if (isColour)
            photometric = 2;
        else if (inverts_)
            photometric = 0;
    }
    if (isColour && page_[tag::Compression] == compression::Jpeg) photometric = ycbcr;
    if (inverts_ || page_.Samples() != 1) PassTag(tag::PhotometricInterpretation, photometric);
}

void FixPhotometric::Take(SDKMsgPtr message) {
    // Notes what the scanner said, not the corrected value, so a next page without a new tag is
    // inverted again.
    page_.Note(*message);
    if (message->GetType() == SDK_MSG_WINDOW_START) isFirst_ = true;
    if (message->GetType() == SDK_MSG_DATA) {
        if (isFirst_) BeginData();
        if (inverts_) {
            const auto data = To<SDKMsgDataC>(*message).Data();
            LW1_InvertData(data.data(), data.data(), static_cast<UINT>(data.size()));
        }
    }
    Pass(std::move(message));
}

// ---- PageQueue

PageQueue::PageQueue() {
    // The order matters: dropped pages end at the first step, and lines must be in colour order
    // before PackLines makes pixels of them.
    steps_.push_back(std::make_unique<HoldHead>());
    steps_.push_back(std::make_unique<OrderColourLines>());
    steps_.push_back(std::make_unique<FixPhotometric>());
    steps_.push_back(std::make_unique<PackLines>());
    steps_.push_back(std::make_unique<MirrorLines>());
    steps_.push_back(std::make_unique<GreyTo4Bits>());
    steps_.push_back(std::make_unique<ReduceColours>());
    steps_.push_back(std::make_unique<FixJpegHeaders>());
    for (std::size_t i = 0; i + 1 < steps_.size(); ++i) steps_[i]->LeadTo(*steps_[i + 1]);
    steps_.back()->LeadTo(repaired_);
}

SDKMsgPtr PageQueue::Get(int milliseconds) {
    // The time is for the whole call, however many messages the steps swallow. Zero and negative
    // values are handed on unchanged below.
    const Deadline end(static_cast<DWORD>(std::max(milliseconds, 0)));
    while (repaired_.messages.empty()) {
        SDKMsgPtr message =
            SDKScanQueueC::Get(milliseconds > 0 ? static_cast<int>(end.Left()) : milliseconds);
        if (!message) return nullptr;
        steps_.front()->Take(std::move(message));
    }
    SDKMsgPtr message = std::move(repaired_.messages.front());
    repaired_.messages.pop_front();
    return message;
}

// The queue is emptied first. The scan done then drives held messages out into `repaired_`, which
// is why that is cleared last.
void PageQueue::Reset() {
    SDKScanQueueC::Reset();
    steps_.front()->Take(std::make_unique<SDKMsgScanDoneC>());  // steps forget what they hold
    repaired_.messages.clear();
}
