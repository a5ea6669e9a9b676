// What the driver does with messages beyond what settings do by themselves.
#include <algorithm>

#include "drivers/brisca/curlew/driver.h"
#include "drivers/brisca/curlew/settings.h"
#include "drivers/brisca/trace.h"
#include "kit/driver/message.h"
#include "kit/module/catch_error.h"
#include "platform/system/files.h"
#include "platform/system/module.h"
#include "platform/system/paths.h"

using namespace brisca;

// Answers the application's messages in three passes: the rows of "before" for that message, the
// kit's own answer, and the rows of "behind". A step ahead of the kit can end the message by
// throwing, and a step behind it can change what the application gets through param2. The steps
// share state in the driver: OnOpen finds the program's habits before messages depend on them, a
// StartScan without paper sets the deadline that the next one looks at, and the samples told last
// decide which depths are offered.
void CurlewDriverC::OnOpen() {
    StartLog(curlewLog);
    const LogStep step("NewDriver");
    BriscaDriverC::OnOpen();
    const std::string program = ModulePath(0);
    Log("Owner Application is \"%s\"", {program});
    habits_ = FindHostHabits(program, false);
    wyvern_.Register(program);
    keepsBlanks_ = ReadDriverSetting("SkipBlankSkip", "0") != "0";
    ReadLargestPage();
    ReadRoomAround();
}

namespace {

// Settings files as they were before they are written, the last eleven of each in the folder for temporary files.
void BackUp(const char* file) {
    char path[MAX_PATH] = "";
    char* name = nullptr;
    // A null or empty name ends here, as does a file that isn't found. SearchPath adds ".INI" only
    // to a name without an extension, and lets "name" point at the file's part of "path".
    if (!file || !*file || !SearchPath(nullptr, file, ".INI", sizeof(path), path, &name)) return;
    const std::string_view found = name;
    // Without a dot, rfind gives npos and the whole name is kept.
    const std::string base(found.substr(0, found.rfind('.')));
    // Newest first: setscan.ini becomes setscan.BAK, then setscan.BA0 to setscan.BA9.
    std::vector<std::string> copies{TempFolder() + "\\" + base + ".BAK"};
    for (char age = '0'; age <= '9'; ++age) copies.push_back(TempFolder() + "\\" + base + ".BA" + age);
    // Has to come before the copy, which overwrites whatever still has the name ending in .BAK.
    MakePlace(copies);
    CopyFile(path, copies.front().c_str(), FALSE);
}

}  // namespace

// What the driver does with a message before the kit answers it, and then with the answer: a row each.
struct CurlewMessages {
    using Call = MessageCall<CurlewDriverC>;

    // ---- Before

    static void SuitTwain(const Call& call) {
        HostHabits& habits = call.driver.habits_;
        // GetAttributes is taken as the sign of a TWAIN host. The habits are then found anew, as
        // some count only there, and speaksTwain in the new ones keeps this from happening again.
        if (!habits.speaksTwain) habits = FindHostHabits(ModulePath(0), true);
    }
    // Pages come as they are fed, unless the application wants them upright.
    static void LieAsFed(const Call& call) {
        // Only whether the value is odd counts: 3 sets "PageOrientation" to 1, 4 sets it to 2.
        if (call.TagId() == tag::ScanOrientation)
            call.driver.GetTagByName("PageOrientation").SetLong(0, call.param2 % 2 ? 1 : 2);
    }
    // Grey tones that an application sends count for both sides.
    static void SetTone(const Call& call) {
        if (call.TagId() == tag::GreyTones)
            call.driver.GetTagByName("GammaTableBackGrey").SetLong(call.Element(), call.param2);
    }
    static void BeginPage(const Call& call) { call.driver.isInPage_ = true; }
    static void EndPage(const Call& call) { call.driver.isInPage_ = false; }
    static void HideDialog(const Call& call) {
        // Thrown ahead of the kit, so that no dialog is shown and the application hears that there
        // is no such thing.
        if (call.driver.habits_.hasNoDialog) throw error::NoTag;
    }
    static void LookAtFeeder(const Call& call) {
        const auto& empty = call.driver.emptyFeeder_;
        // Without a deadline, or once it has passed, the scan goes on to the kit. Until then it
        // fails at once with the same error as an empty feeder. This throw doesn't pass the place
        // in Answer that sets the deadline, so asking again and again doesn't prolong the wait.
        if (!empty || empty->Passed()) return;
        Log("ScanPageLoaded skipped because NoPageTimer");
        throw error::NoPage;
    }
    static void OpenPanel(const Call& call) {
        if (call.driver.GetTagLong(tag::ManualFeed) == feedByPanel) call.driver.panel_.Open();
    }
    static void BackUpSettings(const Call& call) {
        if (ReadDriverSetting("Backup", "0") == "0") return;
        BackUp(settingsFile);
        // Here param2 is the name of a file, and may be null: BackUp then does nothing.
        BackUp(reinterpret_cast<const char*>(call.param2));
    }

