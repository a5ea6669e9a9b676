// What the models can do.
#include "drivers/ruvudaz/gannet/driver.h"

using namespace Capability;

CapabilityTable GannetCapabilities() {
    static constexpr CapabilityRow models[] = {
        {ModelSection, 150},  // TK-36
        {FeederWord, sheetFeeder},
        {InquiryPattern, "06000000000000005255565544415A20544B2D3336"},
        {ModelSection, 151},  // TK-39
        {FeederWord, sheetFeeder | feeder::Flatbed | feeder::EitherSource},
        {InquiryPattern, "06000000000000005255565544415A20544B2D3339"},
    };
    static const std::vector<CapabilityRow> table = WithCommon(models, FamilyCapabilities());
    return table;
}
