// What the scanner reports, as errors.
#include "kit/device/sense.h"

#include "drivers/jacana/driver.h"

// A side ends with a read that is shorter than asked for.
int JacanaDeviceC::OnSense(const scsi::SenseData& sense) {
    using sense::any;
    static const auto rows = OwnRowsFirst<JacanaDeviceC>({
        {1, any, any, 0},  // it has corrected something by itself
        {2, 0x04, 0x01, error::NotReady},
        {2, 0x3A, any, error::NoPage},
        {2, any, any, error::NotReadyAlone},
        {5, 0x1A, any, -4728},
        {5, 0x20, any, -4725},
        {5, 0x24, any, -4726},
        {5, 0x25, any, -4727},
        {5, 0x26, any, -4736},
        {5, 0x2C, any, -4737},
        {5, 0x39, any, -4759},
        {6, 0x2A, any, -4757},
        {6, any, any, error::PoweredOn},
    });
    constexpr int firstOwn = 23, lastOwn = 78;
    const int own = sense.ExtendedQualifier;
    if (sense.ILI) return error::EndOfData;
    if (sense.SenseKey == 4 && sense.ExtendedKey == 0x80 && own >= firstOwn && own <= lastOwn)
        return -4700 - own;
    return FindSenseError<JacanaDeviceC>(rows, sense, *this);
}
