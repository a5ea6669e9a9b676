// The program as its user types it, and what its pages look like on paper.
#include <gmock/gmock.h>
#include <sys/wait.h>

#include <cstdlib>
#include <future>

#include "imaging/stoat.h"
#include "imaging/stoat/data/printed_paper.h"
#include "platform/system/registry.h"
#include "tools/print_page/picture.h"

namespace {

using testing::HasSubstr;

struct Outcome {
    std::string text;
    int exitCode = 0;
};

// The shell splits the arguments, so "--bits 3x" reaches the program as two of them. Its stderr is
// folded into the text, so a test finds a message wherever it was written.
Outcome Type(const std::string& arguments) {
    const std::string program = std::string(std::getenv("SCANNING_MODULES")) + "/print_page ";
    std::FILE* output = popen((program + arguments + " 2>&1").c_str(), "r");
    Outcome outcome;
    char part[1000];
    while (std::fgets(part, sizeof(part), output)) outcome.text += part;
    // pclose waits for the program and gives a wait status rather than its exit code: an exit with
    // 2 comes back as 512.
    outcome.exitCode = WEXITSTATUS(pclose(output));
    return outcome;
}

// How light the wedge's step looks when the engine has printed its dots.
double LightOfStep(const Engine& engine, const Picture& print, int step) {
    // Steps lie side by side from the left edge, each a square of wedgeStepSide: step 2 begins at
    // column 2 * wedgeStepSide. The dots are gathered row by row.
    Dots dots{wedgeStepSide, {}, 255};
    for (int y = 0; y < wedgeStepSide; ++y)
        for (int x = 0; x < wedgeStepSide; ++x) dots.sizes.push_back(print.At(step * wedgeStepSide + x, y));
    return MeasureLight(engine, dots);
}

TEST(PrintPage, PrintsGreysAsLightAsTheyShouldLook) {
    const std::string folder = std::getenv("SCANNING_ROOT");
    for (const char* options : {"", " --screen low", " --screen high", " --bits 2", " --bits 4"}) {
        // A failed run has to end the test here: the folder is the same for all options, so
        // pictures of an earlier run would be measured instead.
        const Outcome outcome = Type("--folder " + folder + options);
        ASSERT_EQ(outcome.exitCode, 0) << outcome.text;
        for (const Engine& engine : Engines()) {
            const Picture print = ReadPicture(folder + "/" + engine.name + ".png");
            for (int step = 0; step < wedgeSteps; ++step)
                EXPECT_NEAR(LightOfStep(engine, print, step), ReferenceLight(step * 255 / (wedgeSteps - 1)),
                            0.01)
                    << engine.name << options << ", step " << step;
        }
    }
}

TEST(PrintPage, PrintsForSeveralAtOnce) {
    std::vector<std::future<Outcome>> prints;
    for (int i = 0; i < 4; ++i) {
        const std::string folder = std::getenv("SCANNING_ROOT") + std::string("/") + std::to_string(i);
        // Without launch::async the calls might be put off until get() and run one after another,
        // which would test nothing about sharing.
        prints.push_back(std::async(std::launch::async, Type, "--folder " + folder));
    }
    for (std::future<Outcome>& print : prints) {
        const Outcome outcome = print.get();
        EXPECT_EQ(outcome.exitCode, 0) << outcome.text;
    }
}

TEST(PrintPage, FindsADatabaseThatHasMoved) {
    ASSERT_EQ(Type("--engines").exitCode, 0);
    constexpr char server[] =
        "SOFTWARE\\Classes\\CLSID\\{D69902F2-D357-11D3-99C5-0060B0575A79}\\InprocServer32";
    // Both places that record a folder now name one that is gone, yet the program must still list
    // its engines.
    WriteRegistryText(HKEY_LOCAL_MACHINE, server, "", "C:\\Gone\\stoat.dll");
    WriteRegistryText(HKEY_LOCAL_MACHINE, tonraSettings, "InstallLocation", "C:\\Gone");
    const Outcome outcome = Type("--engines");
    EXPECT_EQ(outcome.exitCode, 0) << outcome.text;
}

TEST(PrintPage, SaysWhatIsWrong) {
    // Exit code 2 is for arguments that can't be understood, 1 for those that name something that
    // isn't there. "Hadle" begins two engines' names, and a beginning isn't enough.
    const struct {
        const char* arguments;
        int exitCode;
        const char* words;
    } cases[] = {
        {"--help", 0, "--engine NAME"},
        {"--engines", 0, "Hadley 40\nHadley 90\n"},
        {"--colour", 2, "There is no option \"--colour\""},
        {"--bits 3x", 2, "\"3x\" doesn't fit --bits"},
        {"--engine", 2, "needs a value"},
        {"--engine Hadle", 1, "There is no engine \"Hadle\""},
        {"missing.png", 1, "missing.png"},
    };
    for (const auto& row : cases) {
        const Outcome outcome = Type(row.arguments);
        EXPECT_EQ(outcome.exitCode, row.exitCode) << row.arguments;
        EXPECT_THAT(outcome.text, HasSubstr(row.words)) << row.arguments;
    }
}

}  // namespace
