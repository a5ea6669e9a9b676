/*
 * Collects samples as raw bytes and writes them behind a small header of little-endian numbers.
 */
#include "engines/common/sample_file.h"

#include "platform/system/files.h"

void SampleFile::Add(std::span<const std::uint32_t> levels) {
    for (const std::uint32_t level : levels) {
        // The low byte goes first: 0x0123 is stored as 0x23, 0x01.
        samples.push_back(static_cast<char>(level));
        samples.push_back(static_cast<char>(level >> 8));
    }
}

void SampleFile::Write(const std::string& path) const {
    constexpr std::size_t headerBytes = 44;
    std::string content = "ILAC";
    for (const std::uint32_t number :
         {colours, bits, lines, pixels, static_cast<std::uint32_t>(samples.size())})
        for (int shift = 0; shift < 32; shift += 8) content.push_back(static_cast<char>(number >> shift));
    // The mark and five numbers take 4 + 20 = 24 bytes; the rest up to 44 is filled with zeros.
    content.resize(headerBytes);
    WriteWholeFile(path, content + samples);
}
