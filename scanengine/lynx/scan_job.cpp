// The way of a page: driver, converters, file writer.
#include <algorithm>

#include "platform/system/debug.h"
#include "platform/system/text.h"
#include "scanengine/lynx/message_loop.h"
#include "scanengine/lynx/session.h"

namespace {

constexpr char writerName[] = "QELFPACK";
constexpr LONG writerPages = 0x30000;  // each page makes its file anew
constexpr LONG writerFormat = 0x10002;
constexpr int micrTextTag = 0x6C7;

enum Compression : LONG { NoCompression = 1, Group4 = 4, Jpeg = 6 };

// Some scanners offer what they don't keep.
bool CompressionIsReliable(const std::string& scanner) {
    return !EqualNoCase(std::string_view(scanner).substr(0, 7), "VERONIX");
}

}  // namespace

// A batch feeds sheets while earlier ones are still being written, and begins without what an older one has
// left. A single page pulls in no sheet that nobody has asked for; its back may be the next one.
void CScanSession::BeginScan(bool isSinglePage) {
    if (!isSinglePage) driver_.record.Send(message::Flush);
    SetTag(tag::ScanAhead, !isSinglePage);
    pipeFormat_.reset();
}

void CScanSession::StopFeeding() {
    SetTag(tag::ScanAhead, 0);
}

// --- The pipe ---

// The scanner's own compression is used where it has one for this kind of page.
bool CScanSession::UseHardwareCompression(bool isBitonal) {
    const LONG wanted = isBitonal ? Group4 : Jpeg;
    const bool isOffered =
        CompressionIsReliable(scannerName_) && std::ranges::count(GetChoices(tag::Compression), wanted) > 0;
    CheckResult(SetTag(tag::Compression, isOffered ? wanted : NoCompression), "Compression");
    return isOffered;
}

std::vector<const char*> CScanSession::ChooseConverters(const PixelFormat& format) {
    const auto& [samples, bits] = format;
    const bool isBitonal = bits == 1 && samples == 1;
    const bool isGrey = (bits == 4 || bits == 8) && samples == 1;
    const bool isColor = bits == 8 && samples == 3;
    if (UseHardwareCompression(isBitonal) || writesRawPages_) return {};
    if (isBitonal) return {"RAS2RUN", "RUN2G4"};
    if (isGrey) return {"QELINV", "RAS2JPG"};
    if (isColor) return {"BGR2RGB", "RAS2JPG"};
    OutputDebugString("Using raw compression");
    return {};
}

void CScanSession::BuildPipe() {
    const PixelFormat format{GetTag(tag::SamplesPerPixel), GetTag(tag::BitsPerSample)};
    if (pipeFormat_ == format) return;
    pipeFormat_.reset();
    std::vector<const char*> names = ChooseConverters(format);
    names.push_back(writerName);
    OpenModule* last = &driver_;
    for (const char* name : names) {
        OpenModule& next = converters_[name];
        if (!next.record.procedure) CheckResult(next.Open(name), name);
        CheckResult(last->LinkTo(&next.record), name);
        last = &next;
    }
    pipeFormat_ = format;
}

// --- One page ---

bool CScanSession::ScanJob(const std::string& fileName, bool& more) {
    BuildPipe();
    if (!DetectPaper(more)) return false;
    const ModuleRecord& writer = converters_[writerName].record;
    writer.Send(message::SetLong, tag::WriterPages, LPARAM{writerPages});
    writer.Send(message::SetLong, tag::WriterFormat, LPARAM{writerFormat});
    driver_.record.Send(message::SetText, tag::PageFile, fileName.c_str());
    const ResultWord result = RunPipe();
    if (ErrorNumber(result) == error::NoPage) return false;
    CheckResult(result, fileName);
    return true;
}

// Asks the scanner, where it can tell, before anything moves. A flatbed scans whatever lies there, once.
bool CScanSession::DetectPaper(bool& more) {
    constexpr LONG hasFeeder = 1, tellsPaper = 0x10000;
    if (scannerName_ == "TORVABIC") return true;
    const LONG source = GetPaperSource(), feeder = GetTag(tag::Feeder).value_or(hasFeeder);
    const bool isFlatbed = source == Flatbed || (source == Automatic && !(feeder & hasFeeder));
    more = !isFlatbed;
    if (!(feeder & tellsPaper)) return true;
    LONG answer = FeederNotAsked;
    CheckResult(driver_.record.Send(message::NextPage, 1, &answer), scannerName_);
    return answer == PageWaiting || isFlatbed;
}

ResultWord CScanSession::RunPipe() {
    constexpr UINT roundSize = 8192;
    constexpr int messagesPerRound = 10;
    HANDLE run = 0;
    ResultWord result = QelRunStart(&driver_.record, &run);
    if (result != 0) return result;
    BYTE buffer[roundSize];
    while (result >= 0 && !isClosing_) {
        result = QelRunRound(run, buffer, roundSize);
        DispatchWaitingMessages(messagesPerRound);
    }
    const ResultWord ended = QelRunEnd(run);
    if (ErrorNumber(result) == error::EndOfData) return ended;
    return result < 0 ? result : MakeResult(error::Cancelled, 0);
}

MicrLine CScanSession::GetMicrLine() const {
    return {GetTagText(micrTextTag, 100), isE13b_};
}
