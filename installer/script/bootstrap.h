// What is installed already, and what its user chose.
#pragma once

#include "installer/script/engine.h"

namespace installer {

// Decides between a new installation, maintenance and an upgrade, and finds earlier choices.
void Bootstrap(Engine& engine);

}  // namespace installer
