// The imprinter prints a text with a counter on each sheet.
#include <algorithm>
#include <cstdlib>

#include "drivers/ruvudaz/driver.h"
#include "platform/window/dialog.h"

using namespace ruvudaz;

namespace {

constexpr TagLong extendedCounter = 32;  // 8 digits rather than 5

}  // namespace

// The first "%" stands for the counter. The scanner wants to know its digits and direction.
RuvudazDriverC::ImprinterText RuvudazDriverC::CheckEndorserText(const std::string& text) {
    // Without a counter the text goes on unchanged, and its length is simply its size.
    const std::size_t counter = text.find('%');
    if (counter == std::string::npos) return {.text = text, .length = static_cast<int>(text.size())};

    const bool isExtended = GetTagLong("EndorserType") == extendedCounter;
    // A run of "%" is one counter, which may also end the text. "A%%B" has its rest at 3 and 2
    // plain characters; with 5 digits it becomes "A%05udB" and is 7 long in print.
    const std::size_t rest = std::min(text.find_first_not_of('%', counter), text.size());
    const std::size_t plain = counter + text.size() - rest;
    return {.text = text.substr(0, counter + 1) + (isExtended ? "08ud" : "05ud") + text.substr(rest),
            .length = static_cast<int>(plain) + (isExtended ? 8 : 5),
            .longest = isExtended ? ImprinterText::mostExtended : ImprinterText::most};
}

bool RuvudazDriverC::ImprinterText::IsPrintable() const {
    // Only printable ASCII passes; an empty text does, too.
    return std::ranges::all_of(text, [](char letter) { return letter >= ' ' && letter <= '~'; });
}

int RuvudazDriverC::WrapCounter(int value) {
    const auto count = static_cast<int>(GetTagLong("EndorserMaxValue")) + 1;
    // The second remainder brings negative values back into range: with a maximum of 99999, -1
    // becomes 99999 and 100000 becomes 0.
    return (value % count + count) % count;
}

// ---- Once a batch

void RuvudazDriverC::SetUpImprinter() {
    if (!features_.hasEndorser) return;
    const bool prints = IsOn("EndorserStringEnable");
    if (prints) {
        WarnOfInk();
        SendImprinterText();
    }
    // The counter is sent even if nothing is to be printed, with Stop set then.
    EndorserData counter;
    const bool isExtended = GetTagLong("EndorserType") == extendedCounter;
    counter.InitialCount = static_cast<std::uint32_t>(GetTagLong("EndorserIncStart") +
                                                      (isExtended ? 0 : tables_.shortCounterBase));
    counter.Back = IsOn("Endorser");
    counter.Stop = !prints;
    device_.SendCmdWriteBlock(EndorserCDB(counter.GetLength()), counter);
}

// Once after each start.
void RuvudazDriverC::WarnOfInk() {
    // Only a known status is kept, so an unknown one is asked for again with the next batch.
    if (ink_) return;
    constexpr std::uint8_t unknown = 0xFF, nearlyEmpty = 0x80;
    std::uint8_t ink = unknown;
    device_.GetImprinterStatus(&ink);
    if (ink == unknown) return;
    ink_ = ink;
    // The top bit calls for the warning, and the other seven are the number in its text: 0x85
    // shows 5.
    if (ink & nearlyEmpty) {
        MessageBox(0, LocalisedText(501, {ink & 0x7F}).c_str(), LocalisedText(502).c_str(),
                   MB_OK | MB_ICONWARNING);
    }
}

void RuvudazDriverC::SendImprinterText() {
    enum { Upright = 1, UprightTurned = 2, Reverse = 5, ReverseTurned = 6 };  // "EndorserOrientation"
    constexpr int turnedFont = 1, narrowFont = 0x10;

    EndorserText data;
    const auto step = static_cast<int>(GetTagLong("EndorserIncStep"));
    // Size and direction go separately: a step of -2 is sent as 2 with Decr set.
    data.Step = std::abs(step);
    data.Decr = step < 0;
    data.LAP24 = 1;
    const TagLong orientation = GetTagLong("EndorserOrientation");
    // One setting is split into direction and font: ReverseTurned changes both, Upright neither.
    if (orientation == Reverse || orientation == ReverseTurned) data.DIRS = 3;
    if (orientation == UprightTurned || orientation == ReverseTurned) data.Font = turnedFont;
    const std::string font = GetTagByName("EndorserFont").GetAscii();
    // Added to the font, so that a turned one stays turned.
    if (font == "Narrow") data.Font = data.Font | narrowFont;
    data.Bold = font == "Bold";

    SDKTagBaseC& offset = GetTagByName("EndorserYOffset");
    constexpr int unitsPerInch = 1200;
    // The offset counts from the first choice in the list, not from 0.
    data.Offset =
        static_cast<std::uint32_t>(Dots(offset.GetLong() - offset.GetChoice().GetLongItem(0), unitsPerInch));

    const ImprinterText text = CheckEndorserText(GetTagByName("EndorserString").GetAscii());
    if (text.length > 0 && !text.IsValid()) throw error::ImprintImpossible;  // before a sheet goes without
    data.String = text.text;
    data.Length = static_cast<std::uint32_t>(text.text.size());
    // Counts the characters in use instead of String's full size; command and block must be given
    // the same length.
    const std::size_t length = data.GetLength() - data.String.size() + data.Length;
    device_.SendCmdWriteBlock(SendCDB(ImprinterData, length), data, length);
}

// ---- With each sheet

bool RuvudazDriverC::Prints() {
    return IsOn("EndorserStringEnable") && !IsFlatbed() &&
           CheckEndorserText(GetTagByName("EndorserString").GetAscii()).IsValid();
}

void RuvudazDriverC::CountImprint(const std::function<void()>& feed) {
    if (!Prints()) return feed();
    // Keeps this sheet's number for PostImprint, while the feed runs with the next one in use: a
    // start of 7 and a step of 2 give 7 here and 9 there. The next number wraps at the maximum.
    imprintCount_ = static_cast<int>(GetTagLong("EndorserIncStart"));
    Numbers().Use(WrapCounter(imprintCount_ + static_cast<int>(GetTagLong("EndorserIncStep"))), feed);
}

// What stands on it.
void RuvudazDriverC::PostImprint() {
    if (!Prints()) return;
    std::string text = GetTagByName("EndorserString").GetAscii();
    // This is the number that CountImprint kept, so the sheet must have been fed through it
    // before.
    PutTag(tag::NextNumber, imprintCount_);
    // The whole run of "%" gives way to the number, without leading zeros: "A%%B" with 12 becomes
    // "A12B". If the run ends the text, the count is huge and replace stops at the end.
    if (const std::size_t place = text.find('%'); place != std::string::npos)
        text.replace(place, text.find_first_not_of('%', place) - place, std::to_string(imprintCount_));
    Scan().Put(std::make_unique<SDKMsgTagAsciiC>(tag::ImprintedText, text));
}
