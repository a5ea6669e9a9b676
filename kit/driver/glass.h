// For scanners with a glass that is smaller than the feeder's way: of a page that is too long for it, it shows the beginning.
// Their GetAreaMaximum says how much.
#pragma once

#include "kit/settings/setting_owner.h"

namespace rules {
// For the area's two extents. Who has all that the glass shows means all of the page, wherever that comes from next.
template <Axis axis>
void StoreExtent(SDKTagBaseC& tag, int element, SDKRatC inches);
}  // namespace rules
