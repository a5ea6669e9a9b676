#include "platform/system/command_line.h"

#include <algorithm>

static std::string Describe(WrongOption::Fault fault, const std::string& option, const std::string& value) {
    switch (fault) {
        case WrongOption::LacksValue: return "The option \"" + option + "\" needs a value.";
        case WrongOption::Misfit: return "\"" + value + "\" doesn't fit " + option + ".";
        default: return "There is no option \"" + option + "\".";
    }
}

WrongOption::WrongOption(Fault fault, const std::string& option, const std::string& value)
    : invalid_argument(Describe(fault, option, value)), fault(fault), option(option) {}

void ReadCommandLine(const std::vector<std::string>& arguments, std::span<const CommandOption> options) {
    for (auto argument = arguments.begin(); argument != arguments.end(); ++argument) {
        const std::string& given = *argument;
        const bool isWord = !given.starts_with("--");
        const auto option = std::ranges::find(options, isWord ? "" : given, &CommandOption::name);
        if (option == options.end()) throw WrongOption(WrongOption::Unknown, given);
        if (option->hasValue && !isWord && ++argument == arguments.end())
            throw WrongOption(WrongOption::LacksValue, given);
        if (!option->take(*argument))
            throw WrongOption(isWord ? WrongOption::Unknown : WrongOption::Misfit, given, *argument);
    }
}
