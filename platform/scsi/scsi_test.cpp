// The adapters' and Still Image calls as programs without the kit use them.
#include <gmock/gmock.h>

#include <cstring>

#include "platform/scsi/aspi.h"
#include "platform/scsi/scanner_files.h"
#include "platform/scsi/sg_unit.h"
#include "platform/scsi/sti.h"
#include "platform/scsi/usb_files.h"
#include "platform/system/descriptor.h"
#include "platform/system/errors.h"
#include "platform/system/files.h"
#include "platform/system/module.h"
#include "platform/system/paths.h"
#include "platform/system/sync.h"
#include "platform/system/version.h"
#include "sim/simulator.h"

using namespace std::chrono_literals;
using testing::Each;

namespace {

// Its connection, SCSI 1-2, is what the requests below address as adapter 1, target 2. The static
// hands the same scanner to all callers, so what one test does to it can still be felt by the
// next.
sim::Scanner& ScsiScanner() {
    static const auto scanner = sim::AddScanner("Bench", {{"Connection", "SCSI 1-2"}, {"Product", "BENCH"}});
    return *scanner;
}

sim::Scanner& UsbScanner() {
    static const auto scanner = sim::AddScanner("Desk", {{"Connection", "Still Image"}, {"Product", "DESK"}});
    return *scanner;
}

// All there are, before anybody looks for them.
const bool added =
    (sim::AddScanner("Pipes", {{"Connection", "USB F001:0843"}}), ScsiScanner(), UsbScanner(), true);

constexpr BYTE inquiry[] = {0x12, 0, 0, 0, 36, 0};

// Carries its own answer buffer, and data points into it: a copy would still point at the first
// one's. The command runs on after the send, so the request has to live until its status is no
// longer Pending.
struct InquiryRequest : AspiCommand {
    BYTE answer[36] = {};
    explicit InquiryRequest(BYTE target) {
        adapter = 1;
        this->target = target;
        data = answer;
        dataLength = sizeof answer;
        senseLength = 14;
        commandLength = sizeof inquiry;
        std::memcpy(command, inquiry, sizeof inquiry);
    }
    // The product name starts at byte 16 of an inquiry's answer. When nothing came, this gives
    // five zero characters, not an empty string, as the answer starts out zeroed.
    std::string Product() const { return {reinterpret_cast<const char*>(answer) + 16, 5}; }
    // Gives up after 5000 naps of a millisecond or more and then returns Pending, so a command
    // that never ends fails the test instead of hanging it.
    BYTE WaitForEnd() const {
        for (int i = 0; i < 5000 && status == aspi::Pending; ++i) Sleep(1);
        return status;
    }
};

}  // namespace

TEST(Aspi, IsFoundByNameAndToldApartByVersion) {
    const HMODULE library = LoadLibrary("WNASPI32");
    ASSERT_NE(library, 0u);
    EXPECT_EQ(FindExport<decltype(GetASPI32SupportInfo)>(library, "GetASPI32SupportInfo")(), 0x0102u);
    EXPECT_EQ(FindVersionText("wnaspi32.dll", "FileVersion").substr(0, 4), "4.71");
    FreeLibrary(library);
}

TEST(Aspi, DescribesItsAdapters) {
    BYTE request[64] = {};  // as plain bytes
    request[2] = 1;
    EXPECT_EQ(SendASPI32Command(request), aspi::Done);
    EXPECT_EQ(request[1], aspi::Done);
    EXPECT_NE(request[9], 0xFF);
    // Two bytes, the lower first. 129 pages pass: 128 * 4096 is 0x80000, the 512 KB of
    // largestTransfer.
    const DWORD pages = request[50] | request[51] << 8;
    EXPECT_EQ((pages - 1) * 4096, 0x80000u);

    request[2] = 0;  // no scanner there
    SendASPI32Command(request);
    EXPECT_EQ(request[9], 0xFF);
}

