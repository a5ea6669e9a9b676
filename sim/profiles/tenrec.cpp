// BRYONY: a flatbed on USB with a feeder and a film holder. It sees a line first in red, later in green and blue, and counts
// white as 1.
#include "sim/profiles.h"
#include "sim/profiles/corvane.h"

namespace sim {

class TenrecScanner final : public CorvaneScanner {
  public:
    explicit TenrecScanner(const std::string& name)
        : CorvaneScanner(name, {.vendor = "HESTLE",
                                .product = "BRYONY",
                                .revision = "1.00",
                                .hasDuplex = false,
                                .centresSheets = true,
                                .hasPlanes = true,
                                .linesApart = 16,
                                .formatBytes = 22,
                                .toneLevels = 0,
                                .hasDarkTones = true,
                                .whiteIsOne = true,
                                .sizeUnits = 4}) {}

  private:
    // Film lies in its holder on the glass.
    bool GiveOwn(Command& command, int type) override {
        constexpr int accessories = 0x64;
        if (type != accessories) return false;
        command.Give(Reply(8).Byte(0, 1).Byte(1, 1), command.ThreeBytes(6));
        return true;
    }

    void Describe(Reply& inquiry) const override {
        constexpr int evensOut = 0x10, bringsColoursTogether = 0x20, glassAndFeeder = 0xA0;
        constexpr int mirrorsFeeder = 0x01, exposesColours = 0x80;
        inquiry.Byte(39, 0x25)
            .Byte(50, evensOut | bringsColoursTogether)
            .Byte(51, mirrorsFeeder | exposesColours)
            .Byte(60, 0xC0)
            .Byte(61, 0x90)
            .Byte(62, glassAndFeeder)
            .Word(77, 1200)  // the holder
            .Word(79, 1500)
            .Byte(91, 5)
            .Byte(93, 0x80);  // tells its accessories
    }
};

static const Profile tenrec("tenrec", Profile::Make<TenrecScanner>);

}  // namespace sim
