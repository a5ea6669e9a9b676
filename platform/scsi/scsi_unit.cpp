/*
 * Lets one command at a time through to a scanner's Run, and while a ScannerSearch lives, answers
 * repeated inquiries from memory. Execute takes the lock and picks the path: an inquiry during a
 * search goes to AnswerSearch, the rest straight to Run. The global counters tell each unit
 * whether a search is on and whether its remembered answers belong to the latest one.
 */
#include "platform/scsi/scsi_unit.h"

#include <algorithm>
#include <atomic>
#include <condition_variable>
#include <functional>
#include <thread>

#include "platform/scsi/aspi.h"

namespace {

constexpr std::uint8_t inquiryCode = 0x12;

std::atomic<int> searches = 0;  // that live
std::atomic<unsigned> latestSearch = 0;

// Asked to stop when its time is up, a command leaves the scanner alone. The kernel's time-out might reset it.
class StopAfter {
  public:
    StopAfter(std::chrono::milliseconds longest, const std::stop_token& earlier)
        : earlier_(earlier, [this] { stop_.request_stop(); }), clock_([=, this](const std::stop_token& done) {
              std::mutex alone;
              std::unique_lock lock(alone);
              std::condition_variable_any().wait_for(lock, done, longest, [] { return false; });
              if (!done.stop_requested()) stop_.request_stop();
          }) {}
    std::stop_token Token() const { return stop_.get_token(); }

  private:
    // The order of these members matters: the callback and the clock both use stop_, so it is made
    // before them and destroyed after them. The clock goes first; its destructor ends the wait and
    // joins, without asking for a stop.
    std::stop_source stop_;
    const std::stop_callback<std::function<void()>> earlier_;
    const std::jthread clock_;
};

}  // namespace

ScannerSearch::ScannerSearch() {
    // Counted first, so that a unit that sees a search alive sees its new number too.
    ++latestSearch;
    ++searches;
}
ScannerSearch::~ScannerSearch() {
    --searches;
}

ScsiResult ScsiUnit::Execute(const ScsiCommand& command) {
    const std::lock_guard lock(busy_);
    const bool isInquiry = !command.bytes.empty() && command.bytes[0] == inquiryCode;
    return searches > 0 && isInquiry ? AnswerSearch(command) : Run(command);
}

void ScsiUnit::Rest() {
    const std::lock_guard lock(busy_);
    LetGo();
}

ScsiResult ScsiUnit::AnswerSearch(const ScsiCommand& inquiry) {
    constexpr std::chrono::milliseconds longest(300);
    if (search_ != latestSearch) answers_.clear();
    search_ = latestSearch;
    // An abort answers every later inquiry of this search, whatever its bytes. Other answers need
    // the same command and room for their data: 36 kept bytes don't go into a buffer of 20.
    const auto isKnown = [&](const Answer& answer) {
        return answer.result.aborted || (answer.data.size() <= inquiry.data.size() &&
                                         std::ranges::equal(answer.command, inquiry.bytes));
    };
    auto answer = std::ranges::find_if(answers_, isKnown);
    if (answer == answers_.end()) {
        const StopAfter limit(longest, inquiry.stop);
        ScsiCommand brief = inquiry;
        brief.stop = limit.Token();
        const ScsiResult result = Run(brief);
        const auto data = inquiry.data.first(result.aborted ? 0 : result.transferred);
        answers_.push_back({.command = {inquiry.bytes.begin(), inquiry.bytes.end()},
                            .data = {data.begin(), data.end()},
                            .result = result});
        answer = std::prev(answers_.end());
    }
    std::ranges::copy(answer->data, inquiry.data.begin());
    return answer->result;
}

bool ScsiUnit::IsThere() {
    constexpr std::array<std::uint8_t, 6> inquiry{inquiryCode, 0, 0, 0, 36, 0};
    std::array<std::uint8_t, 36> answer{};
    const ScsiResult result = Execute({.bytes = inquiry,
                                       .transfer = ScsiTransfer::FromScanner,
                                       .data = answer,
                                       .timeout = std::chrono::seconds(1)});
    return result.adapterStatus != aspi::SelectionTimeout;
}