TEST(Aspi, RunsCommandsInTheBackground) {
    InquiryRequest polled(2);
    ASSERT_EQ(SendASPI32Command(&polled), aspi::Pending);
    EXPECT_EQ(polled.WaitForEnd(), aspi::Done);
    EXPECT_EQ(polled.Product(), "BENCH");

    InquiryRequest awaited(2);
    awaited.flags = aspi::DataIn | aspi::Notify;
    awaited.event = CreateEvent(nullptr, TRUE, FALSE, nullptr);
    ASSERT_EQ(SendASPI32Command(&awaited), aspi::Pending);
    // The status is read without polling after this, so it has to be set before the event is
    // signalled.
    EXPECT_EQ(WaitForSingleObject(awaited.event, 5000), WAIT_OBJECT_0);
    EXPECT_EQ(awaited.status, aspi::Done);
    CloseHandle(awaited.event);

    InquiryRequest nobody(3);
    EXPECT_EQ(SendASPI32Command(&nobody), aspi::NoDevice);
}

// A scanner may give less than it was asked for and call that good.
TEST(Aspi, TellsWhatDidNotCome) {
    InquiryRequest request(2);
    BYTE answer[255];
    request.data = answer;
    // 255 is the most that the single length byte can ask for. With Residue set, dataLength comes
    // back as what is missing: 255 - 36 = 219.
    request.dataLength = request.command[4] = sizeof answer;
    request.flags = aspi::DataIn | aspi::Residue;
    SendASPI32Command(&request);
    EXPECT_EQ(request.WaitForEnd(), aspi::Done);
    EXPECT_EQ(request.dataLength, sizeof answer - 36);
}

TEST(Aspi, LeavesAbortedCommandsAlone) {
    ScsiScanner().StopAnswering();
    InquiryRequest running(2), waiting(2);
    SendASPI32Command(&running);
    SendASPI32Command(&waiting);
    // The waiting command is aborted first, while the running one still blocks the scanner; the
    // other way round it could begin before its own abort arrives.
    for (AspiCommand* command : {&waiting, &running}) {
        AspiAbort abort;
        abort.command = command;
        SendASPI32Command(&abort);
    }
    EXPECT_EQ(waiting.WaitForEnd(), aspi::Aborted);
    EXPECT_EQ(running.WaitForEnd(), aspi::Aborted);
    ScsiScanner().PlugIn();
    // Looked at only when the scanner answers again, so that data delivered late to an aborted
    // command would show.
    EXPECT_THAT(running.answer, Each(0));
}

TEST(Aspi, LetsAProgramEndWhileAScannerHangs) {
    // This style starts the test program anew for the child, as a bare fork would keep only the
    // calling thread. The scanner hangs in the child alone, so nothing is plugged in again here.
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    const auto end = [] {
        ScsiScanner().StopAnswering(true);
        static InquiryRequest request(2);
        SendASPI32Command(&request);
        Sleep(20);
        std::exit(3);
    };
    EXPECT_EXIT(end(), testing::ExitedWithCode(3), "");
}

// A transfer may be cancelled while it begins.
TEST(ScannerFiles, AreCancelledAtAnyMoment) {
    const HANDLE file = CreateFile("\\\\.\\Scanner0", GENERIC_READ | GENERIC_WRITE, 0, nullptr, OPEN_EXISTING,
                                   FILE_FLAG_OVERLAPPED, 0);
    ASSERT_NE(file, INVALID_HANDLE_VALUE);
    BYTE answer[36];
    ScannerFileCommand request;
    request.flags = scannerfile::DataIn;
    request.commandLength = sizeof inquiry;
    request.transferLength = sizeof answer;
    std::memcpy(request.command, inquiry, sizeof inquiry);
    // Cancelling right after the start can hit the transfer at a different moment each round. It
    // may end finished or cancelled, but not pending: the next round uses the same answer buffer,
    // and this round's OVERLAPPED is gone by then.
    for (int round = 0; round < 2000; ++round) {
        OVERLAPPED transfer;
        DeviceIoControl(file, scannerfile::Command, &request, sizeof request, answer, sizeof answer, nullptr,
                        &transfer);
        CancelIo(file);
        EXPECT_NE(transfer.Internal, ERROR_IO_PENDING);
    }
    CloseHandle(file);
}

TEST(Aspi, EndsCommandsThatTakeTooLong) {
    AspiTimeouts timeouts;
    timeouts.adapter = 1;
    timeouts.target = 2;
    // The limit has to lie below the 5 seconds or so that WaitForEnd allows, and the answer after
    // 20 beyond them, so that only the limit can end the command in time.
    timeouts.seconds = 1;
    EXPECT_EQ(SendASPI32Command(&timeouts), aspi::Done);
    ScsiScanner().AnswerLate(20s);
    InquiryRequest late(2);
    SendASPI32Command(&late);
    EXPECT_EQ(late.WaitForEnd(), aspi::Failed);
    EXPECT_EQ(late.adapterStatus, aspi::CommandTimeout);
}

