// The endorser prints a line of text with a counter on each sheet.
#include <algorithm>

#include "drivers/jacana/driver.h"
#include "kit/device/imprint_text.h"
#include "kit/driver/own_scan.h"
#include "kit/module/catch_error.h"
#include "platform/system/fill_in.h"
#include "platform/system/meanwhile.h"
#include "platform/system/text.h"
#include "platform/system/time.h"
#include "platform/window/dialog.h"

using namespace jacana;

namespace {

// Counted in printed letters after the fields are filled in, not in characters of the format.
constexpr std::size_t longestText = 40;
constexpr TagLong printsNothing = 64;  // "EndorserType"

// The styles of date and time that a format may name, and the counter. "%2d" finds the second row,
// "%9d" finds none and is refused. The counter alone takes a width and leading zeros, as in
// "%04S".
constexpr ImprintElement elements[] = {
    {ImprintElement::Date, 1, 1, "d"},
    {ImprintElement::Date, 2, 2, "d"},
    {ImprintElement::Date, 3, 3, "d"},
    {ImprintElement::Date, 4, 4, "d"},
    {ImprintElement::Date, 5, 5, "d"},
    {ImprintElement::Date, 6, 6, "d"},
    {ImprintElement::Time, 1, 1, "t"},
    {ImprintElement::Time, 2, 2, "t"},
    {ImprintElement::Counter,
     ImprintElement::TakesWidth | ImprintElement::TakesZero | ImprintElement::TurnsOver, 0, "S"},
};

constexpr UINT western = 1252;

// As the endorser prints it: one byte for each letter.
std::vector<std::uint8_t> LettersOf(const std::string& text) {
    const std::string letters = Narrow(Widen(text), western);
    return {letters.begin(), letters.end()};
}

bool HasItsLetters(const std::string& text) {
    // A letter that code page 1252 lacks doesn't survive the way there and back, so the two texts
    // differ. "Köln" passes, "Łódź" doesn't.
    return Widen(Narrow(Widen(text), western), western) == Widen(text);
}

// A module that takes pages and keeps nothing.
ResultWord Forget(void*, UINT message, WPARAM, LPARAM next) {
    // At each of these levels it names itself as the next module, so what follows arrives here too
    // and is answered with 0.
    if (message >= message::BeginDocument && message <= message::BeginWindow)
        *reinterpret_cast<ModuleRecord*>(next) = {.procedure = Forget};
    return 0;
}

}  // namespace

JacanaDriverC::EndorserMode JacanaDriverC::GetEndorserMode() {
    // The test pattern counts as Off here, because SendEndorserSetup asks the scanner for its own
    // logo and no text of the user's is involved.
    if (!hasEndorser_ || printsTest_ || Scan().IsFlatbed() || GetTagLong("EndorserType") == printsNothing ||
        !IsOn("EndorserStringEnable"))
        return EndorserMode::Off;
    return IsOn("EndorserPrintUnlessError") ? EndorserMode::AfterGoodScan : EndorserMode::BeforeScan;
}

std::string JacanaDriverC::GetEndorserText() {
    const std::string format = GetTagByName("EndorserString").GetAscii();
    if (format.empty()) return {};
    ImprintText text(elements);
    text.value = static_cast<int>(GetTagLong("EndorserIncStart"));
    if (!text.Parse(format)) throw error::InvalidEndorserText;
    const auto line = text.Render(1024);
    if (!line || !HasItsLetters(*line)) throw error::InvalidEndorserText;
    // Checked after rendering, since the two characters "%S" can become nine digits.
    if (LettersOf(*line).size() > longestText) throw error::EndorserTextTooLong;
    return *line;
}

void JacanaDriverC::SendEndorserSetup() {
    enum { BeforeScan = 1, AfterScan = 2, Logo = 0x81 };
    ModeSelectEndorser setup;
    if (printsTest_) {
        setup.Enabled = 1;
        setup.Mode = Logo;
        setup.Offset = 40;
        return SendMode(setup);
    }
    constexpr TagLong landscape = 2;
    setup.Enabled = IsOn("EndorserStringEnable") || IsOn("EndorserType");
    // A type that prints nothing is set up like printing after the scan.
    const bool isLater = GetTagLong("EndorserType") == printsNothing || IsOn("EndorserPrintUnlessError");
    setup.Mode = isLater ? AfterScan : BeforeScan;
    setup.Direction = GetTagLong("EndorserOrientation") != landscape;
    setup.Edge = IsOn("EndorserYOffsetEdge");
    setup.Offset = static_cast<std::uint32_t>(GetEndorserOffset());
    SendMode(setup);
}

