/*
 * Collects each page of a scan in a PageBuffer, processes it when it ends and writes the result
 * into the output queue. Tags either join the page or are held until its data are out; outside a
 * page they pass at once. At the page's end a chain of the engine, or a plain module if there is
 * no chain, pushes it through the optional turner into the queue sink, and codes are looked for
 * after that. The text from GetFilterPipe decides whether the stage exists at all and how the
 * turner is opened.
 */
#include "kit/processing/filter_pipe.h"

#include <algorithm>
#include <optional>
#include <utility>

#include "kit/processing/manager.h"
#include "kit/processing/page_buffer.h"
#include "kit/processing/queue_sink.h"
#include "kit/scan/page_filter.h"
#include "kit/settings/standard_settings.h"
#include "platform/com/error_info.h"
#include "platform/com/objects.h"
#include "runtime/handles.h"

namespace {

constexpr int modeOfDriver = 2;  // of the engine: the driver itself processes the image

void CheckResult(ResultWord result) {
    if (result < 0) throw result;
}

// Lets a module deliver its page.
void RunInto(ModuleRecord& source, const ModuleRecord& output) {
    std::vector<BYTE> buffer(0x8000);
    source.Send(message::SetOutput, reinterpret_cast<WPARAM>(&output));
    const ResultWord result = LW1_RunModule(&source, buffer.data(), static_cast<UINT>(buffer.size()));
    // The output is taken back and the module closed before the result is looked at, so that a
    // failed run leaves neither behind.
    source.Send(message::SetOutput);
    LW1_CloseModule(&source);
    CheckResult(result);
}

void RunPage(HANDLE page, const ModuleRecord& output) {
    OpenModule source;
    CheckResult(source.Open("FROMQELM"));
    CheckResult(LW1_LinkModule(&source.record, 0, static_cast<LPARAM>(page)));
    RunInto(source.record, output);
}

// Turns pages as their orientation asks, on the way to the queue.
class Turner {
  public:
    Turner(const ModuleRecord& output, bool decodes) {
        CheckResult(LW1_OpenPipe(decodes ? "QELROT,1" : "QELROT", &output, &module));
    }
    ~Turner() { LW1_ClosePipe(&module); }
    Turner(const Turner&) = delete;
    Turner& operator=(const Turner&) = delete;

    ModuleRecord module;
};

class PageProcessor final : public PageFilter {
  public:
    PageProcessor(SDKDriverBaseC& driver, SDKQueueC& output, const std::string& modules)
        : use_(driver.GetCapabilities()), sink_(output) {
        // The short name is found in both spellings, so the longer one decides just how the turner
        // opens.
        const auto has = [&](const char* module) { return modules.find(module) != std::string::npos; };
        if (has("QELROT")) turner_.emplace(sink_.Module(), has("QELROT,1"));
        if (driver.IsAnyFilterActive()) MakeChains(driver);
    }

  private:
    void MakeChains(SDKDriverBaseC& driver);

    void OnPageStart() override;
    void OnTag(SDKMsgPtr tag) override;
    void OnData(std::unique_ptr<SDKMsgDataC> data) override;
    void OnPageEnd() override;
    void OnPageBroken() override;
    void OnPageDropped() override;

    void Deliver();
    TurnedPage Delivered() const;

    // Members go in reverse order: the chains and the turner, which writes into the sink, are gone
    // before the sink, and this notice ends last.
    const ProcessingUse use_;
    QueueSink sink_;
    std::optional<Turner> turner_;

    // For the whole scan; null: not wanted
    ComPtr<IFilterChain> filters_;   // for pages in black and white
    ComPtr<IFilterChain> geometry_;  // for others
    ComPtr<IFilterChain> codes_;

