// A batch begins: the scanner is woken up, hears what to scan and how, warms its lamps and starts its transport.
#include "drivers/ostrel/dunlin/driver.h"

using namespace dunlin;

void DunlinDriverC::DevStartBatch() {
    TellFault();
    WaitUntilReady();
    ClearScanner();
    if (Prints()) SetClock();
    SendColourTables();
    CheckIdentity();
    SendConfiguration();
    SendWindows();
    StartScanner();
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
    BeginJob(IsOn("TransportStartStop"));  // else somebody presses the scanner's key
}