// From the bottom edge, the scanner counts to where the text begins.
TagLong JacanaDriverC::GetEndorserOffset() {
    SDKTagBaseC& offset = GetTagByName("EndorserYOffset");
    if (!IsOn("EndorserYOffsetEdge")) return offset.GetLong();
    std::size_t letters = 0;
    try {
        letters = LettersOf(GetEndorserText()).size();
    } catch (int) {  // it is told when it is printed
    }
    // Each letter takes 2.4 units: an offset of 100 with 20 letters gives 148. The result is held
    // to the maximum of the offset's own range.
    const SDKRatC end = SDKRatC(offset.GetLong()) + SDKRatC(24, 10) * static_cast<std::int64_t>(letters);
    return std::min<TagLong>(end.Whole(), offset.GetChoice().GetLongItem(RangeMaximum));
}

// An invalid text leaves the sheet blank, and the scan ends.
void JacanaDriverC::SendEndorserText(Imprint imprint) {
    std::string text;
    int failure = 0;
    if (imprint != Imprint::None) {
        try {
            text = GetEndorserText();
        } catch (int code) {
            failure = code;
        }
    }
    // Noted before the blank is put in, so a sheet with an empty or invalid text doesn't count as
    // printed.
    hasPrinted_ = !text.empty();
    if (text.empty()) text.assign(1, ' ');
    const std::vector<std::uint8_t> letters = LettersOf(text);
    // Must be set before CountImprint, which takes the number of letters from this tag.
    GetTagByName("LastpageEndorser").SetAscii(text);
    const auto send = [&] { device_.SendData(EndorserText, letters); };
    if (hasPrinted_ && imprint == Imprint::OnThisSheet)
        CountImprint(send);
    else
        send();
    // Thrown only now, when the blank has already replaced the text in the scanner.
    if (failure) throw failure;
}

// Ink and a number are used up. At its end, the counter turns over.
void JacanaDriverC::CountImprint(const std::function<void()>& print) {
    constexpr TagLong numbers = 1'000'000'000;
    const TagLong next = GetTagLong("EndorserIncStart") + GetTagLong("EndorserIncStep");
    // Adding the modulus first keeps a negative step in range: 0 with step -1 becomes 999999999,
    // and 999999999 with step 1 becomes 0.
    Numbers().Use((next + numbers) % numbers, print);
    printedCharacters_ += static_cast<int>(LettersOf(GetTagByName("LastpageEndorser").GetAscii()).size());
}

// The application wants to know before a scan whether the text can be printed.
ResultWord JacanaDriverC::DownloadEndorser(LPARAM) {
    if (IsScanning()) throw error::ScannerBusy;
    if (!hasEndorser_ || !IsOn("EndorserStringEnable")) return 0;
    WakeUp();
    Reserve();
    // The error is held back until Release has run, or the scanner would stay reserved.
    const int failure = CatchError([&] {
        SendEndorserSetup();
        SendEndorserText(Imprint::OnNextSheet);
    });
    Release();
    if (failure) throw failure;
    return 0;
}

// A sheet is scanned for it, and its image thrown away.
void JacanaDriverC::TestEndorser() {
    const SettingsChange undone(*this);
    GetTag(tag::ScanType).SetLong(0, scan_type::Feeder);
    // Without scanning ahead, no second sheet is drawn in for the test.
    GetTag(tag::ScanAhead).SetLong(0, 0);
    const Meanwhile testing(printsTest_, true);
    const ResultWord result = ScanInto(*this, {.procedure = Forget});
    if (result < 0) throw ErrorNumber(result);
}

void JacanaDriverC::ResetInkCounter() {
    const int answer = MessageBox(dialogWindow, Localised("Have you replaced the ink cartridge?").c_str(),
                                  Localised("Ink Cartridge Replacement").c_str(), MB_YESNO | MB_ICONQUESTION);
    if (answer != IDYES) return;
    SYSTEMTIME now;
    GetLocalTime(&now);
    // The year is built from "2" and three digits: 2005 % 100 is 5, so "2005" is sent.
    const std::string text =
        FillIn("ENDORSER RESET  2%03d %02d %02d", {now.wYear % 100, now.wMonth, now.wDay});
    const std::vector<std::uint8_t> letters(text.begin(), text.end());
    device_.SendData(MaintenanceData, letters);
    // Reached only if SendData didn't throw, so a failed transfer leaves the count as it was.
    printedCharacters_ = 0;
    hasWarnedOfInk_ = false;
}
