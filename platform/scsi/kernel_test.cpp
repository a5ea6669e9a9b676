// Scanners that the kernel has: umockdev plays it, with simulated scanners behind its device files.
#include <gmock/gmock.h>
#include <sys/fsuid.h>
#include <unistd.h>

#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <thread>

#include "platform/scsi/aspi_request.h"
#include "platform/scsi/closed_files.h"
#include "platform/scsi/scanners.h"
#include "platform/scsi/sg_unit.h"
#include "platform/scsi/sti.h"
#include "platform/scsi/usb_connection.h"
#include "platform/scsi/usb_files.h"
#include "platform/system/descriptor.h"
#include "platform/system/errors.h"
#include "platform/system/files.h"
#include "platform/system/ini.h"
#include "platform/system/paths.h"
#include "platform/system/sync.h"
#include "platform/system/time.h"
#include "sim/simulator.h"

using namespace std::chrono_literals;

namespace {

constexpr int nobody = 65534;  // for this thread, in root's stead, who may open everything

// The name serves as the product too, so Product() can tell scanners apart; it cuts out five
// letters, hence names such as SECND.
std::shared_ptr<sim::Scanner> AddScanner(const char* name, const char* connection,
                                         const char* mostAtOnce = "1048576") {
    return sim::AddScanner(name, {{"Connection", connection}, {"Product", name}, {"MostAtOnce", mostAtOnce}});
}

// One raw command that reads from target 2, the last number in connections such as "SCSI 4-2". The
// number before it isn't the adapter's: adapters count from 0.
struct ScsiRequest : AspiRequest {
    ScsiRequest(BYTE adapter, std::initializer_list<BYTE> bytes, std::size_t length) {
        // The buffer gets its size before the command takes its address; a later resize could move
        // it.
        copy.resize(length);
        command.adapter = adapter;
        command.target = 2;
        // With Residue, dataLength tells after the end how many bytes did not come, no longer how
        // many were asked for.
        command.flags |= aspi::DataIn | aspi::Residue;
        command.data = copy.data();
        command.dataLength = static_cast<DWORD>(length);
        command.senseLength = 18;
        command.commandLength = static_cast<BYTE>(bytes.size());
        std::ranges::copy(bytes, command.command);
    }
    // What the adapter says of it; 0xFF: there is nobody, or it hasn't ended in time.
    int Run() {
        const DWORD begun = SendASPI32Command(&command);
        // Only a command that was taken on is waited for, for 5 s at most; one that is refused at
        // once gives 0xFF without waiting.
        return begun == aspi::Pending && EndsWithin(5000) ? command.adapterStatus : 0xFF;
    }
};

// The length is given twice, as the fifth byte of INQUIRY and as the size of the buffer, so that
// the two agree.
struct Inquiry : ScsiRequest {
    explicit Inquiry(BYTE adapter, BYTE length = 36)
        : ScsiRequest(adapter, {0x12, 0, 0, 0, length, 0}, length) {}
    // The product begins at byte 16 of the answer, and five letters of it are enough here. A
    // command that fails gives an empty text.
    std::string Product() { return Run() == 0 ? std::string(copy.begin() + 16, copy.begin() + 21) : ""; }
};

// Puts the two middle bytes together, the lower one first: 0 and 8 give 8 << 16, which is 0x80000.
// Bytes 0 and 3 are left out, so limits that are multiples of 256 below 16 MiB come out exactly. 0
// means that the adapter didn't answer.
DWORD LargestTransfer(BYTE adapter) {
    AspiAdapterInquiry inquiry;
    inquiry.adapter = adapter;
    if (SendASPI32Command(&inquiry) != aspi::Done) return 0;
    return inquiry.maxTransfer[1] << 8 | inquiry.maxTransfer[2] << 16;
}

}  // namespace

TEST(KernelScanners, MayBeSwitchedOffBehindAnAdapterThatIsThere) {
    const auto only = AddScanner("ALONE", "SCSI 4-2");
    ASSERT_EQ(Inquiry(0).Product(), "ALONE");
    only->Unplug();
    // The first command after the unplugging is still taken on and fails on its way; the one after
    // it is refused at once with NoDevice. The order of the two checks matters.
    EXPECT_EQ(Inquiry(0).Run(), aspi::SelectionTimeout);
    Inquiry asked(0);
    EXPECT_EQ(SendASPI32Command(&asked.command), aspi::NoDevice);
}

