#include "drivers/wendrel/bittern/bittern.h"

using namespace wendrel;

void BitternDriverC::ReadCounter() {
    if (Device().IsNoDevice()) return;  // the last ones are as good as any
    GetCounterData counter;
    Device().SendCmdReadBlock(GetCounterCDB(), counter);
    GetTagByName("ImprinterWhichCounter").SetLong(0, counter.CounterDispOnLCD == 1);
    GetTagByName("ImprinterStart").SetLong(0, counter.UserCounter);
    GetTagByName("ImprinterStep").SetLong(0, counter.UserCounterExtender);
}

void BitternDriverC::WriteCounter() {
    SetCounterData counter;
    counter.UserCounter = static_cast<std::uint32_t>(GetTagLong("ImprinterStart"));
    counter.UserCounterExtender = static_cast<std::uint32_t>(GetTagLong("ImprinterStep"));
    counter.CounterDispOnLCD = GetTagLong("ImprinterWhichCounter") == 1;
    Device().SendCmdWriteBlock(SetCounterCDB(), counter);
}
