/*
 * Turns a wish for pages into calls to an engine's DLL and hands each page on as rows of pixels.
 * ScanWithEngine builds a Session, whose constructor loads the DLL, starts driver and scanner, and
 * works out the page's parameters once. ScanPage sends these same parameters before each page,
 * reads the pixels into a buffer of its own and passes them to the caller's function. With the
 * feeder, HasPaper is asked before each sheet. A call that fails becomes an exception, worded from
 * the status that the engine reports.
 */
#include "tools/acquire/engine_scan.h"

#include <algorithm>
#include <stdexcept>

#include "engines/engine_api.h"
#include "platform/system/page_memory.h"
#include "platform/system/sync.h"
#include "platform/system/time.h"

namespace {

std::string Words(int status) {
    constexpr std::pair<int, const char*> texts[] = {
        {101, "The scanner isn't ready yet. Please wait a moment."},
        {engine::PaperIsJammed, "The paper is jammed."},
        {engine::CoverIsOpen, "The scanner's cover is open."},
        {engine::FeederIsEmpty, "There is no paper in the scanner."},
        {107, "Several sheets were fed at once. Put the paper in again."},
        {115, "The scanner's lamp is broken."},
        {117, "The scanner can't scan such a page."},
        {119, "The scanner can't scan such a page."},
        {120, "The scan was interrupted. Scan again."},
        {engine::ScannerIsSilent, "The scanner doesn't answer."},
        {127, "There isn't enough memory."},
        {128, "SCSI isn't installed on this computer."},
        {engine::ScannerIsMissing, "There is no scanner for this engine."},
        {130, "There is no scanner for this engine."},
        {engine::ScannerIsTaken, "Another program is using the scanner."},
        {engine::PageIsImpossible, "The scanner can't scan such a page."},
        {154, "The scanner was interrupted. Check its cable, and scan again."},
        {157, "The scanner was interrupted. Check its cable, and scan again."},
        {159, "The scan was interrupted. Scan again."},
        {engine::ScannerIsReserved, "Another program is using the scanner."},
        {163, "The scanner was interrupted. Check its cable, and scan again."},
        {engine::ScannerIsWarmingUp, "The scanner's lamp doesn't warm up."},
        {186, "The disk is full. The backs of the pages have no room there."},
        {250,
         "The scanner was interrupted, or another program is using it. Check its cable, and scan again."},
        {251, "The scanner's lamp is broken."},
    };
    for (const auto& [number, text] : texts)
        if (number == status) return text;
    return "The scanner reports the error " + std::to_string(status) + ".";
}

// Under whose name applications look for it.
std::string FileOf(const std::string& engine) {
    // "tenrec" is the one name that differs from its file and gives "F1872.dll"; "badger" simply
    // gives "badger.dll".
    return (engine == "tenrec" ? "F1872" : engine) + ".dll";
}

class Session {
  public:
    explicit Session(const ScanWish& wish)
        : engine_(FileOf(wish.engine).c_str()), dotsPerInch_(wish.dotsPerInch) {
        if (!engine_) throw std::runtime_error("The engine \"" + wish.engine + "\" isn't installed.");
        Expect(engine_.InitializeDriver());
        // This has a type of its own, so that a caller can tell an unreachable scanner from other
        // trouble. Handlers of std::runtime_error catch it too.
        if (!engine_.InitializeScanner()) throw NoScanner(Words(engine_.Status()));
        EngineAbilityEx ability{};
        Expect(engine_.GetScannerAbilityEx(&ability));
        Choose(wish, ability);
    }
    ~Session() { engine_.TerminateDriver(); }

    bool HasPaper() const {
        BYTE hasPaper = 0;
        Expect(engine_.GetADFStatus(&hasPaper));
        return hasPaper;
    }

