/*
 * Keeps which scanner is meant, guards it with a mutex named after its address, and turns its
 * status into failures. Connect sends nothing: it checks and stores what TakeOverSetup and later
 * calls work from, so it has to come first. Problems are thrown as numbers, which Call and Look
 * hand back as results.
 */
#include "engines/badger/korvel.h"

#include "platform/system/ini.h"
#include "platform/window/dialog.h"

Korvel scanner;

Korvel::Korvel() {
    Choose(0, 0);
}

void Korvel::Choose(int target, int adapter) {
    device.Choose(adapter, target);
    name_ = "Korvel 7 at " + std::to_string(adapter) + "-" + std::to_string(target);
    // A turn already under way keeps its own reference to the old lock, which is closed only after
    // that turn has released it.
    programs_ = std::make_shared<const Lock>(name_.c_str());
}

void Korvel::Lock::Take() const {
    constexpr DWORD patience = 6000;
    const DWORD end = WaitForSingleObject(mutex_, patience);
    if (end != WAIT_OBJECT_0 && end != WAIT_ABANDONED) throw Failure{korvel::NotReady};
}

void Korvel::Connect(const char* profile, const char* calibrationFile, int target, int adapter) {
    if (!profile || !*profile || !calibrationFile || !*calibrationFile) throw Failure{korvel::CalledWrongly};
    if (session_) throw Failure{korvel::AlreadyOpen};
    Choose(target, adapter);
    profile_ = profile;
    calibrationFile_ = calibrationFile;
}

void Korvel::Identify() {
    const auto end = device.Identify();
    if (end == Transport::Inquiry::Answered) return;
    MessageBox(0, end == Transport::Inquiry::TimedOut ? "SCSI inquiry time-out error" : "SCSI inquiry error",
               "System error", MB_OK | MB_ICONERROR);
    throw Failure{korvel::NoScanner};
}

// A new profile begins with what the scanner is set to, or with the usual values.
void Korvel::TakeOverSetup() {
    setup_ = Acquisition::ReadProfile(profile_.c_str());
    if (!ReadIniKeys("ACQ. SETUP", profile_.c_str()).empty()) return;
    std::array<std::uint8_t, korvel::configurationBytes> record;
    device.Receive(korvel::ReadConfiguration, record, korvel::ReadFailed);
    setup_.TakeConfiguration(record);
    if (!setup_.WriteProfile(profile_.c_str())) throw Failure{korvel::FileProblem};
}

korvel::Status Korvel::CheckStatus() {
    using namespace korvel;
    const Status status = device.ReadStatus();
    // Unless the modes include TellsThickness, a double feed is masked out and raises no failure.
    const int errors =
        setup_.Modes() & configuration::TellsThickness ? status.errors : status.errors & ~DoubleFeed;
    const struct {
        int bits, problem;
    } rows[] = {
        {errors & DoubleFeed, TwoDocuments},          {errors & Jam, PaperIsJammed},
        {errors & PaperLost, DocumentLost},           {errors & ReaderFailed, NoCodeLine},
        {errors & SorterFailed, SorterProblem},       {status.states & CoverOpen, CoverIsOpen},
        {errors & ImprinterFailed, ImprinterProblem},
    };
    // The first row that applies wins: a jam with the cover open is reported as PaperIsJammed.
    for (const auto& [bits, problem] : rows) {
        if (!bits) continue;
        // The record is read and dropped; should that fail, ErrorsFailed is thrown in place of the
        // problem.
        device.ReadErrors();
        throw Failure{problem};
    }
    return status;
}
