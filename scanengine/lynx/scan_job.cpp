// A page from the scanner into memory.
#include <algorithm>
#include <cctype>
#include <cstdlib>

#include "platform/system/debug.h"
#include "platform/system/text.h"
#include "scanengine/lynx/message_loop.h"
#include "scanengine/lynx/session.h"

namespace {

constexpr int micrTextTag = 0x6C7;

// Some scanners offer a compression that they don't keep.
bool CompressionIsReliable(const std::string& scanner) {
    return !EqualNoCase(std::string_view(scanner).substr(0, 7), "VERONIX");
}

constexpr int messagesPerRound = 10;

// Asked while a driver waits, for its lamp or for paper; it has no other way to hear of the application.
class Patience {
  public:
    explicit Patience(const std::function<bool()>& isDropped) { asked = &isDropped; }
    ~Patience() { asked = nullptr; }
    Patience(const Patience&) = delete;
    Patience& operator=(const Patience&) = delete;

    static int Yield() {
        if (!asked) return 0;
        DispatchWaitingMessages(messagesPerRound);
        return (*asked)() ? error::Cancelled : 0;
    }

  private:
    static inline thread_local const std::function<bool()>* asked = nullptr;
};

// Takes what the driver delivers into memory, from the moment when it is asked for a page.
class Collector {
  public:
    explicit Collector(const ModuleRecord& driver) : driver_(driver) {}
    ~Collector() { driver_.Send(message::SetOutput); }
    Collector(const Collector&) = delete;
    Collector& operator=(const Collector&) = delete;

    ResultWord Begin(const PageImage& page) {
        ResultWord result = module_.Open("QELMOSKA");
        if (result >= 0) result = LW1_LinkModule(&module_.record, 0, LPARAM{page.Handle()});
        const auto output = reinterpret_cast<WPARAM>(&module_.record);
        return result < 0 ? result : driver_.Send(message::SetOutput, output);
    }

  private:
    const ModuleRecord& driver_;
    OpenModule module_;
};

}  // namespace

// A batch feeds sheets while earlier ones are still being written, and begins without what an older one has
// left. A single page pulls in no sheet that nobody has asked for; its back may be the next one, unless another source has been
// chosen since, or there was none.
void CScanSession::BeginScan(bool isSinglePage) {
    const auto lastType = std::exchange(scanType_, GetTag(tag::ScanType));
    if (!isSinglePage || !hasStack_ || lastType != scanType_) {
        hasStack_ = false;
        Abandon();
    }
    // Set again, 0 would stop the feeder: the next sheet's turn comes when this one's back is left out.
    if (GetTag(tag::ScanAhead) != !isSinglePage) SetTag(tag::ScanAhead, !isSinglePage);
    driver_.record.Send(message::SetLong, tag::YieldProcedure, reinterpret_cast<LPARAM>(&Patience::Yield));
    SetCompression();
}

// A stack that breaks off has sheets that have to go in again; glass and files haven't.
bool CScanSession::TakesSheets() const {
    return scanType_ != scan_type::Flatbed &&
           (GetTag(tag::Feeder).value_or(feeder::code::Feeder) & feeder::code::Feeder) &&
           scannerName_ != "SPARROW";
}

void CScanSession::StopFeeding() {
    SetTag(tag::ScanAhead, 0);
}

// The scanner's own compression is used where it has one for this kind of page.
void CScanSession::SetCompression() {
    const bool isBitonal = GetTag(tag::SamplesPerPixel) == 1 && GetTag(tag::BitsPerSample) == 1;
    const LONG wanted = isBitonal ? compression::Group4 : compression::Jpeg;
    const bool isOffered =
        CompressionIsReliable(scannerName_) && std::ranges::count(GetChoices(tag::Compression), wanted) > 0;
    if (isOffered && wanted == compression::Jpeg) OutputDebugString("Using JPEG hard comp");
    CheckResult(SetTag(tag::Compression, isOffered ? wanted : compression::None), "Compression");
}

bool CScanSession::ScanJob(PageImage& page, const std::string& fileName, bool& more,
                           const PageWishes& wishes) {
    more = false;
    struct NotedSheet {
        const PageImage& page;
        LONG& sheet;
        ~NotedSheet() { sheet = std::abs(page.Tag(tag::Sheet)); }
    } const noted{page, sheet_};
    const Patience patience(wishes.isDropped);
    Collector collector(driver_.record);
    CheckResult(collector.Begin(page), fileName);
    for (;;) {
        hasStack_ = DetectPaper(more);
        if (!hasStack_ || !wishes.isWanted()) return false;
        driver_.record.Send(message::SetText, tag::PageFile, fileName.c_str());
        const ResultWord result = RunPipe(wishes.isDropped);
        if (ErrorNumber(result) == error::NoPage) return false;
        if (ErrorNumber(result) != error::ScanStopped) {
            CheckResult(result, scannerName_);
            return true;
        }
        page.Clear();  // a separator, say: it is left out, and the scan goes on
    }
}

// Asks the scanner, where it can tell, before anything moves. The glass gives whatever lies there, once: when it is chosen, or
// when nothing is and no stack has come from the feeder.
bool CScanSession::DetectPaper(bool& more) {
    if (scannerName_ == "TORVABIC") return true;
    OutputDebugString("Before ScanParam");
    const LONG feeder = GetTag(tag::Feeder).value_or(feeder::code::Feeder);
    OutputDebugString("After ScanParam");
    more = !(scanType_ == scan_type::Flatbed ||
             (scanType_ == scan_type::Automatic && !(feeder & feeder::code::Feeder)));
    if (!(feeder & feeder::code::TellsPaper)) return true;
    LONG answer = FeederNotAsked;
    CheckResult(driver_.record.Send(message::NextPage, 1, &answer), scannerName_);
    if (answer == PageWaiting) return true;
    if (scanType_ == scan_type::Automatic && (feeder & feeder::code::Flatbed) && !hasStack_) more = false;
    return !more;
}

ResultWord CScanSession::RunPipe(const std::function<bool()>& isDropped) {
    constexpr UINT roundSize = 0x8000;
    HANDLE run = 0;
    OutputDebugString("Before Start");
    ResultWord result = QelRunStart(&driver_.record, &run);
    if (result != 0) return result;
    OutputDebugString("After Start");
    BYTE buffer[roundSize];
    while (result >= 0 && !isDropped()) {
        result = QelRunRound(run, buffer, roundSize);
        DispatchWaitingMessages(messagesPerRound);
    }
    OutputDebugString("After While Loop");
    const ResultWord ended = QelRunEnd(run);
    OutputDebugString("After Done");
    if (ErrorNumber(result) == error::EndOfData) return ended;
    return result < 0 ? result : MakeResult(error::Cancelled, 0);
}

MicrLine CScanSession::GetMicrLine() const {
    const std::string text = GetTagText(micrTextTag, 100);
    const bool beginsWithMark = !text.empty() && !std::isdigit(static_cast<unsigned char>(text.front()));
    return {text, isE13b_.value_or(beginsWithMark)};  // CMC-7 has its marks behind the numbers
}
