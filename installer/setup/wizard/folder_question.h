/*
 * Declares the question for a folder, which may start at a suggested one.
 */
#pragma once

#include <optional>
#include <string>

#include "platform/types.h"

namespace installer {

std::optional<std::string> AskForFolder(HWND owner, const std::string& title,
                                        const std::string& start = "");  // nothing: cancelled

}  // namespace installer
