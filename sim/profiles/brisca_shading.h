// Brisca's KT-41, as far as its adjustment goes: it photographs white paper and darkness with both cameras at once, and keeps
// what a tool makes of that in its shading memory.
//
//     [BRISCA KT-41 USB]        over Still Image, a scanner's name is its section
//     Profile=kt41
//     Connection=Still Image
//     RedEmphasis=0             1: it has this function, and shading of its own for it
#pragma once

#include <array>
#include <map>

#include "sim/scanner.h"
#include "sim/sensor.h"

namespace sim {

class Kt41 final : public Scanner {
  public:
    explicit Kt41(const std::string& name);

    // By how many levels the shading memory differs at most from what the cameras see, at all resolutions; 256 while
    // something is missing.
    int Unevenness() const;
    bool HasShading() const;           // anything at all
    std::uint32_t AdjustedAt() const;  // seconds since 1970; 0: never

  private:
    enum Light { Black, White };

    void Inquiry(Command& command);
    void TestUnitReady(Command& command);
    void ModeSelect(Command& command);
    void GetWindow(Command& command);
    void SetWindow(Command& command);
    void DefineScanMode(Command& command);
    void Position(Command& command);
    void Scan(Command& command);
    void Read(Command& command);
    void Send(Command& command);
    void Start() override;

    std::vector<std::uint8_t>& Memory(const Command& command);
    double LevelOf(Light light, int side, int colour, int left) const;
    std::vector<std::uint8_t> PerfectLine(Light light, int colour, int resolution) const;

    static constexpr int widest = 10208;  // 1/1200 inch

    const bool hasRedEmphasis_;
    const std::array<Sensor, 2> sensors_{Sensor(widest, 0.6, 0), Sensor(widest, 0.6, 1)};

    // Lost when it is switched off
    bool isReady_ = false;
    int unit_ = 0;
    std::array<std::vector<std::uint8_t>, 2> windows_;
    bool knowsMode_ = false;
    bool emphasisesRed_ = false;
    std::vector<std::uint8_t> stream_;
    std::span<const std::uint8_t> left_;  // of it

    std::map<int, std::vector<std::uint8_t>> shading_;  // by kind, type and resolution
    std::vector<std::uint8_t> service_;
};

}  // namespace sim
