/*
 * Creates the driver object, a new one per call, owned by the caller.
 */
#include "kit/test_driver/driver.h"

std::unique_ptr<SDKDriverBaseC> CreateDriver() {
    return std::make_unique<TestDriverC>();
}
