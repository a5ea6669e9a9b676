// What the scanners report, as errors.
#include "drivers/brisca/device.h"

using sense::any;

std::span<const SenseRow<BriscaDeviceC>> brisca::FamilySense() {
    static constexpr SenseRow<BriscaDeviceC> rows[] = {
        {0x1, any, any, 0},  // it has put something right by itself

        {0x2, any, any, error::NotReady},

        {0x3, 0x3A, 0x00, error::NoPage},
        {0x3, 0x80, 0x00, error::PaperJam},
        {0x3, 0x80, 0x01, error::CoverOpen},
        {0x3, 0x80, 0x02, error::PaperJam},
        {0x3, 0x80, 0x03, error::DoubleFeed},

        {0x5, 0x3A, 0x00, error::NoPage},
        {0x5, 0x2C, 0x00, error::UnitAttention},  // not now

        {0x6, 0x29, 0x00, error::NotReady},  // just switched on: asked again, it is ready
    };
    return rows;
}

// A side ends with a read that is shorter than asked for.
int BriscaDeviceC::OnSense(const scsi::SenseData& sense) {
    return sense.ILI ? error::EndOfData : FindSenseError<BriscaDeviceC>(brisca::FamilySense(), sense, *this);
}
