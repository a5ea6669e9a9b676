/*
 * Scans cheques through badger.dll. The scanner is looked for with a SCSI inquiry at each adapter
 * and target, the wishes are written into an ini file, and the library is then started with that
 * file and the address found. From there one call scans one cheque into two buffers, until the
 * library reports that there is none left. Problem numbers from the library become exceptions with
 * readable text.
 */
#include "tools/acquire/badger_scan.h"

#include <cstdio>
#include <cstring>
#include <memory>
#include <stdexcept>
#include <vector>

#include "engines/badger/badger.h"
#include "platform/scsi/aspi_request.h"
#include "platform/system/ini.h"
#include "platform/system/optional_library.h"
#include "platform/system/paths.h"

namespace {

constexpr char profile[] = "acquire.ini", calibration[] = "acquire.cal";

std::string Words(int problem) {
    constexpr std::pair<int, const char*> texts[] = {
        {korvel::TwoDocuments, "Two cheques were fed at once."},
        {korvel::PaperIsJammed, "A cheque is jammed."},
        {korvel::NoCodeLine, "The cheque's code line can't be read."},
        {korvel::CoverIsOpen, "The scanner's cover is open."},
        {korvel::DocumentLost, "The cheque was lost on its way."},
        {korvel::DocumentTooLong, "The document is too long."},
        {korvel::StatusFailed, "The scanner doesn't answer."},
        {korvel::ErrorsFailed, "The scanner doesn't answer, or another program is using it."},
        {korvel::NotReady, "The scanner isn't ready, or another program is using it."},
    };
    for (const auto& [number, text] : texts)
        if (number == problem) return text;
    // Apart from the table because its text needs the folder, which is known at run time. Numbers
    // without a text are shown as they are.
    if (problem == korvel::FileProblem)
        return "The scanner's settings can't be written into \"" + ShownPath(WindowsFolder()) + "\".";
    return "The scanner reports the error " + std::to_string(problem) + ".";
}

// 0 is success; anything else ends the scan with its text.
void Expect(int problem) {
    if (problem != 0) throw std::runtime_error(Words(problem));
}

struct Address {
    WORD adapter, target;
};

bool IsKorvel(Address address) {
    // An INQUIRY that asks for 36 bytes. The buffer below has to hold as many.
    constexpr BYTE inquiry[] = {0x12, 0, 0, 0, 36, 0};
    constexpr int patience = 5000;  // milliseconds
    // Command and buffer live together on the heap, so that both can be handed to Abort if the
    // device doesn't answer in time.
    auto request = std::make_unique<AspiRequest>();
    request->copy.resize(36);
    AspiCommand& command = request->command;
    command.adapter = static_cast<BYTE>(address.adapter);
    command.target = static_cast<BYTE>(address.target);
    command.flags |= aspi::DataIn;
    command.data = request->copy.data();
    command.dataLength = static_cast<DWORD>(request->copy.size());
    command.commandLength = sizeof inquiry;
    std::memcpy(command.command, inquiry, sizeof inquiry);
    // A command that has already ended isn't waited for. One that still runs after 5 seconds is
    // aborted, and the address counts as having no such scanner.
    if (SendASPI32Command(&command) == aspi::Pending && !request->EndsWithin(patience)) {
        AspiRequest::Abort(request, SendASPI32Command, patience);
        return false;
    }
    // The maker's name begins at byte 8 of the inquiry data. The status is checked first, since
    // the buffer means nothing after a failed command.
    return command.status == aspi::Done && std::memcmp(request->copy.data() + 8, "NERIO", 5) == 0;
}

// The first match wins, lower adapters before higher ones. NoScanner, unlike the other errors,
// lets main show the command for opening the scanner in place of the message.
Address FindScanner() {
    constexpr WORD targets = 16;
    // The low byte is the number of adapters, the rest is status. With 0 adapters the loops don't
    // run and the throw follows.
    const WORD adapters = GetASPI32SupportInfo() & 0xFF;
    for (WORD adapter = 0; adapter < adapters; ++adapter)
        for (WORD target = 0; target < targets; ++target)
            if (IsKorvel({adapter, target})) return {adapter, target};
    throw NoScanner("There is no Korvel 7.");
}

// Refuses what the scanner can't do before it writes anything, so a refused wish leaves the ini
// file as it was.
void SetUp(const ScanWish& wish) {
    constexpr int low = 100, high = 200;
    if (wish.bits == 24) throw std::runtime_error("The Korvel 7 doesn't see colors. Try --grey.");
    if (wish.dotsPerInch != low && wish.dotsPerInch != high)
        throw std::runtime_error("The Korvel 7 scans with 100 or 200 dots per inch.");
    if (wish.fromGlass) throw std::runtime_error("The Korvel 7 has no glass.");
    const auto yes = [](bool is) { return is ? "1" : "0"; };
    // The two entries for sides are opposites of each other. With bits at 1 or 8, one of the two
    // entries for colour depth is on.
    WriteIniValues("ACQ. SETUP",
                   {{"IMG_Format", "2"},  // upright bitmaps
                    {"Acq: Front only", yes(!wish.bothSides)},
                    {"Acq: Front + Rear", yes(wish.bothSides)},
                    {"Acq: B/W", yes(wish.bits == 1)},
                    {"Acq: Gray 256 lev.", yes(wish.bits == 8)},
                    {"Acq: Resolution", wish.dotsPerInch == high ? "2" : "0"}},
                   profile);
}

}  // namespace

void ScanCheques(const ScanWish& wish, const TakePage& takePage) {
    constexpr std::size_t largest = 0x210000;
    const OptionalLibrary badger("badger.dll", {"DvqInit", "DvqOpenScan", "DvqScanDocToMem", "DvqCloseScan"});
    if (!badger) throw std::runtime_error("The library \"badger\" isn't installed.");
    // Searched after the library is known to be there, and before SetUp, so that settings aren't
    // written without a scanner.
    const Address address = FindScanner();
    SetUp(wish);
    // Comes after SetUp, which fills the profile named here. The target goes before the adapter,
    // the other way round than in Address.
    Expect(badger.Find<decltype(DvqInit)>("DvqInit")(profile, calibration, address.target, address.adapter));
    Expect(badger.Find<decltype(DvqOpenScan)>("DvqOpenScan")());

    // Both buffers serve for each cheque in turn, so the pages must be handed on before the next
    // scan overwrites them.
    std::vector<std::uint8_t> sides[] = {std::vector<std::uint8_t>(largest),
                                         std::vector<std::uint8_t>(largest)};
    const DvqImage front{sides[0].data(), largest}, back{sides[1].data(), largest};
    DvqResult result;
    int problem = 0;
    // The loop ends at the first number that isn't 0, be it an empty feeder or a fault; which of
    // them is sorted out after closing.
    while ((problem = badger.Find<decltype(DvqScanDocToMem)>("DvqScanDocToMem")(&front, &back, 0, &result,
                                                                                sizeof result)) == 0) {
        // With one side wanted, the back buffer is passed to the library all the same but not
        // read. A buffer without a readable bitmap is skipped.
        for (const auto& side : std::span(sides, wish.bothSides ? 2 : 1))
            if (const auto image = ReadDib(side)) takePage(image->Rows(), wish.dotsPerInch);
        std::printf("Code line: %s\n", result.codeLine);
    }
    // Closed before Expect can throw, so a jam or a lost cheque doesn't leave the scan open.
    badger.Find<decltype(DvqCloseScan)>("DvqCloseScan")();
    // NoDocument is the normal end. If not one cheque was fed, Scan notices that from its count of
    // pages.
    if (problem != korvel::NoDocument) Expect(problem);
}
