// Every model of every driver: each side and each kind of image is what a camera over the paper would see.
#include <random>

#include "drivers/ruvudaz/testing/fixture.h"

namespace {

// Packs two 8-bit pixels into a byte by keeping the upper four bits of each, the left pixel in the
// high half: 0xAB and 0xCD become 0xAC. The width must be even and the rows whole, or x + 1 would
// reach into the next row or past the end.
std::vector<std::uint8_t> InFourBits(const std::vector<std::uint8_t>& grey, int width) {
    std::vector<std::uint8_t> packed;
    for (std::size_t row = 0; row < grey.size(); row += static_cast<std::size_t>(width)) {
        for (std::size_t x = 0; x < static_cast<std::size_t>(width); x += 2)
            packed.push_back(static_cast<std::uint8_t>((grey[row + x] & 0xF0) | grey[row + x + 1] >> 4));
    }
    return packed;
}

TEST_F(Ruvudaz, EachModelScansInEveryModeThatItOffers) {
    for (const auto& [driver, model, hasFlatbed] : allModels) {
        Start(model, "letter", driver);
        for (const LONG scanType : {Flatbed, Front, Duplex, Back}) {
            if (scanType == Flatbed && !hasFlatbed) continue;
            for (const auto& [kind, bits] : {std::pair(ImageKind::Lineart, 1),
                                             {ImageKind::Grey, 4},
                                             {ImageKind::Grey, 8},
                                             {ImageKind::Colour, 8}}) {
                SCOPED_TRACE(testing::Message() << model << ", scan type " << scanType << ", kind "
                                                << int(kind) << ", " << bits << " bits");
                // Feeder and glass are both loaded for each round, so the scan type alone decides
                // which of them is read, and no round depends on what the one before it used up.
                PutPaper("letter");
                scanner->LayOnGlass("letter");
                host->Set(tag::ScanType, scanType);
                SetMode(kind);
                host->Set(tag::BitsPerSample, bits);
                const auto pages = host->ScanAll();
                // An assertion that stops the test, since the loop below would otherwise compare
                // too few pages, or none, and pass.
                ASSERT_THAT(pages, SizeIs(scanType == Duplex ? 2 : 1)) << host->ErrorText(host->end);
                for (std::size_t i = 0; i < pages.size(); ++i) {
                    // Duplex delivers the front as page 0 and the back as page 1; a scan of the
                    // back alone delivers it as page 0.
                    const SheetSide side = scanType == Back || i == 1 ? SheetSide::Back : SheetSide::Front;
                    // The expected picture is made in the size that the driver reports, which is
                    // why the number of lines is checked on its own below.
                    const int width = pages[i].tags.at(tag::ImageWidth),
                              lines = pages[i].tags.at(tag::ImageLength);
                    auto expected = Photograph("letter", side, kind, width, lines);
                    if (kind == ImageKind::Grey)
                        std::ranges::transform(expected, expected.begin(), std::bit_not());  // 0: white
                    if (bits == 4) expected = InFourBits(expected, width);
                    EXPECT_TRUE(pages[i].data == expected) << "page " << i;
                    // A letter sheet is 11 inches long, so 1100 lines are 100 to the inch.
                    EXPECT_EQ(lines, 1100);
                    // Tags 1764 and 1791 are "LastPageSize" and "LastPageSide" in
                    // settings_device.cpp: the bytes of the page as delivered, after any packing,
                    // and 1 for a back.
                    EXPECT_EQ(pages[i].tags.at(1764), static_cast<LONG>(expected.size()));
                    EXPECT_EQ(pages[i].tags.at(1791), side == SheetSide::Back);
                }
            }
        }
        // The driver goes first, while its scanner is still there; then the place is free for the
        // next model.
        host.reset();
        scanner->Unplug();
    }
}

// The texts that a driver offers for its settings.
std::map<int, std::vector<std::string>> OfferedBy(DriverHost& host) {
    std::map<int, std::vector<std::string>> choices;
    LONG count = 0;
    host.driver.Send(message::GetCount, 0, &count);
    for (int i = 0; i < count; ++i) {
        LONG tag = 0;
        host.driver.Send(message::GetLong, TagParameter(0, i), &tag);
        const bool choosesScanner = tag == tag::ScannerId || (tag >= 1536 && tag <= 1540);
        const bool opensDialog =
            tag == tag::MoreSettings || tag == tag::ExtendedDialog || tag == tag::FilterConfigure;
        const bool leavesThePage = tag == tag::YPosition || tag == tag::XPosition;
        WORD items = 0;
        if (choosesScanner || opensDialog || leavesThePage) continue;
        host.driver.Send(message::GetChoiceCount, tag, &items);
        // Long lists are sampled in even steps: 100 items give a step of 12 and so the items 0, 12
        // up to 96, while lists of up to 15 items are taken whole.
        for (int item = 0; item < items; item += std::max(items / 8, 1)) {
            char text[200] = "";
            host.driver.Send(message::GetChoiceText, TagParameter(tag, item), text);
            // The entry is made only here, so a setting without choices has none, and the test
            // below can divide by the number of texts.
            choices[tag].push_back(text);
        }
    }
    return choices;
}

// Whatever an application chooses, be it meant for another model, the scanner understands what comes of it.
TEST_F(Ruvudaz, NoMixtureOfSettingsConfusesTheScanner) {
    std::map<std::string, std::map<int, std::vector<std::string>>> choices;  // of all models of a driver
    for (const auto& [driver, model, hasFlatbed] : allModels) {
        Start(model, "letter", driver);
        for (const auto& [tag, texts] : OfferedBy(*host)) {
            auto& all = choices[driver][tag];
            all.insert(all.end(), texts.begin(), texts.end());
        }
        host.reset();
        scanner->Unplug();
    }
    // A fixed seed draws the same mixtures in each run, so a failure can be repeated.
    std::mt19937 random(4711);
    for (const auto& [driver, model, hasFlatbed] : allModels) {
        // The stack is put in once and has to last for all eight rounds.
        Start(model, "cheque*500", driver);
        for (int round = 0; round < 8; ++round) {
            std::string mixture;
            for (const auto& [tag, texts] : choices[driver]) {
                // About one setting in four is chosen, in the order of the tags.
                if (random() % 4 != 0) continue;
                const std::string& text = texts[random() % texts.size()];
                // The result is not checked, as the text may come from another model, which offers
                // more than this one.
                host->Set(tag, text.c_str());
                mixture += std::to_string(tag) + "=" + text + "; ";
            }
            // Set after the mixture, so that it replaces any resolution drawn above.
            host->Set(tag::XResolution, 50);
            DeliveredPage page;
            host->Scan(page);
            // Besides a normal end, these three refusals are accepted. Any other end stops the
            // test and prints the mixture that led to it.
            constexpr int ditherMissing = -4908, gammaMissing = -4909, topNotZero = -4915;
            ASSERT_THAT(host->end, testing::AnyOf(error::EndOfData, ditherMissing, gammaMissing, topNotZero))
                << model << ": " << host->ErrorText(host->end) << "\n"
                << mixture << "\n"
                << testing::PrintToString(scanner->Complaints());
            // Without these two, the batch and the settings of this round would carry over into
            // the next.
            host->driver.Send(message::Flush);
            host->driver.Send(message::ResetTags);
        }
        host.reset();
        scanner->Unplug();
    }
}

// Of both sides the scanner may have nothing yet, again and again: only when nothing comes at all it is faulty.
TEST_F(Ruvudaz, WaitsForEachPieceOfASheet) {
    testclock::SetSpeed(2000);
    for (const auto& [driver, model, hasFlatbed] : allModels) {
        if (hasFlatbed) continue;
        Start(model, "letter*2", driver);
        host->Set(tag::ScanType, Duplex);
        SetMode(ImageKind::Grey);
        // Scanned without any hesitation: the pages that the late ones must equal byte for byte.
        const auto pages = host->ScanAll();
        for (const int times : {1, 60}) {
            SCOPED_TRACE(testing::Message() << model << ", " << times);
            scanner->Hesitate(times);
            PutPaper("letter*2");
            const auto late = host->ScanAll();
            // Two sheets with two sides each.
            ASSERT_EQ(late.size(), 4u) << host->ErrorText(host->end);
            for (std::size_t i = 0; i < 4; ++i) EXPECT_TRUE(late[i].data == pages[i].data) << i;
        }
        // Here the patience must run out: no page comes, and the error names the duplex reading.
        scanner->Hesitate(500);
        PutPaper("letter");
        EXPECT_THAT(host->ScanAll(), IsEmpty());
        EXPECT_EQ(host->ErrorText(host->end), "Error in duplex reading mode");
        scanner->Hesitate(0);
        host.reset();
        scanner->Unplug();
    }
}

TEST_F(Ruvudaz, ScansOnAfterEveryTrouble) {
    constexpr int doubleFeed = -4902;
    const struct {
        const char* what;
        std::function<void()> happens;
        int error;
        // For troubles that new paper alone puts right.
        std::function<void()> isMended = [] {};
    } troubles[] = {
        {"jam", [&] { scanner->FailPage(2, sim::Trouble::Jam); }, error::PaperJam},
        {"double feed", [&] { scanner->FailPage(2, sim::Trouble::DoubleFeed); }, doubleFeed},
        {"cover", [&] { scanner->OpenCover(true); }, error::CoverOpen, [&] { scanner->OpenCover(false); }},
        {"empty feeder", [&] { scanner->TakePaperOut(); }, error::NoPage},
        {"unplugged", [&] { scanner->UnplugAfter(750'000); }, error::NotReady, [&] { scanner->PlugIn(); }},
        {"switched off and on", [&] { scanner->PowerCycle(); }, error::NoPage},
    };
    // The settings below are made once for each driver, before the troubles, so they also have to
    // outlast every one of them.
    std::string_view last;
    for (const auto& [driver, model, hasFlatbed] : allModels) {
        // The exchange compares with the model just before, so this relies on the models of a
        // driver standing together; a driver listed in two places would be tested twice.
        if (std::exchange(last, driver) == driver) continue;  // one of each driver
        Start(model, "letter", driver);
        host->Set(tag::XResolution, 50);
        host->Set(tag::ScanType, Duplex);
        host->Set(tag::ScanAhead, 1);
        SetMode(ImageKind::Colour);
        host->Set(setting::DoubleFeedEnable, 1);
        host->Set(5422, 1);  // ... which ends the batch
        for (const auto& trouble : troubles) {
            if (std::string_view(driver) == "bunting" && trouble.error == doubleFeed) continue;
            SCOPED_TRACE(testing::Message() << model << ", " << trouble.what);
            PutPaper("letter*3");
            // Comes after the paper, because the empty feeder is made by taking that paper out
            // again.
            trouble.happens();
            host->ScanAll();
            EXPECT_EQ(host->end, trouble.error);
            trouble.isMended();
            PutPaper("letter*2");
            // Two sheets must give exactly four pages: one more would be left over from the broken
            // batch of three, one less would be lost.
            const auto pages = host->ScanAll();
            EXPECT_THAT(pages, SizeIs(4)) << host->end << ' ' << host->ErrorText(host->end);
        }
        host.reset();
        scanner->Unplug();
    }
}

TEST_F(Ruvudaz, AnAbandonedBatchLeavesTheScannerReady) {
    for (const auto& [driver, model, hasFlatbed] : allModels) {
        SCOPED_TRACE(model);
        Start(model, "letter*50", driver);
        host->Set(tag::XResolution, 50);
        host->Set(tag::ScanType, Duplex);
        host->Set(tag::ScanAhead, 1);
        DeliveredPage page;
        ASSERT_TRUE(host->Scan(page));
        // Starts the next page without fetching its data, so that the flush meets a page under
        // way.
        ASSERT_GE(host->driver.Send(message::StartScan), 0);  // the back, not read to its end
        EXPECT_GE(host->driver.Send(message::Flush), 0);
        // Scanning ahead may have drawn in some sheets already, but at most 19 of the 50 may be
        // gone.
        EXPECT_GT(scanner->SheetsLeft(), 30u);
        PutPaper("letter");
        // One sheet, two pages: nothing of the abandoned batch may come before them.
        EXPECT_THAT(host->ScanAll(), SizeIs(2)) << host->ErrorText(host->end);
        host.reset();
        scanner->Unplug();
    }
}

}  // namespace
