// What applications ask and tell beyond what settings do by themselves.
#include <algorithm>

#include "drivers/brisca/plover/driver.h"
#include "drivers/brisca/plover/imaging/page_work.h"
#include "drivers/brisca/plover/settings.h"
#include "kit/driver/message.h"
#include "kit/module/catch_error.h"
#include "platform/system/errors.h"
#include "platform/system/ini.h"
#include "platform/system/paths.h"

using namespace brisca;

namespace {

// Words that say what a setting is good for.
constexpr struct {
    // Compared letter by letter with the tag's own name, so a row has to spell it exactly as the
    // tag does.
    std::string_view setting;
    LONG word;
} attributes[] = {
    {"Window", 0x8034},
    {"WindowCountFront", 0x8049},
    {"WindowCountBack", 0x804A},
    {"TagAutoSize", 0x8000},
    {"TagAutoSizeMedthod", 0x803C},
    {"TagAutoSizeOption", 0x804C},
    {"PageSizeEx", 0x8055},
    {"Margin", 0x8006},
    {"Marginmm", 0x8007},
    {"BorderMode", 0x8031},
    {"TagSpreadSize", 0x8037},
    {"RecognizeDirection", 0x803B},
    {"PageSizeLegal", 0x804F},
    {"PageSizeRotated", 0x8050},
    {"ScanMixture", 0x805B},
    {"MicrDataText", 0x18054},
    {"StartButtonColor", 0x8044},
    {"PanelStatusText", 0x8045},
    {"ScannerPanelCounter", 0x8052},
    {"ScannerTotalCounter", 0x8053},
    {"TwainBatchsepDlg", 0x805A},
    {"TwainBrightness", 0x1123},
};

// Settings without a row get 0, which is a valid answer and no error.
LONG AttributesOf(const SDKTagBaseC& tag) {
    const auto* row =
        std::ranges::find(attributes, std::string_view(tag.GetName()), [](auto& row) { return row.setting; });
    return row == std::end(attributes) ? 0 : row->word;
}

}  // namespace

// A row for each message that the driver answers itself, or that it has something to do for before the kit answers.
struct PloverMessages {
    using Call = MessageCall<PloverDriverC>;
    using Answer = std::optional<ResultWord>;  // none: the kit has it

    // Answers 0 even when the driver leaves the windows as they are, as it does before it is
    // started and during a scan.
    static Answer SwapWindows(const Call& call) {
        call.driver.SwapWindows(static_cast<int>(call.param1), static_cast<int>(call.param2));
        return 0;
    }
    // The question itself tells what kind of host this is. From the next message on, Answer looks
    // into ofThoseWhoSetAllAnew first.
    static Answer GetAttributes(const Call& call) {
        call.driver.host_.setsAllAnew = true;
        return call.Give(AttributesOf(call.driver.GetTag(call.TagId())));
    }
    // Answers for width and length once the driver is started, unless a page size has just been
    // chosen by name; then the kit tells the size as set. Other tags go to the kit as well.
    static Answer GetPageSize(const Call& call) {
        const bool isSize = call.TagId() == tag::ImageWidth || call.TagId() == tag::ImageLength;
        if (!isSize || !call.driver.State().started || call.driver.host_.hasChosenSize) return {};
        return call.Give(call.driver.GetPageDots(call.TagId()));
    }
    // Answer has cleared the flag just before, so setting the text of some other tag leaves it
    // cleared. Without an answer, the text goes on to the other rows and the kit.
    static Answer NoteSize(const Call& call) {
        call.driver.host_.hasChosenSize = call.TagId() == tag::PageSize;
        return {};
    }
    // Once a document has ended, a new number from such a host is accepted with 0 but not set.
    // Before that, the number goes to the kit as usual.
    static Answer KeepCounter(const Call& call) {
        const bool isCounter = call.TagId() == tag::NextNumber;
        return isCounter && call.driver.host_.hasEndedDocument ? Answer(0) : Answer();
    }
    static Answer EndDocument(const Call& call) {
        call.driver.host_.hasEndedDocument = true;
        Log("ScanPageToAppFinish");
        return {};
    }
    // One that can't be printed ends the next scan before paper moves: no sheet gets the text before it, or none.
    static Answer SetImprintText(const Call& call) {
        // Without a text, the message is left to the kit.
        if (call.TagId() != tag::ImprintText || !call.param2) return {};
        call.Tag().SetAscii(call.Text());
        call.driver.GetTagByName("EndorserPrintType").SetLong(0, 1);
        return 0;
    }
    // The kit gets the message for the two tables of tones. For another tag, the result carries
    // the error together with the message it belongs to.
    static Answer LoadTones(const Call& call) {
        const bool isTable = call.TagId() == tag::FrontTones || call.TagId() == tag::BackTones;
        return isTable ? Answer() : Answer(MakeResult(error::BadParameter, message::LoadGamma));
    }
    // Tag 0 means both sides. A tag that is neither of the two tables resets nothing and still
    // gets 0.
    static Answer ResetTones(const Call& call) {
        for (const auto& [table, mode] :
             {std::pair(tag::FrontTones, "GammaModeGrayFront"), {tag::BackTones, "GammaModeGrayBack"}})
            if (call.TagId() == 0 || call.TagId() == table) call.driver.GetTagByName(mode).ResetAllCells();
        return 0;
    }
    static Answer RestWhileLent(const Call& call) {  // as while it scans
        return call.driver.isLent_ ? Answer(0) : Answer();
    }
    static Answer OpenPanel(const Call& call) {
        call.driver.OpenPanel();
        return {};
    }

