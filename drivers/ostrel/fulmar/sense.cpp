// What the scanner reports, as errors.
#include "drivers/ostrel/fulmar/driver.h"

namespace {

// The sheet comes all the same. What becomes of it the settings say (FulmarDriverC::CheckDoubleFeed).
int NoteDoubleFeed(OstrelDeviceC& device, int) {
    device.hasDoubleFeed = true;
    return 0;
}

// With the mark that the paper is at its end it is a double feed. Else nothing is wrong, unless it goes on like that.
int JudgeEmptyReport(OstrelDeviceC& device, int code) {
    constexpr int most = 10;
    if (device.hasEndOfMedium) return NoteDoubleFeed(device, code);
    if (device.emptyReports <= most) return 0;
    device.emptyReports = 0;
    return error::NoConfiguration;
}

}  // namespace

std::span<const SenseRow<OstrelDeviceC>> FulmarSense() {
    using sense::any;
    static constexpr SenseRow<OstrelDeviceC> rows[] = {
        {0, any, any, 0, JudgeEmptyReport},
        {2, 0x04, 0x01, error::NotReady},
        {2, 0x80, 0x00, error::NoMoreImages},
        {{3, 4}, 0x80, 0x01, error::PaperJam},
        {{3, 4}, 0x80, 0x02, error::CoverOpen},
        {{3, 4}, 0x80, 0x04, -4820},
        {{3, 4}, 0x80, 0x05, 0, NoteDoubleFeed},
        {5, 0x20, 0x00, -4778},
        {5, 0x24, 0x00, -4782},
        {5, 0x25, 0x00, -4783},
        {5, 0x26, 0x00, error::NothingThere},
        {5, 0x83, 0x00, -4769},
        {5, 0x8B, 0x00, -4779},
        {5, 0x8F, 0x00, error::NoPage},
        {6, 0x29, 0x00, error::NoConfiguration},
        {6, any, any, error::UnitAttention},
        {9, 0x81, 0x01, -4818},
        {13, 0x80, 0x00, -4785},
        {any, any, any, error::Unknown},
    };
    return rows;
}
