/*
 * Makes the driver object and passes its ownership to the caller.
 */
#include "drivers/jacana/driver.h"

std::unique_ptr<SDKDriverBaseC> CreateDriver() {
    return std::make_unique<JacanaDriverC>();
}
