#include "installer/setup/program/command_line.h"

#include <algorithm>

namespace installer {

namespace {

struct ValuedOption {
    const char* mark;
    std::string CommandLine::*value;
};
// A slash goes before a dash.
constexpr ValuedOption valuedOptions[] = {
    {"/g=", &CommandLine::groupPolicyPath}, {"/m=", &CommandLine::selfExtractor},
    {"/l=", &CommandLine::logFile},         {"-l=", &CommandLine::logFile},
    {"/p=", &CommandLine::mediaFolder},     {"-p=", &CommandLine::mediaFolder},
};

bool IsSwitch(const std::string& argument, std::initializer_list<std::string_view> names) {
    if (argument.empty() || (argument[0] != '/' && argument[0] != '-')) return false;
    for (const std::string_view name : names)
        if (EqualNoCase(std::string_view(argument).substr(1), name)) return true;
    return false;
}

// Small letters, but for paths of this machine, which tell them from capitals.
std::string OptionValue(const std::string& argument) {
    const std::string value = argument.substr(3);
    const bool isForeign = value.find('\\') != value.npos || value.find(':') == 1;
    return isForeign ? ToLower(value) : value;
}

}  // namespace

CommandLine ParseCommandLine(const Texts& arguments) {
    CommandLine line;
    for (const std::string& argument : arguments) {
        const bool silences = IsSwitch(argument, {"s", "qn"});
        const bool updates = IsSwitch(argument, {"update", "updatesetup"});
        line.silent |= silences;
        line.updates |= updates;
        const std::size_t sign = argument.find('=');
        const bool isOption = argument.starts_with('/') || argument.starts_with('-');
        const bool isVariable = !isOption && sign != argument.npos;
        if (isVariable)
            line.variables.emplace_back(ToUpper(argument.substr(0, sign)), argument.substr(sign + 1));
        const bool hasValue = std::ranges::any_of(valuedOptions, [&](const ValuedOption& option) {
            return EqualNoCase(argument.substr(0, 3), option.mark);
        });
        if (!argument.empty() && !silences && !updates && !isVariable && !hasValue)
            line.unknown.push_back(argument);
    }
    for (const auto& [mark, value] : valuedOptions) {
        for (const std::string& argument : arguments)
            if ((line.*value).empty() && EqualNoCase(argument.substr(0, 3), mark))
                line.*value = OptionValue(argument);
    }
    return line;
}

}  // namespace installer
