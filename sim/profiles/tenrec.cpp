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
                                .hasPlanes = true,
                                .linesApart = 16,
                                .toneLevels = 0,
                                .hasDarkTones = true,
                                .whiteIsOne = true,
                                .sizeUnits = 4}) {}

  private:
    void Describe(Reply& inquiry) const override {
        constexpr int evensOut = 0x10, bringsColoursTogether = 0x20, glassAndFeeder = 0xA0;
        inquiry.Byte(39, 0x25)
            .Byte(50, evensOut | bringsColoursTogether)
            .Byte(60, 0xC0)
            .Byte(61, 0x90)
            .Byte(62, glassAndFeeder)
            .Byte(91, 5);
    }
};

static const Profile tenrec("tenrec", Profile::Make<TenrecScanner>);

}  // namespace sim