TEST(KernelScanners, AreFoundBehindTheirAdapters) {
    const auto first = AddScanner("FIRST", "SCSI 4-2"), second = AddScanner("SECND", "SCSI 7-2", "65536");
    EXPECT_EQ(Inquiry(0).Product(), "FIRST");
    EXPECT_EQ(Inquiry(1).Product(), "SECND");
    // The device allows 1048576 bytes, which is 0x100000, but the adapter promises only half of
    // that. The lower limit of the second one, 65536 or 0x10000, is passed on as it is.
    EXPECT_EQ(LargestTransfer(0), 0x80000u);
    EXPECT_EQ(LargestTransfer(1), 0x10000u);

    Inquiry long_(0, 255);
    EXPECT_EQ(long_.Run(), 0);
    // Of the 255 bytes asked for, the scanner has 36, so 219 are left over.
    EXPECT_EQ(long_.command.dataLength, 255 - 36) << "didn't come";
    // The command itself still asks for 36 bytes; only the buffer, 0x90000 bytes, is larger than
    // the 0x80000 that the adapter promises.
    EXPECT_EQ(ScsiRequest(0, {0x12, 0, 0, 0, 36, 0}, 0x90000).Run(), 0)
        << "more than there is memory for at once";
}

TEST(KernelScanners, AnswerAgainOnceTheyArePluggedIn) {
    const auto scanner = AddScanner("CABLE", "SCSI 9-2");
    // The lowest byte of the answer counts the adapters, and the cast drops what stands above it:
    // with 3 adapters, the last is number 2.
    const BYTE adapter = static_cast<BYTE>(GetASPI32SupportInfo() - 1);  // the latest one
    ASSERT_EQ(Inquiry(adapter).Product(), "CABLE");
    scanner->StopAnswering();
    Inquiry pulled(adapter);
    ASSERT_EQ(SendASPI32Command(&pulled.command), aspi::Pending);
    // Still waiting after 50 ms, the command is surely on its way when the cable is pulled, and it
    // is the pulling that ends it.
    EXPECT_FALSE(pulled.EndsWithin(50));
    scanner->Unplug();
    EXPECT_TRUE(pulled.EndsWithin(5000));
    EXPECT_EQ(pulled.command.adapterStatus, aspi::SelectionTimeout);
    EXPECT_EQ(Inquiry(adapter).Run(), 0xFF);
    scanner->PlugIn();  // as another device file
    EXPECT_EQ(Inquiry(adapter).Product(), "CABLE");
    // Out and in again without a command between, so the next one meets a device that has been
    // replaced unseen.
    scanner->Unplug();
    scanner->PlugIn();
    EXPECT_EQ(Inquiry(adapter).Product(), "CABLE") << "nobody has noticed";
}

TEST(KernelScanners, AreLeftToOtherUsersBetweenTheCommandsOfOne) {
    AddScanner("FIRST", "SCSI 4-2");
    const auto scanners = ListScanners();
    const auto scanner = std::ranges::find(scanners, ScannerBus::Scsi, &AttachedScanner::bus);
    ASSERT_NE(scanner, scanners.end());
    // Six zero bytes are TEST UNIT READY, which moves no data.
    constexpr std::array<std::uint8_t, 6> testUnitReady{};
    EXPECT_EQ(scanner->device->Execute({.bytes = testUnitReady}).adapterStatus, 0);
    // A second opening of the same device file stands for the program of another user.
    const Descriptor other(open(scanner->file.c_str(), O_RDWR | O_CLOEXEC));
    EXPECT_FALSE(ClaimForUser(other, 4711, "/"));
    // The end of a command doesn't give the scanner back; Rest() does, as the same claim before
    // and after it shows.
    scanner->device->Rest();
    EXPECT_TRUE(ClaimForUser(other, 4711, "/"));
}

TEST(KernelScanners, KeepOutTheirUserWhileTheyWorkForSomebodyElse) {
    AddScanner("FIRST", "SCSI 4-2");
    const auto scanners = ListScanners();
    constexpr std::array<std::uint8_t, 6> testUnitReady{};
    const Descriptor other(open(scanners.front().file.c_str(), O_RDWR | O_CLOEXEC));
    // This comes before the first command, whose claim then shuts out even the same user with the
    // same root folder, until Rest().
    ClaimScannersAlone();
    EXPECT_EQ(scanners.front().device->Execute({.bytes = testUnitReady}).targetStatus, aspi::Good);
    EXPECT_FALSE(ClaimForUser(other, getuid(), RootFolder()));
    scanners.front().device->Rest();
    EXPECT_TRUE(ClaimForUser(other, getuid(), RootFolder()));
}

