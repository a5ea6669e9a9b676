// KF655E: a flatbed on USB with a feeder, whose panel has a display and four buttons. Short sheets end in the middle of a read.
#include <algorithm>
#include <array>
#include <numeric>
#include <utility>

#include "sim/profiles.h"
#include "sim/profiles/corvane.h"

namespace sim {

class DormouseScanner final : public CorvaneScanner {
  public:
    explicit DormouseScanner(const std::string& name)
        : CorvaneScanner(name, {.vendor = "ZENTRO",
                                .product = "KF655E",
                                .revision = "1.00",
                                .hasDuplex = false,
                                .mirrorsFeeder = false,
                                .centresSheets = true,
                                .white = 0xFF00,
                                .seesInTheDark = true,
                                .toneLevels = 512,
                                .hasStatusByte = true,
                                .hasLongCommands = true,
                                .hasDarkTones = true,
                                .hasHighByteFirst = true,
                                .endsWithSheet = true}) {}

  private:
    enum Types { MotorTable = 0x6C, PanelInfo = 0x6A, Panel = 0x6B, SendPanel = 0x86, Firmware = 0x90 };
    // The motor's first table isn't there yet when the scanner is switched on.
    static constexpr int steps = 120, offset = 20, slowest = 200, fastest = 40;
    static constexpr unsigned timeUnit = 5, divisor = 35;

    void Describe(Reply& inquiry) const override {
        inquiry.Byte(39, 0xA5)
            .Byte(50, 0x10 | 0x40)
            .Byte(60, 0xC0)
            .Byte(61, 0x90)
            .Byte(62, 0xA0)
            .Byte(92, 4)
            .Byte(93, 0x80);
    }

    Reply CalibrationFormat(int columns, int sampleBytes, int lines, bool isNeeded) const override {
        constexpr int byColour = 0x01, wantsDark = 0x04, target = 0x00FF;
        Reply format(32);
        format.Word(0, columns).Byte(2, sampleBytes).Byte(3, lines).Byte(4, 0x61).Byte(5, isNeeded ? 1 : 3);
        format.Byte(6, byColour | wantsDark).Word(7, target).Word(9, target).Word(11, target);
        return format;
    }

    bool GiveOwn(Command& command, int type) override {
        const std::size_t asked = static_cast<std::size_t>(command.ThreeBytes(6));
        switch (type) {
            case MotorTable: {
                const bool isFirst = !std::exchange(toldFirst_, !toldFirst_);
                command.Give(Reply(24)
                                 .Word(0, steps)
                                 .Word(2, offset)
                                 .Dword(4, timeUnit)
                                 .Dword(8, divisor)
                                 .Word(12, slowest)
                                 .Word(14, fastest)
                                 .Byte(16, !isFirst || hasMotor_)
                                 .Byte(17, 2),
                             asked);
                return true;
            }
            case PanelInfo: return command.Give(Reply(40).Dword(0, 4).Dword(4, panel_.size()), asked), true;
            case Panel: {
                std::vector<std::uint8_t> data(panelSettings_.begin(), panelSettings_.end());
                data.push_back(0);
                data.insert(data.end(), panel_.begin(), panel_.end());
                return command.Give(data, asked), true;
            }
            case Firmware: return command.Give(Reply(8), asked), true;
            default: return false;
        }
    }

    bool TakeOwn(Command& command, int type) override {
        const auto sent = command.sent.Bytes();
        if (type == SendPanel && sent.size() >= 4) {
            panel_.assign(sent.begin() + 4, sent.end());
            return true;
        }
        if (type == SendPanel && sent.size() == panelSettings_.size()) {
            constexpr std::uint8_t stays = 0xFF;
            for (std::size_t i = 0; i < sent.size(); ++i)
                if (sent[i] != stays) panelSettings_[i] = sent[i];
            return true;
        }
        if (type != MotorTable) return false;
        command.ExpectData(sent.size(), steps);
        Require(std::ranges::is_sorted(sent.subspan(1), std::greater<>()), "the motor's times don't fall");
        const std::uint64_t way = std::accumulate(sent.begin(), sent.end(), std::uint64_t{steps}) * timeUnit;
        Require(way % divisor == 0, "the motor's way isn't a multiple of its time");
        hasMotor_ = true;
        return true;
    }

    bool toldFirst_ = false, hasMotor_ = false;
    std::vector<std::uint8_t> panel_;
    std::array<std::uint8_t, 3> panelSettings_{};
};

static const Profile dormouse("dormouse", Profile::Make<DormouseScanner>);

}  // namespace sim
