#include "installer/setup/program/command_line.h"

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
    return value.starts_with('/') ? value : ToLower(value);
}

}  // namespace

CommandLine ParseCommandLine(const Texts& arguments) {
    CommandLine line;
    for (const std::string& argument : arguments) {
        line.silent = line.silent || IsSwitch(argument, {"s", "qn"});
        line.updates = line.updates || IsSwitch(argument, {"update", "updatesetup"});
        const std::size_t sign = argument.find('=');
        const bool isOption = argument.starts_with('/') || argument.starts_with('-');
        if (!isOption && sign != argument.npos)
            line.variables.emplace_back(ToUpper(argument.substr(0, sign)), argument.substr(sign + 1));
    }
    for (const auto& [mark, value] : valuedOptions) {
        for (const std::string& argument : arguments)
            if ((line.*value).empty() && EqualNoCase(argument.substr(0, 3), mark))
                line.*value = OptionValue(argument);
    }
    return line;
}

}  // namespace installer