    std::optional<PageBuffer> page_;
    bool hasData_ = false;
    std::vector<SDKMsgPtr> held_;  // goes on behind the page's data
};

void PageProcessor::MakeChains(SDKDriverBaseC& driver) {
    const ProcessingSetup setup = GetProcessing(driver);
    try {
        // With deskewing as the one wish, both chains are made, and Deliver picks by the kind of
        // page. With filters alone there is just the first, and grey or colour pages pass
        // unfiltered.
        if (setup.filters || setup.ChangesShape()) filters_ = CIPManager::CreateFilterChain(setup, false);
        if (setup.ChangesShape()) geometry_ = CIPManager::CreateFilterChain(setup, true);
        if (setup.barcodes || setup.patchcodes) codes_ = CIPManager(driver).CreateCodeChain(setup);
    } catch (const ComError&) {
        throw error::FilterFailed;
    }
}

// ---- Collecting a page

void PageProcessor::OnPageStart() {
    page_.emplace();
    hasData_ = false;
}

// Before the data, the page takes the tags it knows. After them it is asked about width and length
// alone, and just for compressed pages: a length of 99 behind raw data is dropped. What the page
// doesn't take is held, so that order among the held tags is kept.
void PageProcessor::OnTag(SDKMsgPtr tag) {
    if (!page_) return Put(std::move(tag));
    const auto* const number = As<SDKMsgTagLongC>(*tag);
    const bool isLateSize =
        hasData_ && number && (number->tag == tag::ImageWidth || number->tag == tag::ImageLength);
    if (isLateSize && page_->GetTag(tag::Compression) <= 1) return;  // raw data tell by themselves
    const bool isTaken = (isLateSize || !hasData_) && page_->Take(*tag);
    if (!isTaken) held_.push_back(std::move(tag));
}

void PageProcessor::OnData(std::unique_ptr<SDKMsgDataC> data) {
    hasData_ = true;
    page_->Add(data->Data());
}

// Nothing of the page is in the queue before OnPageEnd, so forgetting it is enough.
void PageProcessor::OnPageBroken() {
    page_.reset();
    held_.clear();
}

// A separator sheet. The reader learns of it by a page without data.
void PageProcessor::OnPageDropped() {
    page_.reset();
    Put(std::make_unique<SDKMsgWindowStartC>(1));
    Put(std::make_unique<SDKMsgTagLongC>(tag::PageKept, 0));
    for (SDKMsgPtr& message : std::exchange(held_, {})) {
        const auto* const number = As<SDKMsgTagLongC>(*message);
        if (!number || number->tag != tag::JobSeparatorDetected) Put(std::move(message));
    }
    // Held tags of this kind were skipped above, so the reader gets exactly one, behind the
    // others.
    Put(std::make_unique<SDKMsgTagLongC>(tag::JobSeparatorDetected, 1));
}

// ---- Processing it

void PageProcessor::OnPageEnd() {
    if (!hasData_) throw error::General;
    page_->End();
    try {
        Deliver();
    } catch (const ComError&) {
        throw error::General;
    }
    page_.reset();
    // The held tags follow the data, and the base class comes last, so that they still stand
    // before the page's end message.
    for (SDKMsgPtr& message : std::exchange(held_, {})) Put(std::move(message));
    PageFilter::OnPageEnd();
}

// Width and length are those of the collected page, before the turn; PlaceOf reckons from them.
TurnedPage PageProcessor::Delivered() const {
    const LONG compression = page_->GetTag(tag::Compression);
    const bool canTurn = compression <= compression::None || compression == compression::Group4;  // JPEG is left to viewers
    return {.turn = turner_ && canTurn ? TurnOfOrientation(page_->GetTag(tag::Orientation)) : QuarterTurn::None,
            .width = page_->GetTag(tag::ImageWidth),
            .length = page_->GetTag(tag::ImageLength)};
}

void PageProcessor::Deliver() {
    const bool isBitonal = page_->GetTag(tag::SamplesPerPixel) == 1 && page_->GetTag(tag::BitsPerSample) == 1;
    const ComPtr<IFilterChain>& chain = isBitonal ? filters_ : geometry_;
    const ModuleRecord& output = turner_ ? turner_->module : sink_.Module();

    ComPtr<IPageImage> image, processed;
    if (chain || codes_) {
        ComPtr<IPageSource> source;
        Check(CreateObject(pageImage, source), IPageSource::iid);
        Check(source->put_Page(page_->Handle()), IPageSource::iid);
        image = source.As<IPageImage>();
    }
    if (chain) {
        ModuleRecord* module = nullptr;
        Check(chain->Process(image.Get(), processed.Out()), IFilterChain::iid);
        Check(processed->get_Output(&module), IPageImage::iid);
        RunInto(*module, output);
    } else {
        RunPage(page_->Handle(), output);
    }
    if (!codes_) return;
    // Codes are sought on the page as collected, not on the filtered one. Their places therefore
    // need turning by hand, and the reports go to the sink directly, past the turner.
    Check(codes_->Process(image.Get(), processed.Out()), IFilterChain::iid);
    CIPManager::ReportCodes(*processed, Delivered(), sink_.Module());
}

bool IsTurned(SDKDriverBaseC& driver) {
    const Capabilities& can = driver.GetCapabilities();
    return can.hostRotation != 0 && !can.deviceRotation && GetFeedOrientation(driver) != 1;
}

}  // namespace

void FilterPipe::Run(SDKQueueC& input, SDKQueueC& output) {
    std::optional<ApartmentScope> apartment;
    // The processor below is a temporary, so its chains are released before the apartment is left.
    if (driver_.IsAnyFilterActive()) apartment.emplace(COINIT_MULTITHREADED);
    PageProcessor(driver_, output, modules_).Run(input, output);
}

// ---- The driver's side

std::string SDKDriverBaseC::GetFilterPipe() {
    SDKTagBaseC* compression = FindTag(tag::Compression);
    const bool turns = IsTurned(*this), isCompressed = compression && compression->ChosenLong() == compression::Group4;
    const std::string turn = !turns ? "" : isCompressed ? "QELROT" : "QELROT,1";
    // PageProcessor looks for QELROT alone in this text, but an empty one means no stage. A raw
    // page that is only turned gives "QELROT,1"; a Group 4 page that is only filtered gives
    // "G42RUN|RUN2RAS|QELIP".
    if (!IsAnyFilterActive()) return turn;
    if (GetCapabilities().barcodeEngine == modeOfDriver) return turns ? "fake pipe|" + turn : "fake pipe";
    if (turns) return "QELROT,1|QELIP";
    return isCompressed ? "G42RUN|RUN2RAS|QELIP" : "QELIP";
}

std::unique_ptr<PageStage> SDKDriverBaseC::MakeFilters() {
    std::string modules = GetFilterPipe();
    return modules.empty() ? nullptr : std::make_unique<FilterPipe>(*this, std::move(modules));
}

// Sends a finished page past all filters. The closing messages follow on success alone; after a
// failure the caller has the code and the queue gets no end.
int SDKDriverBaseC::RunStoredImage(HANDLE page, SDKQueueC& output) {
    if (!page) return error::NoPage;
    try {
        const QueueSink sink(output);
        RunPage(page, sink.Module());
    } catch (int code) {
        return code;
    }
    output.Put(std::make_unique<SDKMsgWindowDoneC>());
    output.Put(std::make_unique<SDKMsgNextPageC>());
    output.Put(std::make_unique<SDKMsgScanDoneC>());
    return 0;
}