    // Rows of one message run from top to bottom. With StartScan the feeder's deadline comes
    // first, so that a scan that is refused doesn't open the panel.
    static constexpr struct {
        UINT message;
        void (*step)(const Call& call);
    } before[] = {
        {message::GetAttributes, SuitTwain},
        {message::SetLong, SetTone},
        {message::SetLong, LieAsFed},
        {message::BeginPage, BeginPage},
        {message::EndPage, EndPage},
        {message::ShowExtendedDialog, HideDialog},
        {message::StartScan, LookAtFeeder},
        {message::StartScan, OpenPanel},
        {message::NextPage, OpenPanel},
        {message::WriteSettings, BackUpSettings},
        {message::SaveSettings, BackUpSettings},
    };

    // ---- Behind

    // There may be paper, and all of it blank: only a scan tells. Its page waits until the application takes it.
    static void LookForPage(const Call& call) {
        CurlewDriverC& driver = call.driver;
        LONG& answer = call.Answer<LONG>();
        // The scan ahead is only made where "waiting" might mislead: the program asks for pages
        // first, and blank sides are left out.
        if (answer != PageWaiting || !driver.habits_.asksForPages || !driver.LeavesOutBlanks()) return;
        const int failure = CatchError([&] { driver.SDKDriverBaseC::MessageProc(message::StartScan, 0, 0); });
        // No page is an expected outcome here and turns the answer into PageNowNow's opposite of
        // waiting; other failures go to the application as errors.
        if (failure && failure != error::NoPage) throw failure;
        if (!failure) return;
        answer = NoPageNow;
        driver.singlePage_.Forget();
    }
    static void FindSizeAsChosen(const Call& call) {
        if (!call.driver.habits_.findsSizeAsChosen) return;
        // Read behind the kit's answer, when the page size already has its new text.
        const bool isFound = call.driver.GetTag(tag::PageSize).GetAscii() == "Auto-detection";
        call.driver.GetTagByName("DetectPageSizeEx").SetLong(0, isFound);
    }
    // Sizes are also looked for while the page size says so.
    static void TellFindsSize(const Call& call) {
        call.Answer<LONG>() = rules::FindsSize(call.driver.GetTag(tag::FindsSize));
    }
    static void TellBrightness(const Call& call) { call.Answer<LONG>() = call.driver.GetToldBrightness(); }

    // Some programs want the depths that go with the samples that they heard last.
    static void NoteSamples(const Call& call) { call.driver.toldSamples_ = call.Answer<LONG>(); }
    static std::span<const LONG> DepthsOfSamples(const Call& call) {
        static constexpr LONG depths[] = {1, 8};
        // After an answer of 1 sample the depths are 1 and 8; after any other, such as 3 for
        // colour, the span starts at the second entry and holds only 8.
        return std::span(depths).subspan(call.driver.toldSamples_ == 1 ? 0 : 1);
    }
    static void CountDepths(const Call& call) {
        // The count and TellDepth use the same span, so that the application never asks for more
        // entries than it was told of.
        if (call.driver.habits_.asksDepthsAhead)
            call.Answer<WORD>() = static_cast<WORD>(DepthsOfSamples(call).size());
    }
    static void TellDepth(const Call& call) {
        const auto depths = DepthsOfSamples(call);
        // A negative element becomes a huge number here and fails the comparison below, so the
        // kit's answer stays.
        const auto item = static_cast<std::size_t>(call.Element());
        if (call.driver.habits_.asksDepthsAhead && item < depths.size()) call.Answer<LONG>() = depths[item];
    }

    // Others don't know enhanced text, which their users can choose all the same.
    static bool KnowsTwoHalftones(const Call& call) {
        // Only black and white has its list shortened; for other pictures the kit's count and text
        // stand.
        return call.driver.habits_.hasTwoHalftones && call.driver.IsImageType(BitonalImage);
    }
    static void CountHalftones(const Call& call) {
        constexpr WORD known = 2;
        if (KnowsTwoHalftones(call)) call.Answer<WORD>() = known;
    }
    static void TellHalftone(const Call& call) {
        // The setting itself stays "Text Enhanced"; only the text told to the program changes.
        if (KnowsTwoHalftones(call) && call.driver.GetTag(tag::Dither).GetAscii() == "Text Enhanced")
            SDKSafeStrCopy(&call.Answer<char>(), "None", static_cast<std::size_t>(call.Element()));
    }

