// What goes through the queues around the driver's work with its pages, in its log: a line for each message.
//
//     m_qDriver.GetBuffer(-1, 00000000, 00000000) return SDKMsgTagLongC ImageWidth(0x100), 1236
//     m_qScan.PutBuffer(new SDKMsgDataC Size = 65280
#include "drivers/brisca/plover/driver.h"
#include "kit/scan/queue.h"

using brisca::Log;

namespace {

std::string Describe(PloverDriverC& driver, const SDKMsgC& message) {
    const auto setting = [&](int tag) { return FillIn("%s(%#x)", {driver.NameInLog(tag), tag}); };
    if (const auto* start = As<SDKMsgWindowStartC>(message))
        return FillIn("SDKMsgWindowStartC bStarted = %s", {start->window ? "TRUE" : "FALSE"});
    if (const auto* number = As<SDKMsgTagLongC>(message))
        return FillIn("SDKMsgTagLongC %s, %d", {setting(number->tag), number->value});
    if (const auto* ratio = As<SDKMsgTagRatC>(message))
        return FillIn("SDKMsgTagRatC %s, %d/%d",
                      {setting(ratio->tag), ratio->value.numerator, ratio->value.denominator});
    if (const auto* text = As<SDKMsgTagAsciiC>(message))
        return FillIn("SDKMsgTagAsciiC %s, \"%s\"", {setting(text->tag), text->text});
    if (const auto* data = As<SDKMsgDataC>(message)) return FillIn("SDKMsgDataC Size = %d", {data->Count()});
    if (const auto* error = As<SDKMsgErrorC>(message)) return FillIn("SDKMsgErrorC %d", {error->code});
    switch (message.GetType()) {
        case SDK_MSG_WINDOW_DONE: return "SDKMsgWindowDoneC";
        case SDK_MSG_SCAN_DONE: return "SDKMsgScanDoneC";
        case SDK_MSG_BARDATAREADY: return "SDKMsgBardataReadyC";
        case SDK_MSG_NEXTPAGE: return "SDKMsgNextPageC";
        default: return "Unknown";
    }
}

class LoggedQueue final : public SDKQueueC {
  public:
    LoggedQueue(PloverDriverC& driver, SDKQueueC& queue, const char* name)
        : driver_(driver), queue_(queue), name_(name) {}

    void Put(SDKMsgPtr message) override {
        Log("%s.PutBuffer(new %s", {name_, Describe(driver_, *message)});
        queue_.Put(std::move(message));
    }
    SDKMsgPtr Get(int milliseconds) override {
        SDKMsgPtr message = queue_.Get(milliseconds);
        Log("%s.GetBuffer(%d, 00000000, 00000000) return %s",
            {name_, milliseconds, message ? Describe(driver_, *message) : "nothing"});
        return message;
    }

  private:
    PloverDriverC& driver_;
    SDKQueueC& queue_;
    const char* const name_;
};

class LoggedStage final : public PageStage {
  public:
    LoggedStage(PloverDriverC& driver, std::unique_ptr<PageStage> stage)
        : driver_(driver), stage_(std::move(stage)) {}

    void Run(SDKQueueC& input, SDKQueueC& output) override {
        LoggedQueue scanned(driver_, input, "m_qDriver"), finished(driver_, output, "m_qScan");
        stage_->Run(scanned, finished);
    }

  private:
    PloverDriverC& driver_;
    const std::unique_ptr<PageStage> stage_;
};

}  // namespace

std::unique_ptr<PageStage> PloverDriverC::WithLoggedQueues(std::unique_ptr<PageStage> stage) {
    return std::make_unique<LoggedStage>(*this, std::move(stage));
}

// What both sides want of the scanner, taken together.
void PloverDriverC::LogHeaviestImage() {
    if (!brisca::IsLogging()) return;
    const bool hasBack = Scan().IsDuplex();
    const Area area = hasBack ? GetBothAreas() : GetArea(1);
    const auto dots = [&](int units) { return TagLong{units} * GetResolution() / brisca::unitsPerInch; };
    const auto most = [&](const char* name, const char* ofBack) {
        return std::max(GetTagLong(name), hasBack ? GetTagLong(ofBack) : 0);
    };
    const std::pair<const char*, TagLong> values[] = {
        {"lXpos", dots(area.left)},
        {"lYpos", dots(area.top)},
        {"lWidth", dots(area.width)},
        {"lHeight", dots(area.length)},
        {"lBps", GetTagLong(tag::BitsPerSample)},
        {"lSpp", GetTagLong(tag::SamplesPerPixel)},
        {"lXResolution", GetResolution()},
        {"lYResolution", GetResolution()},
        {"lDropOut", most("DropOutFront", "DropOutBack")},
        {"lColorEmphasis", most("ColorEmphasisFront", "ColorEmphasisBack")},
    };
    Log("GetHeavistImageMulti returns");
    for (const auto& [name, value] : values) Log("lpHeavyImage->%s = %d", {name, value});
}
