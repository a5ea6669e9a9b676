// The question for the language, before the first page.
#pragma once

#include <optional>
#include <string>

#include "installer/script/messages.h"
#include "installer/script/script.h"

namespace installer {

std::optional<std::string> AskForLanguage(const Messages& messages, const Texts& languages,
                                          const std::string& preselected);  // nothing: cancelled

}  // namespace installer
