// Errors in words, for people.
#pragma once

#include "kit/driver/driver.h"

// The text of an error with its number: "No page was found in the feeder. (-4401)". `driver` may be null.
std::string SDKFormatErrorText(const SDKDriverBaseC* driver, ResultWord code);
// Tells the user of an error; codes that aren't negative pass silently. Returns the error's number.
int SDKShowError(const SDKDriverBaseC* driver, ResultWord code);
