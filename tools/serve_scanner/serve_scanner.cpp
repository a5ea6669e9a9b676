// The far end of a link to a shared scanner (platform/scsi/scanner_link.h). ssh starts it when a program at another computer
// wants one, and it ends with the link. It hands out what this user shares, and nothing else.
#include <unistd.h>

#include <algorithm>
#include <condition_variable>
#include <cstdio>
#include <deque>
#include <mutex>
#include <thread>
#include <utility>
#include <vector>

#include "platform/scsi/aspi.h"
#include "platform/scsi/scanner_link.h"
#include "platform/scsi/sg_unit.h"
#include "platform/scsi/shared_scanners.h"
#include "platform/system/descriptor.h"
#include "platform/system/lasting.h"
#include "platform/system/paths.h"
#include "platform/system/sync.h"
#include "platform/system/time.h"

using namespace scannerlink;

namespace {

struct Request {
    Question question;
    std::vector<std::uint8_t> data;  // that came with it
    // Copies of a stop_source share one state: the Inbox keeps a copy to stop by, and Handle
    // passes this one's token to the device.
    std::stop_source stop;
};

// Reads on while a command runs: Stop is for that one.
class Inbox {
  public:
    // The reader may wait for ever, and ends with the program.
    Inbox() {
        // The detached thread goes on using this object, so an Inbox must not be destroyed while
        // the program runs. Server::Run therefore keeps it in a static.
        std::thread([this] { Run(); }).detach();
    }

    // Nothing: none has come for so long, or none will (HasEnded).
    std::optional<Request> Next(std::chrono::seconds patience) {
        std::unique_lock lock(lock_);
        changed_.wait_for(lock, patience, [this] { return hasEnded_ || !waiting_.empty(); });
        // The queue is looked at before the end: a question that came just before the link closed
        // is still handed out and answered.
        if (waiting_.empty()) return {};
        Request request = std::move(waiting_.front());
        waiting_.pop_front();
        // Run may be waiting for this place to become free.
        changed_.notify_all();
        return request;
    }
    bool HasEnded() {
        const std::lock_guard lock(lock_);
        return hasEnded_ && waiting_.empty();
    }

  private:
    void Run() {
        // Until a first question has come there is nothing to stop, and a Stop then has no effect.
        std::stop_source latest(std::nostopstate);
        while (auto request = Read()) {
            // A Stop isn't queued and gets no answer. It is dealt with on this thread, because the
            // other one is busy inside the command that should end.
            if (request->question.ask == Ask::Stop) {
                latest.request_stop();
                continue;
            }
            latest = request->stop;
            std::unique_lock lock(lock_);
            // No more than one request waits. The reader pauses here until Next has taken it, so a
            // sender that is too fast can't fill the memory with data.
            changed_.wait(lock, [this] { return waiting_.empty(); });
            waiting_.push_back(std::move(*request));
            changed_.notify_all();
        }
        // With the link gone nobody will read the answer, so a command that still runs is asked to
        // end as if a Stop had come.
        latest.request_stop();
        const std::lock_guard lock(lock_);
        hasEnded_ = true;
        changed_.notify_all();
    }

    static std::optional<Request> Read() {
        // Nothing comes back at the end of the input, for a question that Unpack refuses and for
        // data cut short. All of them end the link, since nobody could tell where the next
        // question begins.
        QuestionBytes bytes;
        if (!ReadAll(STDIN_FILENO, bytes)) return {};
        const auto question = Unpack(bytes);
        if (!question) return {};
        Request request{.question = *question, .data = {}, .stop = {}};
        // Data follows only a question that sends some. Otherwise dataLength is the room for what
        // the answer brings.
        request.data.resize(question->SendsData() ? question->dataLength : 0);
        return ReadAll(STDIN_FILENO, request.data) ? std::optional(std::move(request)) : std::nullopt;
    }

    std::mutex lock_;
    std::condition_variable changed_;
    std::deque<Request> waiting_;
    bool hasEnded_ = false;
};

// The scanner for as long as nobody else may have it.
class TakenScanner {
  public:
    // When this throws, the destructor doesn't run, but the members made so far are destroyed, so
    // the file's lock is released.
    explicit TakenScanner(SharedScanner& shared) {
        constexpr int patience = 1000;  // milliseconds, for the end of somebody else's scan
        const std::string file = SharedFolder() + "\\" + shared.name + "\\qelnets.ini";
        lock_ = Descriptor(open(LinuxPath(file).c_str(), O_RDONLY | O_CLOEXEC));
        if (lock_ < 0) throw Verdict::NotShared;
        if (!LockWholeFile(lock_, patience)) throw Verdict::Taken;
        // Finding no device isn't an error: the name stays locked, Device() gives null, and Handle
        // answers with a selection timeout.
        if (const auto scanner = FindSharedScanner(shared)) device_ = scanner->device;
        if (device_) hold_ = device_->Hold();
        // Failing to get a hold means "taken" only while the scanner is there. One that has just
        // vanished is left to the commands to report.
        if (device_ && !hold_ && device_->IsThere()) throw Verdict::Taken;
    }
    ~TakenScanner() {
        // The hold goes before Rest, and the file's lock goes last: lock_ is declared first, and
        // members are destroyed in reverse order.
        hold_.reset();
        if (device_) device_->Rest();
    }
    TakenScanner(const TakenScanner&) = delete;
    TakenScanner& operator=(const TakenScanner&) = delete;

    ScsiUnit* Device() const { return device_.get(); }

  private:
    Descriptor lock_;
    std::shared_ptr<ScsiUnit> device_;  // null: it is switched off
    std::shared_ptr<const void> hold_;
};

class Server {
  public:
    explicit Server(Descriptor output) : output_(std::move(output)), bytes_(answerSize + mostData) {}

