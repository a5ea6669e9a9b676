// What a driver does for each message: one row each. Everything else goes on to the module that takes the
// pages.
#include <algorithm>
#include <iterator>
#include <map>
#include <type_traits>

#include "kit/driver/message.h"
#include "kit/driver/page_counters.h"
#include "kit/driver/page_reader.h"
#include "kit/driver/settings_file.h"
#include "kit/module/catch_error.h"
#include "platform/system/meanwhile.h"
#include "platform/system/text.h"
#include "runtime/lw1.h"

// Handlers: what they return is the result, what they throw becomes one.
struct DriverMessages {
    using Call = MessageCall<SDKDriverBaseC>;
    using Handler = ResultWord (*)(const Call&);

    struct Row {
        Row(UINT message, Handler handler) : message(message), handler(handler) {}
        // A small function in place: what it has no result for is a success.
        template <typename Function>
        Row(UINT message, Function)
            : message(message), handler([](const Call& call) -> ResultWord {
                  static_assert(std::is_empty_v<Function>);
                  if constexpr (std::is_void_v<std::invoke_result_t<Function, const Call&>>) {
                      return Function{}(call), 0;
                  } else {
                      return Function{}(call);
                  }
              }) {}

        UINT message;
        Handler handler;
    };
    static const Row rows[];

    static ResultWord PassOn(const Call& call) {
        return call.driver.Tell(call.message & 0x0FFF, call.param1, call.param2);
    }

    // ---- Settings

    // With only the front selected, a value for each side is stored for the back as well.
    template <typename Store>
    static void StoreOnBothSides(const Call& call, SDKTagBaseC& tag, Store store) {
        store();
        SDKTagBaseC* window = call.driver.FindTagByName("Window");
        if (!window || !tag.IsKeyedBy("Window") || window->GetLong() != 1) return;
        if (window->GetChoice().GetLongItem(RangeMinimum) >= 0) return;
        const KeyValue back(*window, -1);
        store();
    }

    static void StoreValue(const Call& call, SDKTagBaseC& tag) {
        switch (call.message) {
            case message::SetText: return tag.SetValueText(call.Text() ? call.Text() : "");
            case message::SetLong: return tag.SetLong(call.Element(), call.param2);
            case message::SetCount:
                return tag.SetCount(static_cast<int>(std::clamp<LPARAM>(call.param2, 0, 0xFFFF)));
            case message::SetRational:
                if (!call.param2) throw error::BadParameter;
                return tag.SetRat(call.Element(), *reinterpret_cast<const Rational*>(call.param2));
        }
    }

    // Those that take the pages want to know too, except of what concerns the driver alone, or the next scan: the page at hand
    // has told them what it is like.
    static ResultWord Set(const Call& call) {
        SDKTagBaseC* const tag = call.driver.FindTag(call.TagId());
        if (call.TagId() == tag::Window) call.driver.pages_->ForgetSide();
        if (tag && !tag->IsReport()) StoreOnBothSides(call, *tag, [&] { StoreValue(call, *tag); });
        const bool ownMatter = call.TagId() >= 1792 && call.TagId() <= 1898;
        return ownMatter || (tag && call.driver.pages_->HasPage()) ? 0 : PassOn(call);
    }

    static ResultWord GetLong(const Call& call) {
        if (call.TagId() != 0) return call.Give<LONG>(static_cast<LONG>(call.Tag().GetLong(call.Element())));
        int left = call.Element();
        for (SDKTagBaseC& tag : call.driver.Tags()) {
            if (tag.GetId() != 0 && left-- == 0) return call.Give<LONG>(tag.GetId());
        }
        throw error::NothingThere;
    }

    static ResultWord GetCount(const Call& call) {
        if (call.TagId() != 0) return call.Give<LONG>(call.Tag().GetCount());
        return call.Give<LONG>(
            std::ranges::count_if(call.driver.Tags(), [](SDKTagBaseC& tag) { return tag.GetId() != 0; }));
    }

    static ResultWord GetDisplayCount(const Call& call) {
        SDKTagBaseC& tag = call.Tag();
        const bool isText = tag.GetType() == TypeAscii;
        return call.Give<LONG>(isText ? static_cast<LONG>(tag.GetValueText().size()) + 1
                                      : tag.GetDefaultCount());
    }

    // Texts of choices come without the size of their buffer; it holds as much as the kit's own.
    static std::string ChoiceText(const Call& call) { return call.Tag().GetChoiceText(call.Element()); }

