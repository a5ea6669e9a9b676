// Data that don't come with the setup program.
#pragma once

#include <string>

#include "installer/script/engine.h"

namespace installer {

// What the statement needs from the web or the setup's media is there afterwards, or a ScriptError says why
// not.
void ProvideWebMedia(Engine& engine, const std::string& blockFolder);

// Asks for the folder of the original setup until `file` is in it or in its folder "data". Empty: cancelled.
std::string LocateSources(Engine& engine, const std::string& file);

}  // namespace installer