    void ScanPage(const TakePage& takePage) {
        WaitForLamp();
        // Bits are rounded up to whole bytes: 2550 pixels of 1 bit take (2550 + 7) / 8 = 319
        // bytes, and of 24 bits 7650.
        const std::size_t line = (std::size_t{page_.PixelNum} * page_.BitsPerPixel + 7) / 8;
        PageBytes pixels(line * page_.LineNum);
        BYTE status = 0;
        // StopScan follows in any case: it lets go of the scanner.
        const bool isRead = engine_.StartScan() &&
                            engine_.ReadScan(&status, pixels.data(), static_cast<DWORD>(pixels.size()));
        // The status is fetched before StopScan is called, so that the message tells why the
        // reading failed and not how the stopping went.
        const int failure = isRead ? 0 : engine_.Status();
        const bool isStopped = engine_.StopScan();
        if (!isRead) throw std::runtime_error(Words(failure));
        Expect(isStopped);
        if (page_.BitsPerPixel == 1) {  // bitmaps have 0 for black
            for (std::uint8_t& bits : pixels) bits = static_cast<std::uint8_t>(~bits);
        }
        // The pointer leads into `pixels`, which goes away when this method returns. Whoever takes
        // the page must be done with it by then.
        takePage({pixels.data(), line, page_.PixelNum, page_.LineNum, page_.BitsPerPixel}, dotsPerInch_);
    }

  private:
    void Expect(BOOL isDone) const {
        if (!isDone) throw std::runtime_error(Words(engine_.Status()));
    }

    // A letter, or what the scanner can take of one.
    void Choose(const ScanWish& wish, const EngineAbilityEx& ability) {
        constexpr WORD feeder = 0x20, duplex = 0x04;
        const bool hasFeeder = ability.paths & feeder;
        if (wish.bothSides && !(ability.paths & duplex))
            throw std::runtime_error("This scanner scans one side of the paper only.");
        if (!wish.fromGlass && !hasFeeder)
            throw std::runtime_error("This scanner has no feeder. Try --glass.");
        // Width and Length count 300ths of an inch. They start with the defaults of
        // EngineScanParam and only ever shrink here, to what the glass or the feeder can take.
        page_.Width = std::min(page_.Width, wish.fromGlass ? ability.glassWidth : ability.feederWidth);
        // With a feeder 2592 wide and a page of 2550, Left is 21. The difference can't be
        // negative, because Width has just been limited.
        if (!wish.fromGlass)  // sheets lie in its middle
            page_.Left = static_cast<WORD>((ability.feederWidth - page_.Width) / 2);
        page_.Length = std::min(page_.Length, wish.fromGlass ? ability.glassLength : ability.feederLength);
        // At 200 dots per inch a Width of 2550 gives 1700 pixels. The division drops fractions.
        page_.PixelNum = static_cast<WORD>(page_.Width * wish.dotsPerInch / 300);
        page_.LineNum = static_cast<WORD>(page_.Length * wish.dotsPerInch / 300);
        page_.ExtScanParam = engine::ext::Calibrates;
        page_.BitsPerPixel = static_cast<BYTE>(wish.bits);
        page_.ScanMode = wish.bits == 24  ? engine::ColourByLine
                         : wish.bits == 8 ? engine::Grey
                                          : engine::LineArt;
        // The glass wins when both sides are wished for as well.
        page_.ScanMethod = wish.fromGlass   ? engine::Glass
                           : wish.bothSides ? engine::BothSides
                                            : engine::Feeder;
    }

    void WaitForLamp() const {
        constexpr DWORD longest = 60'000;  // milliseconds
        // SetScanParameter is what hands page_ to the scanner, so this must come before StartScan.
        // Only a lamp that is warming up is worth another try, twice a second for up to a minute;
        // other errors are thrown at once.
        for (const Deadline deadline(longest); !engine_.SetScanParameter(&page_); Sleep(500)) {
            const int status = engine_.Status();
            if (status != engine::ScannerIsWarmingUp || deadline.Passed())
                throw std::runtime_error(Words(status));
        }
    }

    const Engine engine_;
    const int dotsPerInch_;
    EngineScanParam page_;
};

}  // namespace

void ScanWithEngine(const ScanWish& wish, const TakePage& takePage) {
    Session session(wish);
    if (wish.fromGlass) return session.ScanPage(takePage);
    // A feeder that is empty from the start gives no page and no error.
    while (session.HasPaper()) {
        session.ScanPage(takePage);
        // The back comes as a page of its own, so one look for paper stands for two pages.
        if (wish.bothSides) session.ScanPage(takePage);
    }
}
