#include "drivers/wendrel/driver.h"

WendrelDriverC::WendrelDriverC(const FamilyTables& tables)
    : tables_(tables), model_(tables.device.models.front()), device_(tables.device) {
    AddTags(tables.settings);
}

// Old applications ask it, and need no answer.
ResultWord WendrelDriverC::MessageProc(UINT message, WPARAM param1, LPARAM param2) {
    constexpr UINT forgottenQuestion = 1606;
    return message == forgottenQuestion ? 0 : SDKDriverBaseC::MessageProc(message, param1, param2);
}

// ---- Settings files have room for something of the driver's own

void WendrelDriverC::SaveSettings(const SDKTagBaseC::Writer& write) {
    SDKDriverBaseC::SaveSettings(write);
    write("CustomData", "MyCustomData");
}
