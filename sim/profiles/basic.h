// A scanner with the commands that all have in common: one sheet at a time, two windows a side, uncompressed. With
// "Flatbed" = 1 it takes what lies on its glass when no sheet has been fed.
#pragma once

#include <array>

#include "sim/scanner.h"

namespace sim {

class BasicScanner final : public Scanner {
  public:
    explicit BasicScanner(const std::string& name);

  private:
    void TestUnitReady(Command& command);
    void Inquiry(Command& command);
    void Reserve(Command& command);
    void Release(Command& command);
    void SetWindow(Command& command);
    void Position(Command& command);
    void Scan(Command& command);
    void Read(Command& command);
    Reply AskSensors() const;
    void Keep(Command& command);
    void GiveKept(Command& command);
    void Start() override;

    // One for each window; which one a number means: 0 and 1 on the front, 80h and 81h on the back.
    struct Area {
        std::optional<Window> window;
        std::shared_ptr<const Picture> picture;
        std::span<const std::uint8_t> left;  // of the picture
    };
    Area& AreaOf(int windowNumber);

    const bool hasGlass_;
    std::array<Area, 4> areas_;
    std::vector<std::uint8_t> kept_;
};

}  // namespace sim
