#pragma once

#include <optional>
#include <string>

#include "platform/types.h"

namespace installer {

std::optional<std::string> AskForFolder(HWND owner, const std::string& title);  // nothing: cancelled

}  // namespace installer
