// What the scanner reports, as errors. Numbers without a text of their own are the driver's to act on.
#include "drivers/ostrel/feeder.h"

// The span only points at the rows. They have static storage and outlive the call, so a caller may
// keep the result.
std::span<const SenseRow<OstrelDeviceC>> FeederSense() {
    using sense::any;
    // The first three columns narrow down a sense report, the last is its error. The qualifier
    // counts: 5, 0x20, 0x00 gives -4778, but 5, 0x20, 0x87 gives -4794. Key 6 is the same error
    // whatever follows it. The last row fits every report, such as 4, 0x3B, 0x01, so in a search
    // from the top a new row has to stand above it.
    static constexpr SenseRow<OstrelDeviceC> rows[] = {
        {0, any, any, 0},
        {2, 0x04, 0x01, error::NotReady},
        {2, 0x80, 0x00, error::NoMoreImages},
        {3, 0x3A, 0x00, error::NoPage},
        {4, 0x3B, 0x05, error::PaperJam},
        {4, 0x3B, 0x80, error::DoubleFeed},
        {4, 0x81, 0x00, -4766},
        {5, 0x20, 0x00, -4778},
        {5, 0x20, 0x87, -4794},
        {5, 0x24, 0x00, -4782},
        {5, 0x25, 0x00, -4783},
        {5, 0x26, 0x00, error::NothingThere},
        {5, 0x26, 0x03, -4795},
        {5, 0x82, 0x00, -4768},
        {5, 0x83, 0x00, error::CommandFailed},
        {5, 0x83, 0x01, -4770},
        {5, 0x83, 0x02, error::CoverOpen},
        {5, 0x85, 0x00, -4771},
        {5, 0x86, 0x00, -4772},
        {5, 0x87, 0x00, -4773},
        {5, 0x88, 0x00, -4774},
        {5, 0x89, 0x00, -4776},
        {5, 0x8A, 0x00, -4777},
        {5, 0x8B, 0x00, error::CalibrationCancelled},
        {5, 0x8C, 0x00, -4775},
        {5, 0x8D, 0x00, -4780},
        {5, 0x8E, 0x00, -4781},
        {5, 0x8F, 0x00, error::NoPage},
        {5, 0x90, 0x00, -4786},
        {5, 0x91, 0x00, -4787},
        {5, 0x92, 0x00, -4788},
        {5, 0x93, 0x00, -4789},
        {5, 0x94, 0x00, -4790},
        {5, 0x95, 0x00, -4791},
        {5, 0x96, 0x00, -4793},
        {5, 0x96, 0x01, -4797},
        {6, any, any, error::UnitAttention},
        {13, 0x80, 0x00, -4785},
        {any, any, any, error::Unknown},
    };
    return rows;
}
