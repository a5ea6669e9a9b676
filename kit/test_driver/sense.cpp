// What the scanner reports, as errors.
#include "kit/device/sense.h"

#include "kit/test_driver/driver.h"

using sense::any;

constexpr int doubleFeed = -4701;  // its text is string 4701

static constexpr SenseRow<TestDeviceC> senseRows[] = {
    {2, 0x80, 0x01, error::CoverOpen}, {3, 0x3A, any, error::NoPage},       {3, 0x80, 0x01, error::PaperJam},
    {3, 0x80, 0x07, doubleFeed},       {6, any, any, error::UnitAttention},
};

// A page ends with a read that is shorter than asked for.
int TestDeviceC::OnSense(const scsi::SenseData& sense) {
    return sense.ILI ? error::EndOfData : FindSenseError<TestDeviceC>(senseRows, sense, *this);
}
