// A batch begins: the scanner is woken up, hears what to scan and how, warms its lamps and starts its transport.
#include "drivers/dunlin/driver.h"

using namespace dunlin;

void DunlinDriverC::DevStartBatch() {
    jobHasEnded_ = true;
    doubleFeeds_ = 0;
    device_.hasJam = device_.hasDoubleFeed = false;
    WaitUntilReady();
    ClearScanner();
    SendColourTables();
    CheckIdentity();
    SendConfiguration();
    SendWindows();
    StartScanner();
}

// Whatever became of the job before.
void DunlinDriverC::ClearScanner() {
    try {
        items_.Order("GX");
        items_.Order("CB");
    } catch (int) {
    }
}

// Somebody may have connected something else meanwhile.
void DunlinDriverC::CheckIdentity() {
    constexpr int scanner = 6, length = 38;
    InquiryData identity;
    identity.PeripheralDeviceType = 0;
    try {
        device_.SendCmdReadBlock(InquiryCDB(length), identity, length);
    } catch (int) {
    }
    if (identity.PeripheralDeviceType != scanner) throw error::NoConfiguration;
}

void DunlinDriverC::StartScanner() {
    constexpr int patience = 180'000;            // milliseconds
    constexpr int warmsUp = 507, wakesUp = 508;  // texts
    AwaitLamps(patience, {{error::LampsAreCold, warmsUp}, {error::SavesEnergy, wakesUp}},
               [&] { device_.SendCmd(ScanCDB()); });
    jobHasEnded_ = false;
    if (!IsOn("TransportStartStop")) return;  // somebody presses the scanner's key
    try {
        items_.StartTransport();
    } catch (int code) {
        EndJob();
        throw code == error::CommandFailed ? error::NoPage : code;
    }
}

// Once a job. Sheets that are on their way still come.
void DunlinDriverC::EndJob() {
    if (std::exchange(jobHasEnded_, true)) return;
    try {
        items_.Order("GX");
    } catch (int) {
    }
}