    static constexpr struct {
        int code;
        int tag;
    } fields[] = {{1, tag::Compression}, {2, tag::BitsPerSample}, {3, tag::SamplesPerPixel}};

    static ResultWord GetFieldCode(const Call& call) {
        const auto* field =
            std::ranges::find(fields, call.TagId(), [](const auto& field) { return field.tag; });
        return call.Give<WORD>(field == std::end(fields) ? 0 : static_cast<WORD>(field->code));
    }

    static ResultWord GetFieldTag(const Call& call) {
        const auto* field =
            std::ranges::find(fields, call.Element(), [](const auto& field) { return field.code; });
        return call.Give<WORD>(field == std::end(fields) ? 0 : static_cast<WORD>(field->tag));
    }

    static ResultWord SetScannerId(const Call& call) {
        if (call.First() && *call.First()) call.driver.GetTag(tag::ScannerId).SetAscii(call.First());
        return 0;
    }

    // Settings files are left alone while a scan runs.
    static ResultWord WriteSettings(const Call& call) {
        if (!call.driver.IsScanning()) WriteSettingsFile(call.driver, call.First(), call.Text());
        return 0;
    }

    static ResultWord ReadSettings(const Call& call) {
        if (!call.driver.IsScanning()) ReadSettingsFile(call.driver, call.First(), call.Text());
        return 0;
    }

    static ResultWord SaveSettings(const Call& call) {
        const auto write = reinterpret_cast<SettingsWriteProcedure>(call.param1);
        if (!write) return WriteSettings(call);
        if (!call.driver.IsScanning()) WriteSettingsThrough(call.driver, write, nullptr, call.Text());
        return 0;
    }

    static ResultWord LoadSettings(const Call& call) {
        const auto read = reinterpret_cast<SettingsReadProcedure>(call.param1);
        if (!read) return ReadSettings(call);
        if (!call.driver.IsScanning()) ReadSettingsThrough(call.driver, read, nullptr, call.Text());
        return 0;
    }

    // ---- Dialogs

    static ResultWord ShowSetup(const Call& call) {
        const WithoutOldAffects off(call.driver);
        const int end = call.driver.ShowSetupDialog(call.Window(), static_cast<int>(call.param2));
        call.driver.ForgetCallback();
        return call.driver.ToResult(end);
    }

    static ResultWord ShowMore(const Call& call) {
        if (!call.driver.GetTagLong(tag::MoreSettings)) throw error::NothingThere;
        const WithoutOldAffects off(call.driver);
        return call.driver.ToResult(call.driver.ShowMoreDialog(call.Window(), static_cast<int>(call.param2)));
    }

    static ResultWord ShowConfigure(const Call& call) {
        SDKDriverBaseC& driver = call.driver;
        const int end = driver.ShowConfigureDialog(call.Window());
        if (driver.State().started && end == 0) driver.otherIsChosen_ = !IsChosen(driver);
        if (driver.State().started && !driver.IsScanning()) driver.ReconnectScanner();
        FollowChoice(call);
        return end == error::Cancelled ? 0 : driver.ToResult(end);
    }

    static bool IsChosen(SDKDriverBaseC& driver) {
        return EqualNoCase(ReadDriverSetting("Model"), driver.GetTag(tag::ScannerId).GetAscii()) &&
               EqualNoCase(ReadDriverSetting("Connection"), driver.connection_);
    }

    // Another scanner may be of another kind. What both have stays as it is set. Sheets that have gone through the one before
    // are still fetched.
    static void FollowChoice(const Call& call) {
        constexpr int ofApplication[] = {tag::YieldProcedure, tag::ScanAhead, tag::ScanAheadMaxPages};
        SDKDriverBaseC& driver = call.driver;
        if (driver.pages_->HasPages() || !std::exchange(driver.otherIsChosen_, false)) return;
        std::map<std::string, std::string> settings;
        const auto write = [&](const std::string& key, const std::string& value) { settings[key] = value; };
        const auto read = [&](const std::string& key) {
            const auto found = settings.find(key);
            return found == settings.end() ? std::nullopt : std::optional(found->second);
        };
        driver.SaveSettings(write);
        for (const int id : ofApplication) driver.GetTag(id).WriteText(write);
        driver.GetTag(tag::ScannerId).SetAscii(ReadDriverSetting("Model"));
        Start(call);
        driver.LoadSettings(read);
        for (const int id : ofApplication) driver.GetTag(id).ReadText(read);
    }

