// What the settings in a driver's dialogs can offer, as users read it, whatever is chosen now. check_driver looks for
// texts that nobody has translated.
#pragma once

#include <string>
#include <vector>

#include "kit/driver/driver.h"

std::vector<std::string> ChoiceTexts(SDKDriverBaseC& driver);
