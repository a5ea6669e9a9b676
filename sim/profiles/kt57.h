// Brisca's scanners for documents, KT-57 and KT-52. Paper goes through the middle of their path, past a camera for each side.
// The back's camera sits further on, so its picture begins some lines later. A KT-52 has no colours.
//
//     [Brisca KT-52/57]         over Still Image, a scanner's name is its section
//     Profile=kt57
//     Connection=Still Image
//     Product=KT-57
//     Revision=1.04             DE...: pictures are whole multiples of 32 dots wide
//     MeasuresWidth=0           1: it tells where each sheet lay
//     BackOffset=0              lines by which the back comes late
//     Lighter=0                 levels by which its own tone curves lift what its cameras see
#pragma once

#include <array>
#include <map>
#include <optional>

#include "sim/profiles/brisca_family.h"

namespace sim {

class Kt57 final : public BriscaFamily {
  public:
    static constexpr int widest = 12096, longest = 21448;  // of its path, 1/1200 inch

    explicit Kt57(const std::string& name);

    bool IsReserved() const;

  private:
    // Who it is and how it is
    void Inquiry(Command& command);
    void Reserve(Command& command);
    void Release(Command& command);
    void Start() override;

    // What the driver sets
    void SetWindow(Command& command);
    void ClipWindow(Command& command);
    void DefineScanMode(Command& command);
    void Send(Command& command);

    // Sheets and pictures (kt57_pages.cpp)
    void Position(Command& command);
    void Abort(Command& command);
    bool StopsFor(Trouble trouble) override;
    void Scan(Command& command);
    Window See(const Sheet& sheet, SheetSide side) const;
    const std::vector<std::uint8_t>& TonesOf(int whose) const;
    void Deliver(bool duplex);
    void Read(Command& command);
    void GiveStandardTones(Command& command);
    void GiveSliceLevels(Command& command);

    const bool hasColours_, hasWideSteps_, measuresWidth_;
    const int backOffset_;
    const std::vector<std::uint8_t> standardTones_;
    bool isReserved_ = false;

    // Lost when it is switched off
    std::array<std::optional<Window>, 2> windows_;    // front, back
    std::map<int, std::vector<std::uint8_t>> tones_;  // by side and kind of picture
    bool isScanning_ = false;                         // the sheet is on its way past the cameras
    std::optional<Sheet> lastSheet_;                  // in its memory
    std::vector<std::uint8_t> stream_;
    std::span<const std::uint8_t> left_;  // of it

    std::uint32_t sheets_ = 0;  // in its life
};

}  // namespace sim
