/*
 * Makes the Osprey driver and hands its ownership to the caller.
 */
#include "drivers/wendrel/osprey/driver.h"

std::unique_ptr<SDKDriverBaseC> CreateDriver() {
    return std::make_unique<OspreyDriverC>();
}
