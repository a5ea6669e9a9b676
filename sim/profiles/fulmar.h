// Ostrel s85, s95, s00 and s10: feeders on USB or SCSI, the last two with a glass. They send raw pictures of all that passes
// the sensor: paper in the middle of a dark way, and some of the way before it when the driver asks for that.
//
//     [Ostrel Scanner s95]      drivers take no other names
//     Product=s95 Scanner
//
// Other keys are those of corvane.h.
#pragma once

#include "sim/profiles/corvane.h"

namespace sim {

class FulmarScanner final : public CorvaneScanner {
  public:
    explicit FulmarScanner(const std::string& name);

    static constexpr int pathWidth = 4 * 2630;  // 1/1200 inch
    static constexpr std::uint8_t backing = 20;

    int EnergySaver() const;             // minutes until it sleeps
    std::vector<std::uint8_t> Memory();  // what it keeps without power

  private:
    FulmarScanner(const std::string& name, const std::string& model);

    void Describe(Reply& inquiry) const override;
    bool GiveOwn(Command& command, int type) override;
    bool TakeOwn(Command& command, int type) override;
    Window Frame(const Sheet& sheet, const Window& window) const override;
    void OnReadOut() override;
    Sense SenseOf(Trouble trouble) const override;
    bool StopsFor(Trouble trouble) override;
    void Start() override;

    void GiveControlLines(Command& command);
    void Count(std::size_t offset);

    const std::string model_;
    const bool hasGlass_, isUsb_;
    int overscan_ = 0;  // lines of 1/300 inch before the paper
    int energySaver_ = 15;
    bool isDouble_ = false;  // the sheet on its way
    bool wasDouble_ = false;
};

}  // namespace sim
