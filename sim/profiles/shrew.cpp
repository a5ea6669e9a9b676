// OSTREL s15 and s83 on SCSI. The s15 sees both sides of a sheet at once; the s83 sees a line first in red, later in green
// and blue.
#include "platform/scsi/scanners.h"
#include "platform/system/ini.h"
#include "sim/profiles.h"
#include "sim/profiles/corvane.h"

namespace sim {

// Plays two related scanners with one class, and the product's name in the ini file decides which.
// The name picks one of two fixed models for CorvaneScanner, which gets all its numbers from
// there, and sets isFast_ for the few answers that differ. Describe adds these to the inquiry, and
// GiveOwn answers the two types of data that belong to these scanners alone.
class ShrewScanner final : public CorvaneScanner {
  public:
    // Reads the name once and hands it on, because both the base and isFast_ depend on it.
    explicit ShrewScanner(const std::string& name)
        : ShrewScanner(name, ReadIniText(name.c_str(), "Product", "OSTREL s15", scannersFile)) {}

  private:
    // The base is built before isFast_ has a value, so the name is compared here a second time
    // instead of using the member.
    ShrewScanner(const std::string& name, const std::string& product)
        : CorvaneScanner(name, IsFast(product) ? s83 : s15), isFast_(IsFast(product)) {}
    // Only the exact name gives the s83. Whatever else the file says, a misspelt name included,
    // gives the s15.
    static bool IsFast(const std::string& product) { return product == s83.product; }

    void Describe(Reply& inquiry) const override {
        // The values belong to different bytes: 0x04 means both sides in byte 62 but a feed from
        // the right in byte 51.
        constexpr int bothSides = 0x04, glassAndFeeder = 0xA0, feederAlone = 0x40, fromTheRight = 0x04,
                      evensOut = 0x10, switchesLamp = 0x80;
        inquiry.Byte(36, HasGlass() ? 0xA0 : 0xA8)
            .Byte(39, 0xA5)
            .Byte(50, evensOut | switchesLamp)
            .Byte(51, isFast_ ? fromTheRight : 0)
            .Byte(52,
                  0x01 | 0x02 | 0x08 | 0x10)  // has a memory, saves power, knows colour codes and a matrix
            .Byte(60, 0xC0)
            .Byte(61, 0x90)
            .Byte(62, (HasGlass() ? glassAndFeeder : feederAlone) | (isFast_ ? 0 : bothSides))
            .Byte(63, 4)  // halftones
            .Byte(64, 1)  // and a diffusion
            .Dword(65, 0x01020304)
            .Byte(69, 5)  // their numbers
            .Byte(91, 0x80);
    }

    // A little picture in flash memory: the s15 has a plane for each colour there, the s83 grey only.
    bool GiveOwn(Command& command, int type) override {
        // The first type tells the form and size of the picture, the second gives its bytes. The
        // size comes from the array itself, so the two answers agree when the picture changes.
        enum Types { FlashInfo = 0x6A, Flash = 0x6B };
        enum Formats { Grey = 2, Planes = 4 };
        constexpr std::uint8_t picture[] = {1, 2, 3, 4, 5, 6};
        const std::size_t asked = static_cast<std::size_t>(command.ThreeBytes(6));
        if (type == FlashInfo)
            command.Give(Reply(40).Byte(1, isFast_ ? Grey : Planes).Dword(2, sizeof(picture)), asked);
        else if (type == Flash)
            command.Give(picture, asked);
        else
            return false;
        return true;
    }

    static constexpr CorvaneModel s15{.product = "OSTREL s15",
                                      .revision = "1.08",
                                      .opticalResolution = 300,
                                      .comesInTurn = true,
                                      .mirrorsFeeder = false,
                                      .centresSheets = true,
                                      .hasPlanes = true,
                                      .white = 4095,
                                      .evenFactor = 32768,
                                      .toneLevels = 4096,
                                      .isUsb = false,
                                      .hasFixedThreshold = true,
                                      .patterns = 4};
    // Unlike the s15, this one has lines of colour that lie apart and no second side, in step with
    // the bits that Describe leaves out for it.
    static constexpr CorvaneModel s83{.product = "OSTREL s83",
                                      .revision = "1.10",
                                      .opticalResolution = 600,
                                      .hasDuplex = false,
                                      .centresSheets = true,
                                      .hasPlanes = true,
                                      .linesApart = 8,
                                      .white = 4095,
                                      .evenFactor = 32768,
                                      .toneLevels = 4096,
                                      .isUsb = false,
                                      .hasFixedThreshold = true,
                                      .patterns = 4};
    // Fixed for the scanner's life, like the model chosen with it.
    const bool isFast_;
};

static const Profile shrew("shrew", Profile::Make<ShrewScanner>);

}  // namespace sim
