// The driver object: one for every scanner that an application has opened.
//
// A device layer derives its driver from SDKDriverBaseC and gives it tables (models, settings), a device and
// the hooks that a scan runs through:
//
//     class TestDriverC final : public SDKDriverBaseC {
//       public:
//         TestDriverC() { AddTags(testSettings); }
//         CapabilityTable GetCapabilityTable() const override { return TestModels(); }
//         SDKDevC& Device() override { return device_; }
//         void DevStartWindow() override { ... }
//         void DevReadNext(SDKMsgPtr& data) override { ... }
//     };
//     std::unique_ptr<SDKDriverBaseC> CreateDriver() { return std::make_unique<TestDriverC>(); }
//
// Messages, settings, dialogs and page queues are the kit's. kit/starter is a whole driver to copy.
//
// Errors are thrown as their numbers (runtime/protocol.h) and caught once, where the message came in. Their
// texts stand in the driver's string table, under the number without its sign.
#pragma once

#include <array>
#include <atomic>
#include <functional>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

#include "kit/device/device.h"
#include "kit/device/device_claim.h"
#include "kit/driver/fetcher.h"
#include "kit/driver/help.h"
#include "kit/driver/shared_settings.h"
#include "kit/driver/sheet_counter.h"
#include "kit/driver/turn.h"
#include "kit/module/module.h"
#include "kit/module/text.h"
#include "kit/scan/scan_hooks.h"
#include "platform/types.h"
#include "runtime/protocol.h"

class ModelessRun;
class PageReader;
class SDKQueueC;

// A control of an open dialog that shows a setting.
class BoundControl {
  public:
    virtual void Update() = 0;
    // The setting whose help the user wants who points at `window`; null: that's another control, or has no
    // such help.
    virtual SDKTagBaseC* GetHelpTag(HWND /*window*/) { return nullptr; }

  protected:
    ~BoundControl() = default;
};

class SDKDriverBaseC : public ScanHooks {
  public:
    SDKDriverBaseC();
    ~SDKDriverBaseC() override;
    SDKDriverBaseC(const SDKDriverBaseC&) = delete;
    SDKDriverBaseC& operator=(const SDKDriverBaseC&) = delete;

    // ---- What a device layer gives, beside GetCapabilityTable

    // Left out: a scanner that is always there and does nothing.
    SDKDevC& Device() override { return noDevice_; }

    // Whether the connected scanner is the chosen model, State().model. Its INQUIRY answer has matched
    // already.
    virtual bool CheckModel() { return true; }
    // The scanner is found, or there is none ("None"), and nothing is known of it yet: GetCapabilityTable is asked next.
    virtual void OnConnected() {}
    // Whether a model's feeder is there, from its feeder word: some can be taken off.
    virtual bool HasFeeder(unsigned feederWord) { return feederWord & feeder::Feeder; }

    // ---- Life. Overriders call the kit's version too: first when things begin, last when they end

    virtual void OnOpen();   // no scanner yet
    virtual void OnStart();  // finds the scanner, or lets the user choose one
    virtual void OnClose();
    virtual void OnHelpReady() {}  // Help().AddEntry for controls that show no setting

    // Every message after open. What an overrider doesn't answer itself goes to the kit's version; what it
    // throws becomes the result.
    virtual ResultWord MessageProc(UINT message, WPARAM param1, LPARAM param2);

    // ---- A scan: its hooks are told in kit/scan/scan_hooks.h

    // Sheets that nobody has asked for yet.
    virtual bool ScansAhead() { return GetTagLong(tag::ScanAhead) == 1; }
    virtual void ResetWindow();  // whenever a scan has ended
    // A stack of sheets is one scan, or one for each sheet, as the application fetches them. No scan runs now.
    virtual void OnStackStart() {}
    virtual void OnStackEnd() {}               // the feeder is empty, or the application has had enough
    virtual void OnReadError(int /*code*/) {}  // before the application hears of it

    // Turns and processes pages where the settings say so (kit/processing/filter_pipe.h).
    std::unique_ptr<PageStage> MakeFilters() override;
    virtual std::string GetFilterPipe();  // names what happens to pages, "QELROT,1|QELIP"; empty: nothing
    // Delivers a page in memory as if it were scanned. 0, or an error.
    int RunStoredImage(HANDLE page, SDKQueueC& output);

    int Yield() const override;
    void WaitAMoment(int milliseconds = 500) const override;
    bool IsPaperReady(bool keepsAsking) override;

    // ---- Paper and area, in the directions of the delivered page

    Extent<SDKRatC> GetAreaMaximum(Axis axis) override;
    Extent<int> GetAxisLimits(Axis axis) override;
    virtual bool FitsPageSize();  // the chosen page fits into the scanner sideways too
    bool CanRotate() override { return FitsPageSize(); }
    void ReloadPageSizes() override;
    // For OnOpen: the page size that new users find, in place of the model's default.
    void KeepFirstPageSize(const char* name);

