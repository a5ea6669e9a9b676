// What the driver does with messages beyond what settings do by themselves.
#include <algorithm>

#include "drivers/brisca/curlew/message_trace.h"
#include "drivers/brisca/curlew/settings.h"
#include "drivers/brisca/trace.h"
#include "kit/module/catch_error.h"
#include "platform/system/files.h"
#include "platform/system/fill_in.h"
#include "platform/system/module.h"
#include "platform/system/paths.h"
#include "runtime/lw1.h"

using namespace brisca;

void CurlewDriverC::OnOpen() {
    StartLog({.file = "WYVERN"});
    Log("NewDriver");
    BriscaDriverC::OnOpen();
    const std::string program = ModulePath(0);
    Log(FillIn("Owner Application is \"%s\"", {program}));
    habits_ = FindHostHabits(program, false);
    keepsBlanks_ = ReadDriverSetting("SkipBlankSkip", "0") != "0";
    ReadLargestPage();
    ReadRoomAround();
}

namespace {

// Settings files as they were before they are written, the last eleven of each in the folder for temporary files.
void BackUp(const char* file) {
    char path[MAX_PATH] = "";
    char* name = nullptr;
    if (!file || !*file || !SearchPath(nullptr, file, ".INI", sizeof(path), path, &name)) return;
    const std::string_view found = name;
    const std::string base(found.substr(0, found.rfind('.')));
    std::vector<std::string> copies{TempFolder() + "\\" + base + ".BAK"};
    for (char age = '0'; age <= '9'; ++age) copies.push_back(TempFolder() + "\\" + base + ".BA" + age);
    MakePlace(copies);
    CopyFile(path, copies.front().c_str(), FALSE);
}

}  // namespace

ResultWord CurlewDriverC::MessageProc(UINT message, WPARAM param1, LPARAM param2) {
    TraceMessage(*this, message, param1, param2);
    ResultWord answer = 0;
    const int failure = CatchError([&] { answer = Answer(message, param1, param2); });
    TraceMessage(*this, message, param1, param2, failure ? ToResult(failure) : answer);
    if (failure) throw failure;
    return answer;
}

// Until there is a scanner, only what it is chosen by can be set.
bool CurlewDriverC::NeedsScanner(UINT message, int id) {
    constexpr UINT settings[] = {message::GetLong, message::GetRational, message::GetText,
                                 message::SetText, message::SetLong,     message::SetRational};
    constexpr int choices[] = {tag::ScannerId, 1536, 1537, 1538, 1539, 1540};
    return std::ranges::find(settings, message) != std::end(settings) && FindTag(id) &&
           std::ranges::find(choices, id) == std::end(choices);
}

ResultWord CurlewDriverC::Answer(UINT message, WPARAM param1, LPARAM param2) {
    if (!State().started && NeedsScanner(message, LOWORD(param1))) throw error::NotReady;
    switch (message) {
        case message::GetAttributes:
            if (habits_.speaksTwain) break;
            habits_ = FindHostHabits(ModulePath(0), true);
            break;
        case message::BeginPage: isInPage_ = true; break;
        case message::EndPage: isInPage_ = false; break;
        case message::ShowExtendedDialog:
            if (habits_.hasNoDialog) throw error::NoTag;
            break;
        case message::StartScan:
        case message::NextPage:
            if (GetTagLong(tag::ManualFeed) == feedByPanel) panel_.Open();
            break;
        case message::WriteSettings:
        case message::SaveSettings:
            if (ReadDriverSetting("Backup", "0") == "0") break;
            BackUp(settingsFile);
            BackUp(reinterpret_cast<const char*>(param2));
            break;
        default: break;
    }
    const ResultWord answer = BriscaDriverC::MessageProc(message, param1, param2);
    if (message == message::NextPage && answer >= 0 && param2) LookForPage(*reinterpret_cast<LONG*>(param2));
    if (message == message::SetText && LOWORD(param1) == tag::PageSize && habits_.findsSizeAsChosen)
        GetTagByName("DetectPageSizeEx").SetLong(0, GetTag(tag::PageSize).GetAscii() == "Auto-detection");
    if (param2) SuitAnswer(message, param1, param2);
    return answer;
}

// There may be paper, and all of it blank: only a scan tells. Its page waits until the application takes it.
void CurlewDriverC::LookForPage(LONG& answer) {
    if (answer != PageWaiting || !habits_.asksForPages || !LeavesOutBlanks()) return;
    const int failure = CatchError([&] { SDKDriverBaseC::MessageProc(message::StartScan, 0, 0); });
    if (failure && failure != error::NoPage) throw failure;
    if (!failure) return;
    answer = NoPageNow;
    singlePage_.Forget();
}

// Sizes are also looked for while the page size says so.
void CurlewDriverC::SuitAnswer(UINT message, WPARAM param1, LPARAM param2) {
    const int id = LOWORD(param1);
    const bool isValue = message == message::GetLong || message == message::GetChoiceLong;
    if (id == tag::FindsSize && message == message::GetLong)
        *reinterpret_cast<LONG*>(param2) = rules::FindsSize(GetTag(id));
    if (id == tag::SamplesPerPixel && isValue) toldSamples_ = *reinterpret_cast<const LONG*>(param2);
    if (id == tag::Brightness && message == message::GetLong)
        *reinterpret_cast<LONG*>(param2) = GetToldBrightness();
    if (id == tag::BitsPerSample && habits_.asksDepthsAhead) SuitDepths(message, HIWORD(param1), param2);
    if (id == tag::Dither && habits_.hasTwoHalftones && IsImageType(BitonalImage))
        SuitHalftones(message, HIWORD(param1), param2);
}

LONG CurlewDriverC::GetToldBrightness() {
    constexpr LONG automatic = -3;
    const bool isAutomatic = GetTagLong("BrightnessAuto") && !habits_.hasNoAutomaticBrightness;
    return isAutomatic ? automatic : static_cast<LONG>(GetTagLong("BrightnessManual"));
}

// Some programs want the depths that go with the samples that they heard last.
void CurlewDriverC::SuitDepths(UINT message, int item, LPARAM param2) const {
    constexpr LONG depths[] = {1, 8};
    const int first = toldSamples_ == 1 ? 0 : 1, count = 2 - first;
    if (message == message::GetChoiceCount) *reinterpret_cast<WORD*>(param2) = static_cast<WORD>(count);
    if (message == message::GetChoiceLong && item < count)
        *reinterpret_cast<LONG*>(param2) = depths[first + item];
}

// Others don't know enhanced text, which their users can choose all the same.
void CurlewDriverC::SuitHalftones(UINT message, int size, LPARAM param2) {
    constexpr WORD known = 2;
    if (message == message::GetChoiceCount) *reinterpret_cast<WORD*>(param2) = known;
    if (message == message::GetText && GetTag(tag::Dither).GetAscii() == "Text Enhanced")
        SDKSafeStrCopy(reinterpret_cast<char*>(param2), "None", static_cast<std::size_t>(size));
}