// Somebody may be scanning there, behind whose pages the answer waits.
TEST(KernelScanners, AreLeftAloneByWhoAsksWhoTheyAre) {
    const auto scanner = AddScanner("FIRST", "SCSI 4-2");
    ASSERT_EQ(Inquiry(0).Product(), "FIRST");
    const std::shared_ptr<ScsiUnit> device = ListScanners().front().device;
    // The answer takes 300 ms and the command gives up after 50, so the answer is still
    // outstanding when the next command is sent.
    scanner->AnswerLate(300ms);
    constexpr std::array<std::uint8_t, 6> inquiry{0x12, 0, 0, 0, 36, 0}, testUnitReady{};
    std::array<std::uint8_t, 36> answer{};
    const auto end = device->Execute(
        {.bytes = inquiry, .transfer = ScsiTransfer::FromScanner, .data = answer, .timeout = 50ms});
    EXPECT_EQ(end.adapterStatus, aspi::CommandTimeout);
    // A scanner that had been reset to get rid of the late answer would not say Good here.
    EXPECT_EQ(device->Execute({.bytes = testUnitReady}).targetStatus, aspi::Good) << "it was reset";
}

TEST(KernelScanners, LetGoOfCommandsThatAreGivenUp) {
    const auto scanner = AddScanner("FIRST", "SCSI 4-2");
    scanner->StopAnswering();
    auto request = std::make_unique<Inquiry>(BYTE{0});
    ASSERT_EQ(SendASPI32Command(&request->command), aspi::Pending);
    EXPECT_FALSE(request->EndsWithin(50));
    AspiAbort abort;
    // The abort names the request by its address, so it has to be the very block that was sent.
    abort.command = &request->command;
    SendASPI32Command(&abort);
    // The request is waited for after the abort, too: its status counts only once it has ended.
    EXPECT_TRUE(request->EndsWithin(5000));
    EXPECT_EQ(request->command.status, aspi::Aborted);
    // Plugging in makes a silent scanner answer again, and the inquiry shows that the aborted
    // command blocks nothing.
    scanner->PlugIn();
    EXPECT_EQ(Inquiry(0).Product(), "FIRST");
}

// ---- USB

class UsbScanner : public testing::Test {
  protected:
    void SetUp() override {
        scanner->PlugIn();
        // Others may be listed as well, so the name decides; of several with the same name the
        // last is taken. Tests use found.device without asking, hence the assertion after the
        // loop.
        for (const AttachedScanner& attached : ListScanners())
            if (attached.name == name) found = attached;
        ASSERT_TRUE(found.device);
    }
    // Other tests take the front or the back of ListScanners(), which a scanner left plugged in
    // could be.
    void TearDown() override { scanner->Unplug(); }

    // An empty answer means that no data is moved. The 300 ms keep tests with a silent scanner
    // short, and they are the measure for the shorter waits elsewhere.
    ScsiResult Run(std::initializer_list<std::uint8_t> command, std::span<std::uint8_t> answer = {}) {
        // The command refers to these bytes without owning them, so they have to last until
        // Execute returns.
        const std::vector<std::uint8_t> bytes(command);
        return found.device->Execute(
            {.bytes = bytes,
             .transfer = answer.empty() ? ScsiTransfer::None : ScsiTransfer::FromScanner,
             .data = answer,
             .timeout = 300ms});
    }
    std::string Product() {
        std::array<std::uint8_t, 96> answer{};
        const ScsiResult result = Run({0x12, 0, 0, 0, answer.size(), 0}, answer);
        // Only a complete answer of 96 bytes counts. "s95 Scanner" has 11 letters, bytes 16 to 26.
        return result.transferred == answer.size() ? std::string(answer.begin() + 16, answer.begin() + 27)
                                                   : "";
    }

    static constexpr char name[] = "Ostrel Scanner s95";
    const std::shared_ptr<sim::Scanner> scanner =
        sim::AddScanner(name, {{"Connection", "Still Image"}, {"Profile", "fulmar"}, {"Product", name}});
    AttachedScanner found;
};

