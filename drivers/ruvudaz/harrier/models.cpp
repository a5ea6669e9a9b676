// What the models can do.
#include "drivers/ruvudaz/harrier/driver.h"

using namespace Capability;

CapabilityTable HarrierCapabilities() {
    static constexpr CapabilityRow models[] = {
        {ModelSection, 150},  // TK-86
        {FeederWord, sheetFeeder},
        {InquiryPattern, "06000000000000005255565544415A20544B2D3836"},
    };
    static const std::vector<CapabilityRow> table = WithCommon(models, FamilyCapabilities());
    return table;
}
