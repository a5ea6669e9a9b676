// Whatever an application chooses, the scanner understands what comes of it.
#include <random>

#include "drivers/wendrel/testing/fixture.h"
#include "platform/system/module.h"

namespace {

using testing::AnyOf;

// Runs for one model at a time. Each round sets about a quarter of the settings to random choices
// and scans; the scan may end normally or with one of a few known refusals, but with no other
// error.
class WendrelMixture : public Wendrel, public testing::WithParamInterface<const char*> {
  protected:
    // A few texts for each setting that applications can reach.
    std::map<int, std::vector<std::string>> CollectChoices() {
        std::map<int, std::vector<std::string>> choices;
        LONG count = 0;
        host->driver.Send(message::GetCount, 0, &count);
        for (int i = 0; i < count; ++i) {
            LONG tag = 0;
            host->driver.Send(message::GetLong, TagParameter(0, i), &tag);
            constexpr int aboutScanner[] = {tag::ScannerId, 1536, 1537, 1538, 1539, 1540};
            constexpr int aboutDialogs[] = {tag::MoreSettings, tag::ExtendedDialog, tag::FilterConfigure};
            constexpr int waits[] = {tag::ManualFeed};
            const auto isIn = [&](const auto& tags) {
                return std::ranges::find(tags, tag) != std::end(tags);
            };
            // Left as they are: what tells of the scanner, what belongs to dialogs, and what would
            // make the scan wait.
            if (isIn(aboutScanner) || isIn(aboutDialogs) || isIn(waits)) continue;
            WORD items = 0;
            host->driver.Send(message::GetChoiceCount, tag, &items);
            // Long lists are thinned out: 100 items give a step of 12 and 9 texts, while up to 15
            // items are all taken. A setting without choices gets no entry, so no list is empty
            // when one is drawn from it.
            for (int item = 0; item < items; item += std::max(items / 8, 1)) {
                char text[200] = "";
                host->driver.Send(message::GetChoiceText, TagParameter(tag, item), text);
                choices[tag].push_back(text);
            }
        }
        // Replaces whatever was collected: no text, one with a counter, and one with date and
        // time, as EncodeImprint reads them.
        choices[1411] = {"", "No. #", "%1D %2T"};
        return choices;
    }
};

TEST_P(WendrelMixture, IsUnderstood) {
    // What is told of settings that don't fit together.
    constexpr int ditherMissing = -4745, gammaMissing = -4746, sidesDiffer = -4750, badResolution = -4752;
    ASSERT_GE(FindExport<HRESULT()>(LoadLibrary("processing.dll"), "DllRegisterServer")(), 0);
    Start(GetParam());
    const auto choices = CollectChoices();
    // The seed is fixed and the map is sorted, so a failing mixture comes again in the next run.
    std::mt19937 random(4711);
    for (int round = 0; round < 100; ++round) {
        std::string mixture;
        for (const auto& [tag, texts] : choices) {
            if (random() % 4 != 0) continue;
            const std::string& text = texts[random() % texts.size()];
            host->Set(tag, text.c_str());
            mixture += std::to_string(tag) + "=" + text + "; ";
        }
        // Behind the mixture, so it overrides a resolution that was drawn.
        host->Set(tag::XResolution, 100);
        PutPaper("cheque*2");  // more would be read ahead for nobody
        DeliveredPage page;
        host->Scan(page);
        ASSERT_THAT(host->end, AnyOf(error::EndOfData, ditherMissing, gammaMissing, sidesDiffer,
                                     badResolution, error::NoPage))
            << host->ErrorText(host->end) << "\n"
            << mixture << "\n"
            << testing::PrintToString(scanner->Complaints());
        host->driver.Send(message::Flush);
        // The next round begins without the choices of this one.
        host->driver.Send(message::ResetTags);
    }
}

INSTANTIATE_TEST_SUITE_P(Models, WendrelMixture,
                         testing::Values("MWF 3577", "MWF 3599", "DT-L3146", "DT-L3171", "DT-R4826"));

}  // namespace
