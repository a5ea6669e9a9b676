// Devices against simulated scanners, through the same libraries that drivers find by name.
#include <fcntl.h>
#include <gmock/gmock.h>
#include <sys/file.h>
#include <unistd.h>

#include <thread>

#include "kit/device/device_claim.h"
#include "kit/device/sti_transport.h"
#include "platform/scsi/scsi_blocks.h"
#include "platform/system/ini.h"
#include "platform/system/paths.h"
#include "platform/window/testing.h"
#include "runtime/protocol.h"
#include "sim/simulator.h"

using namespace std::chrono_literals;
using testing::ElementsAre;
using testing::Pair;

namespace {

struct Scanners {
    std::shared_ptr<sim::Scanner> scsi =
        sim::AddScanner("TK-1", {{"Connection", "SCSI 3"}, {"Paper", "letter*50"}});
    std::shared_ptr<sim::Scanner> second = sim::AddScanner("TK-2", {{"Connection", "SCSI 1-4:2"}});
    std::shared_ptr<sim::Scanner> usb =
        sim::AddScanner("TK-3 USB", {{"Connection", "Still Image"}, {"HighSpeed", "0"}});
    std::shared_ptr<sim::Scanner> network = sim::AddScanner("TK-4 Net", {{"Connection", "Network"}});
    std::shared_ptr<sim::Scanner> foreign = sim::AddScanner("Camera", {{"Connection", "Still Image"}});
};

// Made at the first call and shared by the tests, so a test that unplugs, silences or throttles a
// scanner has to put it back before it ends.
const Scanners& All() {
    static const Scanners scanners;
    return scanners;
}

class TestDevice : public SDKSTIPassthroughC {
  public:
    // The scanners have to exist before the device looks for them. A connection that can't be had
    // throws out of the constructor, which fails a test that doesn't expect it.
    explicit TestDevice(const std::string& connection = {}, const StillImageHabits& habits = {})
        : SDKSTIPassthroughC(habits) {
        All();
        patience_ = {.overdue = 100, .retry = 100, .abort = 100};
        Open(0);
        if (!connection.empty()) SetConnection(connection);
    }
    bool AcceptsDevice(const std::string& name) override { return name.starts_with("TK-"); }

    // Leaves out EndConnections, so a test that goes on with its connection afterwards calls that
    // itself.
    std::vector<std::pair<std::string, std::string>> Connections() {
        std::vector<std::pair<std::string, std::string>> found;
        std::string text, description;
        BeginConnections();
        while (NextConnection(text, description)) found.emplace_back(text, description);
        return found;
    }
};

// Gives 0 when nothing was thrown. It catches int only; an exception of another type goes on to
// the test framework.
template <typename Action>
int ErrorOf(Action action) {
    try {
        action();
    } catch (int error) {
        return error;
    }
    return 0;
}

// The fields stand in the order of their bytes, and the reserved ones carry their offset in their
// names. The last ends at 30 + 18 = 48, and DescriptorLength counts what lies behind the first 8
// bytes: 40.
struct Window : SDKCmdC {
    Window() : SDKCmdC("Window") {}
    Reserved reserved0{this, 6};
    Word DescriptorLength{this, "DescriptorLength", 40};
    Byte Identifier{this, "Identifier"};
    Reserved reserved9{this, 1};
    Word XResolution{this, "XResolution", 200};
    Word YResolution{this, "YResolution", 200};
    Dword Left{this, "Left"};
    Dword Top{this, "Top"};
    // In 1/1200 inch, so the page is 8 by 11 inches whatever the resolution.
    Dword Width{this, "Width", 8 * 1200};
    Dword Length{this, "Length", 11 * 1200};
    Reserved reserved30{this, 18};
};

// The window goes first, then the paper is loaded, then SCAN names window 0 in its one byte of
// data. An error of any of the three reaches the caller.
void StartPage(SDKScsiC& device) {
    Window window;
    device.SetWindow(window);
    device.SendCmd(scsi::ObjectPositionCDB(scsi::Position::Load));
    const std::uint8_t front = 0;
    device.SendCmdWrite(scsi::ScanCDB(1), {&front, 1});
}

int SenseKeyOf(const SDKScsiC& device) {
    scsi::SenseData sense;
    device.GetSense(sense);
    return sense.SenseKey;
}

}  // namespace