TEST_F(UsbScanner, SaysWhyACommandFails) {
    EXPECT_EQ(found.bus, ScannerBus::StillImage);
    EXPECT_EQ(Product(), "s95 Scanner");
    std::array<std::uint8_t, 100> page{};
    // READ(10) for scanners has its length in bytes 6 to 8, highest first: 0, 0, 100.
    const ScsiResult result = Run({0x28, 0, 0, 0, 0x0A, 0x0D, 0, 0, page.size(), 0}, page);  // there is none
    EXPECT_EQ(result.targetStatus, aspi::CheckCondition);
    // The low half of byte 2 is the sense key, and 5 is ILLEGAL REQUEST.
    EXPECT_EQ(result.sense[2], 5);
    EXPECT_EQ(Product(), "s95 Scanner") << "the pipe moves again";
}

TEST_F(UsbScanner, IsFoundAgainWhileAProgramHasIt) {
    // Held to the end of the test, so each return of the scanner below is met by a program that
    // never let go.
    const auto hold = found.device->Hold();
    scanner->StopAnswering();
    EXPECT_EQ(Run({0, 0, 0, 0, 0, 0}).adapterStatus, aspi::CommandTimeout);
    scanner->PlugIn();
    EXPECT_EQ(Product(), "s95 Scanner");

    scanner->StopAnswering();
    // Pulls the cable 20 ms into a command that may take 300, so it has to end with
    // SelectionTimeout and not with CommandTimeout as above.
    std::jthread pull([&] {
        std::this_thread::sleep_for(20ms);
        scanner->Unplug();
    });
    EXPECT_EQ(Run({0, 0, 0, 0, 0, 0}).adapterStatus, aspi::SelectionTimeout);
    ListScanners();
    EXPECT_FALSE(found.device->IsThere());
    scanner->PlugIn();  // as another device
    EXPECT_EQ(Product(), "s95 Scanner");
    EXPECT_TRUE(ListScanners().back().device->Hold()) << "others find it, too";
    scanner->Unplug();
    scanner->PlugIn();
    EXPECT_EQ(Product(), "s95 Scanner") << "nobody has noticed";

    scanner->Unplug();
    // Changed while the scanner is unplugged, so that it comes back at the other port and can't be
    // known again by the old one.
    WritePrivateProfileString(name, "Port", "1-99", scannersFile);
    scanner->PlugIn();
    EXPECT_EQ(Product(), "s95 Scanner") << "at another port";
    EXPECT_TRUE(ListScanners().back().device->Hold()) << "others find it there, too";
}

TEST_F(UsbScanner, IsNotTakenForAnotherOneOfItsKind) {
    // Same profile and same product, but another name: only that tells the two apart.
    const auto twin = sim::AddScanner(
        "Ostrel-Beta Scanner s95", {{"Connection", "Still Image"}, {"Profile", "fulmar"}, {"Product", name}});
    // The twin is listed before the first one goes, so it would be at hand as a wrong replacement.
    ListScanners();
    scanner->Unplug();
    EXPECT_FALSE(found.device->IsThere());
    // TearDown() unplugs only the scanner of the fixture.
    twin->Unplug();
}

TEST_F(UsbScanner, IsForOneProgramAtATime) {
    // An optional, so that the connection can be ended in the middle of the test by reset().
    std::optional<UsbConnection> other(std::in_place, found.file, found.usb->FindPipes().value());
    EXPECT_EQ(found.device->Hold(), nullptr);
    // Whoever comes second is told of a conflict by the target, not that the scanner is missing.
    EXPECT_EQ(Run({0, 0, 0, 0, 0, 0}).targetStatus, aspi::ReservationConflict);
    other.reset();
    EXPECT_EQ(Product(), "s95 Scanner");
}

