// Which proxy an interface has. For platform/com alone.
#pragma once

#include "platform/com/proxy.h"

// One of the system's own, an offered one, or that of the module which the registry names; null when there is
// none.
decltype(ProxyClass::create) FindProxyClass(REFIID id);
