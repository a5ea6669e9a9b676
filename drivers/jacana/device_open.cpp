// The driver starts: what can the scanner do, and is it free?
#include <algorithm>
#include <cstdio>

#include "drivers/jacana/driver.h"
#include "platform/system/ini.h"

using namespace jacana;

namespace {

// The key in the settings file: OnStart reads it and OnClose writes it. Under another name the
// count would begin at 0 again.
constexpr char inkCounter[] = "Endorser character count";

// From what the scanner says of its feeder.
unsigned FeederWordOf(int identification) {
    // The lowest three bits are the index, and they can reach 7, so the size is checked: an
    // unknown kind adds nothing. 0x83 gives 0x07B4 together with the flatbed, and EitherSource is
    // added only where both sources are there.
    constexpr unsigned byKind[] = {0, 0x0434, 0x06B4, 0x07B4};
    const auto kind = static_cast<std::size_t>(identification & 7);
    unsigned word = identification & 0x80 ? feeder::Flatbed : 0;
    if (kind < std::size(byKind)) word |= byKind[kind];
    if (word & feeder::Flatbed && word & feeder::Feeder) word |= feeder::EitherSource;
    return word;
}

// Moves the last size to the front and keeps the order of the rest: A, B, C becomes C, A, B. It
// counts on the largest being last and on the list not being empty. Each reload builds the list
// anew, so it is called again then.
void PutLargestFirst(Capabilities& can) {
    std::ranges::rotate(can.pageSizes, can.pageSizes.end() - 1);
}

// Adapter 1, target 4, unit 0 give "velmora on 01-04-00". Even with eight digits for each number
// the text has 37 characters and fits.
std::string ClaimName(const ScannerAddress& address) {
    char name[40];
    std::snprintf(name, sizeof(name), "velmora on %02x-%02x-%02x", static_cast<unsigned>(address.adapter),
                  static_cast<unsigned>(address.target), static_cast<unsigned>(address.unit));
    return name;
}

}  // namespace

bool JacanaDriverC::CheckModel() {
    try {
        device_.AwaitReady();
    } catch (int code) {
        // Having just been switched on is news, not a failure. Other errors go to the caller.
        if (code != error::PoweredOn) throw;
    }
    InquiryTessinData scanner;
    const bool tells = device_.Understands([&] { device_.Inquire(scanner, InquiryTessinData::page); });
    hasEndorser_ = scanner.EndorserID != 0;
    hasProcessor_ = scanner.HasIPU;
    // One that doesn't tell how it feeds can be tried all the same.
    models_ = JacanaModels(tells ? FeederWordOf(scanner.ADFIdentification) : simulatedFeeder);
    return true;
}

// Begins with what holds without a scanner; CheckModel puts the real one's answers in their place.
void JacanaDriverC::OnStart() {
    hasEndorser_ = hasProcessor_ = true;
    models_ = JacanaModels(simulatedFeeder);
    SDKDriverBaseC::OnStart();
    PutLargestFirst(State().capabilities);
    if (!device_.IsNoDevice()) ClaimScanner();
    RefreshTagIds();
    printedCharacters_ =
        static_cast<int>(GetPrivateProfileInt(GetModuleScannerName().c_str(), inkCounter, 0, settingsFile));
    // Set only once the count has been read. If claiming the scanner throws before, OnClose
    // doesn't overwrite the stored count.
    knowsInk_ = true;
    hasWarnedOfInk_ = false;
}

void JacanaDriverC::ReloadPageSizes() {
    SDKDriverBaseC::ReloadPageSizes();
    PutLargestFirst(State().capabilities);
}

// Whoever made the name first has the scanner.
void JacanaDriverC::ClaimScanner() {
    const std::string place =
        device_.IsStillImage() ? "velmora on " + device_.Place() : ClaimName(device_.GetAddress());
    DeviceClaim claim(place.c_str());
    if (!claim.IsFirst()) throw error::OtherDriver;
    // The claim has to outlive this function, so the driver takes it over.
    KeepClaim(std::move(claim));
}

void JacanaDriverC::OnClose() {
    try {
        if (!IsScanning()) Release();  // else the scan does it
    } catch (int) {                    // whoever closes has nobody to tell
    }
    // The name is asked for before the base class closes. The exchange lets a second close write
    // nothing.
    const std::string section = std::exchange(knowsInk_, false) ? GetModuleScannerName() : "";
    SDKDriverBaseC::OnClose();
    if (!section.empty())
        WritePrivateProfileString(section.c_str(), inkCounter, std::to_string(printedCharacters_).c_str(),
                                  settingsFile);
}

void JacanaDriverC::Diagnose() {
    constexpr int longest = 60'000;  // milliseconds
    // The self-test takes longer than ordinary commands, so patient has to live until SendCmd
    // returns.
    const TimeoutScope patient(device_, longest);
    device_.SendCmd(SendDiagnosticCDB());
}
