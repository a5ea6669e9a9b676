// The same scanners, but over Still Image.
#include "drivers/wendrel/testing/fixture.h"

namespace {

class WendrelUsb : public Wendrel, public testing::WithParamInterface<const char*> {};

TEST_P(WendrelUsb, PagesComeAsOverScsi) {
    Start(GetParam());
    char model[100] = "";
    host->driver.Send(message::GetChoiceText, tag::Configuration, model);
    // Eight characters are the model without its suffix: "DT-L3178M USB" is looked for as
    // "DT-L3178".
    EXPECT_THAT(model, testing::HasSubstr(std::string(GetParam()).substr(0, 8))) << "it says so itself";
    for (const sim::ImageKind kind : {sim::ImageKind::Lineart, sim::ImageKind::Colour}) {
        Choose(kind, true);
        PutPaper("letter*2");
        const auto pages = host->ScanAll();
        // Running out of paper is the normal end.
        EXPECT_EQ(host->end, error::NoPage) << host->ErrorText(host->end);
        ASSERT_EQ(pages.size(), 4u);
        // Two sheets give four pages, front before back, so 2 and 3 are the second sheet.
        EXPECT_TRUE(pages[2].data == Photograph("letter", sim::SheetSide::Front, {.kind = kind}));
        EXPECT_TRUE(pages[3].data == Photograph("letter", sim::SheetSide::Back, {.kind = kind}));
    }
    PutPaper("letter*2");
    // Pulled out in the middle of the stack. The same host must then scan again without a new
    // Start.
    scanner->UnplugAfter(100'000);
    EXPECT_LT(host->ScanAll().size(), 4u);
    EXPECT_EQ(host->ErrorText(host->end), "Device not found.");
    scanner->PlugIn();
    PutPaper("letter");
    EXPECT_EQ(host->ScanAll().size(), 2u) << host->ErrorText(host->end);
}
// These names must be entries of Devices(), where Start looks them up.
INSTANTIATE_TEST_SUITE_P(Scanners, WendrelUsb,
                         testing::Values("MWF 3577 USB", "DT-L3178M USB", "DT-R4627M USB"));

}  // namespace
