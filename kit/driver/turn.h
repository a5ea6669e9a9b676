// One thread at a time works in a driver. Who waits in there, for the scanner, for the application or for its user, lets the
// others in:
//
//     const Turn::Hold alone(turn);
//     ...
//     {
//         const Turn::Pause others(turn);
//         WaitForTheScanner();
//     }
//
// A thread may take the turn again in the same calls; a pause lets go of it as often. Who waits for it serves what other
// threads send to his windows, so that whoever has the turn may send him something.
#pragma once

#include <mutex>
#include <thread>
#include <utility>

#include "platform/types.h"

class Turn {
  public:
    Turn();
    ~Turn();
    Turn(const Turn&) = delete;
    Turn& operator=(const Turn&) = delete;

    void Take();
    bool TryTake();  // false: another thread has it
    void Give();

    class Hold {
      public:
        explicit Hold(Turn& turn) : turn_(turn) { turn_.Take(); }
        ~Hold() { turn_.Give(); }
        Hold(const Hold&) = delete;
        Hold& operator=(const Hold&) = delete;

      private:
        Turn& turn_;
    };

    // Does nothing on a thread that hasn't the turn.
    class Pause {
      public:
        explicit Pause(Turn& turn) : turn_(turn), times_(turn.Leave()) {}
        ~Pause() {
            if (times_) turn_.Return(times_);
        }
        Pause(const Pause&) = delete;
        Pause& operator=(const Pause&) = delete;

      private:
        Turn& turn_;
        const int times_;
    };

  private:
    int Leave();  // how often this thread had taken it
    void Return(int times);
    bool IsMine() const { return times_ == 0 || owner_ == std::this_thread::get_id(); }
    void LetNextIn(std::unique_lock<std::mutex> lock);

    const HANDLE free_;  // an event, for one of those who wait
    std::mutex lock_;    // everything below
    std::thread::id owner_;
    int times_ = 0;
    int waiting_ = 0;
};
