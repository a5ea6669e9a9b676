// What the host makes of the pages of bittern's scanners.
#include "drivers/wendrel/testing/fixture.h"

namespace {

using sim::ImageKind;
using sim::SheetSide;

namespace setting {
constexpr int Crop = 5718, Deskew = 1110, BorderRemoval = 1796, WhiteLevel = 1445, Separation = 1297;
}

class BitternFilter : public Wendrel {
  protected:
    static void Save(const DeliveredPage& page, const char* name) {
        const int w = page.tags.at(256), h = page.tags.at(257), bits = page.tags.at(258) * page.tags.at(277);
        FILE* f = fopen(name, "wb");
        fprintf(f, bits == 24 ? "P6 %d %d 255\n" : bits == 8 ? "P5 %d %d 255\n" : "P4 %d %d\n", w, h);
        for (auto b : page.data) fputc(bits == 8 ? 255 - b : b, f);
        fclose(f);
    }
};

TEST_F(BitternFilter, TurnsCrookedSheetsUpright) {
    Start("DT-L3171");
    Choose(ImageKind::Grey, true);
    host->Set(setting::Deskew, 1);
    for (const int crops : {0, 1}) {
        host->Set(setting::Crop, crops);
        PutPaper("skewed");
        const auto pages = host->ScanAll();
        EXPECT_EQ(host->end, error::NoPage) << host->ErrorText(host->end);
        ASSERT_EQ(pages.size(), 2u);
        for (const auto& page : pages) printf("%d x %d x %d, %zu\n", page.tags.at(256), page.tags.at(257), page.tags.at(258), page.data.size());
        Save(pages[0], crops ? "/tmp/f1.pnm" : "/tmp/f0.pnm");
        Save(pages[1], crops ? "/tmp/b1.pnm" : "/tmp/b0.pnm");
    }
}

}  // namespace