TEST(Connections, ListScsiScannersWhenNoOtherIsThere) {
    SDKScsiC device;
    All();
    device.Open(SDKScsiC::EnumerateUnits);
    device.BeginConnections();
    std::string text, description;
    ASSERT_TRUE(device.NextConnection(text, description));
    // Added as "SCSI 3", it is listed with its unit written out.
    EXPECT_EQ(text, "SCSI 3:0");
    EXPECT_EQ(description, "006NORTHGATBASIC SCANNER   1.00");
    ASSERT_TRUE(device.NextConnection(text, description));
    EXPECT_EQ(text, "SCSI 1-4:2");
    EXPECT_FALSE(device.NextConnection(text, description));
}

TEST(Connections, ListStillImageScannersOfTheDriver) {
    TestDevice device;
    // Camera is missing because AcceptsDevice refuses its name, and the SCSI scanners are missing
    // because Still Image already has some of the driver's own.
    EXPECT_THAT(device.Connections(),
                ElementsAre(Pair("STI - TK-3 USB", "TK-3 USB"), Pair("NET - TK-4 Net", "TK-4 Net")));
    TestDevice local({}, {.localOnly = true});
    EXPECT_THAT(local.Connections(), ElementsAre(Pair("STI - TK-3 USB", "TK-3 USB")));
    // localOnly also refuses a network scanner that is chosen by its text, not only while listing.
    EXPECT_EQ(ErrorOf([&] { local.SetConnection("NET - TK-4 Net"); }), error::NothingThere);

    // Both keys count as held until the end of the test, so what has to be listed without them
    // stands above.
    const HoldKey shift(VK_SHIFT), control(VK_CONTROL);
    EXPECT_THAT(device.Connections().front(), Pair("None", "Simulated Connection"));
}

TEST(Connections, AreChosenByTheirText) {
    // "SCSI" has to be in capitals and nothing may follow its number, while "none" and "sti - "
    // are taken in any case. A scanner is found only on its own road, and only if AcceptsDevice
    // takes it. One device goes through all the rows, so a refused text must not spoil the next.
    struct {
        const char* text;
        int error;
    } const cases[] = {
        {"SCSI 3", 0},
        {"SCSI 1-4:2", 0},
        {"scsi 3", error::NothingThere},
        {"SCSI 3x", error::NothingThere},
        {"none", 0},
        {"sti - tk-3 usb", 0},
        {"STI - TK-4 Net", error::NothingThere},
        {"STI - Camera", error::NothingThere},
        {"Network - TK-4 Net", 0},
    };
    TestDevice device;
    for (const auto& [text, error] : cases)
        EXPECT_EQ(ErrorOf([&] { device.SetConnection(text); }), error) << text;

    // Here the digits are the name, not the model. The command would throw if no scanner had been
    // opened.
    TestDevice shortNames("STI - 0000", {.name = StiName::EndOfInternalName});
    shortNames.SendCmd(scsi::TestUnitReadyCDB());
}

TEST(Connections, ThatAnotherProgramHasForItselfAreInUse) {
    struct : SDKScsiC {
        // Nothing is sent: each command ends at once with the status of a reservation conflict.
        void Execute(std::span<const std::uint8_t>, std::span<std::uint8_t>, Direction,
                     std::shared_ptr<void>) override {
            const CommandStatus refused{.request = 4, .target = 0x18};
            Judge(0, &refused);
        }
    } device;
    // MatchInquiry makes DriverBusy of it, where CheckStatus reports a target status of 0x18 as
    // ReservedByOther.
    EXPECT_EQ(ErrorOf([&] { device.MatchInquiry("06", "1", 36); }), error::DriverBusy);
}

