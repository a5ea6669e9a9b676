// The imprinter's dialog closes only with a text that fits on the sheet.
#include "drivers/ruvudaz/driver.h"
#include "drivers/ruvudaz/settings.h"
#include "kit/dialogs/button_functions.h"
#include "platform/window/dialog.h"

// Why the text can't be printed; "" when it can.
static std::string FindFault(RuvudazDriverC& driver) {
    // The values count on from 503, so NoText is 505 and TooLongForPage 506. StrangeLetters jumps
    // to 508 because 507 is the title of the profile dialogs' messages.
    enum { TooLong = 503, WrongOffset, NoText, TooLongForPage, StrangeLetters = 508 };  // in the string table
    constexpr int characterWidth = 4;                                                   // millimetres

    const auto text = driver.CheckEndorserText(driver.GetTagByName("EndorserString").GetAscii());
    if (text.length == 0) return LocalisedText(NoText);
    if (!text.IsPrintable()) return LocalisedText(StrangeLetters);
    // IsValid() also refuses empty and unprintable texts. Both have had their own message by now,
    // so here only the length can be at fault.
    if (!text.IsValid()) return LocalisedText(TooLong, {text.longest});

    SDKTagBaseC& offset = driver.GetTagByName("EndorserYOffset");
    const std::int64_t least = offset.GetChoice().GetLongItem(RangeMinimum);
    // The furthest start, in millimetres, from which the whole text still ends on the page. On 10
    // inches (254 mm), a text of 30 letters takes 120 mm and leaves 134.
    const std::int64_t most =
        (rules::PageLength(driver) * millimetresPerInch).Whole() - text.length * characterWidth;
    if (most < least) return LocalisedText(TooLongForPage);
    return offset.GetLong() <= most ? "" : LocalisedText(WrongOffset, {least, most});
}

// The font stands last.
static LRESULT ImprinterStart(SDKDriverBaseC* driver, LPARAM dialog) {
    constexpr int onThePaper = 1439, lineHeight = 18;
    // Without the font setting its line would stand empty, so the frame and the dialog both lose
    // that height.
    if (driver->GetTagByName("EndorserFont").IsVisible()) return 0;
    const HWND window = static_cast<HWND>(dialog);
    Shorten(GetDlgItem(window, onThePaper), lineHeight);
    Shorten(window, lineHeight);
    return 0;
}

static LRESULT ImprinterExit(SDKDriverBaseC* driver, LPARAM dialog) {
    constexpr int title = 502;
    // With the imprinter off, a bad text doesn't keep the dialog open.
    if (driver->GetTagLong("EndorserStringEnable")) {
        const std::string fault = FindFault(static_cast<RuvudazDriverC&>(*driver));
        if (!fault.empty()) {
            MessageBox(static_cast<HWND>(dialog), fault.c_str(), LocalisedText(title).c_str(),
                       MB_OK | MB_ICONWARNING);
            // Returns without reaching InnerExit, so the user can correct the text. Leaving by
            // cancel goes straight to InnerCancel and checks nothing.
            return error::Cancelled;
        }
    }
    return InnerExit(driver, dialog);
}

static LRESULT ImprinterHelpStart(SDKDriverBaseC*, LPARAM dialog) {
    using Text = RuvudazDriverC::ImprinterText;
    constexpr int helpText = 1069;
    SetDlgItemText(static_cast<HWND>(dialog), helpText,
                   LocalisedText(500, {Text::mostExtended, Text::most}).c_str());
    return 0;
}

ExportTable ImprinterDialogs() {
    return {
        {"ENDORSERDIALOG_start", ImprinterStart},
        {"ENDORSERDIALOG_exit", ImprinterExit},
        {"ENDORSERDIALOG_exitcancel", InnerCancel},
        {"ENDORSERDIALOGHELP_start", ImprinterHelpStart},
    };
}
