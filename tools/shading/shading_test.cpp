// The tool by its buttons, on a simulated scanner.
#include <gmock/gmock.h>

#include "platform/controls/common_controls.h"
#include "platform/system/files.h"
#include "platform/system/locale.h"
#include "platform/system/memory.h"
#include "platform/system/processes.h"
#include "platform/system/sync.h"
#include "platform/system/time.h"
#include "platform/window/testing.h"
#include "platform/window/window.h"
#include "sim/profiles/brisca_shading.h"
#include "sim/simulator.h"
#include "tools/shading/dialogs.h"
#include "tools/shading/resource.h"
#include "tools/shading/texts.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// Texts beyond 511 characters are cut.
std::string TextOf(HWND dialog, int item) {
    char text[512] = "";
    GetDlgItemText(dialog, item, text, sizeof(text));
    return text;
}

// A scripted user answers the tool's dialogs while a simulated scanner answers its commands.
// ShowAdjustmentDialog runs until the script has closed the window, so each test reads as a plain
// sequence.
struct Shading : testing::Test {
    // The folder is one of those the tool searches for its texts. The file has to be there before
    // the first text is translated, as the search is made only once in a process.
    static void SetUpTestSuite() {  // as the setup does
        const auto texts =
            ReadWholeFile(std::string(std::getenv("SCANNING_SOURCE")) + "/tools/shading/KT41.LOC");
        CreateDirectory("C:\\Windows\\ORRINLT", nullptr);
        WriteWholeFile("C:\\Windows\\ORRINLT\\KT41.LOC", texts.value());
    }
    // Presses OK, then Yes, and tells what the tool says at the end.
    std::string Adjust(int answer = YES_BUTTON) {
        std::string prompt;
        // The click on OK comes back when the question, the progress and any advice are over.
        // Advice has then filled the prompt and is kept; otherwise the window's own text is the
        // result. Cancel closes the window.
        user.onDialog([&](HWND dialog) {
            ClickControl(GetDlgItem(dialog, IDOK));
            if (prompt.empty()) prompt = TextOf(dialog, PROMPT_TEXT);
            ClickControl(GetDlgItem(dialog, IDCANCEL));
        });
        // The second dialog is the question whether to begin.
        user.onDialog([&](HWND dialog) { ClickControl(GetDlgItem(dialog, answer)); });
        user.onEveryDialog([&](HWND dialog) {  // progress, which can't be cancelled, or advice
            // Escape is pressed on purpose: an adjustment that still completes shows that it had
            // no effect.
            if (GetDlgItem(dialog, PROGRESS_BAR)) PressKey(dialog, VK_ESCAPE);
            if (!GetDlgItem(dialog, ADVICE_TEXT)) return;
            prompt = TextOf(dialog, ADVICE_TEXT);
            ClickControl(GetDlgItem(dialog, IDOK));
        });
        ShowAdjustmentDialog();
        return prompt;
    }
    void Connect(const char* section, const char* connection, const char* redEmphasis = "0") {
        scanner = std::static_pointer_cast<sim::Kt41>(sim::AddScanner(
            section, {{"Profile", "kt41"}, {"Connection", connection}, {"RedEmphasis", redEmphasis}}));
        // Each test starts with an empty feeder and puts in the paper it needs.
        scanner->TakePaperOut();
    }
    // Whatever a test is about, the simulated scanner must have had nothing to object to in the
    // commands it got.
    void TearDown() override {
        if (scanner) {
            EXPECT_THAT(scanner->Complaints(), IsEmpty());
        }
    }

    // Messages add up over several calls of Adjust, so later expectations count the earlier ones
    // too.
    std::vector<std::string> Texts() const {  // of message boxes
        std::vector<std::string> texts;
        for (const ShownMessage& message : user.messages()) texts.push_back(message.text);
        return texts;
    }

    ModalScript user;
    std::shared_ptr<sim::Kt41> scanner;
};

