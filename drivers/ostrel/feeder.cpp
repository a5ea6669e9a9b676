/*
 * Carries a feeding job from clearing the scanner to the last sheet, and keeps count of the
 * sheets. BeginJob has to come before AwaitHeader, which sets the transport going once and then
 * polls until a wanted header, an error or the job's end. Receive then fetches picture bytes,
 * holding the device's command lock. Two flags, one for an ended job and one for a transport still
 * to be started, make starting and ending harmless to repeat.
 */
#include "drivers/ostrel/feeder.h"

#include "kit/module/catch_error.h"
#include "platform/system/time.h"

// Numbers have nine digits: 999999999 is followed by 0.
static std::uint32_t NumberBehind(std::uint32_t number) {
    constexpr std::uint32_t numbers = 1'000'000'000;
    return (number + 1) % numbers;
}

// The first answer may be that it has been switched on, or that it sleeps: it says what it is all the same.
void OstrelFeederC::Inquire(SDKCmdC& identity, std::size_t length) {
    const int report = CatchError([&] { device_.SendCmd(ostrel::TestUnitReadyCDB()); });
    // Only a time-out ends the inquiry here; other reports are dropped.
    if (report == error::TimedOut) throw report;
    device_.SendCmdReadBlock(ostrel::InquiryCDB(length), identity);
}

void OstrelFeederC::SetClock() {
    SYSTEMTIME now;
    GetLocalTime(&now);
    items_.SetClock("LC", now, clockLength_);
}

void OstrelFeederC::ClearScanner() {
    // Marked as ended first, so a later EndJob sends no second stop. Errors are swallowed, but a
    // failing first order skips the second.
    jobHasEnded_ = true;
    CatchError([&] {
        items_.Order("GX");
        items_.Order("CB");
    });
}

void OstrelFeederC::BeginJob(bool startsTransport) {
    jobHasEnded_ = false;
    startsTransport_ = startsTransport;
}

void OstrelFeederC::StartTransport() {
    // The exchange uses up the request even if starting fails, so later headers of the job don't
    // start the transport again.
    if (!std::exchange(startsTransport_, false) || jobHasEnded_) return;
    const auto findsPaper = [&] {
        try {
            items_.StartTransport();
        } catch (int code) {
            // A refused start means no paper yet, which LookForPaper gets as an answer. Other
            // errors end the search.
            if (code != error::CommandFailed) throw;
            return false;
        }
        return true;
    };
    const int failure = CatchError([&] {
        if (!LookForPaper(findsPaper)) throw error::NoPage;
    });
    if (!failure) return;
    EndJob();
    throw failure;
}

void OstrelFeederC::EndJob() {
    // Set before the order goes out, so a stop that fails isn't tried again.
    if (std::exchange(jobHasEnded_, true)) return;
    const TimeoutScope brief(device_, farewellTimeout);
    CatchError([&] { items_.Order("GX"); });
}

void OstrelFeederC::EndOfJob(int code) {
    EndJob();
    throw code;
}

void OstrelFeederC::AwaitHeader(SDKCmdC& header, std::optional<TagLong> timeout,
                                const std::function<bool()>& isWanted) {
    constexpr int pause = 50;          // milliseconds
    constexpr TagLong tolerance = 18;  // seconds
    constexpr DWORD runsOut = 10'000;  // milliseconds, until the transport has
    // A time-out of 15 gives (15 + 18) * 1000 = 33000 milliseconds.
    const Deadline deadline(timeout ? static_cast<DWORD>((*timeout + tolerance) * 1000) : INFINITE);
    std::optional<Deadline> stopped;
    // Cleared only where a sheet starts, so its later pictures still know of the double feed.
    if (Scan().IsSheetStart()) isDoubleFeed_ = false;
    StartTransport();
    for (;;) {
        if (Scan().IsCancelled()) EndOfJob();
        const int code = CatchError([&] { device_.ReadData(ostrel::imageHeaders, header); });
        if (code == 0) {
            if (device_.MissingBytes() >= header.GetLength()) throw error::TransportFailed;
            if (isWanted()) return;
            continue;
        }
        if (code == error::DoubleFeed) {
            isDoubleFeed_ = true;
            OnDoubleFeed();
        } else {
            const bool isOver = deadline.Passed() || (stopped && stopped->Passed());
            // Missing paper ends the job only once a deadline has passed; no more images ends it
            // at once.
            if (code == error::NoMoreImages || (code == error::NoPage && isOver)) EndOfJob();
            if (code != error::NoPage) {
                if (!device_.HasDoneNothing()) CountLostSheet();
                throw code;
            }
        }
        if (Scan().IsStopRequested() && !stopped) {
            EndJob();  // sheets that are on their way still come
            // Set once, so repeated stop requests don't extend the wait.
            stopped.emplace(runsOut);
        }
        Scan().Pause(pause);
    }
}

std::size_t OstrelFeederC::Receive(std::span<std::uint8_t> room, const SDKMsgDataC::Buffer& owner) {
    constexpr int image = 0;
    const std::lock_guard alone(device_.CommandLock());
    bool isEnd = false;
    try {
        device_.SendCmdRead(ostrel::ReadCDB(image, room.size()), room, owner);
    } catch (int code) {
        if (code != error::ShortRead) throw;
        // A short read marks the picture's end, whatever count was expected.
        isEnd = true;
    }
    const std::size_t received = device_.ReceivedOf(room.size());
    bytesLeft_ = isEnd ? 0 : bytesLeft_ - received;
    return received;
}

// It may have its number all the same.
void OstrelFeederC::CountLostSheet() {
    if (Scan().IsSheetStart() && Prints()) CountSheet(Number("ImprinterInitialValue"));
}

void OstrelFeederC::CountSheet(std::uint32_t number) {
    nextSheet_ = NumberBehind(number);
    // Further pictures of the same sheet must not use up another number.
    if (Scan().IsSheetStart()) CountPrinted(number);
}

void OstrelFeederC::CountPrinted(std::uint32_t number) {
    if (Prints()) Numbers().Use(NumberBehind(number));
}
