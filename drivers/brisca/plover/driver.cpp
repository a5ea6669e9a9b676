// What applications ask and tell beyond what settings do by themselves.
#include <algorithm>

#include "drivers/brisca/plover/imaging/page_work.h"
#include "drivers/brisca/plover/settings.h"
#include "kit/module/catch_error.h"
#include "platform/system/errors.h"
#include "platform/system/meanwhile.h"
#include "runtime/lw1.h"

using namespace brisca;

namespace {

constexpr int swapWindows = 304;

// Words that say what a setting is good for.
constexpr struct {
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

LONG AttributesOf(const SDKTagBaseC& tag) {
    const auto* row =
        std::ranges::find(attributes, std::string_view(tag.GetName()), [](auto& row) { return row.setting; });
    return row == std::end(attributes) ? 0 : row->word;
}

}  // namespace

ResultWord PloverDriverC::MessageProc(UINT message, WPARAM param1, LPARAM param2) {
    const ResultWord answer = Answer(message, param1, param2);
    if (IsLogging()) LogMessage(*this, message, param1, answer, FindTagName(LOWORD(param1)));
    return answer;
}

ResultWord PloverDriverC::Answer(UINT message, WPARAM param1, LPARAM param2) {
    const int id = LOWORD(param1);
    try {
        switch (message) {
            case swapWindows: SwapWindows(static_cast<int>(param1), static_cast<int>(param2)); return 0;
            case message::GetAttributes:
                if (param2) *reinterpret_cast<LONG*>(param2) = AttributesOf(GetTag(id));
                return 0;
            case message::GetLong:
                if ((id != tag::ImageWidth && id != tag::ImageLength) || !State().started || !param2) break;
                *reinterpret_cast<LONG*>(param2) = GetPageDots(id);
                return 0;
            case message::SetText:
                if (id != tag::ImprintText || !param2) break;
                SetImprintText(reinterpret_cast<const char*>(param2));
                return 0;
            case message::QueryGamma:
                if (id == 0 || id == tag::FrontTones) GetTagByName("GammaModeGrayFront").ResetAllCells();
                if (id == 0 || id == tag::BackTones) GetTagByName("GammaModeGrayBack").ResetAllCells();
                return 0;
            case message::WriteSettings:
            case message::ReadSettings:
            case message::SaveSettings:
            case message::LoadSettings:
                if (isLent_) return 0;  // as while it scans
                break;
            case message::StartScan:
            case message::NextPage: OpenPanel(); break;
            default: break;
        }
        return BriscaDriverC::MessageProc(message, param1, param2);
    } catch (int code) {
        if (SDKTagBaseC* last = FindTagByName("LastError"); last && State().started)
            last->SetLong(0, ErrorNumber(code));
        throw;
    }
}

void PloverDriverC::OpenPanel() {
    if (GetTagLong("PanelMode"))
        panel_.Open();
    else if (!IsScanning())  // or the scan still talks to it
        panel_.Close();
}

// Applications make room for the page before it comes. What isn't known yet is as large as it can be.
LONG PloverDriverC::GetPageDots(int id) {
    const bool isAcross = (id == tag::ImageWidth) != IsQuarterTurned(*this);
    const auto ofSheet = [&](bool across) {
        if (GetTagLong("TagAutoSize") || GetTagLong("CropDetect")) {
            const Capabilities& can = GetCapabilities();
            const SDKRatC longest = across ? can.width.maximum : can.length.maximum;
            return (longest * GetTag(tag::XResolution).GetRat()).Whole();
        }
        const bool isWidth = across != IsQuarterTurned(*this);
        return static_cast<std::int64_t>(
            GetTagLong(isWidth ? "ImageWidthPlusMargin" : "ImageLengthPlusMargin"));
    };
    if (!GetTagLong("TagSpreadSize")) return static_cast<LONG>(ofSheet(isAcross));
    return static_cast<LONG>(isAcross ? 2 * ofSheet(false) : ofSheet(true));  // both sides, turned
}

// A text that can't be printed leaves the one before it.
void PloverDriverC::SetImprintText(const std::string& text) {
    if (MakeImprint(text, GetTagLong(tag::ImprintCounter)).fault) return;
    GetTag(tag::ImprintText).SetAscii(text);
    GetTagByName("EndorserPrintType").SetLong(0, 1);
}

int PloverDriverC::LoadGammaFile(SDKTagBaseC* data, SDKTagBaseC* length, HWND owner) {
    const int id = data ? data->GetId() : 0;
    if (id != tag::FrontTones && id != tag::BackTones) throw error::BadParameter;
    return BriscaDriverC::LoadGammaFile(data, length ? length : FindTagByName("GammaGrayLength"), owner);
}

void PloverDriverC::SwapWindows(int first, int second) {
    if (!State().started || IsScanning()) return;
    SDKTagBaseC& window = GetTag(tag::Window);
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
        if (tag.GetType() == TypeRational)
            swap([&] { return tag.GetCellRat(); }, [&](SDKRatC value) { tag.SetCellRat(0, value); });
        else
            swap([&] { return tag.GetCellLong(); }, [&](TagLong value) { tag.SetCellLong(0, value); });
    }
}

void PloverDriverC::ReloadPageSizes() {
    BriscaDriverC::ReloadPageSizes();
    if (State().model == -1 || GetTag(tag::ScannerId).GetAscii().empty()) return;
    std::vector<PageSizeItem>& sizes = State().capabilities.pageSizes;
    const PageSizeStore store = PageSizes();
    if (State().started) store.Register(sizes);  // the user may have thrown all of them away
    const auto entries = store.Read();
    if (entries.empty()) return;
    sizes.clear();
    for (const PageSizeStore::Entry& entry : entries)
        sizes.push_back({entry.name, entry.width, entry.length});
}

DWORD PloverDriverC::ReadHiddenSetting(const char* name, DWORD otherwise) {
    const std::string key = "Software\\Brisca Electronics Inc.\\" + GetModuleScannerName() + "\\General";
    return ReadRegistryNumber(HKEY_CURRENT_USER, key.c_str(), name).value_or(otherwise);
}

brisca::PreferenceStore PloverDriverC::PreferencesOfUser() {
    static const auto most =
        static_cast<std::size_t>(std::atoi(ReadDriverSetting("UserPreferenceMaxCount", "100").c_str()));
    return {"Software\\Brisca Electronics Inc.\\" + GetModuleScannerName() + "\\Preference", most};
}

LONG PloverDriverC::WritePreference(const std::string& key) {
    bool isWritten = true;
    WriteTags([&](const std::string& setting, const std::string& value) {
        if (setting == "EndorserIncStart") return;  // no number is printed twice
        isWritten = isWritten && WriteRegistryText(HKEY_CURRENT_USER, key.c_str(), setting.c_str(), value);
    });
    return isWritten ? 0 : ERROR_ACCESS_DENIED;
}

void PloverDriverC::ReadPreference(const std::string& key) {
    ReadTags([&](const std::string& setting) {
        return ReadRegistryText(HKEY_CURRENT_USER, key.c_str(), setting.c_str());
    });
}
