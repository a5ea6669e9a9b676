// What the models can do.
#include "drivers/ruvudaz/merlin/driver.h"

using namespace Capability;

CapabilityTable MerlinCapabilities() {
    static constexpr CapabilityRow models[] = {
        {ModelSection, 151},  // TK-72
        {FeederWord, sheetFeeder},
        {InquiryPattern, "06000000000000005255565544415A20544B2D3732"},
        {MaximumWidth, "12.16"},
        {PageSizeTexts + 10, "A3 - 297 x 420 mm,29.7cm,42.0cm"},
        {PageSizeTexts + 11, "B4 (JIS) - 257 x 364 mm,25.7cm,36.4cm"},
        {PageSizeTexts + 12, "Tabloid - 11 x 17 in,11in,17in"},
        {ModelSection, 150},  // TK-74
        {FeederWord, sheetFeeder},
        {InquiryPattern, "06000000000000005255565544415A20544B2D3734"},
        {MaximumWidth, "12.32"},
        {PageSizeTexts + 10, "A3 - 297 x 420 mm,29.7cm,42.0cm"},
        {PageSizeTexts + 11, "B4 (JIS) - 257 x 364 mm,25.7cm,36.4cm"},
        {PageSizeTexts + 12, "Tabloid - 11 x 17 in,11in,17in"},
    };
    static const std::vector<CapabilityRow> table = WithCommon(models, FamilyCapabilities());
    return table;
}
