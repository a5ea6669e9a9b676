// A window beside the application from which an operator drives the scanner. The maker has one for each driver; where it
// isn't installed, scans go on without.
#pragma once

#include "kit/scan/scan_thread.h"

namespace brisca {

class ScanPanel {
  public:
    enum class State { Ready, Scanning, Waiting };  // for the operator
    struct Buttons {
        bool start = false, stop = false, newBatch = false;
    };

    virtual ~ScanPanel() = default;

    // For scans too, which run on threads of their own.
    virtual bool IsOpen() const = 0;
    virtual void Tell(State state) = 0;
    virtual Buttons TakeButtons() = 0;  // those that were pressed since

    // Until a button is pressed, or `isOver` holds; then none was. Throws error::Cancelled as soon as the scan is.
    template <typename Condition>
    Buttons WaitForButton(const ScanThread& scan, Condition isOver) {
        constexpr int breath = 100;  // milliseconds
        Tell(State::Waiting);
        for (;; scan.Pause(breath)) {
            const Buttons pressed = TakeButtons();
            if (pressed.start || pressed.stop || isOver()) return pressed;
        }
    }
};

}  // namespace brisca
