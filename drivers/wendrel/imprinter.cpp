// What is printed on the sheets of a batch.
#include "drivers/wendrel/driver.h"
#include "kit/module/catch_error.h"
#include "platform/system/locale.h"
#include "platform/system/time.h"

using namespace wendrel;

// Throws error::ImprintInvalid for a text that can't be encoded.
ImprintCode WendrelDriverC::GetImprint(int start) {
    return EncodeImprint(GetTagByName("ImprinterString").GetAscii(),
                         {.start = start,
                          .step = static_cast<int>(GetTagLong("ImprinterStep")),
                          .hasDigits = features_.countsDigits});
}

// Encodes on trial and drops the result. The start of 1 doesn't matter, since a counter takes the
// same room for any number. An empty text encodes without error, so it is looked for separately
// when the imprinter is on.
bool WendrelDriverC::CanPrintImprint() {
    const bool isMissing = IsOn("ImprinterEnabled") && GetTagByName("ImprinterString").GetAscii().empty();
    return !isMissing && CatchError([&] { GetImprint(1); }) != error::ImprintInvalid;
}

void WendrelDriverC::SendImprint() {
    if (GetTagByName("OSKAImprinterString").GetAscii().empty()) return;
    const ImprintCode code = GetImprint(imprint_.next);
    if (code.hasClock) SetClock();

    constexpr std::uint32_t orientations[] = {0, 2, 0, 3, 1};  // of the choices 1 to 4
    ImprinterData data;
    data.StartPosition = static_cast<std::uint32_t>(GetTagLong("ImprinterOffset"));
    // Choice 2 is sent as 0, and choice 4 as 1. The first entry only fills place 0.
    data.Orientation = orientations[GetTagLong("ImprinterOrient")];
    data.CounterDigit = static_cast<std::uint32_t>(code.digits);
    data.SC = (GetUserDefaultLangID() & 0xFF) != 0;
    data.FontAtr = features_.hasFontChoice && !IsOn("ImprinterBoldFontCheckbox");
    data.Text = code.text;
    // Only the used part of the text is sent. Command and block must agree on this length.
    const std::size_t length = ImprinterData::header + code.text.size();
    SetImprinterCDB command(length);
    command.PrintSide = GetTagLong("ImprinterType") == 0;
    device_.SendCmdWriteBlock(command, data, length);
}

// A stack may have several scans. It goes on counting in each, unless the user wants another beginning meanwhile.
void WendrelDriverC::BeginImprint() {
    const auto start = static_cast<int>(GetTagLong("ImprinterStart"));
    // An unchanged start leaves `next` alone, so the count goes on. ExpectSheet moves `start` too,
    // so the comparison is with the number reached there.
    if (start != imprint_.start) imprint_ = {start, start};
}

void WendrelDriverC::CountImprint() {
    // First the step, because ExpectSheet works with the new number.
    imprint_.next += static_cast<int>(GetTagLong("ImprinterStep"));
    ExpectSheet(run_.sheetsLeft != 0);
}

// One that comes has its number before anybody hears of it.
void WendrelDriverC::ExpectSheet(bool mayCome) {
    constexpr int numbers = 10'000'000;  // that the imprinter has digits for
    if (!CountsOnBehindStack()) return;
    imprint_.start = imprint_.next % numbers;
    // After 9999999 comes 0. `next` itself isn't cut, but PutCounter takes its last seven digits,
    // which comes to the same.
    Numbers().Use((imprint_.next + (mayCome ? GetTagLong("ImprinterStep") : 0)) % numbers);
}

bool WendrelDriverC::CountsOnBehindStack() {
    return !GetTagByName("OSKAImprinterString").GetAscii().empty() && !IsOn("ImprinterAutoIncrement");
}

void WendrelDriverC::TellNextImprint() {
    // Once for each sheet, with its front side. The number is the one that ExpectSheet has left in
    // `start`.
    if (Scan().IsFrontSide() && CountsOnBehindStack()) PutTag(tag::NextNumber, imprint_.start);
}

void WendrelDriverC::SetClock() {
    SYSTEMTIME now;
    GetLocalTime(&now);
    TimeData time;
    // Years count from 1900, so 2024 is sent as 124. The month stays 1 to 12.
    time.Year = now.wYear - 1900u;
    time.Month = now.wMonth;
    time.Day = now.wDay;
    time.Hour = now.wHour;
    time.Minutes = now.wMinute;
    time.Second = now.wSecond;
    device_.SendCmdWriteBlock(SetTimeCDB(), time);
}
