// What the scanner reports, as errors.
#include "kit/device/sense.h"

#include "kit/starter/driver.h"

constexpr int doubleFeed = -4701;  // its text is string 4701

// A side ends with a read that is shorter than asked for.
int StarterDeviceC::OnSense(const scsi::SenseData& sense) {
    static const auto rows = OwnRowsFirst<StarterDeviceC>({
        {2, 0x80, 0x01, error::CoverOpen},
        {3, 0x80, 0x01, error::PaperJam},
        {3, 0x80, 0x07, doubleFeed},
    });
    return sense.ILI ? error::EndOfData : FindSenseError<StarterDeviceC>(rows, sense, *this);
}
