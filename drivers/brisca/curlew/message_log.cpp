// What an application asks and tells the driver, in its log: a line as each message comes, and one with its result.
//
//     in  ----------: QEL_TAG_SET_LONG; TAG_SCANTYPE (0x514), 4 (0x4)
//     out 00000000: QEL_TAG_GET_LONG; TAG_IMAGEWIDTH (0x100), 1700 (0x6a4)
#include <algorithm>
#include <iterator>

#include "drivers/brisca/curlew/driver.h"
#include "drivers/brisca/trace.h"
#include "platform/system/fill_in.h"
#include "platform/system/text.h"

using brisca::Log;

namespace {

enum Kind {
    Unused,
    Plain,
    Number,
    Text,
    Setting,
    NumberOut,
    TextOut
};  // those "out" are there with the result

// Looked up by message, so the order of the rows is free. The kinds must fit what the application
// really passes: Text is read as a pointer already when the message comes in, and the two "out"
// kinds as soon as it has succeeded. A number declared as one of these would be followed as an
// address. Plain is the choice for whatever isn't to be read, and a parameter left out shows as
// "----".
constexpr struct {
    UINT message;
    const char* name;
    Kind first = Unused, second = Unused;
} messages[] = {
    {message::SetScannerId, "QEL_DRV_SCANNERID", Text},
    {message::SetOutput, "QEL_DRV_SET_OUTPUT", Plain},
    {message::ShowSetupDialog, "QEL_DRV_SETUP_DIALOG", Plain, Number},
    {message::ShowAboutDialog, "QEL_DRV_ABOUT", Plain},
    {message::ShowConfigureDialog, "QEL_DRV_CONFIGURE_DIALOG", Plain},
    {message::ShowMoreDialog, "QEL_DRV_MORE_DIALOG", Plain, Number},
    {message::ShowAreaDialog, "QEL_DRV_AREA_DIALOG", Plain, Number},
    {message::ShowExtendedDialog, "QEL_DRV_EXTENDED_DIALOG", Plain, Plain},
    {message::SetModuleId, "QEL_DRV_MODULEID", Number},
    {message::GetLong, "QEL_TAG_GET_LONG", Setting, NumberOut},
    {message::GetRational, "QEL_TAG_GET_RATIONAL", Setting, Plain},
    {message::GetText, "QEL_TAG_GET_ASCII", Setting, TextOut},
    {message::GetCount, "QEL_TAG_GET_COUNT", Setting, NumberOut},
    {message::GetAttributes, "QEL_TAG_GET_TWAININFO", Setting, Plain},
    {message::SetText, "QEL_TAG_SET_ASCII", Setting, Text},
    {message::SetLong, "QEL_TAG_SET_LONG", Setting, Number},
    {message::SetRational, "QEL_TAG_SET_RATIONAL", Setting, Plain},
    {message::GetDisplayText, "QEL_TAG_GET_DISPLAY_TEXT", Setting, TextOut},
    {message::ResetTags, "QEL_TAG_RESET", Setting},
    {message::SaveTagValues, "QEL_TAG_SAVE", Setting},
    {message::DropSavedTagValues, "QEL_TAG_DROP_SAVED", Setting},
    {message::RestoreTagValues, "QEL_TAG_RESTORE", Setting},
    {message::WriteSettings, "QEL_TAG_WRITE_FILE", Text, Text},
    {message::ReadSettings, "QEL_TAG_READ_FILE", Text, Text},
    {message::SaveSettings, "QEL_TAG_SAVE_FILE", Plain, Text},
    {message::LoadSettings, "QEL_TAG_LOAD_FILE", Plain, Text},
    {message::GetChoiceCount, "QEL_CHOICE_GET_COUNT", Setting, Plain},
    {message::GetChoiceLong, "QEL_CHOICE_GET_LONG", Setting, NumberOut},
    {message::GetChoiceRational, "QEL_CHOICE_GET_RATIONAL", Setting, Plain},
    {message::GetChoiceText, "QEL_CHOICE_GET_TEXT", Setting, TextOut},
    {message::GetChoiceKind, "QEL_CHOICE_GET_KIND", Setting, NumberOut},
    {message::Open, "QEL_DRV_OPEN"},
    {message::BeginDocument, "QEL_DRV_NSTACK"},
    {message::BeginPage, "QEL_DRV_NPAGE"},
    {message::Start, "QEL_DRV_START"},
    {message::DocumentBegun, "QEL_DRV_SSTACK"},
    {message::StartScan, "QEL_DRV_SPAGE"},
    {message::Close, "QEL_DRV_CLOSE"},
    {message::EndDocument, "QEL_DRV_ESTACK"},
    {message::EndPage, "QEL_DRV_EPAGE"},
    {message::BeginData, "QEL_DRV_BEGIN_DATA"},
    {message::EndData, "QEL_DRV_END_DATA"},
    {message::WaitPageData, "QEL_DRV_WAIT_DATA"},
    {message::ReadData, "QEL_DRV_READ", Number, Plain},
    {message::NextPage, "QEL_DRV_STACK", Number, NumberOut},
    {message::Flush, "QEL_DRV_FLUSH"},
    {message::QueryGamma, "QEL_DRV_GAMMA", Setting},
};

std::string ShowText(const char* text) {
    constexpr std::size_t longest = 200;
    // The limit is for the log line alone. The text is copied up to its terminating zero before it
    // is shortened, so it needs one.
    return text ? '"' + std::string(text).substr(0, longest) + '"' : "NULL";
}

std::string ShowNumber(std::int64_t number) {
    // The same number twice, decimal and hexadecimal, since settings and their values are known by
    // either: 1700 shows as 1700 (0x6a4).
    return FillIn("%d (%#04x)", {number, number});
}

// The upper half picks an element, or one end of a choice.
std::string ShowSetting(SettingOwner& driver, WPARAM param) {
    // 0x00000514 is setting 0x514 with element 0, which is shown without an addition.
    const WORD element = HIWORD(param);
    const SDKTagBaseC* setting = driver.FindTag(LOWORD(param));
    // The driver doesn't know such a setting, so there is no name to show. The parameter appears
    // as it came, both halves together.
    if (!setting) return FillIn("%#08x", {static_cast<std::int64_t>(param)});
    const std::string shown =
        FillIn("%s (%#04x)", {"TAG_" + ToUpper(setting->GetName()), static_cast<int>(LOWORD(param))});
    switch (element) {
        case 0: return shown;
        case RangeStep: return shown + " (HIWORD = QELCHOICE_STEP)";
        case RangeMaximum: return shown + " (HIWORD = QELCHOICE_HIGH)";
        case RangeMinimum: return shown + " (HIWORD = QELCHOICE_LOW)";
        default: return shown + FillIn(" (HIWORD = %#04x)", {static_cast<int>(element)});
    }
}

std::string Show(SettingOwner& driver, Kind kind, LPARAM param, bool isDone) {
    // What an "out" pointer leads to has no meaning before the driver has filled it, and after a
    // failure it may never have been. Until then, and for null, the line shows the bare address
    // from the end of this function.
    const bool isThere = isDone && param;
    switch (kind) {
        case Unused: return "----";
        case Number: return ShowNumber(param);
        case Text: return ShowText(reinterpret_cast<const char*>(param));
        case Setting: return ShowSetting(driver, static_cast<WPARAM>(param));
        case NumberOut:
            if (isThere) return ShowNumber(*reinterpret_cast<const LONG*>(param));
            break;
        case TextOut:
            if (isThere) return ShowText(reinterpret_cast<const char*>(param));
            break;
        case Plain: break;
    }
    return FillIn("%#08x", {static_cast<std::int64_t>(param)});
}

}  // namespace

// Called without a result when a message comes in and with one when it has been handled; the
// parameters are the same, but more of them can be read the second time.
void CurlewDriverC::LogMessage(UINT message, WPARAM param1, LPARAM param2, std::optional<ResultWord> result) {
    const auto* row = std::ranges::find(messages, message, [](const auto& row) { return row.message; });
    // Negative results are failures. An unknown message isn't dropped: it is logged by its number
    // with both parameters as Plain, so nothing is read through them.
    const bool isKnown = row != std::end(messages), isDone = result && *result >= 0;
    const std::string name = isKnown ? row->name : FillIn("Message:%#04x", {message});
    // By way of DWORD, a failure keeps to 32 bits: -1 shows as 0xffffffff, where widening it
    // directly would fill 64 bits with its sign.
    const std::string when =
        result ? FillIn("out %#08x", {static_cast<std::int64_t>(static_cast<DWORD>(*result))})
               : "in  ----------";
    Log("%s: %s; %s, %s",
        {when, name, Show(*this, isKnown ? row->first : Plain, static_cast<LPARAM>(param1), isDone),
         Show(*this, isKnown ? row->second : Plain, param2, isDone)});
}
