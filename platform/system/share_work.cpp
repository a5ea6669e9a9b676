/*
 * Runs the numbered parts of a job on a crew of lasting threads, with the caller as one of them.
 * Each takes the next number under one lock, runs that part without it and counts it done; the
 * caller leaves once all are counted.
 */
#include "platform/system/share_work.h"

#include <condition_variable>
#include <exception>
#include <mutex>
#include <system_error>
#include <thread>
#include <vector>

#include "platform/system/lasting.h"

namespace {

// Lives on the caller's stack, so Do may not return, even after a failure, before all parts are
// done.
struct Job {
    const std::function<void(std::size_t)>& part;
    const std::size_t count;
    std::size_t begun = 0;
    std::size_t done = 0;
    std::exception_ptr failure{};
};

class Crew {
  public:
    void Do(Job& job) {
        std::unique_lock lock(lock_);
        if (!isHired_) Hire();
        jobs_.push_back(&job);
        isWork_.notify_all();
        while (job.begun < job.count) DoPart(job, lock);
        isDone_.wait(lock, [&] { return job.done == job.count; });
        if (job.failure) std::rethrow_exception(job.failure);
    }

  private:
    // Who asks for the work lends a hand, so it gets done even without any of them.
    void Hire() {
        // Set before the attempt: when threads can't be had, it isn't tried again.
        isHired_ = true;
        try {
            for (unsigned core = 1; core < std::thread::hardware_concurrency(); ++core)
                std::thread([this] { Work(); }).detach();
        } catch (const std::system_error&) {
        }
    }

    void Work() {
        std::unique_lock lock(lock_);
        for (;;) {
            isWork_.wait(lock, [&] { return !jobs_.empty(); });
            DoPart(*jobs_.front(), lock);
        }
    }

    void DoPart(Job& job, std::unique_lock<std::mutex>& lock) {
        const std::size_t number = job.begun++;
        // Taken off as its last part begins, so whoever finds a job in jobs_ finds a part too. Of
        // three parts, that is number 2.
        if (job.begun == job.count) std::erase(jobs_, &job);
        lock.unlock();
        std::exception_ptr failure;
        try {
            job.part(number);
        } catch (...) {
            failure = std::current_exception();
        }
        lock.lock();
        // The other parts still run; of several failures the latest is kept.
        if (failure) job.failure = failure;
        if (++job.done == job.count) isDone_.notify_all();
    }

    std::mutex lock_;  // everything below, and the jobs
    std::condition_variable isWork_, isDone_;
    std::vector<Job*> jobs_;  // with parts that nobody has begun
    bool isHired_ = false;
};

}  // namespace

void ShareWork(std::size_t count, const std::function<void(std::size_t number)>& part) {
    static Lasting<Crew> crew;
    if (count == 0) return;
    if (count == 1) return part(0);
    Job job{part, count};
    crew->Do(job);
}
