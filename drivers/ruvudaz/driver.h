// The driver of the maker Ruvudaz' sheet-fed scanners. Several drivers share it: each hands in its own tables
// (FamilyTables; drivers/ruvudaz/kestrel/driver.cpp shows how) and overrides the few steps that it does differently.
//
//     device_open.cpp   finding out who the scanner is, and keeping others away from it
//     scan_start.cpp    once a batch: lamp, modes, tables, imprinter
//     window.cpp        what to scan of each sheet, and how
//     scan.cpp          sheet by sheet; read_raw.cpp and read_jpeg.cpp bring the data
//     imaging/          what the host does with the pages
//     settings*.cpp, dialogs*.cpp
//
// Rules of settings reach it with DriverOf<RuvudazDriverC>(tag), so that all drivers of the family can use
// them.
#pragma once

#include <atomic>
#include <deque>
#include <memory>
#include <optional>
#include <string>

#include "drivers/ruvudaz/device.h"
#include "drivers/ruvudaz/dialogs.h"
#include "drivers/ruvudaz/family.h"
#include "drivers/ruvudaz/imaging/preview_page.h"
#include "drivers/ruvudaz/jpeg_split.h"
#include "drivers/ruvudaz/tone_curve.h"
#include "kit/driver/driver.h"
#include "platform/system/files.h"
#include "platform/system/optional_library.h"

struct BinarizationParams;  // imaging/binarization.h

namespace tag {
inline constexpr int LastPageSize = 1764;
inline constexpr int LastPageSide = 1791;  // 0 front, 1 back
inline constexpr int DoubleFeedStatus = 5490;
}  // namespace tag

// What the scanner says of itself when the driver starts.
struct ScannerFeatures {
    std::string product;         // 16 characters
    std::string firmware{};      // "0J00"
    bool hasFontChoice = false;  // of the imprinter
    bool hasFrontImprinter = false;
    bool readsInSmallPieces = true;
    bool hasJpeg = false;
    bool hasEndorser = false;
    bool takesDither = false;
    int overscan = 0;              // 1/1200 inch
    bool isOverscanGiven = false;  // by setscan.ini, and counts for models with one of their own, too
};

// Libraries that need not be there. Without one, the settings that need it are off.
struct ImageLibraries {
    OptionalLibrary imageProcessing{};    // "Tarvick": DTCSelection 4 to 9
    OptionalLibrary advancedThreshold{};  // "Tarvick": DTCSelection 10
    OptionalLibrary skew{};     // "leveret": "Cropping" is installed with it, and does its work without
    OptionalLibrary dropout{};  // "Marlpit_DropoutColor" and "_Marlpit_Binarization@16"
};

class RuvudazDriverC : public SDKDriverBaseC {
  public:
    explicit RuvudazDriverC(const FamilyTables& tables);

    CapabilityTable GetCapabilityTable() const override { return capabilities_; }
    RuvudazDeviceC& Device() override { return device_; }

    // ---- For the rules of settings

    const ScannerFeatures& Features() const { return features_; }
    const ImageLibraries& Libraries() const { return libraries_; }
    bool HasImageProcessing() const { return hasImageProcessing_; }
    bool HasAdvancedThreshold() const { return hasAdvancedThreshold_; }
    const ScannerModel& Model();  // what the chosen model can do; the first one's while none is chosen

    // The image-processing mode "DTCSelection" is one of those whose bits are set.
    bool IsDtcModeIn(unsigned modes);
    bool IsHostMode() { return IsDtcModeIn(tables_.hostModes); }
    const FamilyTables& Tables() const { return tables_; }

    // When the scanner was first used: day, month << 8, year since 2000 << 16. 0: nobody knows.
    int GetFirstReadDate() const { return firstReadDate_; }

    // ---- Dialogs (dialogs*.cpp)

    OpenDialogs dialogs;
    // Moves the controls of the open image-processing dialog to where the mode wants them. -1: no mode or no
    // dialog.
    int ArrangeIpcControls();
    void SetPendingChange(unsigned change) { dialogs.pendingChanges = change; }

    // ---- Imprinter (imprinter.cpp)

    struct ImprinterText {
        static constexpr int most = 40, mostExtended = 43;  // letters
        std::string text;                                   // "Page %05ud": as the scanner wants it
        int length = 0;                                     // in print
        int longest = most;
        bool IsPrintable() const;  // the scanner has these letters
        bool IsValid() const { return length > 0 && length <= longest && IsPrintable(); }
    };
    ImprinterText CheckEndorserText(const std::string& text);
    int WrapCounter(int value);

