// Pages, messages and the tray icon.
#include <algorithm>

#include "installer/script/pages.h"
#include "installer/script/statement.h"
#include "platform/system/text.h"
#include "platform/window/dialog.h"

namespace installer {

// --- Pages ---

static void KeepWindow(Call& call, HWND window, const char* caller) {
    // The engine's record and the script's WINDOWHANDLE change together, so that neither goes on
    // naming a window that the other has given up. The callers pass 0 after a page that waited and
    // after hiding one.
    call.engine.Keep<WizardPages>().window = window;
    call.variables.SetVariable("WINDOWHANDLE", std::to_string(window), caller);
}

// A number without a case of its own stands for one of the page's buttons, whose name goes to the
// script in capitals. The 0 is set by DisplayDialog itself, for a page that it didn't wait for.
static std::string AnswerText(const PageAnswer& answer) {
    switch (answer.result) {
        case 0: return "NOTMODAL";
        case PageCancel: return "CANCEL";
        case PageNext: return "NEXT";
        case PageBack: return "BACK";
        default: return ToUpper(answer.button);
    }
}

static void DisplayDialog(Call& call) {
    const std::string condition = call.VariableName(4);
    // With the variable TRUE and parameter 6 TRUE both sides are equal and the page is passed
    // over; so it is with FALSE and FALSE. The return comes before anything is touched: the
    // answer's variable, the page to release and the direction stay as they were.
    const bool isPassedOver =
        !condition.empty() && IsTrueText(call.variables.GetVariableRaw(condition)) == call.IsTrue(6);
    if (isPassedOver) return;

    WizardPages& pages = call.engine.Keep<WizardPages>();
    Wizard& wizard = call.engine.wizard();
    // The key is the line in the script, so the same page named on two lines counts as two.
    const std::string key = std::to_string(call.line);
    // A page that waited is released only now, when the next one is about to come. Its key is
    // cleared at once, so that it isn't released twice.
    if (!pages.pageToRelease.empty()) wizard.EnterProgressMode(pages.pageToRelease);
    pages.pageToRelease.clear();
    wizard.BuildDialog(key);

    // In a loop a page waits whatever parameter 3 says.
    const bool isModal = pages.inLoop || call.IsTrue(3);
    if (isModal && !call.engine.silent)
        call.engine.host.packages.LetOthersIn();  // nobody knows how long it stays
    PageAnswer answer = wizard.ShowWizardDialog(key, isModal);
    // An interruption counts only where somebody could have answered: at a page that waits in an
    // installer that isn't silent.
    const bool isAnswered = !isModal || call.engine.silent || !Progress::isInterrupted;
    if (!isAnswered) throw ScriptCancelled();  // a log-out: nobody has chosen anything
    if (isModal) pages.pageToRelease = key;
    // This has to come before AnswerText and the directions below: 0 becomes NOTMODAL and is none
    // of Next, Back or Cancel. A silent run keeps the answer that the wizard gave.
    if (!isModal && !call.engine.silent) answer.result = 0;
    if (!pages.inLoop) KeepWindow(call, isModal ? 0 : answer.window, "Display Dialog");
    call.Store(2, AnswerText(answer));

    pages.wasShown = true;
    // A button's name or NOTMODAL fits none of the three, so the direction keeps the value that it
    // had.
    if (answer.result == PageNext) pages.direction = WizardPages::Next;
    if (answer.result == PageBack) pages.direction = WizardPages::Back;
    if (answer.result == PageCancel) pages.direction = WizardPages::Leave;
}

static std::string CheckPageCondition(const CheckedLine& line) {
    // An empty text as the result means that there is nothing to complain of. A page without a
    // condition passes.
    const std::string condition = line.Parameter(4);
    const bool isThere = condition.empty() || line.variables.VariableReferenceValid(condition, false);
    return isThere ? "" : "Variable not defined: " + condition;
}

static void HideDialog(Call& call) {
    call.engine.wizard().HideWizardDialog();
    KeepWindow(call, 0, "Hide Dialog");
}

// --- Messages ---

template <std::size_t Size>
static UINT Choose(const UINT (&choices)[Size], std::int64_t number) {
    // A number outside of the list adds no bits to the style: icon 4 gives no icon, and buttons 9
    // give 0, which is MB_OK. Size is cast to a signed type so that -1 isn't compared as a huge
    // number.
    return number >= 0 && number < static_cast<std::int64_t>(Size) ? choices[number] : 0;
}

static void ShowMessageBox(Call& call) {
    constexpr UINT icons[] = {MB_ICONINFORMATION, MB_ICONQUESTION, MB_ICONWARNING, MB_ICONERROR};
    constexpr UINT buttons[] = {MB_ABORTRETRYIGNORE, MB_OK,    MB_OKCANCEL,
                                MB_RETRYCANCEL,      MB_YESNO, MB_YESNOCANCEL};
    // The places are the numbers that Windows gives to the buttons, from IDOK, 1, to IDNO, 7.
    // Their order must stay. Any other answer stores nothing, and the variable keeps its value.
    constexpr const char* answers[] = {"", "OK", "CANCEL", "ABORT", "RETRY", "IGNORE", "YES", "NO"};
    const UINT style = Choose(icons, call.Number(3)) | Choose(buttons, call.Number(4));
    const int answer = call.engine.wizard().ShowMessage(call.Text(1), call.Text(2), style);
    if (answer > 0 && answer < static_cast<int>(std::size(answers))) call.Store(5, answers[answer]);
}

static void ShowMessageBalloon(Call& call) {
    // Clamped before the cast, so that only 0, 1 or 2 becomes an icon: 7 becomes 2, and -1 becomes
    // 0.
    const auto icon = static_cast<BalloonIcon>(std::clamp<std::int64_t>(call.Number(3), 0, 2));
    // Between 10 and 30 seconds: 5 becomes 10, and 60 becomes 30.
    const int seconds = static_cast<int>(std::clamp<std::int64_t>(call.Number(4), 10, 30));
    Wizard& wizard = call.engine.wizard();
    wizard.ShowTrayIcon(call.variables.GetVariableRaw("TITLE"));
    wizard.ShowBalloon(call.Text(1), call.Text(2), icon, seconds);
}

static void SystemTray(Call& call) {
    Wizard& wizard = call.engine.wizard();
    const bool hides = call.IsExactlyTrue(1);
    const bool removesIcon = call.IsExactlyTrue(4);
    // The icon comes before the wizard hides, or nothing would be left on the screen to find it
    // by. For the same reason the wizard comes back whenever the icon is removed, even if
    // parameter 3 doesn't ask for it.
    if (hides || call.IsExactlyTrue(2)) wizard.ShowTrayIcon(call.variables.GetVariableRaw("TITLE"));
    if (hides) wizard.HideInTray();
    if (removesIcon) wizard.HideTrayIcon();
    if (removesIcon || call.IsExactlyTrue(3)) wizard.RestoreFromTray();
}

const Statements& DialogStatements() {
    // Made at the first call and kept until the program ends. The order of a row's parameters
    // gives the numbers, from 1, that its functions ask for: ANSWER is the second of "Display
    // Dialog", hence Store(2).
    static const Statements rows{
        {.name = "Display Dialog",
         .does =
             "Shows the page PAGE.dfm. The answer is NEXT, BACK, CANCEL or a button's name. A page that "
             "doesn't wait stays while the script goes on. It is passed over when the variable is TRUE, "
             "or with FALSE behind it when it isn't. A Flash frame shows its message in place of the movie.",
         .parameters = {raw.Required("Dialog name not specified")("page"), result("ANSWER"), yesNo("waits"),
                        raw("VARIABLE"), raw("not used"), yesNo("passed over when TRUE")},
         .run = DisplayDialog,
         .check = CheckPageCondition},
        {.name = "Hide Dialog", .does = "Hides the page.", .run = HideDialog},
        {.name = "MessageBox",
         .does =
             "Icons: 0 information, 1 question, 2 warning, 3 error. Buttons: 0 Abort, Retry, Ignore; 1 OK; 2 "
             "OK, Cancel; 3 Retry, Cancel; 4 Yes, No; 5 Yes, No, Cancel. The answer is the button in "
             "capitals.",
         .parameters = {shown.Localised(1)("title"), shown.Localised(2)("text"), number("icon"),
                        number("buttons"), result("ANSWER")},
         .run = ShowMessageBox},
        {.name = "MessageBalloon",
         .does = "A message beside the tray icon. Icons: 0 information, 1 warning, 2 error.",
         .parameters = {shown.Localised(1)("title"), shown.Localised(2)("text"), number("icon"),
                        number("seconds")},
         .run = ShowMessageBalloon},
        {.name = "System Tray",
         .does = "What becomes of the wizard and its icon in the tray.",
         .parameters = {raw("hides the wizard"), raw("shows the icon"), raw("brings the wizard back"),
                        raw("removes the icon")},
         .run = SystemTray},
    };
    return rows;
}

}  // namespace installer