    // ---- Settings files. Overriders may keep more: write("CustomData", "..."). Loading tells what nobody
    // could read

    virtual void SaveSettings(const SDKTagBaseC::Writer& write) { WriteTags(write); }
    virtual std::vector<std::string> LoadSettings(const SDKTagBaseC::Reader& read) { return ReadTags(read); }
    std::string GetModuleScannerName();  // "kestrel-TK-36", the section of the scanner's settings
    SharedSettings& Shared() { return shared_; }
    SheetCounter& Numbers() { return numbers_; }
    void BeforeSheet() override { numbers_.EnsureKept(); }
    // After others have had the scanner, or looked for one. Whatever has been chosen meanwhile, here or in another program,
    // this driver goes on with its own.
    void ReconnectScanner();
    // For OnStart: holds it until the driver closes or starts anew. A start that fails lets it go at once.
    void KeepClaim(DeviceClaim claim) { claims_.push_back(std::move(claim)); }

    // ---- Tone and halftone tables from files that the user chooses. The tags may be missing

    virtual int LoadGammaFile(SDKTagBaseC* data, SDKTagBaseC* length, HWND owner);
    virtual int LoadDitherFile(SDKTagBaseC* data, SDKTagBaseC* length, SDKTagBaseC* width, HWND owner);
    virtual ResultWord QueryGamma(SDKTagBaseC& /*data*/) { return 0; }
    virtual ResultWord QueryDither(SDKTagBaseC& /*data*/) { return 0; }
    virtual ResultWord DownloadEndorser(LPARAM /*param2*/) { return 0; }

    // ---- Scanners that other computers may use (network_share.cpp)

    virtual void OnConnectionSettings();                   // shares the scanner that the settings name
    virtual void OnNetworkShare(const std::string& name);  // takes a share back

    // ---- Dialogs. Templates of the driver's resources, "NAME_<model>" before "NAME"

    virtual int ShowSetupDialog(HWND parent, int flags);
    virtual int ShowMoreDialog(HWND parent, int flags = 0);
    virtual int ShowAboutDialog(HWND parent);
    virtual int ShowNetworkManager(HWND parent, int flags);
    virtual const char* GetNetworkPages() const { return "PPG_SCANNETWORK|PPG_SCANLOCAL"; }
    int ShowConfigureDialog(HWND parent);
    int ShowAreaDialog(HWND parent, int flags);

    // Shows a dialog as one change of the settings: what it changed stays after OK (0) and is undone
    // otherwise.
    int RunDialog(HWND parent, const std::string& name, int flags);
    int RunInnerDialog(HWND parent, const std::string& name);  // from within another one, with its flags
    void OpenModelessDialog(HWND parent, const std::string& name, ModelessDialog* caller);
    void CloseModelessDialog();
    // Calls the driver's export for an event of a dialog, "SETDIALOG_start"; 0 when there is none.
    virtual LRESULT CallDialogCallback(const std::string& dialog, const char* event, LPARAM data);

    virtual void OnDialogTimer() {}  // asks the scanner for what dialogs show; SDKTimer controls call it

    HWND dialogWindow = 0;    // the dialog that the user works in; its engine sets it
    bool debugNames = false;  // controls show the names of their settings
    int previewChange = 0;    // counts on with each change of the page that previews show

    // Controls say when they come and go; `whole` asks them to look at everything, not only at their value.
    void AddControl(BoundControl& control) { controls_.insert(controls_.begin(), &control); }
    void RemoveControl(BoundControl& control) { std::erase(controls_, &control); }
    const std::vector<BoundControl*>& GetControls() const { return controls_; }
    void UpdateControls(bool whole);
    bool IsWholeUpdate() const { return wholeUpdate_; }

    // ---- The page that previews show (kit/preview/page_source.h). Message 294 installs who shows it; where
    // the application has none, a driver may install its own while a preview is open

    virtual bool InstallPreviewCallback() { return false; }  // true: RemovePreviewCallback follows
    virtual void RemovePreviewCallback() {}
    bool HasCallback() const { return callback_; }
    LPARAM GetCallbackUser() const { return callbackUser_; }
    LRESULT AskCallback(WPARAM request, LPARAM parameter) const {
        return callback_ ? callback_(request, parameter, callbackUser_) : 0;
    }
    void ForgetCallback();
    // Where a part of a window lies: on the page, or within that window.
    virtual bool CountsPartsFromPage() const { return false; }

