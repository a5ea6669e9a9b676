// What a program is started with, an option a row: a switch, a text that follows, or what to do.
//
//     const CommandOption rows[] = {
//         {"--both-sides", &bothSides},
//         {"--folder", &folder},
//         {"--grey", [&] { bits = 8; }},
//         {"--dpi", [&](const std::string& text) { return SetResolution(text); }},   // false: it can't be that
//         {"", [&](const std::string& word) { return files.insert(word).second; }},  // words that are no options
//     };
//     ReadCommandLine({arguments + 1, arguments + count}, rows);
#pragma once

#include <functional>
#include <span>
#include <stdexcept>
#include <string>
#include <vector>

struct CommandOption {
    using Take = std::function<bool(const std::string&)>;
    CommandOption(const char* name, bool* flag)
        : name(name), hasValue(false), take([=](const std::string&) { return *flag = true; }) {}
    CommandOption(const char* name, std::string* text)
        : name(name), hasValue(true), take([=](const std::string& value) { return *text = value, true; }) {}
    CommandOption(const char* name, std::function<void()> act)
        : name(name), hasValue(false), take([=](const std::string&) { return act(), true; }) {}
    CommandOption(const char* name, Take take) : name(name), hasValue(true), take(std::move(take)) {}

    std::string name;
    bool hasValue;
    Take take;
};

// Says what is wrong, in English.
struct WrongOption : std::invalid_argument {
    enum Fault { Unknown, LacksValue, Misfit };
    WrongOption(Fault fault, const std::string& option, const std::string& value = "");

    const Fault fault;
    const std::string option;
};

void ReadCommandLine(const std::vector<std::string>& arguments, std::span<const CommandOption> options);
