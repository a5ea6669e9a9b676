// The way from what a product has on the machine to what it is to have.
#pragma once

#include "installer/setup/packages/transaction.h"

namespace installer {

// Completes the product's new entry in the list, and the sources by the texts that it makes itself. What
// other products have too stays.
Changes PlanChanges(const InstalledProduct& old, InstalledProduct& product, const Contents& wanted,
                    ContentSources& sources, bool isRemoval);

}  // namespace installer
