// Parts of the family's driver that need no scanner.
#include <gmock/gmock.h>
#include <stdlib.h>

#include <filesystem>
#include <fstream>
#include <regex>
#include <set>

#include "drivers/ruvudaz/jpeg_split.h"
#include "drivers/ruvudaz/settings.h"
#include "drivers/ruvudaz/tone_curve.h"
#include "sim/picture.h"
#include "sim/profiles/duplex_jpeg.h"

namespace {

using Bytes = std::vector<std::uint8_t>;

// The expected streams are the two that went into the joined one, so the splitter is measured
// against the encoder, and then against itself with smaller cuts.
TEST(DuplexJpeg, IsSplitIntoTheSamePicturesWhereverItIsCut) {
    sim::Window window;
    window.width = 10200;
    window.length = 6000;
    window.kind = sim::ImageKind::Grey;
    const sim::Sheet sheet = sim::ReadStack("photo").front();
    const sim::JpegCoding coding{.quality = 75, .tables = {}, .restartEachRow = true, .bare = true};
    const Bytes front = sim::EncodeJpeg(*sim::TakePicture(sheet, sim::SheetSide::Front, window), coding);
    const Bytes back = sim::EncodeJpeg(*sim::TakePicture(sheet, sim::SheetSide::Back, window), coding);
    const Bytes joined = sim::JoinSides(front, back);

    // Joins the pieces of each side, so that results can be compared however many pieces a cut
    // yields.
    const auto split = [&](std::size_t chunk) {
        DuplexJpegSplitter splitter;
        std::array<Bytes, 2> sides;
        Bytes stream = joined;
        for (std::size_t place = 0; place < stream.size(); place += chunk) {
            // The last chunk is shorter when the stream isn't a multiple of the chunk size.
            auto pieces =
                splitter.Split(std::span(stream).subspan(place, std::min(chunk, stream.size() - place)));
            for (auto* piece : {&pieces.front, &pieces.back}) {
                // A chunk may hold nothing for one of the sides, whose piece is then null.
                if (!*piece) continue;
                const auto data = (*piece)->Data();
                // The comparison serves as index: false is 0, the front, and true is 1, the back.
                Bytes& side = sides[piece == &pieces.back];
                side.insert(side.end(), data.begin(), data.end());
            }
        }
        return sides;
    };
    const auto whole = split(joined.size());
    EXPECT_TRUE(whole[1] == back);
    // The front's last row ends with a restart marker, where the back's ends the picture.
    EXPECT_TRUE(std::equal(front.begin(), front.end() - 2, whole[0].begin()));
    // FF D9 is the marker that ends a JPEG picture.
    EXPECT_THAT(Bytes(whole[0].end() - 2, whole[0].end()), testing::ElementsAre(0xFF, 0xD9));
    // Odd sizes such as 1001 put cuts at odd and even offsets, so a marker of two bytes may be
    // torn apart.
    for (const std::size_t chunk : {1000, 1001, 1024, 1777, 4099})
        EXPECT_TRUE(split(chunk) == whole) << chunk;
}

TEST(ToneCurve, FollowsEachSetting) {
    const auto levels = [](const ToneSettings& settings, std::initializer_list<int> inputs) {
        std::vector<int> outputs;
        for (const int input : inputs) outputs.push_back(ToneCurveValue(input, settings));
        return outputs;
    };
    using testing::ElementsAre;
    // Default settings must leave each level as it is.
    EXPECT_THAT(levels({}, {0, 1, 100, 254, 255}), ElementsAre(0, 1, 100, 254, 255));
    // The setting counts tenths: 16 means the exponent 1/1.6, so 64 becomes 255 * (64/255)^0.625 =
    // 107.48, thus 107.
    EXPECT_THAT(levels({.gamma = 16}, {1, 64, 128, 192, 254}), ElementsAre(8, 107, 166, 214, 254));
    // Shadow and highlight are stretched to 0 and 255: 128 becomes (128 - 10) * 255 / 220 = 136.8,
    // thus 137.
    EXPECT_THAT(levels({.shadow = 10, .highlight = 230}, {10, 11, 128, 229, 230}),
                ElementsAre(0, 1, 137, 254, 255));
    // The two limits may come in either order.
    EXPECT_EQ(MakeToneTable({.shadow = 230, .highlight = 10}),
              MakeToneTable({.shadow = 10, .highlight = 230}));
    // Full contrast steepens the middle: the 128 levels from 64 to 192 spread over 220, from 18 to
    // 238, while 128 stays in place.
    EXPECT_THAT(levels({.contrast = 100}, {32, 64, 128, 192, 224}), ElementsAre(9, 18, 128, 238, 247));
    EXPECT_EQ(MakeToneTable({.gamma = 100}), MakeToneTable({.gamma = 99}));
    EXPECT_EQ(ToneSettings::BrightnessPercent(128), 50);
    // A negative brightness gives the middle, as 128 does.
    EXPECT_EQ(ToneSettings::BrightnessPercent(-3), 50);
    // The setting starts at 1, which must still give 0 percent.
    for (const auto& [setting, percent] : {std::pair(1, 0), {50, 50}, {100, 100}}) {
        EXPECT_EQ(ToneSettings::ContrastPercent(setting), percent);
    }
}

TEST(Firmware, CountsOnWithEachLetter) {
    // The letter counts from A = 0 and makes the high byte, so J is 9 and K is 10. The two digits
    // are decimal: 12 gives 0x0C. A letter behind them changes nothing.
    EXPECT_EQ(FirmwareLevel("0J00"), 0x900);
    EXPECT_EQ(FirmwareLevel("0J12s"), 0x90C);
    EXPECT_EQ(FirmwareLevel("0K00"), 0xA00);
    // Too short, no letter, or a small letter: each gives 0 rather than an error.
    for (const char* none : {"", "0K0", "0310", "0k00"}) EXPECT_EQ(FirmwareLevel(none), 0) << none;
}

// A misspelt name would only show when its line runs.
TEST(Names, AreThoseOfSettings) {
    std::set<std::string> known, unknown;
    for (const Setting& row : FamilySettings()) known.insert(row.name);
    // Only names written as literals right behind these calls are found. One that reaches them
    // through a variable goes unchecked.
    const std::regex asked(
        R"re((?:\b(?:Is|IsOn)<|\b(?:IsOn|Other|GetTagLong|GetTagByName|FindTagByName|Report)\()"(\w+)")re");
    // SCANNING_SOURCE must be set to the root of the sources. Subfolders are searched as well.
    for (const auto& file : std::filesystem::recursive_directory_iterator(getenv("SCANNING_SOURCE") +
                                                                          std::string("/drivers/ruvudaz"))) {
        if (file.path().extension() != ".cpp") continue;
        std::ifstream stream(file.path());
        const std::string text(std::istreambuf_iterator<char>(stream), {});
        for (std::sregex_iterator name(text.begin(), text.end(), asked), end; name != end; ++name)
            if (!known.contains((*name)[1]) && !FindStandardSetting((*name)[1].str().c_str()))
                unknown.insert((*name)[1]);
    }
    // The set is sorted, so the names stand here in alphabetical order. The test also fails when
    // one of them is no longer asked for.
    EXPECT_THAT(unknown, testing::ElementsAre("Channel", "ChannelEnable", "GammaMetaIndex"));  // of some drivers
}

}  // namespace
