// The settings of one driver instance, and what they need to know of it. SDKDriverBaseC is one.
#pragma once

#include <atomic>
#include <deque>
#include <span>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "kit/settings/capabilities.h"
#include "kit/settings/capability_table.h"
#include "kit/settings/setting.h"

class SDKDevC;
enum ProcessingDialog : int;
struct ProcessingSetup;

// What rules may read beside other settings. Scan threads see it as it was when the scan started.
struct DriverState {
    int model = -1;  // number of the model's name in the driver's string table; -1: none chosen
    bool dialogRunning = false;
    int dialogFlags = 0;       // DialogFlag
    unsigned openDialogs = 0;  // of the driver's own, as its rules number them
    bool started = false;
    Capabilities capabilities;
    TextItems pageSizes;  // made from the capabilities, on demand
};

enum DialogFlag : int {
    DialogBitonalOnly = 0x01,
    DialogShowsRestricted = 0x02,
    DialogReportsCancel = 0x04,  // -4526 rather than 0
    DialogShowsPreview = 0x08,
    DialogShortLists = 0x10,
    DialogKeepsChanges = 0x20,  // settings are neither saved before nor restored
    DialogFullModes = 0x40,
    DialogIsSheet = 0x80,  // the name is a list of pages: "PPG_ONE|PPG_TWO,caption"
};

// The scanners that "Config_1" offers. Looking for them takes seconds, so it waits until somebody asks for
// that setting.
struct ScannerList {
    bool acceptsAnything = true;  // nobody has asked yet
    bool isListed = false;        // clear it to have them looked for again
    bool isBeingChosen = false;   // in a dialog: nothing is stored before OK
    TextItems scanners{};         // "TK-37 on SCSI 3", with the number of the model

    void LookAnew() { acceptsAnything = isListed = false; }
};

// Whose the settings "Deskew" and "BlackBorderRemoval" are. The kit straightens pages by them and shows them in its
// filter dialog, unless the driver has a dialog of its own for them or means something else by these names.
enum class GeometryFilters { InFilterDialog, InOwnDialogs, OfDriver };

enum Axis : int { Vertical = 0, Horizontal = 1 };

template <typename T>
struct Extent {
    T minimum{};
    T maximum{};
    T step{};  // 0: continuous
};

class SettingOwner {
  public:
    virtual ~SettingOwner();

    // ---- Settings. Added once, in the order in which they are listed, saved and reset.
    void AddTags(std::span<const Setting> rows);
    std::deque<SDKTagBaseC>& Tags() { return tags_; }

    // Conditional and private numbers are found by FindTag as they were at the last refresh.
    void RefreshTagIds();
    void AssignTagId(SDKTagBaseC& tag, int id);  // for private settings that the application is to reach

    SDKTagBaseC* FindTag(int id);  // null: no such setting
    SDKTagBaseC& GetTag(int id);   // throws -4502
    SDKTagBaseC* FindTagByName(std::string_view name);
    SDKTagBaseC& GetTagByName(std::string_view name);
    // For the driver's author, whom check_driver tells: where it belongs.
    std::string DescribeMissing(std::string_view name) const;
    TagLong GetTagLong(int id, int element = 0, TagLong fallback = 0);
    TagLong GetTagLong(std::string_view name, int element = 0);        // 0 and a fault in check_driver if it isn't there
    TagLong FindTagLong(std::string_view name, TagLong fallback = 0);  // for what some drivers lack

    // Of one setting, or of all with id 0.
    void SaveTagValues(int id);
    void RestoreTagValues(int id);
    void DropSavedTagValues(int id);
    void ResetTags(int id);
    void ResetAllTags(Condition keepsValue);  // but for those of which that holds
    // The scan area goes back to the whole page; with a key setting, that of its present value alone.
    void ResetInchAreaTags(const SDKTagBaseC* onlyNow = nullptr);

    // Everything that is saved, through a settings file's procedures.
    void WriteTags(const SDKTagBaseC::Writer& write);
    // Answers the names of settings with an unreadable value.
    std::vector<std::string> ReadTags(const SDKTagBaseC::Reader& read);

    // ---- State
    DriverState& State() { return UsesScanCopy() ? scanState_ : state_; }
    const Capabilities& GetCapabilities() { return State().capabilities; }
    bool IsUnrestricted() const;  // for this thread: UnrestrictedSettings
    ImageType GetImageType();
    bool IsImageType(ImageType type);
    bool IsAnyFilterActive();

