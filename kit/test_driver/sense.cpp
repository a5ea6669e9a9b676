// What the scanner reports, as errors.
#include "kit/device/sense.h"

#include "kit/test_driver/driver.h"

using sense::any;

constexpr int doubleFeed = -4701;  // its text is string 4701

static constexpr SenseRow<TestDeviceC> senseRows[] = {
    {2, 0x80, 0x01, error::CoverOpen}, {3, 0x3A, any, error::NoPage},       {3, 0x80, 0x01, error::PaperJam},
    {3, 0x80, 0x07, doubleFeed},       {6, any, any, error::UnitAttention},
};

int TestDeviceC::CheckStatus(int code, const CommandStatus* status) {
    missing_ = 0;
    try {
        return SDKSTIPassthroughC::CheckStatus(code, status);
    } catch (int failure) {
        if (failure != error::CheckCondition || !status) throw;
    }
    scsi::SenseData sense;
    GetSense(sense);
    if (sense.ErrorCode == 0) throw error::CheckCondition;  // the scanner has gone
    if (sense.ILI) {
        missing_ = sense.InformationBytes;
        throw error::EndOfData;
    }
    throw FindSenseError<TestDeviceC>(senseRows, sense, *this);
}
