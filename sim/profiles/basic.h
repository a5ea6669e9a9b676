// A scanner with the commands that all have in common: one sheet at a time, both sides, uncompressed.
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
    void Keep(Command& command);
    void GiveKept(Command& command);
    void Start() override;

    // One for each side; which one a number means: 0 front, 80h back.
    struct Side {
        std::optional<Window> window;
        std::shared_ptr<const Picture> picture;
        std::span<const std::uint8_t> left;  // of the picture
    };
    Side& SideOf(int windowNumber);

    std::array<Side, 2> sides_;
    std::vector<std::uint8_t> kept_;
};

}  // namespace sim
