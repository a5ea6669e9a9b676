// Blocks of options as the host keeps them: in its memory, and in the registry.
#pragma once

#include <optional>
#include <span>
#include <string>
#include <vector>

#include "options/option_library.h"

// What a request of READ_ or WRITE_PARAMS (_DIALOG) brings; null when its two words can't be read and written.
OptionBlock* FindOptionBlock(INT_PTR argument);
// What it names, as far as that can be read.
std::vector<char> CopyOf(const OptionBlock& block);

// A block in one value of the registry or cut into several.
//
//     RegistryBlock registry(place, "Velmor VS-20", {.values = {"OptValues"}, .valueBytes = 2560});
//     if (!registry.Open()) return 16;
class RegistryBlock {
  public:
    struct Form {
        std::vector<std::string> values;
        std::size_t valueBytes;
    };

    // `place` is the host's ("HKCU\Software\Host"); without one it is the makers' own, below HKEY_LOCAL_MACHINE, with the
    // scanner's name.
    RegistryBlock(std::string place, const std::string& scanner, Form form);
    ~RegistryBlock();
    RegistryBlock(const RegistryBlock&) = delete;
    RegistryBlock& operator=(const RegistryBlock&) = delete;

    bool Open();
    bool OpenOrCreate();
    std::optional<std::vector<char>> Read() const;  // all of it or nothing
    bool Write(std::span<const char> block);

  private:
    const Form form_;
    HKEY root_ = 0;
    std::string path_;
    HKEY key_ = 0;
};
