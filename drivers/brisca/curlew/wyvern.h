// Wyvern, the operator panel that the scanners' maker has as a program of its own: his paneldll.dll speaks for it. Any function
// may be missing there, and then its step is left out. (The panel that comes with the driver is brisca::MakerPanel.)
//
//     wyvern_.Register(program);            // the application's
//     wyvern_.Attach("SCSI 3");             // the scanner's place
//     wyvern_.Tell(Wyvern::Scanning);
#pragma once

#include <string>

#include "drivers/brisca/scan_panel.h"
#include "platform/system/optional_library.h"

class Wyvern {
  public:
    enum Status { Idle, Scanning, Waiting };  // the driver's
    enum class Look { Passes, Stopped, None };

    static bool IsInstalled();
    ~Wyvern() { Leave(); }

    void Register(const std::string& program);
    void Attach(const std::string& place);  // empty: there is no scanner
    void Leave();

    bool IsThere() const;     // its window is open
    bool CanStart() const;    // ... and the part of it that has the buttons
    bool HasScanner() const;  // it works with it itself
    bool CountsOnly() const;
    void Tell(Status status) const;
    void Await() const;  // shows it, and forgets what was pressed before
    brisca::ScanPanel::Buttons TakeButtons() const;
    Look ShowSheet() const;            // that was scanned last
    std::string FindHelpFile() const;  // empty: it has none

  private:
    enum Pressed { Nothing, Go, Cancel, Busy };
    int Ask(const char* question) const;
    template <typename... Values>
    void Say(const char* what, Values... values) const;
    void ForgetPressed() const;

    OptionalLibrary library_;
    HANDLE registered_ = 0;
};
