// What the models can do.
#include "drivers/ruvudaz/bunting/driver.h"

using namespace Capability;

CapabilityTable BuntingCapabilities() {
    static constexpr CapabilityRow models[] = {
        {ModelSection, 150},  // TK-27
        {FeederWord, sheetFeeder},
        {InquiryPattern, "06000000000000005255565544415A20544B2D3237"},
    };
    static const std::vector<CapabilityRow> table = WithCommon(models, FamilyCapabilities());
    return table;
}