TEST(ScannerSearches, AskEachScannerOnceAndNotForLong) {
    sim::Scanner& scanner = ScsiScanner();
    // Each call is a search of its own, which ends with the lambda. Inquiries of other tests may
    // have been counted before, so only the difference matters: two requests add one, as the
    // second is answered from what the unit remembers.
    const auto askTwice = [&] {
        const ScannerSearch search;
        const int before = scanner.CountOf(inquiry[0]);
        std::string products;
        for (int i = 0; i < 2; ++i) {
            InquiryRequest request(2);
            SendASPI32Command(&request);
            request.WaitForEnd();
            products += request.Product();
        }
        EXPECT_EQ(scanner.CountOf(inquiry[0]), before + 1);
        return products;
    };
    EXPECT_EQ(askTwice(), "BENCHBENCH");
    scanner.StopAnswering();
    // The first request is given up after 300 milliseconds, and the second gets that outcome at
    // once. Neither brings data, and two times five zero characters make ten.
    EXPECT_EQ(askTwice(), std::string(10, '\0'));
    scanner.PlugIn();
    EXPECT_EQ(askTwice(), "BENCHBENCH");
}

TEST(StillImage, NamesTheScannerThatStartedTheProgram) {
    ComPtr<IStillImage> service;
    ASSERT_EQ(StiCreateInstanceW(0, sti::version, service.Out(), nullptr), S_OK);
    WCHAR name[128], event[128];
    DWORD code = 0;
    EXPECT_LT(service->GetSTILaunchInformation(name, &code, event), 0);
    SetStiLaunch("Desk");
    EXPECT_EQ(service->GetSTILaunchInformation(name, &code, event), S_OK);
    SetStiLaunch("");
    EXPECT_LT(service->GetSTILaunchInformation(name, &code, event), 0);
    setenv("SCANNING_STARTED_BY", "Desk", 1);
    EXPECT_EQ(service->GetSTILaunchInformation(name, &code, event), S_OK);
    unsetenv("SCANNING_STARTED_BY");

    ComPtr<IStiDevice> device;
    EXPECT_EQ(service->CreateDevice(name, sti::Data, device.Out(), nullptr), S_OK);
}

// The other records are used by the kit and tested there.
TEST(StillImage, TakesCommandsWithoutAddresses) {
    ComPtr<IStillImage> service;
    ComPtr<IStiDevice> device;
    StiCreateInstanceW(0, sti::version, service.Out(), nullptr);
    ASSERT_EQ(service->CreateDevice(u"{Image}\\0000", sti::Data, device.Out(), nullptr), S_OK);

    struct {
        StiFlatHeader header;
        DWORD padding = 0;
    } input;
    input.header = {.direction = StiDirection::In, .commandLength = sizeof inquiry, .dataLength = 36};
    std::memcpy(input.header.command, inquiry, sizeof inquiry);
    // The status comes first and the data after it, which is why the product is looked for at
    // sizeof(StiStatus) + 16 and the returned size covers both.
    BYTE output[sizeof(StiStatus) + 36];
    DWORD returned = 0;
    EXPECT_EQ(device->Escape(sti::Command, &input, sizeof input, output, sizeof output, &returned), S_OK);
    EXPECT_EQ(returned, sizeof output);
    EXPECT_EQ(output[0], 1);
    EXPECT_EQ(std::memcmp(output + sizeof(StiStatus) + 16, "DESK", 4), 0);

    StiCodedRequest coded{.commandLength = sizeof inquiry};
    std::memcpy(coded.command, inquiry, sizeof inquiry);
    coded.command[4] = 96;
    BYTE longAnswer[96];
    // For this record the control code is the direction itself, and the output holds data alone,
    // with no status in front.
    const auto in = static_cast<DWORD>(StiDirection::In);
    EXPECT_EQ(device->Escape(in, &coded, sizeof coded, longAnswer, sizeof longAnswer, &returned), S_OK);
    EXPECT_EQ(returned, 36u);  // all that it has

    // Five bytes are too few for the header. The failed call also has to clear the count, which
    // still holds 36 from before.
    EXPECT_LT(device->Escape(sti::Command, &input, 5, output, sizeof output, &returned), 0);
    EXPECT_EQ(returned, 0u);
}

