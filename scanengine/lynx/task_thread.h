// A thread in an apartment of its own that runs what others give it, one task after the other. Between tasks
// and while a task turns the message loop it also serves its windows, its objects and questions.
#pragma once

#include <functional>
#include <memory>
#include <thread>

class TaskThread {
  public:
    using Task = std::function<void()>;

    TaskThread();
    // Lets it finish what it has been given. But a thread that is just calling the caller can't be waited
    // for: it ends by itself, right after that call.
    ~TaskThread();
    TaskThread(const TaskThread&) = delete;
    TaskThread& operator=(const TaskThread&) = delete;

    void Post(Task task);
    void PostNext(Task task);  // before all others

    // These wait, and throw what the task has thrown. The caller serves calls from other threads meanwhile.
    void Do(const Task& task) { Await(task, InTurn, KeepMessages); }
    void DoTurningMessages(const Task& task) {  // its windows stay alive too
        Await(task, InTurn, TurnMessages);
    }
    template <typename Question>
    auto Ask(const Question& question) {  // runs in between
        std::invoke_result_t<Question> answer{};
        Await([&] { answer = question(); }, InBetween, KeepMessages);
        return answer;
    }

  private:
    enum Order { InTurn, InBetween };
    enum Waiting { KeepMessages, TurnMessages };
    struct Work;

    void Await(const Task& task, Order order, Waiting waiting);

    const std::shared_ptr<Work> work_;
    std::thread thread_;
};
