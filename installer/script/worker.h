// Long work on a thread of its own while the wizard stays alive, and what both sides tell each other.
#pragma once

#include <atomic>
#include <cstdint>
#include <functional>
#include <mutex>
#include <optional>
#include <stop_token>
#include <string>

namespace installer {

class Wizard;

// How far the present work is, and whether the user wants it to end. For all threads.
class Progress {
  public:
    struct Values {
        std::string text;
        std::int64_t position = 0;
        std::int64_t minimum = 0;
        std::int64_t maximum = 100;
    };

    // The text "$IGNORE$" keeps the last one, "$VEXO$" keeps everything; position -1 keeps the position.
    void SetProgressValues(const std::string& text, std::int64_t position, std::int64_t minimum = 0,
                           std::int64_t maximum = 100);
    Values Get() const;

    void SetCancelFlag(bool cancel);
    bool IsCancelled() const;
    // While the user is asked whether to cancel, work that can still be undone waits for the answer, or for the end of
    // the process.
    bool SetAsking(bool asks);  // false: there is nothing to be asked any more
    void WaitForAnswer() const;
    // From here on the work can't be undone, unless the user has cancelled before: false then.
    bool BeginLastSteps();
    void EndLastSteps();
    // The process is asked to end: all that can be cancelled is, until its end.
    static inline std::atomic<bool> isInterrupted = false;

  private:
    mutable std::mutex lock_;
    Values values_;
    bool cancelled_ = false;
    std::atomic<bool> asks_ = false;
    bool isFinal_ = false;
};

// A cancel holds until the next page. What tidies up behind it has to run to its end.
enum class WorkEnds { OnCancel, ByItself };

// Runs `work` while the wizard handles its messages and shows the progress. When the user cancels work that
// ends on it, its stop token says so; it has to end soon then. What it throws comes out here.
void RunWorker(Wizard& wizard, Progress& progress, WorkEnds ends,
               const std::function<void(std::stop_token)>& work);

// The same for work with a result:
//
//     const Texts files = RunWorkerFor<Texts>(wizard, progress, [&](auto stop) { return Find(stop); });
template <typename Result, typename Work>
Result RunWorkerFor(Wizard& wizard, Progress& progress, const Work& work,
                    WorkEnds ends = WorkEnds::OnCancel) {
    std::optional<Result> result;
    RunWorker(wizard, progress, ends, [&](std::stop_token stop) { result.emplace(work(stop)); });
    return std::move(*result);
}

}  // namespace installer
