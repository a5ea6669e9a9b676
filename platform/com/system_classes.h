// Classes that the system brings along, without module or registration. For platform/com alone.
#pragma once

#include "platform/com/server.h"

const ComServer& SystemClasses();