    // The function may return no answer after it has done its part, and then the search goes on.
    struct Row {
        UINT message;
        Answer (*answer)(const Call& call);
    };
    static constexpr Row rows[] = {
        {304, SwapWindows},
        {message::GetAttributes, GetAttributes},
        {message::GetLong, GetPageSize},
        {message::SetText, SetImprintText},
        {message::EndDocument, EndDocument},
        {message::LoadGamma, LoadTones},
        {message::QueryGamma, ResetTones},
        {message::WriteSettings, RestWhileLent},
        {message::ReadSettings, RestWhileLent},
        {message::SaveSettings, RestWhileLent},
        {message::LoadSettings, RestWhileLent},
        {message::StartScan, OpenPanel},
        {message::NextPage, OpenPanel},
    };
    // Hosts that have asked for attributes set everything anew before each stack. What they choose as a size is what they
    // want to hear, and the imprinter goes on counting.
    static constexpr Row ofThoseWhoSetAllAnew[] = {
        {message::SetText, NoteSize},
        {message::SetLong, KeepCounter},
    };
};

// The host's own habits come first, then the general rows, then the base class. A row that returns
// no answer lets the message pass to the next of these.
ResultWord PloverDriverC::Answer(UINT message, WPARAM param1, LPARAM param2) {
    const auto ask = [&](std::span<const PloverMessages::Row> rows) {
        PloverMessages::Answer answer;
        for (const auto& row : rows)
            if (!answer && row.message == message) answer = row.answer({*this, message, param1, param2});
        return answer;
    };
    // Must come before the rows, since NoteSize sets the flag for the very message that clears it
    // here. Example: choosing a size sets it, asking for width and length keeps it, and the next
    // other message ends it.
    if (message != message::GetLong && message != message::GetRational) host_.hasChosenSize = false;
    if (host_.setsAllAnew)
        if (const auto answer = ask(PloverMessages::ofThoseWhoSetAllAnew)) return *answer;
    if (const auto answer = ask(PloverMessages::rows)) return *answer;
    return BriscaDriverC::Answer(message, param1, param2);
}

