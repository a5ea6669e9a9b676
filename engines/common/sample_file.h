// Samples of a sensor in a file, colour by colour or pixel by pixel, for technicians.
#pragma once

#include <cstdint>
#include <span>
#include <string>

struct SampleFile {
    std::uint32_t colours = 3, bits = 8;  // of a sample: one byte up to 8 bits, else two
    std::uint32_t lines = 1, pixels = 0;
    std::string samples = {};

    // Samples of two bytes.
    void Add(std::span<const std::uint32_t> levels);
    // Behind a header that says the rest. `path` is in the form of the system's own texts; its folder is made.
    void Write(const std::string& path) const;
};