TEST_F(UsbScanner, IsSharedWhileItsProgramDoesNothing) {
    ComPtr<IStillImage> service;
    ComPtr<IStiDevice> device;
    ASSERT_EQ(StiCreateInstanceW(0, sti::version, service.Out(), nullptr), S_OK);
    ASSERT_EQ(service->CreateDevice(u"{Image}\\0000", sti::Data, device.Out(), nullptr), S_OK);
    testclock::SetSpeed(200);
    ASSERT_EQ(device->LockDevice(0), S_OK);
    // Tries to connect as another program would. The connection is a temporary that ends with the
    // return, so asking doesn't itself keep the scanner taken.
    const auto isFree = [&] {
        try {
            return UsbConnection(found.file, found.usb->FindPipes().value()).IsThere();
        } catch (UsbEnd) {
            return false;
        }
    };
    EXPECT_FALSE(isFree());
    bool isLetGo = false;
    // Sleeps 100 times 100 ms at most, 10 s together, and stops as soon as the scanner is free.
    for (int tries = 0; tries < 100 && !isLetGo; ++tries) {
        std::this_thread::sleep_for(100ms);
        isLetGo = isFree();
    }
    // The clock runs normally again before the next command, whose timeout would otherwise pass
    // too quickly.
    testclock::Restore();
    EXPECT_TRUE(isLetGo);
    StiStatus status;
    StiRequest ready{.commandLength = 6, .status = &status, .timeout = 1000};
    // Nobody locks the device again: the command has to get the scanner back by itself.
    EXPECT_EQ(device->Escape(sti::Command, &ready, sizeof ready, nullptr, 0, nullptr), S_OK);
    EXPECT_EQ(status.status, 1u);
}

TEST(KernelScanners, MayAddToTheNameOfTheirModel) {
    // Words added around the model's name are dropped, as "Inc." and "USB" are. "Ostrel Scanner
    // s1000" also begins with "Ostrel Scanner s10", but its number goes on, so it is another model
    // and keeps its name.
    for (const auto& [told, name] : {std::pair("Ostrel Inc. Scanner s10 USB", "Ostrel Scanner s10"),
                                     {"Ostrel Scanner s1000", "Ostrel Scanner s1000"}}) {
        const auto scanner = sim::AddScanner(
            told, {{"Connection", "Still Image"}, {"Profile", "fulmar"}, {"Product", "Ostrel Scanner s10"}});
        EXPECT_EQ(ListScanners().back().name, name);
        scanner->Unplug();
    }
}

// Chosen by its number, a scanner isn't taken for another one.
TEST(KernelScanners, KeepTheirNumbersWhileOthersComeAndGo) {
    const auto first = AddScanner("FIRST", "SCSI 4-2"), second = AddScanner("SECND", "SCSI 7-2");
    ASSERT_EQ(Inquiry(1).Product(), "SECND");
    first->Unplug();
    // The rescan makes the unplugging known; number 0 then stays empty, and SECND doesn't move up
    // from 1.
    SendASPI32Command(std::make_unique<AspiRescan>().get());
    EXPECT_EQ(Inquiry(0).Run(), 0xFF);
    EXPECT_EQ(Inquiry(1).Product(), "SECND");
    const auto third = AddScanner("THIRD", "SCSI 5-2");  // not in the first one's stead
    SendASPI32Command(std::make_unique<AspiRescan>().get());
    EXPECT_EQ(Inquiry(0).Run(), 0xFF);
    first->PlugIn();
    third->Unplug();
}

// As programs have it that know the protocol themselves.
TEST_F(UsbScanner, IsADeviceFileToo) {
    const HANDLE file =
        CreateFile("\\\\.\\Usbscan0", GENERIC_READ | GENERIC_WRITE, 0, nullptr, OPEN_EXISTING, 0, 0);
    ASSERT_NE(file, INVALID_HANDLE_VALUE);
    DWORD done = 0;
    // The size of the answer comes from its type, and the request is handed over even with codes
    // that need nothing from it.
    const auto ask = [&](DWORD code, auto& answer, UsbFileRequest request = {}) {
        return DeviceIoControl(file, code, &request, sizeof request, &answer, sizeof answer, &done, nullptr);
    };
    UsbFileChannel channel;
    UsbFilePipes pipes;
    std::array<BYTE, 512> text{};
    EXPECT_TRUE(ask(usbfile::GetChannel, channel));
    EXPECT_EQ(channel.read, 512u);
    EXPECT_TRUE(ask(usbfile::GetPipes, pipes));
    EXPECT_EQ(pipes.count, 3u);
    // The highest bit of an endpoint's address means towards the computer: 0x81 is endpoint 1, for
    // reading.
    EXPECT_EQ(pipes.pipes[0].address, 0x81);
    // Descriptor type 3 is a text. Its first two bytes are length and type, then come UTF-16
    // units, low byte first, so the letters are at 2, 4 and 6.
    EXPECT_TRUE(ask(usbfile::GetUsbDescriptor, text, {.type = 3, .index = 1}));
    EXPECT_EQ(std::string({char(text[2]), char(text[4]), char(text[6])}), "Ost");

    const BYTE ready[6] = {};
    // Filled with 9 so that the 0 that is read can't be what was there before. Two bytes are asked
    // for, and the scanner's status is one.
    BYTE status[2] = {9, 9};
    EXPECT_TRUE(WriteFile(file, ready, sizeof ready, &done, nullptr));
    EXPECT_TRUE(ReadFile(file, status, sizeof status, &done, nullptr));
    EXPECT_EQ(done, 1u);
    EXPECT_EQ(status[0], 0);
    CloseHandle(file);
}