    template <const char* name>
    static ResultWord ShowModeless(const Call& call) {
        call.driver.OpenModelessDialog(call.Window(), name, reinterpret_cast<ModelessDialog*>(call.param2));
        return 0;
    }
    static constexpr char extendedDialog[] = "EXTENDEDDIALOG";
    static constexpr char wiaDialog[] = "WIADIALOG";

    // ---- The module that takes the pages

    // A page that was broken off may never have been ended.
    static void ForgetBrokenPage(SDKDriverBaseC& driver) {
        if (driver.pages_->BeginsAnew()) driver.output_ = 0;
    }

    static ResultWord SetOutput(const Call& call) {
        ForgetBrokenPage(call.driver);
        ModuleRecord& output = call.driver.outputs_[call.driver.output_];
        if (const auto* record = reinterpret_cast<const ModuleRecord*>(call.param1)) {
            output = *record;
        } else {
            output.procedure = nullptr;
            output.context = nullptr;
        }
        return 0;
    }

    static ResultWord GetOutput(const Call& call) {
        ForgetBrokenPage(call.driver);
        return call.Give(call.driver.outputs_[call.driver.output_]);
    }

    // The runtime answers with a message of its own that begins the work; then the next module is asked for
    // the one that pages go to from here.
    static ResultWord LinkOutput(const Call& call) {
        SDKDriverBaseC& driver = call.driver;
        if (call.message == message::BeginDocument) ForgetBrokenPage(driver);
        if (driver.output_ + 1 == driver.outputs_.size()) throw error::NothingThere;
        const ModuleRecord own = *driver.block;
        call.Give(own);
        ResultWord result = own.procedure ? own.Send(call.message + 16) : 0;
        if (result < 0) return result;
        ModuleRecord& next = driver.outputs_[driver.output_ + 1];
        next = {};
        if (driver.outputs_[driver.output_].context) {
            result = driver.Tell(call.message, call.param1, reinterpret_cast<LPARAM>(&next));
        }
        if (result >= 0) ++driver.output_;
        return result;
    }

    static ResultWord UnlinkOutput(const Call& call) {
        SDKDriverBaseC& driver = call.driver;
        const ResultWord told = driver.Tell(call.message, call.param1, call.param2);
        if (driver.output_ > 0) driver.outputs_[driver.output_--].context = nullptr;
        return told;
    }

    static ResultWord BeginData(const Call& call) {
        const ResultWord begun = call.driver.Tell(message::BeginData, call.param1, call.param2);
        return begun < 0 ? begun : call.driver.MessageProc(message::EndData, call.param1, call.param2);
    }

    // ---- Scanning

    static ResultWord EndPages(const Call& call) {
        const int brokenOff = CatchError([&] { call.driver.pages_->AbandonPage(); });
        const ResultWord told = UnlinkOutput(call);
        if (brokenOff) throw brokenOff;
        if (call.message == message::EndDocument) call.driver.pages_->FinishDocument();
        return std::min(told, 0);  // a file that couldn't be finished is a page lost
    }

    // The result has room for so many bytes; who asks for more hears how many they are.
    static ResultWord ReadData(const Call& call) {
        constexpr WPARAM most = 0xFFFF;
        if (!call.param2) throw error::BadParameter;
        return call.driver.pages_->ReadData(
            {reinterpret_cast<BYTE*>(call.param2), std::min(call.param1, most)});
    }

    // A driver may be started anew in the middle of a scan. Its own OnStart finds nothing running, and nothing claimed.
    static ResultWord Start(const Call& call) {
        SDKDriverBaseC& driver = call.driver;
        driver.otherIsChosen_ = false;
        driver.pages_->Flush();
        driver.pages_->ForgetNoPage();
        driver.claims_.clear();
        const Meanwhile claim(driver.startClaim_, DeviceClaim());
        driver.startFailure_ = CatchError([&] {
            driver.OnStart();
            driver.RefreshTagIds();
            driver.Shared().Forget();
        });
        driver.pages_->Flush();
        if (driver.startFailure_ == 0) return 0;
        driver.State().started = false;
        driver.claims_.clear();
        throw driver.startFailure_;
    }

    static ResultWord Close(const Call& call) {
        call.driver.OnClose();
        call.driver.claims_.clear();
        return 0;
    }

