// A window beside the application from which an operator drives the scanner. The maker has one for each driver; where it
// isn't installed, scans go on without.
#pragma once

namespace brisca {

class ScanPanel {
  public:
    enum class State { Ready, Scanning, Waiting, Busy };  // for the operator; with something else
    struct Buttons {
        bool start = false, stop = false, newBatch = false;
    };

    virtual ~ScanPanel() = default;

    // For scans too, which run on threads of their own.
    virtual bool IsOpen() const = 0;
    virtual void Tell(State state) = 0;
    virtual Buttons TakeButtons() = 0;  // those that were pressed since
};

}  // namespace brisca
