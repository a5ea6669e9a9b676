#pragma once
#include "drivers/ostrel/driver.h"
#define OSTREL_DIALOG_EXPORTS \
    { "Dummy", 0, nullptr }
