// What the models can do.
#include "drivers/ruvudaz/egret/driver.h"

using namespace Capability;

CapabilityTable EgretCapabilities() {
    static constexpr CapabilityRow models[] = {
        {ModelSection, 150},  // RM-93k
        {FeederWord, sheetFeeder}, {InquiryPattern, "06000000000000005255565544415A20524D2D3933"},
        {ModelSection, 151},  // RM-84k
        {FeederWord, sheetFeeder}, {InquiryPattern, "06000000000000005255565544415A20524D2D3834"},
    };
    static const std::vector<CapabilityRow> table = WithCommon(models, FamilyCapabilities());
    return table;
}