    // The steps run only when the kit has succeeded and param2 isn't null, since they write their
    // answers through it. Rows with a setting also need the message to be about that one.
    static constexpr struct {
        UINT message;
        int setting;  // 0: the message is about none
        void (*step)(const Call& call);
    } behind[] = {
        {message::NextPage, 0, LookForPage},
        {message::SetText, tag::PageSize, FindSizeAsChosen},
        {message::GetLong, tag::FindsSize, TellFindsSize},
        {message::GetLong, tag::Brightness, TellBrightness},
        {message::GetLong, tag::SamplesPerPixel, NoteSamples},
        {message::GetChoiceLong, tag::SamplesPerPixel, NoteSamples},
        {message::GetChoiceCount, tag::BitsPerSample, CountDepths},
        {message::GetChoiceLong, tag::BitsPerSample, TellDepth},
        {message::GetChoiceCount, tag::Dither, CountHalftones},
        {message::GetText, tag::Dither, TellHalftone},
    };

    // Until there is a scanner, only what it is chosen by can be set.
    static bool NeedsScanner(const Call& call) {
        constexpr UINT settings[] = {message::GetLong,       message::GetRational, message::GetText,
                                     message::SetText,       message::SetLong,     message::SetRational,
                                     message::GetDisplayText};
        constexpr int choices[] = {tag::ScannerId, 1536, 1537, 1538, 1539, 1540};
        // Three things must hold: the message reads or writes a setting, the driver knows that
        // setting, and it isn't among the choices. An unknown one goes on to the kit, which
        // answers for it.
        return std::ranges::find(settings, call.message) != std::end(settings) &&
               call.driver.FindTag(call.TagId()) &&
               std::ranges::find(choices, call.TagId()) == std::end(choices);
    }
};

ResultWord CurlewDriverC::Answer(UINT message, WPARAM param1, LPARAM param2) {
    // One Call serves both passes, so a step behind sees the same parameters as a step before.
    const CurlewMessages::Call call{*this, message, param1, param2};
    if (!State().started && CurlewMessages::NeedsScanner(call)) {
        Log("Skip HandleMessage because driver not loaded");
        throw error::NotReady;
    }
    for (const auto& row : CurlewMessages::before)
        if (row.message == message) row.step(call);
    ResultWord answer = 0;
    // The error is caught as a number so that an empty feeder can be noted first; it is thrown on
    // just below.
    const int failure = CatchError([&] { answer = BriscaDriverC::Answer(message, param1, param2); });
    // With the usual 3000, a program that asks again after one second gets NoPage from
    // LookAtFeeder, and one that asks after four seconds has the feeder looked at.
    if (failure == error::NoPage && message == message::StartScan && habits_.asksAgainAtOnce)
        emptyFeeder_.emplace(GetEmptyTime());
    if (failure) throw failure;
    // A negative answer or a missing place for the value leaves nothing to correct.
    if (answer < 0 || !param2) return answer;
    for (const auto& row : CurlewMessages::behind)
        if (row.message == message && (row.setting == 0 || row.setting == call.TagId())) row.step(call);
    return answer;
}

DWORD CurlewDriverC::GetEmptyTime() {
    // Negative numbers count as 0, as -1 would otherwise become a DWORD of some 49 days.
    return static_cast<DWORD>(std::max(ReadDriverNumber("NoPageTimer", 3000), 0));
}

LONG CurlewDriverC::GetToldBrightness() {
    constexpr LONG automatic = -3;
    // A program that doesn't know the automatic value gets the manual one, even while the
    // automatic is on.
    const bool isAutomatic = GetTagLong("BrightnessAuto") && !habits_.hasNoAutomaticBrightness;
    return isAutomatic ? automatic : static_cast<LONG>(GetTagLong("BrightnessManual"));
}

// ---- Found by name

BOOL DllMain(HINSTANCE, DWORD reason, void* reserved) {
    const bool comes = reason == DLL_PROCESS_ATTACH;
    // The log has to be started before the first line goes to it; OnOpen starts it again for the
    // driver.
    if (comes) StartLog(curlewLog);
    if (comes) Log("");
    // On Windows the reserved pointer tells how the library came or goes: null for LoadLibrary and
    // FreeLibrary, otherwise with the process itself.
    Log("%s, lpreserved = %#08x",
        {comes ? "DLL_PROCESS_ATTACH" : "DLL_PROCESS_DETACH", reinterpret_cast<std::intptr_t>(reserved)});
    if (comes) Log(ModulePath(0));
    return TRUE;
}

std::unique_ptr<SDKDriverBaseC> CreateDriver() {
    // Habits, deadline and told samples are members, so each driver made here has its own.
    return std::make_unique<CurlewDriverC>();
}
