// How cheques are scanned: section "ACQ. SETUP" of the profile file, and the configuration that the scanner gets of it.
#pragma once

#include <array>
#include <string>

#include "engines/badger/status.h"

class Acquisition {
  public:
    static Acquisition ReadProfile(const char* file);
    // False when the record isn't one that a program has made of a profile.
    bool TakeConfiguration(std::span<const std::uint8_t> record);
    bool WriteProfile(const char* file) const;

    // What the scanner isn't told stands behind its record.
    enum Own : std::size_t {
        HasLargeMemory = korvel::configurationBytes,
        TimeOut = HasLargeMemory + 2,  // seconds
        PrintsText = TimeOut + 2,
        ImageFormat = PrintsText + 2,
        JpegQuality = ImageFormat + 2,
        Bottom = JpegQuality + 2,
        Top = Bottom + 2,
        End = Top + 2,
    };
    int Get(Own value) const { return korvel::GetWord(bytes_, value); }
    int Modes() const { return korvel::GetWord(bytes_, korvel::configuration::modes); }
    void SetModes(int modes) { korvel::SetWord(bytes_, korvel::configuration::modes, modes); }
    int Devices() const { return bytes_[korvel::configuration::devices]; }
    int Resolution() const { return bytes_[korvel::configuration::resolution]; }
    void SetResolution(korvel::configuration::Resolution resolution) {
        bytes_[korvel::configuration::resolution] = static_cast<std::uint8_t>(resolution);
    }
    int Right() const { return korvel::GetWord(bytes_, 65); }  // dots at 200 an inch
    int Left() const { return korvel::GetWord(bytes_, 67); }
    std::array<std::uint8_t, korvel::configurationBytes> Configuration() const;  // with its sum

    std::string printText, printFile;

  private:
    std::array<std::uint8_t, End> bytes_{};
};
