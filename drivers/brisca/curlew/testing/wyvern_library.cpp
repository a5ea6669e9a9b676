// The maker's paneldll.dll, as far as a driver sees it: it notes what it is told, and its operator presses Go.
#include <atomic>
#include <string>

#include "platform/system/module.h"
#include "platform/window/window.h"

namespace {

// Each call that is noted adds an entry ending in a semicolon. Nothing clears the text, so it
// tells of everything since the library was loaded, in order.
std::string told;
HWND window;
int pressed, waits;
std::atomic<int> counts;

HANDLE RegisterDriver() {
    told += "register;";
    WNDCLASS panel{};
    panel.lpfnWndProc = DefWindowProc;
    panel.lpszClassName = "WyvernPanel";
    RegisterClass(&panel);
    window = CreateWindowEx(0, "WyvernPanel", "WYVERNPANELDIALOG", WS_POPUP, 0, 0, 10, 10, 0, 0, 0, nullptr);
    // The number comes back in the notes: a driver that passes its handle on properly leaves "42
    // scsi 0-3;" for adapter 0 and target 3.
    return 42;
}
void UnregisterDriver(HANDLE) {
    told += "unregister;";
    DestroyWindow(window);
}
void SendScsiIdToPanel(HANDLE panel, int adapter, int target) {
    told += std::to_string(panel) + " scsi " + std::to_string(adapter) + "-" + std::to_string(target) + ";";
}
// Status 2 starts the wait for the operator, and sending it again starts the wait anew.
void SendDriverStatus(HANDLE, int status, int) {
    told += std::to_string(status) + ";";
    if (status == 2) waits = 12;
}
void SetPanelStatusInfo(int status) {
    pressed = status;
}
// After status 2, eleven calls return the former status and the twelfth returns 1, as if Go were
// pressed. That stays until SetPanelStatusInfo sets something else.
int GetPanelStatusInfo() {
    if (waits > 0 && --waits == 0) pressed = 1;
    return pressed;
}
int GetCountOnlyStatus() {
    return counts;
}
void CountOnly(int isOn) {
    counts = isOn;
}
void GetDriverHelpPath(char* path) {
    std::string("C:\\Wyvern.HLP").copy(path, 20);
}
// The pointer holds until the next noted call, which may move the text.
const char* Told() {
    return told.c_str();
}

}  // namespace

ExportTable ModuleExports() {
    return {
        {"RegisterDriver", RegisterDriver},         {"UnregisterDriver", UnregisterDriver},
        {"SendScsiIdToPanel", SendScsiIdToPanel},   {"SendDriverStatus", SendDriverStatus},
        {"SetPanelStatusInfo", SetPanelStatusInfo}, {"GetPanelStatusInfo", GetPanelStatusInfo},
        {"GetCountOnlyStatus", GetCountOnlyStatus}, {"CountOnly", CountOnly},
        {"GetDriverHelpPath", GetDriverHelpPath},   {"Told", Told},
    };
}
