// What tools/check_driver asks of a driver: each gives them all by its export SDKCheckFunc.
#pragma once

#include <map>
#include <string>
#include <vector>

class SDKDriverBaseC;
struct ControlState;

struct DriverChecks {
    using FindFaults = void(SDKDriverBaseC& driver, std::vector<std::string>& faults);

    FindFaults* findFaults;         // in the table of settings (settings/table_faults.h)
    FindFaults* findControlFaults;  // in the open dialog
    // What the settings in its dialogs can offer (dialogs/choice_texts.h).
    void (*listChoices)(SDKDriverBaseC& driver, std::vector<std::string>& texts);
    // Its dialogs in use (dialogs/control_states.h).
    void (*listControls)(SDKDriverBaseC& driver, std::vector<ControlState>& controls);
    void (*listSettings)(SDKDriverBaseC& driver, std::map<std::string, std::string>& settings, bool onlyKept);
};

const DriverChecks& SDKCheckFunc();