// Errors reach this point thrown or as a negative result. Both are noted in LastError, and a
// thrown one is thrown again, so the caller sees it as before. Success leaves the tag alone, so it
// keeps the latest failure.
ResultWord PloverDriverC::MessageProc(UINT message, WPARAM param1, LPARAM param2) {
    ResultWord answer = 0;
    const int failure = CatchError([&] { answer = BriscaDriverC::MessageProc(message, param1, param2); });
    const ResultWord result = failure ? ToResult(failure) : answer;
    if (SDKTagBaseC* last = FindTagByName("LastError"); result < 0 && last && State().started)
        last->SetLong(0, ErrorNumber(result));
    if (failure) throw failure;
    return answer;
}

// Runs before each page, so a change of PanelMode takes effect with the next one. Opening is asked
// for again while the panel may already be open.
void PloverDriverC::OpenPanel() {
    if (GetTagLong("PanelMode"))
        panel_.Open();
    else if (!IsScanning())  // or the scan still talks to it
        panel_.Close();
}

// Applications make room for the page before it comes. What isn't known yet is as large as it can be.
LONG PloverDriverC::GetPageDots(int id) {
    // Says which direction of the sheet is meant. With a quarter turn, the width of the page comes
    // from the sheet's length, and the other way round.
    const bool isAcross = (id == tag::ImageWidth) != IsQuarterTurned(*this);
    const auto ofSheet = [&](bool across) {
        // The size will be found from the sheet itself, so the scanner's maximum stands in for it:
        // 12 inches at 200 dots per inch would be 2400 dots.
        if (GetTagLong("TagAutoSize") || GetTagLong("CropDetect")) {
            const Capabilities& can = GetCapabilities();
            const SDKRatC longest = across ? can.width.maximum : can.length.maximum;
            return (longest * GetTag(tag::XResolution).GetRat()).Whole();
        }
        // The settings describe the page as already turned, so the turn is undone here. Asked for
        // the width with a quarter turn, isAcross is false, and false != true leads back to
        // ImageWidthPlusMargin.
        const bool isWidth = across != IsQuarterTurned(*this);
        return static_cast<std::int64_t>(
            GetTagLong(isWidth ? "ImageWidthPlusMargin" : "ImageLengthPlusMargin"));
    };
    // For a sheet 1600 dots across and 700 long, the spread is 2 * 700 = 1400 wide and 1600 long.
    if (!GetTagLong("TagSpreadSize")) return static_cast<LONG>(ofSheet(isAcross));
    return static_cast<LONG>(isAcross ? 2 * ofSheet(false) : ofSheet(true));  // both sides, turned
}

// A caller that passes no tag for the length gets the driver's own.
int PloverDriverC::LoadGammaFile(SDKTagBaseC* data, SDKTagBaseC* length, HWND owner) {
    return BriscaDriverC::LoadGammaFile(data, length ? length : FindTagByName("GammaGrayLength"), owner);
}

void PloverDriverC::SwapWindows(int first, int second) {
    if (!State().started || IsScanning()) return;
    Log("SwapWindows(%d, %d)", {first, second});
    SDKTagBaseC& window = GetTag(tag::Window);
    for (const int side : {first, second}) {
        if (!IsLogging()) break;
        const KeyValue selected(window, side);
        Log("Tag values of Window %d are", {side});
        for (SDKTagBaseC& tag : Tags())
            if (tag.IsKeyedBy("Window")) Log("  %s=%s", {tag.GetName(), tag.GetValueText()});
    }
    // Both values are read before either is written, or the second window would get its own value
    // back. `selected` picks the window for one reading or writing at a time.
    const auto swap = [&](auto get, auto set) {
        const auto of = [&](int side, auto work) {
            const KeyValue selected(window, side);
            return work();
        };
        const auto one = of(first, get), other = of(second, get);
        of(first, [&] { set(other); });
        of(second, [&] { set(one); });
    };
    for (SDKTagBaseC& tag : Tags()) {
        if (!tag.IsKeyedBy("Window")) continue;
        // Fractions need their own functions, because a whole number couldn't hold a value like
        // 14/5.
        if (tag.GetType() == TypeRational)
            swap([&] { return tag.GetCellRat(); }, [&](SDKRatC value) { tag.SetCellRat(0, value); });
        else
            swap([&] { return tag.GetCellLong(); }, [&](TagLong value) { tag.SetCellLong(0, value); });
    }
    Log("SwapWindows end");
}