// Its number says nothing of the scanner, so that is asked.
TEST(Connections, ByTheirPlaceTellTheScanner) {
    TestDevice device({}, {.name = StiName::Place});
    // With "06" the scanners match, so the list ends after the three of Still Image. With "07"
    // none does, so SCSI is searched too and brings a fourth.
    for (const char* type : {"06", "07"}) {
        std::vector<std::string> found;
        device.BeginConnections();
        for (std::string text, description; device.NextConnection(text, description);) {
            found.push_back(text);
            // The result isn't needed here, but the call is: from it the listing learns whether
            // the scanner just found is the driver's own.
            device.MatchInquiry(type, "1", 36);
        }
        // Those of other makers don't hide the driver's own on SCSI.
        EXPECT_EQ(found.size(), std::string(type) == "06" ? 3u : 4u);
        EXPECT_THAT(found, testing::IsSupersetOf({"STI - 00", "STI - 01", "NET - 00"}));
    }
    // The place is read as a number, so "1" finds the same scanner as "01".
    for (const char* connection : {"STI - 01", "sti - 1"}) {
        device.SetConnection(connection);
        EXPECT_TRUE(device.MatchInquiry("06", "1", 36));
        EXPECT_FALSE(device.MatchInquiry("07", "1", 36));
    }
}

// Fast ones, too, though they are one of the driver's by their names.
TEST(Connections, TellTheModelWhileTheyAreListed) {
    TestDevice device;
    device.BeginConnections();
    for (std::string text, description; device.NextConnection(text, description);) {
        // While listing, the question goes to the scanner that NextConnection found last; this
        // device has chosen no connection of its own.
        EXPECT_TRUE(device.MatchInquiry("06", "1", 36)) << text;
        EXPECT_FALSE(device.MatchInquiry("07", "1", 36)) << text;
    }
    device.EndConnections();
}

// An application that lists the settings has the scanners looked for, in the middle of its work with one.
TEST(Connections, AreAsBeforeWhenOthersWereLookedFor) {
    for (const char* connection : {"SCSI 3", "STI - TK-3 USB"}) {
        TestDevice device(connection);
        device.Connections();
        // Brings back the connection from before the search. Without it the command below could
        // miss its scanner.
        device.EndConnections();
        device.SendCmd(scsi::TestUnitReadyCDB());
        // The second letter tells the two texts apart: "STI" has a T there, "SCSI" a C.
        EXPECT_EQ(device.IsStillImage(), connection[1] == 'T');
    }
}

TEST(Connections, MatchTheModelByItsInquiry) {
    TestDevice device("SCSI 3");
    // The pattern has two hex digits for each byte and the mask one digit, so 13 bytes take 26 and
    // 13. The second pattern differs only in its last byte, which the mask includes.
    EXPECT_TRUE(device.MatchInquiry("060002021F0000004E4F525448", "1011000011111", 13));
    EXPECT_FALSE(device.MatchInquiry("060002021F0000004E4F525449", "1011000011111", 13));
    EXPECT_EQ(device.GetTransportVersion(), 0x00040047u);

    // An address where nothing answers can still be chosen. MatchInquiry then says no without
    // throwing, and only a command reports the missing target.
    device.SetConnection("SCSI 5");
    EXPECT_FALSE(device.MatchInquiry("06", "1", 36));
    EXPECT_EQ(ErrorOf([&] { device.SendCmd(scsi::TestUnitReadyCDB()); }), error::InvalidTarget);
}

TEST(Connections, OfAComputerWithoutScsi) {
    TestDevice device;
    device.Close();  // drops the adapters
    std::string text, description;
    device.BeginConnections();
    ASSERT_TRUE(device.NextConnection(text, description));
    EXPECT_EQ(text, "STI - TK-3 USB");
    EXPECT_TRUE(device.MatchInquiry("06", "1", 36));
    EXPECT_FALSE(device.MatchInquiry("07", "1", 36));

    sim::AddScanner("TK-5 USB", {{"Connection", "Still Image"}});
    // The device still has the list from when it was made; the new scanner turns up only after
    // Rescan.
    EXPECT_EQ(device.Connections().size(), 2u);
    device.Rescan();
    EXPECT_EQ(device.Connections().size(), 3u);
    // A null key removes the whole section. Left there, the scanner would upset the counts of
    // later tests.
    WritePrivateProfileString("TK-5 USB", nullptr, nullptr, scannersFile);
}

