// A setup that goes on after the computer has been restarted.
#pragma once

#include <string>

#include "installer/script/engine.h"

namespace installer {

// Root has no desktop of his own at whose start this could happen: false.
bool StartAtLogOn(const Engine& engine, const std::string& program);
void ForgetResume(const Product& product);  // it has happened

}  // namespace installer