// The base class fills the list first. Then the maximum is narrowed to this scanner, and the last
// entry becomes that whole area, before the user's stored sizes replace the list.
void PloverDriverC::ReloadPageSizes() {
    BriscaDriverC::ReloadPageSizes();
    Capabilities& can = State().capabilities;
    // Can lower the maximum but not raise it. A numerator of 0 means that the scanner sets no
    // limit.
    const auto limit = [](Rational& largest, SDKRatC ofScanner) {
        if (ofScanner.numerator) largest = std::min<SDKRatC>(largest, ofScanner);
    };
    limit(can.width.maximum, features_.widest);
    limit(can.length.maximum, features_.longest);
    const SDKRatC widest = can.width.maximum, longest = can.length.maximum;
    can.pageSizes.back() = {can.pageSizes.back().name, widest, longest};
    if (State().model == -1 || GetTag(tag::ScannerId).GetAscii().empty()) return;
    std::vector<PageSizeItem>& sizes = can.pageSizes;
    // A copy, since the list it comes from is cleared below while the name is still compared.
    const std::string largest = sizes.back().name;
    const PageSizeStore store = PageSizes();
    if (State().started) store.Register(sizes);  // the user may have thrown all of them away
    const auto entries = store.Read();
    // With nothing stored, the list stays as the base class and the limits have made it.
    if (entries.empty()) return;
    sizes.clear();
    for (const PageSizeStore::Entry& entry : entries) {
        const bool isLargest = entry.name == largest;  // of the scanner that this is now
        sizes.push_back({entry.name, isLargest ? widest : std::min<SDKRatC>(entry.width, widest),
                         isLargest ? longest : std::min<SDKRatC>(entry.length, longest)});
    }
}

// The scanner's section in the settings file comes first, then the driver's number of that name,
// then `otherwise`.
int PloverDriverC::ReadScannerNumber(const char* name, int otherwise) {
    const std::string section = GetModuleScannerName();
    return static_cast<int>(
        GetPrivateProfileInt(section.c_str(), name, ReadDriverNumber(name, otherwise), settingsFile));
}

DWORD PloverDriverC::ReadHiddenSetting(const char* name, DWORD otherwise) {
    const std::string key = "Software\\Brisca Electronics Inc.\\" + GetModuleScannerName() + "\\General";
    return ReadRegistryNumber(HKEY_CURRENT_USER, key.c_str(), name).value_or(otherwise);
}

// The limit is read once per process, at the first call, so a later change to it has no effect
// until a restart. The key is put together anew each time, as the scanner may change.
brisca::PreferenceStore PloverDriverC::PreferencesOfUser() {
    static const auto most = static_cast<std::size_t>(ReadDriverNumber("UserPreferenceMaxCount", 100));
    return {"Software\\Brisca Electronics Inc.\\" + GetModuleScannerName() + "\\Preference", most};
}

// After the first failure nothing more is written, but what was written before stays. The caller
// gets the same error code whatever the cause was.
LONG PloverDriverC::WritePreference(const std::string& key) {
    bool isWritten = true;
    WriteTags([&](const std::string& setting, const std::string& value) {
        isWritten = isWritten && WriteRegistryText(HKEY_CURRENT_USER, key.c_str(), setting.c_str(), value);
    });
    return isWritten ? 0 : ERROR_ACCESS_DENIED;
}

// Looks under the same key and names that WritePreference uses, so a setting that gets a new name
// isn't found in older preferences.
void PloverDriverC::ReadPreference(const std::string& key) {
    ReadTags([&](const std::string& setting) {
        return ReadRegistryText(HKEY_CURRENT_USER, key.c_str(), setting.c_str());
    });
}

std::unique_ptr<SDKDriverBaseC> CreateDriver() {
    return std::make_unique<PloverDriverC>();
}