TEST(Connections, BelongToWhoClaimsThemFirst) {
    // Held in an optional so that the claim can be given up in the middle of the test.
    std::optional<DeviceClaim> first(std::in_place, "Scanner");
    EXPECT_TRUE(first->IsFirst());
    EXPECT_FALSE(DeviceClaim("Scanner").IsFirst());
    first.reset();
    EXPECT_TRUE(DeviceClaim("Scanner").IsFirst());
}

TEST(Connections, WithoutDeviceBringZeros) {
    TestDevice device("None");
    // Not zero beforehand, so that the zeros below must have been written by the command.
    std::array<std::uint8_t, 4> bytes{1, 2, 3, 4};
    device.SendCmdRead(scsi::InquiryCDB(), bytes);
    EXPECT_THAT(bytes, ElementsAre(0, 0, 0, 0));
}

TEST(Connections, OfAScannerThatAnotherProgramHolds) {
    // The lock file that stands for the scanner. A flock belongs to the opened file, so this one
    // shuts out the device although both are in the same process.
    const std::string path = LinuxPath(TempFolder()) + "/scanner-TK-3 USB.lock";
    const int file = open(path.c_str(), O_RDWR | O_CREAT, 0600);
    ASSERT_EQ(flock(file, LOCK_EX), 0);

    TestDevice device;
    // Also limits how long opening waits for a scanner that is held.
    device.SetTimeout(50);
    EXPECT_EQ(ErrorOf([&] { device.SetConnection("STI - TK-3 USB"); }), error::DriverBusy);
    // A held scanner is still listed unless the habits say otherwise; then only the network one is
    // left. Nor does it keep another scanner from being opened.
    EXPECT_EQ(device.Connections().size(), 2u);
    TestDevice skipping({}, {.listsBusyScanners = false});
    EXPECT_EQ(skipping.Connections().size(), 1u);
    TestDevice another("NET - TK-4 Net");

    // Closing the file drops its lock.
    close(file);
    device.SetConnection("STI - TK-3 USB");
    // The first device still has this scanner. The constructor would throw if devices of one
    // program shut each other out.
    TestDevice sameProgram("STI - TK-3 USB");
}

// The same page over every road to a scanner.
TEST(Commands, ScanAPage) {
    struct {
        const char* connection;
        StiRecord record;
    } const roads[] = {{"SCSI 3", StiRecord::Coded},
                       {"STI - TK-3 USB", StiRecord::Coded},
                       {"STI - TK-3 USB", StiRecord::Plain},
                       {"STI - TK-3 USB", StiRecord::Signed},
                       {"NET - TK-4 Net", StiRecord::Coded}};
    for (const auto& [connection, record] : roads) {
        SCOPED_TRACE(connection);
        TestDevice device(connection, {.record = record});
        StartPage(device);

        // One bit a pixel at 200 dpi: 8 inches make 1600 pixels or 200 bytes a line, and 11 inches
        // make 2200 lines. The image has room for one piece more, since the last read asks for
        // more than is left.
        constexpr std::size_t page = 200 * 2200, piece = 65280;
        std::vector<std::uint8_t> image(page + piece), buffer(piece);
        std::size_t length = 0;
        int end = 0;
        while (end == 0) {
            end = ErrorOf([&] { device.SendCmdRead(scsi::ReadCDB(0, piece), buffer); });
            // Copied before the error is looked at, because the read that ends the page also
            // brings its last bytes.
            std::ranges::copy(buffer, image.begin() + static_cast<std::ptrdiff_t>(length));
            length += piece;
        }
        EXPECT_EQ(end, error::CheckCondition);
        scsi::SenseData sense;
        device.GetSense(sense);
        EXPECT_TRUE(sense.ILI);
        // InformationBytes is what the last read asked for and didn't get. Seven reads of 65280
        // make 456960, and without the missing 16960 that is the page of 440000.
        EXPECT_EQ(length - sense.InformationBytes, page);
        // Only a rough range: neither a blank page nor one filled with noise would pass.
        const auto ink =
            std::count_if(image.begin(), image.begin() + page, [](std::uint8_t byte) { return byte != 0; });
        EXPECT_GT(ink, 5000);
        EXPECT_LT(ink, 50000);
    }
}

