// What the drivers of the family share, at a simulated scanner.
#include <gmock/gmock.h>

#include <algorithm>

#include "drivers/ostrel/device.h"
#include "kit/driver/testing/driver_host.h"
#include "kit/settings/capabilities.h"
#include "platform/system/files.h"
#include "platform/system/module.h"
#include "platform/system/paths.h"
#include "platform/window/testing.h"
#include "platform/window/window.h"
#include "sim/profiles/fulmar.h"
#include "sim/simulator.h"

namespace {

using testing::HasSubstr;
using testing::IsEmpty;
using Bytes = std::vector<std::uint8_t>;

constexpr char name[] = "Ostrel Scanner s95";

class Ostrel : public testing::Test {
  protected:
    // The scanner is added once for all tests, under the name by which SetUp finds it again.
    static void SetUpTestSuite() {
        sim::AddScanner(name,
                        {{"Profile", "fulmar"}, {"Connection", "Still Image"}, {"Product", "s95 Scanner"}});
    }
    void SetUp() override {
        scanner = std::static_pointer_cast<sim::FulmarScanner>(sim::FindScanner(name));
        Start();
    }
    void TearDown() override { host.reset(); }

    // Also called in the middle of a test, to get a driver that starts anew. The assertion leaves
    // Start alone, not the test that called it.
    void Start() {
        host.reset();
        host.emplace("fulmar");
        ASSERT_EQ(host->result, 0) << host->ErrorText(host->result);
    }

    // A command with 6 bytes that reads.
    Bytes Read(const Bytes& command, std::size_t size, std::size_t room) {
        using namespace raw_command;
        // Data is where the header ends and the answer begins. Bytes that aren't set below stay
        // zero.
        Bytes record(Data + room);
        record[CommandLength] = static_cast<std::uint8_t>(command.size());
        std::ranges::copy(command, record.begin() + Command);
        record[raw_command::Direction] = 2;
        record[SenseLength] = 0xFF;
        // The length goes low byte first: 300 would be 44 and then 1. Two bytes hold up to 65535.
        record[DataLength] = static_cast<std::uint8_t>(size);
        record[DataLength + 1] = static_cast<std::uint8_t>(size >> 8);
        // Kept for the test to check, since a refused command still returns its record with the
        // sense bytes.
        code = ErrorNumber(host->driver.Send(message::RawCommand, 0, record.data()));
        return record;
    }

    std::string Text(int tag) {
        char text[100] = "";
        host->driver.Send(message::GetText, TagParameter(tag, sizeof text), text);
        return text;
    }

