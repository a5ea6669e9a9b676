// Works out what a scanner model can do from the driver's capability table.
#pragma once

#include <functional>

#include "kit/settings/capabilities.h"
#include "kit/settings/capability_table.h"

// `hasFeeder` tells from the model's feeder word whether a feeder is there: some come off.
Capabilities ReadCapabilities(const SDKKeyTableC& table, const std::function<bool(unsigned word)>& hasFeeder);

// Only the paper: another model may be looked at before it is chosen.
void ReadPageSizes(const SDKKeyTableC& table, Capabilities& capabilities);

// Whether dialogs with short lists offer an image type.
bool IsModeAllowed(int code);