// What the scanner holds back isn't what lay in memory.
TEST(Commands, TellHowMuchHasCome) {
    for (const char* connection : {"SCSI 3", "STI - TK-3 USB", "NET - TK-4 Net"}) {
        SCOPED_TRACE(connection);
        TestDevice device(connection);
        // The first letter is checked for the network one; of the other two, only "SCSI" has a C
        // in second place.
        auto& scanner = *(connection[0] == 'N'   ? All().network
                          : connection[1] == 'C' ? All().scsi
                                                 : All().usb);
        StartPage(device);
        scanner.GiveAtMost(1000);
        // Filled so that bytes the device leaves untouched would show. Of 65280 bytes 1000 come,
        // and the other 64280 have to read as zeros.
        std::vector<std::uint8_t> buffer(65280, 0xEE);
        device.SendCmdRead(scsi::ReadCDB(0, 65280), buffer);
        scanner.GiveAtMost(SIZE_MAX);
        EXPECT_EQ(device.MissingBytes(), buffer.size() - 1000);
        EXPECT_EQ(std::ranges::count(buffer.begin() + 1000, buffer.end(), 0), 64280);
    }
}

TEST(Commands, ComeAgainBehindNewsAndWarmUpsAndForSomeTimeBehindNothing) {
    for (const char* connection : {"SCSI 3", "STI - TK-3 USB"}) {
        SCOPED_TRACE(connection);
        TestDevice device(connection);
        sim::Scanner& scanner = connection[1] == 'C' ? *All().scsi : *All().usb;
        StartPage(device);
        std::vector<std::uint8_t> buffer(8000);
        const auto read = [&] { device.SendCmdRead(scsi::ReadCDB(0, buffer.size()), buffer); };
        // The next READ is answered with sense key 6, unit attention. The device sends the command
        // again, so the caller sees no error and gets all the bytes.
        scanner.AnswerWith(0x28, {6, 0x28, 0});  // somebody has put paper in
        EXPECT_EQ(ErrorOf(read), 0);
        EXPECT_EQ(device.MissingBytes(), 0u);

        int pauses = 0;
        device.pause = [&] { ++pauses; };
        // Three answers of "becoming ready" to TEST UNIT READY make three pauses before the fourth
        // one succeeds.
        scanner.AnswerWith(0x00, {2, 4, 1}, 3);
        EXPECT_EQ(ErrorOf([&] { device.AwaitReady(); }), 0);
        EXPECT_EQ(pauses, 3);

        device.SetTimeout(50);
        // A single read that brings nothing is no error. Only when the empty reads go on past the
        // time-out does one throw.
        scanner.GiveAtMost(0);
        EXPECT_EQ(ErrorOf(read), 0);
        EXPECT_EQ(ErrorOf([&] {
                      for (;;) read();
                  }),
                  error::TimedOut);
        // So long that only isCancelled can end the loop.
        device.SetTimeout(1'000'000);
        device.isCancelled = [] { return true; };
        EXPECT_EQ(ErrorOf([&] {
                      for (;;) read();
                  }),
                  error::Cancelled);
        scanner.GiveAtMost(SIZE_MAX);
    }
}

TEST(Commands, OverStillImageEndAtTheirTimeout) {
    // Each record carries the status in its own way, but the time-out has to come through all of
    // them, and the same device has to work again afterwards.
    for (const StiRecord record : {StiRecord::Coded, StiRecord::Plain, StiRecord::Signed}) {
        TestDevice device("STI - TK-3 USB", {.record = record});
        device.SetTimeout(50);
        All().usb->StopAnswering();
        EXPECT_EQ(ErrorOf([&] { device.SendCmd(scsi::TestUnitReadyCDB()); }), error::TimedOut);
        All().usb->PlugIn();
        device.SendCmd(scsi::TestUnitReadyCDB());
    }
}

