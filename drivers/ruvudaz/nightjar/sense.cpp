// What the scanner reports, as errors.
#include "kit/device/sense.h"
#include "drivers/ruvudaz/nightjar/driver.h"

// A side ends with a read that is shorter than asked for.
int NightjarDeviceC::OnSense(const scsi::SenseData& sense) {
    using sense::any;
    // Sense key, additional code and qualifier, then the error. Rows with any stand behind the
    // exact ones of their key: 4, 0x44, 0x00 has its own, while 4, 0x80, 0x02 falls through to
    // ScannerHardware.
    static constexpr SenseRow<NightjarDeviceC> rows[] = {
        {2, 0x04, 0x01, error::NotReady},
        {3, 0x80, 0x01, error::PaperJam},
        {3, 0x80, 0x02, error::CoverOpen},
        {3, 0x80, 0x03, error::NoPage},
        {3, 0x80, 0x04, error::EndOfData},
        {4, 0x44, 0x00, sense::unknownError},
        {4, 0x47, 0x00, sense::unknownError},
        {4, any, any, error::ScannerHardware},
        {5, 0x00, 0x00, -4851},
        {5, 0x00, 0x43, -4725},
        {5, 0x00, 0x80, -4736},
        {5, 0x1A, 0x00, error::NothingThere},
        {5, 0x26, {0x01, 0x02}, error::NothingThere},
        {5, 0x20, 0x00, -4721},
        {5, 0x24, 0x00, -4722},
        {5, 0x25, 0x00, -4723},
        {5, 0x2C, 0x02, -4724},
        {6, any, any, error::UnitAttention},
    };
    // A short read counts as the end before the table is asked, whatever the key says. ReadBlock
    // catches that error and sets the side's remaining bytes to 0.
    return sense.ILI ? error::EndOfData : FindSenseError<NightjarDeviceC>(rows, sense, *this);
}