    std::shared_ptr<sim::FulmarScanner> scanner;
    // Optional, so that Start can take one driver down before it sets up the next.
    std::optional<DriverHost> host;
    int code = 0;
};

// An inquiry has to pass through the driver and bring back the maker's name, 8 characters from
// byte 8 on. Commands that the scanner refuses have to fail and hand over its sense data.
TEST_F(Ostrel, ApplicationsCanSendCommandsOfTheirOwn) {
    constexpr std::uint8_t inquiry = 0x12, unknown = 0x1F, makersOwn = 0xEE, illegalRequest = 5;
    constexpr std::size_t size = 36, maker = 8;
    const Bytes answer = Read({inquiry, 0, 0, 0, size, 0}, size, size);
    EXPECT_EQ(code, 0);
    EXPECT_EQ(
        std::string(answer.begin() + raw_command::Data + maker, answer.begin() + raw_command::Data + 16),
        "OSTREL  ");

    for (const std::uint8_t operation : {unknown, makersOwn}) {
        const Bytes refused = Read({operation, 0, 0, 0, size, 0}, size, size);
        EXPECT_NE(code, 0);
        // The sense key is the lower half of byte 2; the upper bits are flags and are masked out.
        EXPECT_EQ(refused[raw_command::Sense + 2] & 0xF, illegalRequest) << int{operation};
    }
}

// The scanner gets one number for two settings: the minutes, or 0 while the switch is off. A reset
// turns the switch on again and brings back the usual 15 minutes.
TEST_F(Ostrel, TheScannerLearnsWhenToSleep) {
    constexpr int enabled = 5425, minutes = 5426;
    host->Set(minutes, 20);
    EXPECT_EQ(scanner->EnergySaver(), 20);
    host->Set(enabled, 0);
    EXPECT_EQ(scanner->EnergySaver(), 0);
    host->driver.Send(message::ResetTags);
    EXPECT_EQ(scanner->EnergySaver(), 15);

    scanner->PutPaper("cheque*3");
    host->Set(tag::ScanAhead, 1);
    DeliveredPage page;
    ASSERT_TRUE(host->Scan(page)) << host->ErrorText(host->end);
    // The new value is set between two pages and looked at after the last one, so it must not get
    // lost while sheets are still coming.
    host->Set(minutes, 37);  // the scanner is still busy
    while (host->ScanNext(page)) continue;
    EXPECT_EQ(scanner->EnergySaver(), 37);
}

// Four files go into the user's folder: one cut short by a byte, one renamed to "Attic", an empty
// one, and "Depot" with another kind. The damaged ones must not keep the driver from offering the
// other two beside its own "Photo".
TEST_F(Ostrel, ColourTablesOfTheUserComeBesideThoseOfTheDriver) {
    constexpr int colourTable = 5707;
    const std::string folder = WindowsFolder() + "\\orrinlt\\colortbl\\s85s95\\";
    ASSERT_TRUE(MakeSureDirectoryPathExists(folder.c_str()));
    const std::string beside = FolderOf(ModulePath(LoadLibrary("fulmar.qxn")));
    const std::string photo = ReadWholeFile(beside + "s85s95-photo.TVRLUT").value_or("");
    // The replacements below rely on this. Without "=Photo", find would give npos, npos + 1 is 0,
    // and the start of the file would be overwritten.
    ASSERT_THAT(photo, HasSubstr("English=Photo"));
    WriteWholeFile(folder + "1.TVRLUT", photo.substr(0, photo.size() - 1));
    std::string own = photo;
    // Five letters replace five, so the file keeps its size and everything behind the name its
    // place.
    own.replace(own.find("=Photo") + 1, 5, "Attic");
    WriteWholeFile(folder + "2.TVRLUT", own);
    WriteWholeFile(folder + "3.TVRLUT", "");
    constexpr std::size_t firstKind = 1 + 256 + 64;
    own.replace(own.find("=Attic") + 1, 5, "Depot");
    own[firstKind] = 3;  // for scanners alone
    WriteWholeFile(folder + "4.TVRLUT", own);
    // The first driver was up before the files were there, so a new one is started to find them.
    Start();
    host->Set(tag::SamplesPerPixel, 3);
    host->Set(tag::BitsPerSample, 8);
    EXPECT_EQ(Text(colourTable), "Text with Pictures");
    for (const char* table : {"Photo", "Attic", "Depot"}) {
        host->Set(colourTable, table);
        EXPECT_EQ(Text(colourTable), table);
    }
}

// Each entry is checked by what the box shows afterwards. A unit that is typed in one box changes
// the other: 1 1/2 in turns into 3.81 cm as soon as the width is given in centimetres. Millimetres
// are taken but shown as centimetres, and a comma works as a decimal point.
TEST_F(Ostrel, LengthsAreTypedAsPeopleWriteThem) {
    constexpr int left = 1207, width = 1209;
    ModalScript user;
    user.onDialog([&](HWND dialog) {
        const auto box = [&](int id) { return GetWindow(GetDlgItem(dialog, id), GW_CHILD); };
        const auto type = [&](int id, const char* text) {
            TypeText(box(id), text);
            // Tab leaves the box, and the tests read the text only after that.
            PressKey(box(id), VK_TAB);
        };
        type(left, "1 1/2 in");
        EXPECT_EQ(WindowText(box(left)), "1.50 in");
        type(width, "10 cm");
        EXPECT_EQ(WindowText(box(left)), "3.81 cm");
        EXPECT_EQ(WindowText(box(width)), "10 cm");
        // None of these begins with a digit, and each must leave the former length standing.
        for (const char* nonsense : {"abc", "-1", "x2", "in 4"}) {
            type(width, nonsense);
            EXPECT_EQ(WindowText(box(width)), "10 cm") << nonsense;
        }
        type(width, "95 mm");
        EXPECT_EQ(WindowText(box(width)), "9.5 cm");
        type(width, "5,5 Zoll");
        EXPECT_EQ(WindowText(box(width)), "5.50 in");
        ClickControl(GetDlgItem(dialog, IDOK));
    });
    using ShowDialog = LRESULT(void* driver, LPARAM name);
    // The script has to be in place before this call, as the dialog is modal: the checks above run
    // inside it, and the click on OK ends it.
    FindExport<ShowDialog>(LoadLibrary("fulmar.qxn"), "SDKShowDialogFunc")(
        static_cast<SDKHandleBlock*>(host->driver.context)->driver, reinterpret_cast<LPARAM>("AREADIALOG"));
}

}  // namespace