TEST(Commands, OfPlainBytes) {
    TestDevice device("SCSI 3");
    const std::uint8_t sent[] = {1, 2, 3};
    device.Send(sent);
    std::array<std::uint8_t, 3> received{};
    // The simulated scanner gives back the bytes it was sent.
    EXPECT_EQ(device.Read(received), 3);
    EXPECT_THAT(received, ElementsAre(1, 2, 3));

    EXPECT_EQ(ErrorOf([&] { device.SendRaw(std::array<std::uint8_t, 12>{0x65}, {}, Direction::None); }),
              error::NothingThere);
    // Twelve zero bytes are a TEST UNIT READY, whose code is 0. The count shows that it reached
    // the scanner exactly once.
    const int before = All().scsi->CountOf(0);
    device.SendRaw(std::array<std::uint8_t, 12>{}, {}, Direction::None);
    EXPECT_EQ(All().scsi->CountOf(0), before + 1);
}

TEST(Commands, AreCutToWhatTheAdapterTakes) {
    TestDevice device("SCSI 3");
    EXPECT_EQ(device.GetMaxTransferLength(), 0x80000u);
    // One byte more than the adapter takes. What came and what is missing add up to the cut
    // length, not to the one asked for.
    std::vector<std::uint8_t> large(0x80001);
    const int come = device.Read(large);
    EXPECT_EQ(come + device.MissingBytes(), 0x80000u);
}

TEST(Commands, ReportWhatWentWrong) {
    TestDevice device("SCSI 3");
    sim::Scanner& scanner = *All().scsi;

    scanner.FailPage(1, sim::Trouble::Jam);
    EXPECT_EQ(ErrorOf([&] { StartPage(device); }), error::CheckCondition);
    EXPECT_EQ(SenseKeyOf(device), 3);

    // Unlike the news of fresh paper, the unit attention after power-on is reported and not hidden
    // behind a second try.
    scanner.PowerCycle();
    EXPECT_EQ(ErrorOf([&] { device.SendCmd(scsi::TestUnitReadyCDB()); }), error::CheckCondition);
    EXPECT_EQ(SenseKeyOf(device), 6);
    // No window has been sent since the power came back, and the scanner refuses with key 5,
    // illegal request.
    EXPECT_EQ(ErrorOf([&] { device.SendCmd(scsi::ScanCDB()); }), error::CheckCondition);
    EXPECT_EQ(SenseKeyOf(device), 5);

    StartPage(device);
    // The first read ends at 8000 bytes and still succeeds; the second would pass 10000 and fails.
    // No sense comes from a scanner that has gone, so the key is 0.
    scanner.UnplugAfter(10000);
    std::vector<std::uint8_t> buffer(8000);
    device.SendCmdRead(scsi::ReadCDB(0, 8000), buffer);
    EXPECT_EQ(ErrorOf([&] { device.SendCmdRead(scsi::ReadCDB(0, 8000), buffer); }), error::CheckCondition);
    EXPECT_EQ(SenseKeyOf(device), 0);
    scanner.PlugIn();
    device.SendCmd(scsi::TestUnitReadyCDB());
}

// Statuses that only real adapters give.
TEST(Commands, EndWithTheErrorOfTheirStatus) {
    // The numbers are those of the request, the adapter and the target. A bad target status counts
    // even where the request says that it has completed, as in {1, 0, 8}.
    struct {
        CommandStatus status;
        int error;
    } const cases[] = {
        {{1, 0, 0}, 0},
        {{1, 0x11, 0}, error::CheckCondition},
        {{4, 0, 8}, error::NoDevice},
        {{1, 0, 8}, error::NoDevice},
        {{1, 0, 0x18}, error::ReservedByOther},
        {{4, 0, 0}, error::CheckCondition},
        {{0, 0, 0}, error::CommandPending},
        {{2, 0, 0}, error::CommandAborted},
        {{0x81, 0, 0}, error::InvalidAdapter},
    };
    SDKScsiC device;
    for (const auto& [status, error] : cases)
        EXPECT_EQ(ErrorOf([&] { device.CheckStatus(0, &status); }), error)
            << status.request << ' ' << status.target;
}