    // ---- Life

    void OnOpen() override;
    void OnStart() override;  // device_open.cpp
    void OnClose() override;
    void OnHelpReady() override;
    bool CheckModel() override;
    ResultWord MessageProc(UINT message, WPARAM param1, LPARAM param2) override;
    int ShowSetupDialog(HWND parent, int flags) override;
    int ShowMoreDialog(HWND parent, int flags) override;

    bool FitsPageSize() override;
    Extent<SDKRatC> GetAreaMaximum(Axis axis) override;
    Extent<int> GetAxisLimits(Axis axis) override;

    int LoadGammaFile(SDKTagBaseC* data, SDKTagBaseC* length, HWND owner) override;
    int LoadDitherFile(SDKTagBaseC* data, SDKTagBaseC* length, SDKTagBaseC* width, HWND owner) override;

    // ---- A scan

    std::unique_ptr<DevHooks> MakeSimulatedPages() override;  // simulation.cpp
    void PrepareScan() override;                              // scan_start.cpp
    void DevStartBatch() override;
    bool DevPaperReady() override;
    void DevStartWindow() override;
    void SendWindowTags() override;
    void DevReadFirst(SDKMsgPtr& data) override;
    void DevReadNext(SDKMsgPtr& data) override;
    void DevEndWindow() override;
    void DevEndBatch() override;
    void DevCancel() override;
    void DevStopFeeding() override;

    // ---- The host's part (imaging/)

    void AddStages(PageStages& stages) override;
    // The driver straightens and crops by itself: its settings with these names follow that.
    GeometryFilters GetGeometryFilters() const override { return GeometryFilters::OfDriver; }
    void PostRureZevParameters();  // with each page, for the stage that works on it
    // Takes the drop-out colour out of a side's colour data and puts what is left of it. Answers the count of
    // bytes.
    std::size_t DropoutColorPass(int width, int lines, std::deque<SDKMsgPtr> data);
    // Of the side that "Window" selects
    BinarizationParams GetBinarizationParams();
    ToneTable GetToneTable();

    // ---- The preview (imaging/preview_page.cpp)

    int ScanPreview();  // a page for the open preview. Tells the user himself when there is none
    HANDLE GetPreviewPage() override { return preview_.scanned; }
    void ShowProcessedPreview(HANDLE page) override { preview_.processed = RuntimePage(page); }
    bool InstallPreviewCallback() override;
    void RemovePreviewCallback() override;
    void OnDialogTimer() override;  // processes the page anew when the settings have changed

  protected:
    // ---- Steps that drivers of the family may do differently

    virtual void NoteFeatures(const ruvudaz::VendorUniqueData&) {}  // puts `features_` right at the start
    virtual std::vector<ToneTable> MakeToneTables();                // one for each side, or for both

    bool IsFlatbed() { return GetTagLong(tag::ScanType) == scan_type::Flatbed; }
    bool IsRaw() { return GetTagLong(tag::Compression) == compression::None; }
    bool IsJpeg() { return GetTagLong(tag::Compression) == compression::Jpeg; }
    bool IsOn(std::string_view name) { return GetTagLong(name) != 0; }
    bool IsBackedBlack() { return tables_.imaging.isAlwaysBacked || GetTagLong("Backing") == 3; }

    const FamilyTables& tables_;
    const std::vector<CapabilityRow> capabilities_;
    ScannerFeatures features_;

  private:
    // device_open.cpp
    void LookForOthers() const;
    void IdentifyScanner();
    void ReadFeatures();
    void ReadSerialNumber();
    void ClaimScanner();

    // counters.cpp
    void ReadFirstDate();
    void WriteFirstDate();
    void CheckRollers();

    // scan_start.cpp
    void WarmUp();
    void SelectModes();
    bool HasModePage(OptionalModePage page) const { return tables_.modePages & page; }
    void SelectDropoutColour();
    void SelectDoubleFeedDetection();
    void SelectBacking();
    void SelectPageLength();
    void SelectScanAhead();
    void SendDitherPattern();
    void SendQTable();
    void SendToneTables();  // tone.cpp

