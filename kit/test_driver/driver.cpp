#include "kit/test_driver/driver.h"

#include "kit/entry.h"

std::unique_ptr<SDKDriverBaseC> CreateDriver() {
    return std::make_unique<TestDriverC>();
}