    // Who didn't get the scanner has no say over its paper either, whether the application has heeded that or not.
    static PageReader& PagesOfStarted(const Call& call) {
        if (call.driver.fetcher_.WasStopped(call.message == message::StartScan)) throw error::Cancelled;
        FollowChoice(call);
        if (call.driver.startFailure_) throw call.driver.startFailure_;
        return *call.driver.pages_;
    }

    static ResultWord WaitPageData(const Call& call) {
        call.driver.pages_->WaitPageData();
        call.driver.Tell(call.message, call.param1, call.param2);
        return 0;
    }

    static ResultWord NextPage(const Call& call) {
        LW1_SendMessage(call.driver.block, call.message, call.param1, call.param2);
        return call.Give<LONG>(PagesOfStarted(call).NextPage(static_cast<int>(call.param1)));
    }

    static ResultWord Flush(const Call& call) {
        LW1_SendMessage(call.driver.block, call.message, call.param1, call.param2);
        const int lostBefore = call.driver.pages_->TakeLostPages();
        call.driver.pages_->Flush();
        return lostBefore;
    }

    static ResultWord LoadGamma(const Call& call) {
        SDKDriverBaseC& driver = call.driver;
        return driver.LoadGammaFile(driver.FindTag(call.TagId()), driver.FindTag(call.TagId() - 16),
                                    static_cast<HWND>(call.param2));
    }

    static ResultWord LoadDither(const Call& call) {
        SDKDriverBaseC& driver = call.driver;
        return driver.LoadDitherFile(driver.FindTag(call.TagId()), driver.FindTag(call.TagId() - 48),
                                     driver.FindTag(call.TagId() - 16), static_cast<HWND>(call.param2));
    }

    static bool CountsPages(const Call& call) { return call.driver.GetTagLong(tag::CountersEnabled) != 0; }
};

using Call = DriverMessages::Call;

