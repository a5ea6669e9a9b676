// What the models can do.
#include "drivers/ruvudaz/kestrel/driver.h"

using namespace Capability;

CapabilityTable KestrelCapabilities() {
    static constexpr CapabilityRow models[] = {
        {ModelSection, 150},  // TK-37
        {FeederWord, sheetFeeder},
        {InquiryPattern, "060002025B0000105255565544415A20544B2D3337646A20202020202020202030333130"},
        {InquiryMask, "100000001111111011111111100000000000"},

        {ModelSection, 151},  // TK-38
        {FeederWord, sheetFeeder | feeder::Flatbed | feeder::EitherSource},
        {InquiryPattern, "060002025B0000105255565544415A20544B2D3338646A20202020202020202030313031"},
        {InquiryMask, "100000001111111011111111100000000000"},
    };
    static const std::vector<CapabilityRow> table = WithCommon(models, FamilyCapabilities());
    return table;
}