    // imprinter.cpp
    void SetUpImprinter();
    void SendImprinterText();
    void WarnOfInk();
    bool Prints();
    void CountImprint(const std::function<void()>& feed);  // the sheet that comes
    void PostImprint();

    // window.cpp
    void SendWindow();
    void FillWindow(ruvudaz::WindowDescriptor& window);  // one side's; "Window" selects it
    void FillSizes(ruvudaz::WindowDescriptor& window, int width, int length);
    void FillImageKind(ruvudaz::WindowDescriptor& window);
    void FillHalftone(ruvudaz::WindowDescriptor& window);
    void FillCompression(ruvudaz::WindowDescriptor& window);
    int GetThreshold();
    enum JpegQuality { MediumQuality = 4, OwnTables = 8 };
    int GetJpegQuality();  // 1 to 7, or OwnTables

    // scan.cpp
    void LoadSheet(bool followsByItself);  // as behind a sheet that separates jobs
    void HandleSeparator();
    void StartScanner();
    void FlushImageData();
    void ClearScannerBuffer();
    void WaitForSheet();
    void Report(const char* setting, int id, LONG value);  // to the application too

    // read_raw.cpp, read_jpeg.cpp
    struct PageDots {
        int width = 0;
        int length = 0;
    };
    PageDots ReadPageLength(int side);
    std::optional<RuvudazDeviceC::Piece> ReadPiece(int side, std::span<std::uint8_t> buffer,
                                                   std::shared_ptr<void> owner = {});  // nothing: ask again
    void ReadRaw(SDKMsgPtr& data);
    int NextSide(int asked);
    [[noreturn]] void EndRawSide(int side);
    void CountFourBitGrey(int width);
    std::size_t RawSize(PageDots page);  // bytes
    struct Side;
    void CountData(Side& side, std::size_t size);
    void ReadJpeg(SDKMsgPtr& data);
    void FindJpegSize();
    void GiveHeldJpeg(int side, SDKMsgPtr& data);
    void Deliver(SDKMsgPtr piece, SDKMsgPtr& data);

    RuvudazDeviceC device_;
    PreviewPage preview_;
    ImageLibraries libraries_;
    bool hasImageProcessing_ = false;
    bool hasAdvancedThreshold_ = false;

    std::atomic<int> firstReadDate_ = 0;
    bool needsFirstDate_ = false;
    int imprintCount_ = 0;             // on this sheet
    std::optional<std::uint8_t> ink_;  // as the scanner told it, once after each start

    // ---- The scan thread's own

    // What of a sheet has come, a side each.
    struct Side {
        bool hasEnded = false;
        std::size_t size = 0;        // bytes that have come
        std::deque<SDKMsgPtr> held;  // until its turn comes, or until the page's size is known
    };
    struct Sheet {
        std::array<Side, 2> sides;
        bool isSeparator = false;
        bool breaksOff = false;  // a separator whose page the application gets no data of
        bool readsBackNext = false;
        bool hasBegun = false;
        int retries = 0;  // in a row
        DuplexJpegSplitter splitter;
        PageDots size;  // of JPEG pages whose length the scanner found out
    };
    Sheet sheet_;

    // Fixed before the scan's threads begin. Without it a scan may still turn out to be from the glass.
    bool isGlassChosen_ = false;

    // How the host has a part in the pages of this scan, on both sides alike. Fixed before its threads begin.
    struct {
        bool processes = false;  // makes black and white of grey data, as "DTCSelection" says for each side
        bool dropout = false;    // takes a colour out of colour data
        bool binarisation = false;  // makes black and white of grey pages
        bool negates = false;       // ... and turns what it has made into its negative
        bool collects = false;      // needs a page's size before its data
    } host_;
    std::vector<ToneTable> toneTables_;  // until the scanner has them
    // For the stage that straightens pages, when the scanner is to leave their tone to it. Filled before the first page.
    std::shared_ptr<std::vector<ToneTable>> tonesOnHost_;
    std::size_t readLength_ = 65280;
    std::size_t pageBytes_ = 0;
    bool needsWindow_ = false;
    std::atomic<bool> isCancelled_ = false;
    bool stopsFeeding_ = false;
    std::optional<TimeoutScope> pageTimeout_;
};

inline RuvudazDriverC& Ruvudaz(SDKDriverBaseC* driver) {
    return static_cast<RuvudazDriverC&>(*driver);
}