    void Run() {
        // The greeting goes out before any question is read, so the other end can tell at once
        // whether it has reached this program.
        if (!WriteAll(output_, std::as_bytes(std::span(greeting)))) return;
        static Lasting<Inbox> inbox;
        while (!inbox->HasEnded()) {
            auto request = inbox->Next(idle_);
            // After idle_ without a question the scanner is free for others, but name_ stays, so
            // the next question takes it again without a new Open.
            if (!request || request->question.ask == Ask::Rest)
                taken_.reset();
            else if (!Reply(*request))
                return;
        }
    }

  private:
    static constexpr std::size_t answerSize = std::tuple_size_v<AnswerBytes>;

    std::span<std::uint8_t> Data(const Request& request) {
        // What the scanner delivers is written right behind the place of the answer, so Reply can
        // send both in one piece. It relies on dataLength being no more than mostData.
        return std::span(bytes_).subspan(answerSize, request.question.dataLength);
    }

    bool Reply(Request& request) {
        Answer answer;
        try {
            answer.result = Handle(request);
        } catch (Verdict verdict) {
            // A refusal is an answer like any other, and the link goes on after it.
            answer = {.verdict = verdict, .result = {.targetStatus = aspi::ReservationConflict}};
        }
        std::ranges::copy(Pack(answer), bytes_.begin());
        // For a question that sent data, `transferred` counts what the scanner took, so no bytes
        // follow the answer.
        const std::size_t data = request.question.SendsData() ? 0 : answer.result.transferred;
        return WriteAll(output_, std::as_bytes(std::span(bytes_).first(answerSize + data)));
    }

    ScsiResult Handle(Request& request) {
        const Question& question = request.question;
        if (question.ask == Ask::List) return List(Data(request));
        if (question.ask == Ask::Open) name_.assign(request.data.begin(), request.data.end());
        // Open takes a scanner anew even if one is held; other questions do so only after it was
        // given up. Before the first Open name_ is empty, and such a question ends as NotShared.
        if (!taken_ || question.ask == Ask::Open) Take();
        ScsiUnit* const device = taken_->Device();
        if (question.ask == Ask::Open) return {};
        if (!device) {
            taken_.reset();  // it may be switched on meanwhile
            return {.adapterStatus = aspi::SelectionTimeout};
        }

        const Patience patience{.timeout = std::chrono::milliseconds(question.timeout),
                                .stop = request.stop.get_token()};
        switch (question.ask) {
            case Ask::Read: {
                const auto count = device->ReadRaw(Data(request), patience);
                // A verdict of its own, so that the other end can tell it from a read of zero
                // bytes.
                if (!count) throw Verdict::Nothing;
                return {.transferred = *count};
            }
            case Ask::Write: return {.transferred = device->WriteRaw(request.data, patience)};
            case Ask::Reset: return device->Reset(), ScsiResult{};
            case Ask::Look:
                if (device->IsThere()) return {};
                return {.adapterStatus = aspi::SelectionTimeout};
            default: return Execute(*device, request, patience);
        }
    }

    ScsiResult List(std::span<std::uint8_t> place) const {
        std::string text;
        for (SharedScanner& scanner : SharedScannersIn(SharedFolder())) {
            FindSharedScanner(scanner);
            text += scanner.Line();
        }
        // A list that is too long for the room offered is refused whole, rather than cut off in
        // the middle of a line.
        if (text.size() > place.size()) throw Verdict::NotShared;
        std::ranges::copy(text, place.begin());
        return {.transferred = text.size()};
    }

    void Take() {
        // Given up first, so that a name that isn't shared leaves nothing taken, and later
        // questions don't reach the scanner that was open before.
        taken_.reset();
        for (SharedScanner& scanner : SharedScannersIn(SharedFolder()))
            if (scanner.name == name_) {
                // At least a second: with 0, Next would come back at once and Run would go round
                // without pause, giving up the scanner each time.
                idle_ = std::chrono::seconds(std::max(scanner.timeout, 1));
                taken_.emplace(scanner);
                return;
            }
        throw Verdict::NotShared;
    }

    // Drivers wait for a busy scanner only where it stands.
    ScsiResult Execute(ScsiUnit& device, Request& request, const Patience& patience) {
        constexpr DWORD usual = 5000, pause = 100;  // milliseconds
        const Question& question = request.question;
        const bool sends = question.SendsData();
        const ScsiCommand command{.bytes = std::span(question.command).first(question.commandLength),
                                  .transfer = question.transfer,
                                  .data = sends ? std::span(request.data) : Data(request),
                                  .timeout = patience.timeout,
                                  .stop = patience.stop};
        // A busy scanner is asked again every 100 ms, within the question's own timeout or, if
        // that is 0, for 5 seconds. What it says last is handed on, even if that is still Busy.
        // Each try uses the same place for data, so nothing is left over from the one before.
        for (const Deadline limit(question.timeout ? question.timeout : usual);; Sleep(pause)) {
            const ScsiResult result = device.Execute(command);
            if (result.targetStatus != aspi::Busy || patience.stop.stop_requested() || limit.Passed())
                return result;
        }
    }

    const Descriptor output_;
    std::vector<std::uint8_t> bytes_;  // an answer and its data
    std::string name_;
    std::chrono::seconds idle_{60};
    std::optional<TakenScanner> taken_;
};

}  // namespace

int main() {
    ClaimScannersAlone();
    // The copy must be made first: after the dup2 below, the descriptor of standard output no
    // longer leads to the link.
    Descriptor output(dup(STDOUT_FILENO));
    dup2(STDERR_FILENO, STDOUT_FILENO);  // what else speaks there mustn't get into the link
    Server(std::move(output)).Run();
    return 0;
}