TEST(HungCommands, AreWaitedForOrGivenUp) {
    TestDevice device("SCSI 3");
    sim::Scanner& scanner = *All().scsi;
    device.SetTimeout(1);

    int boxes = 0;
    ModalScript user;
    user.onMessage([&](const ShownMessage& message) {
        EXPECT_EQ(message.caption, "SCSI Command Hung");
        // The first Retry meets a scanner that is still silent, so the box comes again. Before the
        // second Retry it is plugged in and the command succeeds. Later boxes are cancelled, which
        // gives the commands below up with TimedOut.
        if (++boxes == 1) return IDRETRY;
        if (boxes == 2) scanner.PlugIn();
        return boxes == 2 ? IDRETRY : IDCANCEL;
    });
    scanner.StopAnswering();
    device.SendCmd(scsi::TestUnitReadyCDB());
    EXPECT_EQ(boxes, 2);

    // Neither an adapter that stops at an abort nor one that doesn't writes to the buffer afterwards.
    for (const bool deaf : {false, true}) {
        // A deaf adapter doesn't stop at the abort, so its command may still be under way after
        // the caller has been told of the time-out.
        scanner.StopAnswering(deaf);
        std::vector<std::uint8_t> buffer(36, 0x6A);
        EXPECT_EQ(ErrorOf([&] { device.SendCmdRead(scsi::InquiryCDB(), buffer); }), error::TimedOut);
        scanner.PlugIn();
        // Gives a late answer the chance to arrive before the buffer is looked at.
        device.SendCmd(scsi::TestUnitReadyCDB());
        EXPECT_THAT(buffer, testing::Each(0x6A));

        scanner.StopAnswering(deaf);
        auto shared = std::make_shared<std::array<std::uint8_t, 36>>();
        // Watches the memory without keeping it alive. Once the test lets go, only the device can
        // still hold it, and it must do so just as long as the adapter might write there.
        const std::weak_ptr memory = shared;
        EXPECT_EQ(ErrorOf([&] { device.SendCmdRead(scsi::InquiryCDB(), *shared, shared); }), error::TimedOut);
        shared.reset();
        EXPECT_EQ(memory.expired(), !deaf) << "the adapter may still write there";
        scanner.PlugIn();
        device.SendCmd(scsi::TestUnitReadyCDB());
    }
}

TEST(HungCommands, EndAtTheirTimeoutWhileScannersAreListed) {
    All().scsi->StopAnswering();
    SDKScsiC device;
    device.Open(0);
    device.SetTimeout(1000);
    ModalScript user;
    // Any box is a failure here: a search must pass over a silent address without asking the user.
    user.onMessage([](const ShownMessage& message) {
        ADD_FAILURE() << message.caption;
        return IDCANCEL;
    });
    std::string text, description;
    device.BeginConnections();
    // TK-2 isn't found either, as it sits at unit 2 and the device was opened without
    // EnumerateUnits.
    EXPECT_FALSE(device.NextConnection(text, description));
    All().scsi->PlugIn();
}

TEST(Commands, OfSeveralThreadsTakeTurns) {
    TestDevice device("SCSI 3");
    const auto work = [&](std::uint8_t mark) {
        for (int i = 0; i < 100; ++i) {
            // Held over both calls. Otherwise the other thread could send in between, and this one
            // would read that thread's bytes.
            const std::lock_guard lock(device.CommandLock());
            const std::vector<std::uint8_t> sent(100, mark);
            device.Send(sent);
            std::vector<std::uint8_t> received(100);
            device.Read(received);
            ASSERT_EQ(received, sent);
        }
    };
    std::thread other(work, 1);
    work(2);
    other.join();
}

TEST(Device, CountsItsUses) {
    // LockedWork runs for each of the two uses, LastUseReleased only when the second of them has
    // ended. One release more than there were uses is an error.
    struct CountingDevice : SDKDevC {
        int works = 0, ends = 0;
        void LockedWork() override { ++works; }
        void LastUseReleased() override { ++ends; }
    } device;
    { const DeviceUse first(device), second(device); }
    EXPECT_EQ(device.works, 2);
    EXPECT_EQ(device.ends, 1);
    EXPECT_EQ(ErrorOf([&] { device.ReleaseUse(); }), error::UseCount);
}
