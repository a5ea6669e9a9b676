// The application's side of a scan: takes the pages out that the scan thread delivers.
//
// The runtime asks for pages in this order:
//
//     NextPage        is there another page?
//     StartScan       the page begins
//     WaitPageData    its attributes have arrived, bytes are coming
//     ReadData        ... until -4522 says that the page is complete
//     AbandonPage, FinishDocument
//
// Pages may be read ahead, so the scan thread runs on between them.
//
// Each of these calls may wait for the scanner, and the application's yield procedure may end each wait: by a negative
// answer, or by stopping the scan itself. Between two pages the scan ends with the wait. In the middle of a page the
// application may read on, or leave the page, which ends the scan, too. Whoever stops it, on whatever thread and between
// whichever of these calls: the page ends with error::Cancelled, or the question for the next one.
//
// A stack of sheets may be one scan that reads ahead, or one for each sheet. It ends when there is no page any more, or when
// the application has had enough.
#pragma once

#include <array>
#include <optional>
#include <span>
#include <utility>

#include "kit/device/stack_claim.h"
#include "kit/scan/messages.h"
#include "kit/settings/setting.h"
#include "runtime/protocol.h"

class SDKDriverBaseC;

class PageReader {
  public:
    explicit PageReader(SDKDriverBaseC& driver) : driver_(driver) {}

    enum class Ask { FirstPage, NextPage };  // for a page, or whether there is another one

    // Waits until a page begins, and starts the scanner when it isn't running.
    void StartScan(Ask ask);
    NextPageAnswer NextPage(int mode);
    void WaitPageData();
    ResultWord ReadData(std::span<BYTE> buffer);  // the count of bytes read

    void AbandonPage();     // stops the scan, unless all of the page has been read
    void FinishDocument();  // the page has been read: goes on to the next one, or to the end of the scan
    void Flush();           // stops the scan: the application has had enough
    void ClaimScanner();    // until the next Flush
    bool BeginsAnew() { return std::exchange(beginsAnew_, false); }  // once behind a Flush
    // Or may have: a scan isn't over for the application.
    bool HasPages() const { return state_ != State::Idle; }
    bool HasPage() const { return state_ == State::PageOpen || state_ == State::DataPending; }

    // While one lives, this thread's questions and reports are about the side of the page at hand, whichever one the application
    // has selected for its settings.
    class Side {
      public:
        explicit Side(const PageReader& pages);

      private:
        std::optional<KeyValue> window_;
    };
    void ForgetSide() { side_.reset(); }
    // How many pages of this scan got lost when it was stopped. Counts anew from here.
    int TakeLostPages() { return std::exchange(lostPages_, 0); }

    // The time of the runtime's last message, which tells whether a "no page" is still news.
    void NoteMessage(DWORD time) { lastMessage_ = time; }
    void ForgetNoPage();

    // Page counters as the scanner last reported them: 1770, 1771, 1772.
    const std::array<LONG, 3>& GetCounters() const { return counters_; }

  private:
    enum class State { Idle, Scanning, PageOpen, DataPending };

    struct Search {
        Ask ask;
        bool hasBegun = false;  // a scan, on the way
        bool leftOut = false;   // a page that nobody wants
    };

    void BeginScan(Search& search);
    void StartThread(Ask ask);
    bool SearchOn(Search& search);
    bool SearchBehindScan(const Search& search);
    bool MayLookAgain(const SDKMsgErrorC& error, const Search& search) const;
    bool HasPaper();
    bool MayFeedNext() const;
    void NoteNoPage();
    [[noreturn]] void ReportNoPage();
    bool AsksForPaper(TagLong source);

    SDKMsgPtr Wait();
    SDKMsgPtr Next();
    ResultWord Tell(UINT message, WPARAM param1, LPARAM param2);
    void ResetWindow();
    bool HasMore(bool hasSome = false);
    std::size_t CopyData(std::span<BYTE> buffer);
    void EndPage();
    void EndScan();
    void StopScan();
    void ReleaseUnlessFed();
    void EndStack();
    void LeavePage(int code);
    [[noreturn]] void FailUnexpected(SDKMsgPtr message);
    [[noreturn]] void FailReading(int code);
    bool NoPageIsNews() const;
    DWORD NoPageTimeout() const;  // milliseconds

    bool Apply(const SDKMsgC& message);
    ResultWord Apply(const SDKMsgTagLongC& message);
    ResultWord Apply(const SDKMsgTagRatC& message);
    ResultWord Apply(const SDKMsgTagAsciiC& message);
    ResultWord SendColorMap();
    void Store(const SDKMsgTagLongC& message);
    void Count(const SDKMsgTagLongC& message);
    void CountUnread(const SDKMsgTagLongC& message);

    SDKDriverBaseC& driver_;
    State state_ = State::Idle;
    bool hasStack_ = false;
    bool hasSheet_ = false;        // of the feeder's
    bool isBrokenOff_ = false;     // the last scan, by a Flush
    bool beginsAnew_ = false;
    std::optional<TagLong> side_;  // of the page at hand, as "Window" has it
    StackClaim claim_;
    SDKMsgPtr current_;     // data or an error, being handed out
    std::size_t used_ = 0;  // bytes of it
    int endedScans_ = 0;
    int lostPages_ = 0;
    DWORD lastMessage_ = 0;
    DWORD lastNoPage_ = 0;
    std::array<LONG, 3> counters_{};
};