const DriverMessages::Row DriverMessages::rows[] = {
    {message::SetScannerId, SetScannerId},
    {message::SetOutput, SetOutput},
    {message::GetOutput, GetOutput},
    {message::ShowSetupDialog, ShowSetup},
    {message::ShowAboutDialog, [](const Call& c) { return c.driver.ToResult(c.driver.ShowAboutDialog(c.Window())); }},
    {message::ShowConfigureDialog, ShowConfigure},
    {message::ShowMoreDialog, ShowMore},
    {message::ShowAreaDialog, [](const Call& c) {
         return c.driver.ToResult(c.driver.ShowAreaDialog(c.Window(), static_cast<int>(c.param2)));
     }},
    {message::ShowExtendedDialog, ShowModeless<extendedDialog>},
    {message::SetCallback, [](const Call& c) {
         c.driver.SetCallback(reinterpret_cast<SDKDriverBaseC::Callback>(c.param1), c.param2);
     }},
    {message::ShowWiaDialog, ShowModeless<wiaDialog>},
    {message::ShowNetworkManager, [](const Call& c) { return c.driver.ToResult(c.driver.ShowNetworkManager(c.Window(), 0)); }},
    {message::SetModuleId, [](const Call& c) { c.driver.moduleId_ = LOWORD(c.param1); }},
    {message::GetErrorText, [](const Call& c) {
         if (c.param2) c.driver.GetErrorText(static_cast<ResultWord>(c.param1), reinterpret_cast<char*>(c.param2));
     }},

    {message::GetLong, GetLong},
    {message::GetRational, [](const Call& c) { return c.Give<Rational>(c.Tag().GetRat(c.Element())); }},
    {message::GetText, [](const Call& c) { return c.GiveText(c.Tag().GetValueText(), c.Element()); }},
    {message::GetCount, GetCount},
    {message::GetAttributes, [](const Call& c) { return c.Tag(), c.Give<LONG>(0); }},
    {message::SetText, Set},
    {message::SetLong, Set},
    {message::SetRational, Set},
    {message::SetCount, Set},
    {message::GetDefaultLong, [](const Call& c) { return c.Give<LONG>(c.Tag().GetChoice().GetDefaultLong()); }},
    {message::GetDefaultRational, [](const Call& c) { return c.Give<Rational>(c.Tag().GetChoice().GetDefaultRat()); }},
    {message::GetDisplayText, [](const Call& c) { return c.GiveText(c.Tag().GetValueText(), c.Element()); }},
    {message::GetDisplayCount, GetDisplayCount},
    {message::ResetTags, [](const Call& c) { c.driver.ResetTags(c.TagId()); }},
    {message::GetType, [](const Call& c) { return c.Give<WORD>(c.Tag().GetType()); }},
    {message::SaveTagValues, [](const Call& c) { c.driver.SaveTagValues(c.TagId()); }},
    {message::DropSavedTagValues, [](const Call& c) { c.driver.DropSavedTagValues(c.TagId()); }},
    {message::RestoreTagValues, [](const Call& c) { c.driver.RestoreTagValues(c.TagId()); }},
    {message::WriteSettings, WriteSettings},
    {message::ReadSettings, ReadSettings},
    {message::SaveSettings, SaveSettings},
    {message::LoadSettings, LoadSettings},
    {message::GetFieldCode, GetFieldCode},
    {message::GetFieldTag, GetFieldTag},
    {message::GetChoiceCount, [](const Call& c) { return c.Give<WORD>(c.Tag().GetChoice().GetCount()); }},
    {message::GetChoiceLong, [](const Call& c) { return c.Give<LONG>(c.Tag().GetChoice().GetLongItem(c.Element())); }},
    {message::GetChoiceRational, [](const Call& c) {
         return c.Give<Rational>(c.Tag().GetChoice().GetRatItem(c.Element()));
     }},
    {message::GetChoiceText, [](const Call& c) { return c.GiveText(ChoiceText(c), stringBufferSize); }},
    {message::GetChoiceTextLength, [](const Call& c) {
         return c.Give<WORD>(std::min(ChoiceText(c).size() + 1, stringBufferSize));
     }},
    {message::GetChoiceKind, [](const Call& c) { return c.Give<LONG>(c.Tag().GetChoice().GetKind()); }},

    {message::Open, [](const Call& c) { c.driver.OnOpen(); }},
    {message::BeginDocument, LinkOutput},
    {message::BeginPage, LinkOutput},
    {message::BeginWindow, LinkOutput},
    {message::Start, Start},
    {message::DocumentBegun, [](const Call&) {}},
    {message::StartScan, [](const Call& c) { DriverMessages::PagesOfStarted(c).StartScan(PageReader::Ask::FirstPage); }},
    {message::WindowBegun, [](const Call&) {}},
    {message::Close, Close},
    {message::EndDocument, EndPages},
    {message::EndPage, EndPages},
    {message::EndWindow, EndPages},

    {message::BeginData, BeginData},
    {message::ReadData, ReadData},
    {message::WaitPageData, WaitPageData},
    {message::NextPage, NextPage},
    {message::Flush, Flush},
    {message::QueryGamma, [](const Call& c) { return c.driver.QueryGamma(c.Tag()); }},
    {message::QueryDither, [](const Call& c) { return c.driver.QueryDither(c.Tag()); }},
    {message::LoadGamma, LoadGamma},
    {message::LoadDither, LoadDither},

    {message::GetCounters, [](const Call& c) {
         if (CountsPages(c)) c.GiveText(GetPageCounters(c.driver, *c.driver.pages_), c.param1);
     }},
    {message::SetCounters, [](const Call& c) {
         if (CountsPages(c)) SetPageCounters(c.driver, c.Text() ? c.Text() : "");
     }},
    {message::Device1640, [](const Call& c) { return c.driver.Device().OnMessage1640(); }},
    {message::Device1641, [](const Call& c) { return c.driver.Device().OnMessage1641(); }},
    {message::DownloadEndorser, [](const Call& c) { return c.driver.DownloadEndorser(c.param2); }},
    {message::Device1643, [](const Call& c) { return c.driver.Device().OnMessage1643(c.param1, c.param2); }},
    {message::ConnectionSettings, [](const Call& c) { c.driver.OnConnectionSettings(); }},
    {message::NetworkShare, [](const Call& c) {
         if (c.First()) c.driver.OnNetworkShare(c.First());
     }},
};

ResultWord SDKDriverBaseC::MessageProc(UINT message, WPARAM param1, LPARAM param2) {
    const Call call{*this, LOWORD(message), param1, param2};
    // Whoever asks for the configurations wants to see which scanners there are.
    if (call.message >= message::GetLong && call.message <= message::GetChoiceKind &&
        call.TagId() == tag::Configuration) {
        GetScannerList().acceptsAnything = false;
    }
    const auto* row = std::ranges::find(DriverMessages::rows, call.message, &DriverMessages::Row::message);
    return row == std::end(DriverMessages::rows) ? DriverMessages::PassOn(call) : row->handler(call);
}
