/*
 * Carries the scanner's user counter to the settings "CounterStart", "CounterStep" and
 * "CounterShown" when the counter dialog opens, and back when it is left with the imprinter on
 * (driver.cpp).
 */
#include "drivers/wendrel/bittern/driver.h"

using namespace wendrel;

void BitternDriverC::ReadCounter() {
    if (Device().IsNoDevice()) return;  // the last ones are as good as any
    GetCounterData counter;
    Device().SendCmdReadBlock(GetCounterCDB(), counter);
    // Only 1 counts as shown; other values clear the setting.
    GetTagByName("CounterShown").SetLong(0, counter.CounterDispOnLCD == 1);
    GetTagByName("CounterStart").SetLong(0, counter.UserCounter);
    GetTagByName("CounterStep").SetLong(0, counter.UserCounterExtender);
}

void BitternDriverC::WriteCounter() {
    SetCounterData counter;
    counter.UserCounter = static_cast<std::uint32_t>(GetTagLong("CounterStart"));
    counter.UserCounterExtender = static_cast<std::uint32_t>(GetTagLong("CounterStep"));
    counter.CounterDispOnLCD = IsOn("CounterShown");
    Device().SendCmdWriteBlock(SetCounterCDB(), counter);
}