// First, since a scanner over Still Image is found before it.
TEST_F(Shading, ThereIsASecondPassForRedEmphasis) {
    Connect("KT", "SCSI 4", "1");
    scanner->Unplug();
    Adjust();
    EXPECT_THAT(Texts(), ElementsAre("No Devices Found.", "Scanner Adjustment is cancelled."));
    scanner->PlugIn();
    // Two sheets, for the second pass asks for paper again; that request is the third message,
    // after the two from the unplugged attempt.
    scanner->PutPaper("blank*2");
    EXPECT_EQ(Adjust(), "Scanner Adjustment is completed.");
    EXPECT_LE(scanner->Unevenness(), 2);
    EXPECT_EQ(Texts().at(2), "Load the Adjustment Paper and click 'OK'.");
    EXPECT_EQ(Texts().size(), 3u);
}

TEST_F(Shading, DirtLeavesTheMemoryAsItIsAndWhitePaperMakesItEven) {
    Connect("BRISCA KT-41 USB", "Still Image");
    scanner->PutPaper("border");  // its upper edge is dark
    EXPECT_THAT(Adjust(), testing::StartsWith("Scanner Adjustment is cancelled. Please check"));
    // Dirt is found before anything is written: neither shading nor a time is stored.
    EXPECT_FALSE(scanner->HasShading());
    EXPECT_EQ(scanner->AdjustedAt(), 0u);

    scanner->TakePaperOut();
    scanner->PutPaper("blank");
    EXPECT_EQ(Adjust(), "Scanner Adjustment is completed.");
    EXPECT_LE(scanner->Unevenness(), 2);
    // A minute's tolerance covers the time the adjustment itself takes.
    EXPECT_NEAR(scanner->AdjustedAt(), std::time(nullptr), 60);
    // Advice on dirt has a dialog of its own, so no message box was shown in either run.
    EXPECT_THAT(user.messages(), IsEmpty());
}

TEST_F(Shading, TroubleIsToldInWords) {
    Connect("BRISCA KT-41 USB", "Still Image");
    Adjust();
    EXPECT_THAT(Texts(), ElementsAre("No Medium.", "Scanner Adjustment is cancelled."));
    scanner->PutPaper("blank");
    scanner->UnplugAfter(500'000);
    Adjust();
    // Losing the connection midway adds two messages to the first two; their wording is left open.
    EXPECT_EQ(Texts().size(), 4u);
    scanner->PlugIn();
    scanner->TakePaperOut();
    scanner->PutPaper("blank");
    constexpr int send = 0x2A;
    const int sent = scanner->CountOf(send);
    scanner->AnswerWith(send, sim::sense::InvalidParameter);  // it won't keep the time
    Adjust();
    EXPECT_EQ(Texts().size(), 6u);
    // The one command sent is the trial writing of the service record. Its refusal must stop the
    // tool before any shading is sent.
    EXPECT_EQ(scanner->CountOf(send), sent + 1);  // and nothing else is changed

    const std::size_t commands = scanner->Received().size();
    Adjust(NO_BUTTON);
    // Answering No must end it without a single command to the scanner and without a message.
    EXPECT_EQ(scanner->Received().size(), commands);
    EXPECT_EQ(Texts().size(), 6u);
}

TEST(ShadingProgram, RunsOnceAndSpeaksTheLanguageOfItsCaller) {
    SetLanguage(1031);
    EXPECT_EQ(Translated("Scanner Adjustment is completed."), "Der Scanner ist abgeglichen.");
    // With line feeds and tabs, this text is found only if they are turned into the marks used in
    // the file.
    const std::string advice =
        "Scanner Adjustment is cancelled. Please check the following.\n\n\tClean the scanner glass or "
        "Adjustment Paper.\n\n\tLoad the Adjustment Paper with proper size.";
    EXPECT_NE(Translated(advice), advice);
    // The language is shared by the whole process, so it is put back for other tests.
    SetLanguage(1033);

    // Holds the name the program claims for itself, so the program must leave before it shows a
    // window. If it didn't, its dialog would wait for a user and the ten seconds would run out.
    // The handle stays open until then, as closing it would free the name.
    const HANDLE other = CreateMutex(nullptr, FALSE, "Brisca KT-41 Scanner Adjustment Tool");
    PROCESS_INFORMATION process;
    STARTUPINFO startup;
    ASSERT_TRUE(CreateProcess("shading.exe", "shading -lang 1031 -ignore_multiple", nullptr, nullptr, FALSE,
                              0, nullptr, nullptr, &startup, &process));
    EXPECT_EQ(WaitForSingleObject(process.hProcess, 10'000), WAIT_OBJECT_0);
    CloseHandle(other);
}

}  // namespace
