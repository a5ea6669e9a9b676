// The records of the Korvel 7, as the scanner keeps them. Programs have their own list, so that a wrong word in either is seen.
#pragma once

#include <cstddef>
#include <cstdint>
#include <numeric>
#include <span>

namespace sim::korvel {

enum Word : std::uint32_t {
    ReadStatus = 0x80000000,
    ReadLines = 0x81000000,
    ReadCodeLine = 0x83000000,
    ReadConfiguration = 0x85000000,
    ReadCalibration = 0x85010000,
    ReadDevice = 0x86000000,
    ReadErrors = 0x87000000,  // and forget them
    SetConfiguration = 0xA0000000,
    SetSensor = 0xA0010000,
    SetDevice = 0xA1000070,
    BeginFirmware = 0xA2000000,
    EndFirmware = 0xA2010000,
    Eject = 0xA3000000,
    DrawIn = 0xA3020000,
    Measure = 0xA4000000,  // the sheet that was drawn in
    Feed = 0xA4010100,
    EndPage = 0xA5000000,
    WakeImprinter = 0xA6000000,
    Greet = 0xA7110102,
    SetCalibration = 0xC0000000,
    SetImprint = 0xC1000000,
    FirmwareBlock = 0xC2000000,
};

inline constexpr std::size_t statusBytes = 14, configurationBytes = 104, deviceBytes = 128,
                             writtenDeviceBytes = 112, sensorBytes = 46, calibrationBytes = 9146,
                             blockBytes = 62208,  // the most image data at once
    firmwareBytes = 0x1C000;                      // its memory; what a release leaves free holds FFh

inline int GetWord(std::span<const std::uint8_t> bytes, std::size_t at) {
    return bytes[at] | bytes[at + 1] << 8;
}
inline void SetWord(std::span<std::uint8_t> bytes, std::size_t at, int value) {
    bytes[at] = static_cast<std::uint8_t>(value);
    bytes[at + 1] = static_cast<std::uint8_t>(value >> 8);
}
// The configuration and the calibration end with it.
inline int Sum(std::span<const std::uint8_t> bytes) {
    return std::accumulate(bytes.begin(), bytes.end(), 0) & 0xFFFF;
}

enum Error {  // a command went wrong, and what is wrong with the paper
    DoubleFeed = 0x01,
    Jam = 0x02,
    PaperLost = 0x04,
    ReaderFailed = 0x08,
    CommandFailed = 0x10,
    SorterFailed = 0x20,
    ImprinterFailed = 0x40,
};
enum State {
    HasDocument = 0x0001,  // waiting to be fed
    IsBusy = 0x0004,
    CoverOpen = 0x0040,
    ImprinterNotReady = 0x0080,
    TakesCalibration = 0x0100,
    EndOfDocument = 0x0200,
    IsReady = 0x0400,
    HasCodeLine = 0x0800,
};

struct Status {
    int errors = 0, states = 0;
    int lines = 0;  // of this page so far; the last one isn't finished
    int codeLineBytes = 0;

    void Write(std::span<std::uint8_t> record) const {
        SetWord(record, 0, errors);
        SetWord(record, 2, states);
        SetWord(record, 4, lines);
        SetWord(record, 6, codeLineBytes);
    }
};

// Fields of the configuration that change how lines come.
namespace configuration {
inline constexpr std::size_t devices = 0, modes = 60, resolution = 62, frontThreshold = 63,
                             backThreshold = 64;
enum Device { CodeLineReader = 0x02, Imprinter = 0x10 };
enum Mode {
    FrontOnly = 0x01,
    BothSides = 0x02,
    Bitonal = 0x04,
    Grey = 0x08,
    Fast = 0x10,
    TellsThickness = 0x20
};
enum Resolution { Low, Doubled, High };  // 100 dots an inch; 200 with every second line; 200
}  // namespace configuration

// The calibration holds an area for each side. It begins with what SetSensor sends: an entry for each speed of the
// sensor, then two gains for each side.
namespace calibration {
inline constexpr std::size_t areaBytes = 4046, entryBytes = 15, exposure = 11, exposureBytes = 3, gains = 30,
                             lineDots = 864, firstDot = 12, endDot = 852;  // between them there may be paper
inline constexpr std::size_t Factors(int speed) {
    return speed ? 2046 : 46;
}
inline constexpr std::size_t DarkLevels(int speed) {
    return speed ? 3046 : 1046;
}

// A factor of 255 makes a dot so many times brighter; 0 leaves it alone.
inline int Range(int entry) {
    switch (entry & 7) {
        case 1: return 8;
        case 2: return 4;
        case 4: return 2;
        default: return 1;
    }
}
}  // namespace calibration

}  // namespace sim::korvel