    // For drivers that keep the preview page themselves: as it was scanned, and how to show it as the settings would
    // process it (SDKUpdatePreviewFunc). They take the second one over; 0: as it was scanned.
    virtual HANDLE GetPreviewPage() { return 0; }
    virtual void ShowProcessedPreview(HANDLE /*page*/) {}

    SDKHelpC& Help() { return help_; }

    // ---- The runtime's side

    // The way in for all messages: a result word, whatever happens. One thread at a time works here; while it waits, others may
    // ask and set what they like, but its pages stay its own. So it has two turns, the pages' first: nobody waits for that one
    // with the other in hand. Behind both come the locks of devices and queues. The scan's own threads need neither.
    ResultWord Answer(UINT message, WPARAM param1, LPARAM param2);
    // For as long as the answer lives: the scanner, the application or its user is awaited.
    [[nodiscard]] Turn::Pause LetOthersIn() const { return Turn::Pause(turn_); }
    // Another thread has had enough of the pages that this one waits for.
    bool TakeWishToFlush();
    bool HasPages() const;  // or may have: a scan isn't over for the application
    bool KeepsAskingForPaper() const { return fetcher_.KeepsAsking(); }

    // While one lives, the driver does: somebody works with it, further up in the same calls or on another thread. Impatient
    // users close it then all the same.
    class Use {
      public:
        explicit Use(SDKDriverBaseC& driver) : driver_(driver) {
            const std::lock_guard lock(driver_.useLock_);
            ++driver_.uses_;
        }
        ~Use() { driver_.EndUse(); }
        Use(const Use&) = delete;
        Use& operator=(const Use&) = delete;

      private:
        SDKDriverBaseC& driver_;
    };
    bool IsInUse() const {
        const std::lock_guard lock(useLock_);
        return uses_ != 0;
    }
    // What runs ends soon, without a word to the application, and `close` follows.
    void CloseAfterUse(std::function<void()> close);
    void CloseDialogIfEnding() const;  // each dialog closes the one around it

    SDKHandleBlock* block = nullptr;
    // Speaks to the module that takes the pages; 0 when there is none.
    ResultWord Tell(UINT message, WPARAM param1, LPARAM param2) const;
    void GetErrorText(ResultWord code, char* text) const;  // 128 bytes; stays as it is when nobody has a text
    ResultWord ToResult(int code) const;  // with the driver's number, so that its own text is found

  private:
    friend struct DriverMessages;

    using Callback = LRESULT (*)(WPARAM reason, LPARAM, LPARAM user);

    void SetYieldProcedure(TagLong procedure) override { yield_ = procedure; }

    ResultWord AnswerInTurn(UINT message, WPARAM param1, LPARAM param2);
    ResultWord AnswerAboutPages(UINT message, WPARAM param1, LPARAM param2);
    bool FlushIfWanted();
    void EndUse();
    bool ClosesAfterUse() const;
    void ReleaseDevice();
    void SetCallback(Callback callback, LPARAM user);

    void ConfigureProcessing(ProcessingDialog dialog, ProcessingSetup& setup) override;

    void OpenDevice() override;
    void FindScanner();
    bool ConnectScanner();
    bool ChooseOnlyScanner();
    void SetUpHelp(int model);

    SDKDevC noDevice_;
    SDKHelpC help_;
    std::unique_ptr<PageReader> pages_;
    SharedSettings shared_{*this};
    SheetCounter numbers_{*this};

    WORD moduleId_ = 0;
    std::array<ModuleRecord, 4> outputs_;
    std::size_t output_ = 0;
    Callback callback_ = nullptr;
    LPARAM callbackUser_ = 0;
    std::atomic<TagLong> yield_ = 0;
    bool deviceIsOpen_ = false;
    std::string connection_;                    // of the scanner in use
    std::optional<ScannerChoice> onlyScanner_;  // found by this start, where settings can't be written
    bool otherIsChosen_ = false;                // its turn comes when the pages of this one have been fetched
    int startFailure_ = error::NoConfiguration;  // of the last start; 0: the scanner is there
    std::vector<DeviceClaim> claims_;
    DeviceClaim startClaim_;                 // while the scanner is made ready
    std::atomic<bool> holdsDevice_ = false;  // until the message that started the driver is answered

    mutable Turn turn_;
    Turn pagesTurn_;                        // of the thread that fetches them, also while it waits
    std::atomic<DWORD> flushWantedBy_ = 0;  // a thread
    Fetcher fetcher_;
    mutable std::mutex useLock_;  // the next two
    int uses_ = 0;
    std::function<void()> closeAfterUse_;

    std::vector<BoundControl*> controls_;
    bool wholeUpdate_ = false;
    std::shared_ptr<ModelessRun> modeless_;
};

// The device layer's factory, called once for each scanner that is opened.
std::unique_ptr<SDKDriverBaseC> CreateDriver();