TEST_F(UsbScanner, StopsATransferWhenItIsAskedTo) {
    const HANDLE file = CreateFile("\\\\.\\Usbscan0", GENERIC_READ | GENERIC_WRITE, 0, nullptr, OPEN_EXISTING,
                                   FILE_FLAG_OVERLAPPED, 0);
    ASSERT_NE(file, INVALID_HANDLE_VALUE);
    BYTE status = 0;
    DWORD done = 0;
    OVERLAPPED reading{};
    EXPECT_FALSE(ReadFile(file, &status, 1, &done, &reading));  // nobody has asked for anything
    // Gives the read time to begin; otherwise there might be nothing yet to cancel.
    std::this_thread::sleep_for(20ms);
    EXPECT_TRUE(DeviceIoControl(file, usbfile::CancelTransfers, nullptr, 0, nullptr, 0, &done, nullptr));
    // Asked without waiting, so the read must have ended by the time the cancelling returns.
    EXPECT_FALSE(GetOverlappedResult(file, &reading, &done, FALSE));
    EXPECT_EQ(GetLastError(), DWORD{ERROR_OPERATION_ABORTED});
    CloseHandle(file);
}

// On a parallel bus, at which the kernel looks when root tells it to.
TEST(KernelScanners, ThatWereSwitchedOnLateAreFoundByACommand) {
    namespace fs = std::filesystem;
    const fs::path kernel = std::getenv("UMOCKDEV_DIR"), classes = kernel / "sys/class",
                   search = classes / "scsi_host/host4/scan";
    // Others may pass through the folder but not list it, which lets this thread reach the files
    // as nobody.
    fs::permissions(kernel, fs::perms(0711));
    WriteWholeFile(search.string(), "");
    EXPECT_EQ(CommandThatSearchesBus(), "") << "there is none";
    // A host that can be searched isn't enough; only the entry under spi_host makes it a parallel
    // bus.
    fs::create_directories(classes / "spi_host/host4");
    // Changes only whose files this thread may open. The effective user stays root, so the
    // question below still tells who started the test.
    if (geteuid() == 0) setfsuid(nobody);
    EXPECT_THAT(CommandThatSearchesBus(), testing::HasSubstr("/sys/class/scsi_host/"));
    if (geteuid() != 0) return;
    setfsuid(0);
    // Root may write to the file itself, so there is no command to suggest, and the rescan does
    // the search.
    EXPECT_EQ(CommandThatSearchesBus(), "");
    SendASPI32Command(std::make_unique<AspiRescan>().get());
    // The three dashes stand for every channel, target and unit.
    EXPECT_EQ(ReadWholeFile(search.string()), "- - -");
}

TEST(KernelScanners, ThatAreClosedAreOpenedByACommand) {
    const auto scanner = AddScanner("SHUT", "SCSI 11-2");
    WritePrivateProfileString("SHUT", "Closed", "1", scannersFile);
    const std::shared_ptr<ScsiUnit> device = ListScanners().back().device;
    const std::string file = ListScanners().back().file;
    // Root could open the file whatever its permissions, so the test has to ask as somebody else.
    if (geteuid() == 0) setfsuid(nobody);
    EXPECT_FALSE(device->IsThere());
    EXPECT_THAT(CommandThatOpensScanner(), testing::MatchesRegex("sudo chown [^ ]+ " + file));
    if (geteuid() == 0) setfsuid(0);
    scanner->Unplug();
    EXPECT_EQ(CommandThatOpensScanner(), "");
}
