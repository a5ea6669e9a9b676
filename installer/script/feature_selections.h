// The file in which the next run of the installer finds what the user chose: components, folders, and the
// variables that the script keeps.
#pragma once

#include <string>

#include "installer/script/engine.h"

namespace installer {

// With `updateOnly` an existing file keeps everything but the variables.
bool SaveFeatureSelections(const Engine& engine, const std::string& file, bool updateOnly, bool withoutPath);

// With `merge` only the choices for components that there are now count, and sizes stay as they are.
void LoadFeatureSelections(Engine& engine, const std::string& file, bool merge, bool discardSizes);

}  // namespace installer
