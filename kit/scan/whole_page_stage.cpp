/*
 * Gathers the messages of a page until it ends, gives them to Process as one WholePage and sends
 * on what that delivers. OnTag sorts the attributes by whether data have come yet, OnPageEnd moves
 * the page out to Process, and Deliver sends a page framed by window start and window done. If
 * nothing was delivered, copies of what concerns the sheet go out with a notice that the page was
 * left out. Its job separator mark then waits in beginsJob_ for the next page sent, or for the end
 * of the scan.
 */
#include "kit/scan/whole_page_stage.h"

#include <algorithm>

#include "kit/scan/page_repair.h"

namespace {

bool IsAbout(const SDKMsgPtr& message, int tag) {
    switch (message->GetType()) {
        case SDK_MSG_TAG_LONG:
        case SDK_MSG_TAG_RAT:
        case SDK_MSG_TAG_ASCII: return static_cast<const SDKMsgTagC&>(*message).tag == tag;
        default: return false;
    }
}

// What is about the sheet, and not about this side of it: the application has to hear it whichever side it gets.
std::vector<SDKMsgPtr> CopyOfSheet(const WholePage& page) {
    constexpr int numbers[] = {tag::ScannedPages, tag::FedSheets};
    constexpr int texts[] = {tag::ImprintedText, tag::ChequeLine};
    std::vector<SDKMsgPtr> copies;
    for (const auto* messages : {&page.head, &page.behind}) {
        for (const SDKMsgPtr& message : *messages) {
            const auto isAbout = [&](int tag) { return IsAbout(message, tag); };
            if (const auto* number = As<SDKMsgTagLongC>(*message);
                number && std::ranges::any_of(numbers, isAbout))
                copies.push_back(std::make_unique<SDKMsgTagLongC>(number->tag, number->value));
            if (const auto* text = As<SDKMsgTagAsciiC>(*message); text && std::ranges::any_of(texts, isAbout))
                copies.push_back(std::make_unique<SDKMsgTagAsciiC>(text->tag, text->text));
        }
    }
    return copies;
}

}  // namespace

// ---- A page

LONG WholePage::operator[](int tag) const {
    PageAttributes attributes;  // knows what counts when nobody has said anything
    for (const auto* messages : {&head, &behind}) {
        for (const SDKMsgPtr& message : *messages) {
            if (IsAbout(message, tag)) attributes.Note(*message);
        }
    }
    return attributes[tag];
}

// Clears the tag from both lists and puts the new message into head, so the new value goes out
// before the data even if the old one came behind them.
void WholePage::Replace(std::unique_ptr<SDKMsgTagC> attribute) {
    const auto isSame = [tag = attribute->tag](const SDKMsgPtr& message) { return IsAbout(message, tag); };
    std::erase_if(head, isSame);
    std::erase_if(behind, isSame);
    head.push_back(std::move(attribute));
}

void WholePage::Set(int tag, LONG value) {
    Replace(std::make_unique<SDKMsgTagLongC>(tag, value));
}

void WholePage::Set(int tag, Rational value) {
    Replace(std::make_unique<SDKMsgTagRatC>(tag, value));
}

void WholePage::Set(int tag, std::string text) {
    Replace(std::make_unique<SDKMsgTagAsciiC>(tag, std::move(text)));
}

std::optional<LONG> WholePage::Take(int tag) {
    // Read before the messages are erased. Without any message this is only the default, and the
    // result is nullopt.
    const LONG value = (*this)[tag];
    const auto isSame = [tag](const SDKMsgPtr& message) { return IsAbout(message, tag); };
    const auto taken = std::erase_if(head, isSame) + std::erase_if(behind, isSame);
    return taken ? std::optional(value) : std::nullopt;
}

void WholePage::TakeOver(int tag, WholePage& other) {
    for (auto* messages : {&other.head, &other.behind}) {
        for (SDKMsgPtr& message : *messages) {
            if (!IsAbout(message, tag)) continue;
            Take(tag);
            head.push_back(std::move(message));
            // The move leaves a null pointer in the other page's list, which IsAbout would
            // dereference later. Erasing it ends the loop, too, as the iterators no longer hold.
            std::erase(*messages, nullptr);
            return;
        }
    }
}

PageImage WholePage::TakeImage(std::size_t alignment) {
    const auto& page = *this;
    // The pieces leave the page, which has no data until SetImage. Three samples of 8 bits make 24
    // bits for each pixel.
    return JoinPieces(std::exchange(data, {}), page[tag::ImageWidth], page[tag::ImageLength],
                      page[tag::SamplesPerPixel] * page[tag::BitsPerSample], alignment);
}

void WholePage::SetImage(PageImage image) {
    Set(tag::ImageWidth, image.width);
    Set(tag::ImageLength, image.lines);
    // 24 bits become three samples of 8, anything else a single sample: 8 bits give 1 and 8, 1 bit
    // gives 1 and 1.
    Set(tag::SamplesPerPixel, image.bits == 24 ? 3 : 1);
    Set(tag::BitsPerSample, std::min(image.bits, 8));
    if (!IsRaw()) Set(tag::Compression, 1);
    data.clear();
    // An image without lines leaves data empty, which makes it a page without data.
    if (image.lines > 0) data.push_back(std::move(image.data));
}

// ---- All pages

void WholePageStage::OnPageStart() {
    page_ = {};
    isOpen_ = true;
    delivered_ = 0;
}

void WholePageStage::OnTag(SDKMsgPtr tag) {
    // Between pages there is nothing to hold back, so the message goes on at once.
    if (!isOpen_) return Put(std::move(tag));
    (page_.data.empty() ? page_.head : page_.behind).push_back(std::move(tag));
}

void WholePageStage::OnPageEnd() {
    isOpen_ = false;
    // Copied before Process, which becomes the owner of the page and may destroy its messages.
    std::vector<SDKMsgPtr> ofSheet = CopyOfSheet(page_);
    const bool hasMark = page_[tag::JobSeparatorDetected] != 0;
    Process(std::exchange(page_, {}));
    // Process has delivered something, so the sheet's attributes and the mark were its own to pass
    // on.
    if (delivered_ > 0) return;
    beginsJob_ |= hasMark;
    for (SDKMsgPtr& message : ofSheet) Put(std::move(message));
    Put(std::make_unique<SDKMsgPageLeftOutC>());
}

void WholePageStage::OnPageDropped() {
    isOpen_ = false;
    page_.data.clear();
    // Sent straight through PutPage: without data, without a window done, and not counted in
    // delivered_.
    PutPage(std::exchange(page_, {}));
}

void WholePageStage::OnScanEnd() {
    if (std::exchange(beginsJob_, false))
        Put(std::make_unique<SDKMsgTagLongC>(tag::JobSeparatorDetected,
                                             1));  // its pages come in the next scan
}

void WholePageStage::PutPage(WholePage page) {
    if (std::exchange(beginsJob_, false)) page.Set(tag::JobSeparatorDetected, 1);
    Put(std::make_unique<SDKMsgWindowStartC>(1));
    for (SDKMsgPtr& message : page.head) Put(std::move(message));
    for (auto& piece : page.data) Put(std::move(piece));
    for (SDKMsgPtr& message : page.behind) Put(std::move(message));
}

void WholePageStage::Deliver(WholePage page) {
    // Only the second and later pages made from one need the message in front. The count starts
    // again in OnPageStart, so in OnScanEnd it is still that of the last page.
    if (delivered_++ > 0) Put(std::make_unique<SDKMsgNextPageC>());
    PutPage(std::move(page));
    Put(std::make_unique<SDKMsgWindowDoneC>());
}
