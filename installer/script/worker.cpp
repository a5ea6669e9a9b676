/*
 * Runs long work on a second thread while the calling thread keeps the wizard alive; both share
 * one Progress object behind a lock. RunWorker polls that object and turns a cancel into a stop
 * request, which the work has to look at by itself. A question to the user and the last steps
 * exclude each other: SetAsking is refused from a successful BeginLastSteps until EndLastSteps.
 */
#include "installer/script/worker.h"

#include <chrono>
#include <future>
#include <thread>

#include "installer/script/host.h"

namespace installer {

void Progress::SetProgressValues(const std::string& text, std::int64_t position, std::int64_t minimum,
                                 std::int64_t maximum) {
    const std::lock_guard guard(lock_);
    if (text == "$VEXO$") return;
    if (text != "$IGNORE$") values_.text = text;
    if (position == -1) return;
    values_.position = position;
    values_.minimum = minimum;
    values_.maximum = maximum;
}

Progress::Values Progress::Get() const {
    const std::lock_guard guard(lock_);
    return values_;
}

void Progress::SetCancelFlag(bool cancel) {
    const std::lock_guard guard(lock_);
    cancelled_ = cancel;
}
bool Progress::IsCancelled() const {
    const std::lock_guard guard(lock_);
    return cancelled_ || isInterrupted;
}

bool Progress::SetAsking(bool asks) {
    const std::lock_guard guard(lock_);
    if (!isFinal_) asks_ = asks;
    return !isFinal_;
}
void Progress::WaitForAnswer() const {
    while (asks_ && !isInterrupted) std::this_thread::sleep_for(std::chrono::milliseconds(10));
}

bool Progress::BeginLastSteps() {
    for (;;) {
        WaitForAnswer();
        const std::lock_guard guard(lock_);
        // A question may have begun between the end of the wait and taking the lock; then it waits
        // again. Deciding under the lock keeps SetAsking from slipping in between.
        if (asks_ && !isInterrupted) continue;
        isFinal_ = !cancelled_ && !isInterrupted;
        return isFinal_;
    }
}
void Progress::EndLastSteps() {
    const std::lock_guard guard(lock_);
    isFinal_ = false;
}

void RunWorker(Wizard& wizard, Progress& progress, WorkEnds ends,
               const std::function<void(std::stop_token)>& work) {
    // Declared before the thread, because the jthread joins in its destructor: the promise has to
    // outlive it, even when the wizard throws in the loop below.
    std::promise<void> ended;
    std::future<void> end = ended.get_future();
    std::jthread thread([&](std::stop_token stop) {
        try {
            work(stop);
            ended.set_value();
        } catch (...) {
            ended.set_exception(std::current_exception());
        }
    });
    // Short enough for a wizard that answers at once.
    while (end.wait_for(std::chrono::milliseconds(10)) != std::future_status::ready) {
        if (ends == WorkEnds::OnCancel && progress.IsCancelled()) thread.request_stop();
        wizard.ShowProgress();
        wizard.HandleMessages();
    }
    end.get();
}

}  // namespace installer