TEST(KernelScanners, BelongToOneUserAtATime) {
    const std::string path = LinuxPath("C:\\sg0");
    // Claims belong to the open file, not the process, so four opens in one program can play four
    // programs.
    const auto open = [&] { return Descriptor(::open(path.c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0600)); };
    Descriptor anna = open(), annasSecond = open();
    const Descriptor root = open(), bert = open();
    // ClaimForUser marks a byte for user and folder: user 1000 lands at 1000 * 2^24 plus a folder
    // number below 2^24 plus 1. Both of her files share that byte, and another user's is a
    // different one.
    EXPECT_TRUE(ClaimForUser(anna, 1000, "/home"));
    EXPECT_TRUE(ClaimForUser(annasSecond, 1000, "/home"));
    EXPECT_FALSE(ClaimForUser(bert, 1001, "/home"));
    EXPECT_FALSE(ClaimForUser(root, 0, "/home"));
    EXPECT_FALSE(ClaimForUser(root, 1000, "/tmp/trial")) << "who is elsewhere doesn't know of her scans";
    // Closing a file drops its claim, but her second one still holds the shared byte, so bert is
    // refused until that is closed too.
    anna = Descriptor();
    EXPECT_FALSE(ClaimForUser(bert, 1001, "/home"));
    annasSecond = Descriptor();
    EXPECT_TRUE(ClaimForUser(bert, 1001, "/home"));
    EXPECT_FALSE(ClaimForUser(root, 0, "/home"));
}

TEST(UsbFiles, TellMakerAndProduct) {
    const auto open = [](const char* name) {
        return CreateFile(name, GENERIC_READ | GENERIC_WRITE, 0, nullptr, OPEN_EXISTING, 0, 0);
    };
    const HANDLE file = open("\\\\.\\USBSCAN0");
    UsbFileDescriptor descriptor;
    DWORD returned = 0;
    EXPECT_TRUE(DeviceIoControl(file, usbfile::GetDescriptor, nullptr, 0, &descriptor, sizeof descriptor,
                                &returned, nullptr));
    EXPECT_EQ(returned, 8u);
    EXPECT_EQ(descriptor.vendor, 0xF001);
    EXPECT_EQ(descriptor.product, 0x0843);
    EXPECT_FALSE(ReadFile(file, &descriptor, sizeof descriptor, &returned, nullptr));  // it speaks SCSI only
    CloseHandle(file);
    EXPECT_EQ(open("\\\\.\\USBSCAN1"), INVALID_HANDLE_VALUE);
}

TEST(ScannerFiles, TakeCommandsAsControlCodes) {
    const HANDLE file =
        CreateFile("\\\\.\\Scanner0", GENERIC_READ | GENERIC_WRITE, 0, nullptr, OPEN_EXISTING, 0, 0);
    ASSERT_NE(file, INVALID_HANDLE_VALUE);
    BYTE status = 0, sense[22] = {}, answer[96] = {};
    ScannerFileCommand request;
    request.flags = scannerfile::DataIn;
    request.commandLength = sizeof inquiry;
    request.senseLength = sizeof sense;
    request.transferLength = sizeof answer;
    request.status = &status;
    request.sense = sense;
    std::memcpy(request.command, inquiry, sizeof inquiry);
    DWORD returned = 0;
    const auto send = [&] {
        return DeviceIoControl(file, scannerfile::Command, &request, sizeof request, answer, sizeof answer,
                               &returned, nullptr);
    };
    EXPECT_TRUE(send());
    EXPECT_EQ(status, scannerfile::Good);
    EXPECT_EQ(returned, 36u);

    // The call still succeeds, since the scanner was reached; its refusal shows in the status and
    // in sense byte 12, where 0x20 means an unknown command code.
    request.command[0] = 0x3F;
    EXPECT_TRUE(send());
    EXPECT_EQ(status, scannerfile::Error | scannerfile::SenseValid);
    EXPECT_EQ(sense[12], 0x20);
    CloseHandle(file);
    EXPECT_EQ(CreateFile("\\\\.\\Scanner99", GENERIC_READ, 0, nullptr, OPEN_EXISTING, 0, 0),
              INVALID_HANDLE_VALUE);
}