    // ---- Scans. Begin before the scan's threads start, end after they are joined.
    void BeginScanCopy();
    void EndScanCopy();
    bool IsScanThread() const;
    bool UsesScanCopy() const { return hasScanCopy_.load(std::memory_order_acquire) && IsScanThread(); }

    ScannerList& GetScannerList() { return scannerList_; }

    // ---- What the driver does for the standard settings
    virtual Extent<SDKRatC> GetAreaMaximum(Axis axis) = 0;  // inches that a scan can cover
    virtual Extent<int> GetAxisLimits(Axis axis) = 0;       // dots at the current resolution
    virtual bool CanRotate() = 0;                           // pages by quarter turns
    virtual void ReloadPageSizes() = 0;                     // into the capabilities, for the model in State()
    virtual CapabilityTable GetCapabilityTable() const = 0;
    virtual SDKDevC& Device() = 0;
    bool IsModelConnected(int model);  // by the scanner's INQUIRY answer
    virtual void OpenDevice() {}       // unless it is open, with the time-out for identifying scanners
    // To scanners that the user may choose whether they can be reached now or not.
    virtual std::vector<std::string> GetStoredConnections() const { return {}; }
    virtual void SetYieldProcedure(TagLong procedure) = 0;
    virtual bool IsScanning() const { return false; }  // then the device is the scan's alone
    virtual void StopScanAhead() = 0;
    virtual int GetPagesAhead() = 0;
    // Lets the user edit the image processing (processing.h).
    virtual void ConfigureProcessing(ProcessingDialog /*dialog*/, ProcessingSetup& /*setup*/) {}
    virtual GeometryFilters GetGeometryFilters() const { return GeometryFilters::InFilterDialog; }

  private:
    struct IgnoreCase {
        using is_transparent = void;
        std::size_t operator()(std::string_view name) const;
        bool operator()(std::string_view a, std::string_view b) const;
    };
    template <typename Work>
    void ForTags(int id, Work work);

    std::deque<SDKTagBaseC> tags_;
    std::unordered_map<int, SDKTagBaseC*> byId_;
    std::unordered_map<int, SDKTagBaseC*> assignedIds_;
    std::unordered_map<std::string_view, SDKTagBaseC*, IgnoreCase, IgnoreCase> byName_;
    DriverState state_;
    DriverState scanState_;
    ScannerList scannerList_;
    std::atomic<bool> hasScanCopy_ = false;
};

// While one lives, its thread works for the driver's scan: settings are those that the scan started with.
// Each thread of a scan holds one.
class ScanThreadMark {
  public:
    explicit ScanThreadMark(const SettingOwner& driver);
    ~ScanThreadMark();
    ScanThreadMark(const ScanThreadMark&) = delete;
    ScanThreadMark& operator=(const ScanThreadMark&) = delete;

  private:
    const SettingOwner* before_;
};

// While one lives, every setting accepts its stored values from its thread, and conditions and side effects rest: for
// resetting, saving and loading.
class UnrestrictedSettings {
  public:
    explicit UnrestrictedSettings(const SettingOwner& driver);
    ~UnrestrictedSettings();
    UnrestrictedSettings(const UnrestrictedSettings&) = delete;
    UnrestrictedSettings& operator=(const UnrestrictedSettings&) = delete;

  private:
    const SettingOwner* const before_;
};

// While one lives, a new resolution leaves the scan area as it is: dialogs look after dependent settings themselves.
class WithoutOldAffects {
  public:
    explicit WithoutOldAffects(SettingOwner& driver);
    ~WithoutOldAffects();
    WithoutOldAffects(const WithoutOldAffects&) = delete;
    WithoutOldAffects& operator=(const WithoutOldAffects&) = delete;

  private:
    SDKTagBaseC* const tag_;
    TagLong before_ = 0;
};

// Changes of settings that stay together or not at all. What nobody kept is undone at the end, after an error too.
class SettingsChange {
  public:
    explicit SettingsChange(SettingOwner& driver) : driver_(&driver) { driver.SaveTagValues(0); }
    ~SettingsChange();
    SettingsChange(const SettingsChange&) = delete;
    SettingsChange& operator=(const SettingsChange&) = delete;

    void Keep();
    void Undo();

  private:
    SettingOwner* driver_;  // null: it is decided
};
