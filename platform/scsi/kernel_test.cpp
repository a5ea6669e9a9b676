// Scanners that the kernel has: umockdev plays it, with simulated scanners behind its device files.
#include <gmock/gmock.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cstring>

#include "platform/scsi/aspi_request.h"
#include "platform/scsi/scanners.h"
#include "platform/system/sync.h"
#include "sim/simulator.h"

using namespace std::chrono_literals;

namespace {

std::shared_ptr<sim::Scanner> AddScanner(const char* name, const char* connection,
                                         const char* mostAtOnce = "1048576") {
    return sim::AddScanner(name, {{"Connection", connection}, {"Product", name}, {"MostAtOnce", mostAtOnce}});
}

struct ScsiRequest : AspiRequest {
    ScsiRequest(BYTE adapter, std::initializer_list<BYTE> bytes, std::size_t length) {
        copy.resize(length);
        command.adapter = adapter;
        command.target = 2;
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
        return begun == aspi::Pending && EndsWithin(5000) ? command.adapterStatus : 0xFF;
    }
};

struct Inquiry : ScsiRequest {
    explicit Inquiry(BYTE adapter, BYTE length = 36)
        : ScsiRequest(adapter, {0x12, 0, 0, 0, length, 0}, length) {}
    std::string Product() { return Run() == 0 ? std::string(copy.begin() + 16, copy.begin() + 21) : ""; }
};

DWORD LargestTransfer(BYTE adapter) {
    AspiAdapterInquiry inquiry;
    inquiry.adapter = adapter;
    if (SendASPI32Command(&inquiry) != aspi::Done) return 0;
    return inquiry.maxTransfer[1] << 8 | inquiry.maxTransfer[2] << 16;
}

}  // namespace

TEST(KernelScanners, AreFoundBehindTheirAdapters) {
    const auto first = AddScanner("FIRST", "SCSI 4-2"), second = AddScanner("SECND", "SCSI 7-2", "65536");
    RescanScanners();
    EXPECT_EQ(Inquiry(0).Product(), "FIRST");
    EXPECT_EQ(Inquiry(1).Product(), "SECND");
    EXPECT_EQ(LargestTransfer(0), 0x80000u);
    EXPECT_EQ(LargestTransfer(1), 0x10000u);

    Inquiry long_(0, 255);
    EXPECT_EQ(long_.Run(), 0);
    EXPECT_EQ(long_.command.dataLength, 255 - 36) << "didn't come";
}

TEST(KernelScanners, AnswerAgainOnceTheyArePluggedIn) {
    const auto scanner = AddScanner("CABLE", "SCSI 9-2");
    RescanScanners();
    const BYTE adapter = static_cast<BYTE>(GetASPI32SupportInfo() - 1);  // the latest one
    ASSERT_EQ(Inquiry(adapter).Product(), "CABLE");
    scanner->StopAnswering();
    Inquiry pulled(adapter);
    ASSERT_EQ(SendASPI32Command(&pulled.command), aspi::Pending);
    EXPECT_FALSE(pulled.EndsWithin(50));
    scanner->Unplug();
    EXPECT_TRUE(pulled.EndsWithin(5000));
    EXPECT_EQ(pulled.command.adapterStatus, aspi::SelectionTimeout);
    RescanScanners();
    EXPECT_EQ(Inquiry(adapter).Run(), 0xFF);
    scanner->PlugIn();  // as another device file
    RescanScanners();
    EXPECT_EQ(Inquiry(adapter).Product(), "CABLE");
}

TEST(KernelScanners, LetGoOfCommandsThatAreGivenUp) {
    const auto scanner = AddScanner("FIRST", "SCSI 4-2");
    scanner->StopAnswering();
    auto request = std::make_unique<Inquiry>(BYTE{0});
    ASSERT_EQ(SendASPI32Command(&request->command), aspi::Pending);
    EXPECT_FALSE(request->EndsWithin(50));
    AspiAbort abort;
    abort.command = &request->command;
    SendASPI32Command(&abort);
    EXPECT_TRUE(request->EndsWithin(5000));
    EXPECT_EQ(request->command.status, aspi::Aborted);
    scanner->PlugIn();
    EXPECT_EQ(Inquiry(0).Product(), "FIRST");
}
