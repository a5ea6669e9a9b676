// What the drivers of the Ostrel scanners share: settings with their rules, dialogs, colour tables, and the hold on the
// scanner. A driver hands in its tables and overrides what its scanners do in their own way, above all the scan:
//
//     class DunlinDriverC final : public OstrelDriverC {
//       public:
//         DunlinDriverC() : OstrelDriverC(Tables()) {}
//         OstrelFeatures Identify() override;  // device_open.cpp
//         void DevStartBatch() override;       // scan_start.cpp
//     };
//
//     settings*.cpp      the rows that two or more drivers have (settings.h); each driver lists its own
//     cameras.cpp        four cameras, and which pictures of a sheet they make
//     lengths.cpp        lengths as users type and read them
//     colour_tables.cpp  tone curves in files
//     dialogs.cpp        what dialogs call by name
//
// Rules of settings reach it with DriverOf<OstrelDriverC>(tag).
#pragma once

#include <functional>
#include <optional>

#include "drivers/ostrel/cameras.h"
#include "drivers/ostrel/colour_tables.h"
#include "drivers/ostrel/device.h"
#include "drivers/ostrel/warm_up.h"
#include "kit/driver/driver.h"
#include "kit/module/language.h"
#include "kit/settings/standard_settings.h"
#include "platform/system/locale.h"
#include "platform/system/module.h"

// The drivers number what "Cropping" and "CroppingType" can be each in their own way.
struct CroppingNumbers {
    int fixed, automatic, aggressive, relative;  // of "Cropping"
    bool fixedIsOne;  // "CroppingType" is 1 for a fixed area, 0 for one that goes with the paper
};

namespace error {
inline constexpr int DoubleFeed = -4765;
}  // namespace error

CapabilityTable OstrelAbilities();  // behind each driver's own rows (abilities.cpp)
ExportTable OstrelDialogs();        // what dialogs call by name (dialogs.cpp)

struct OstrelTables {
    CapabilityTable (*models)();
    std::span<const Setting> settings;
    OstrelDeviceHabits device;
    CroppingNumbers cropping;
    bool sidesHaveOneArea = false;  // both pictures of a side show the same part of it
    std::span<const ColourTableFolder> colourTables{};
    bool skipsDamagedTables = true;
    int lampsPatience = 0;                          // milliseconds before the user hears that they are cold
    const struct ImprintPlaces* imprint = nullptr;  // where there is an imprinter (imprinter.h)
};

// A key of the section "Simulate" in setscan.ini: "dunlin.Imprinter", or "Imprinter" for all drivers.
int ReadSimulated(const char* key, int fallback);

// What a scanner has beyond what its model's table tells (models.cpp).
struct OstrelFeatures {
    // Sides and sources
    bool seesFrontInColour = true;
    bool seesBackInColour = true;
    bool beginsBitonal = false;               // its users mostly want black and white
    SDKRatC flatbedWidth{}, flatbedLength{};  // inches; 0: as long and wide as what is fed

    // Feeding
    bool measuresThickness = false;  // by ultrasound, to find double feeds
    bool choosesSensors = false;     // ... with some of its three sensors only
    bool stopsFeederAlone = false;   // as an answer to double feeds
    bool hasSmallHoppers = false;    // that take 100 or 250 sheets
    bool cropsLongPaper = false;     // page after page of an endless one
    bool scansSpecialDocuments = false;

    // What it finds on a sheet
    bool readsPatchesInFront = true;
    bool readsPatchesBehind = true;
    bool hasWhiteBackground = false;  // no edges are seen before it, nor skew
    bool findsFoldedCorners = false;
    bool detectsColour = false;

    bool hasImprinter = false;
    // Of the s755 alone, which was built in several forms
    bool isSmall = false;           // with less memory
    bool cropsToDocument = true;    // areas go with the paper
    bool givesGreyToo = false;      // beside each colour picture
    bool thresholdsNearby = false;  // "Adaptive Thresholding" goes by what is close to each dot
};

// What the imprinted text says by itself, so that the settings for it can't be changed.
struct ImprintFixes {
    bool leadingZeros = false;
    bool digits = false;
    bool dateDelimiter = false;
    bool dateFormat = false;
};

// "Imprinter", "Installed".
struct ScannerFact {
    std::string item, description;
};

// State().openDialogs: settings do more while their dialog is open.
enum OstrelDialog : unsigned { ImprinterDialog = 1 };

class OstrelDriverC : public SDKDriverBaseC {
  public:
    explicit OstrelDriverC(const OstrelTables& tables);

    CapabilityTable GetCapabilityTable() const override { return tables_.models(); }
    OstrelDeviceC& Device() override { return device_; }
    const OstrelTables& GetTables() const { return tables_; }
    const OstrelFeatures& GetFeatures() const { return features_; }
    const ColourTables& GetColourTables() const { return colourTables_; }

    // ---- Steps that each driver does in its own way

    // Asks the scanner what it is and has; without one ("None"), tells what it would say. There are no settings yet.
    virtual OstrelFeatures Identify() = 0;
    // Settings that the scanner hears of at once, when the driver has been started and doesn't scan.
    virtual void TellEnergySaver(int /*minutes*/) {}  // 0: never
    virtual void TellHopper(int /*sheets*/) {}        // 0: fed by hand

    virtual std::vector<ScannerFact> Describe() { return {}; }  // for the About box, behind the model's name

    // ---- Life

    void OnOpen() override;
    void OnConnected() override;
    ResultWord MessageProc(UINT message, WPARAM param1, LPARAM param2) override;
    void ResetWindow() override;
    Extent<SDKRatC> GetAreaMaximum(Axis axis) override;
    bool CanRotate() override;

    LANGID UserCountry(const char* category) const;  // of GetUserCountry; where that knows none, his language
    bool KnowsUserCountry() const;                   // else what follows it isn't kept
    bool MeasuresInInches() const;                   // its user does
    PageDimensions GetLargestPage();                 // that the chosen source takes
    // What the scanner hears without a scan; while one runs, behind it.
    void SendEnergySaver();
    void SendHopper();
    void TellScanner() {
        SendEnergySaver();
        SendHopper();
    }

    bool Prints();  // on sheets: an empty text is none
    ImprintFixes imprintFixes;
    // The application's choice, while a dialog shows one picture after the other.
    TagLong windowOutsideDialogs = 0;
    CameraWindows cameraWindows = usualCameraWindows;
    std::array<bool, 4> standsIn{};  // cameras that are on because their side would have none
    // Of the front and the back, when the dialog opened: the dots of edges that are filled count so until it closes. 0: none is.
    std::array<SDKRatC, 2> edgeResolutions{};

  protected:
    int CurrentWindow();  // that is being scanned: 1 and 2 in front, -1 and -2 on the back
    // With the page at hand. The alarm that the user has chosen comes once a sheet, when it is new.
    void ReportDoubleFeed(bool isDouble, bool isNew);

    // Again while the scanner gives one of these reasons: its lamps are cold, above all. `tell` hears each time which; usually
    // a notice says it. In a scan it ends as KeepTrying does, else it serves the windows meanwhile.
    using Tell = std::function<void(int text)>;
    void AwaitLamps(int milliseconds, const std::vector<ColdLamp>& reasons, const std::function<void()>& work,
                    const Tell& tell = {});

    const OstrelTables& tables_;
    OstrelDeviceC device_;

  private:
    void SendNow(void (OstrelDriverC::*what)(int), int value);
    bool HasFlatbedSizes();

    OstrelFeatures features_;
    ColourTables colourTables_;
    std::optional<DriverLanguage> language_;  // of "Simulate"
    bool hasNews_ = false;                    // for the scanner, since the scan began
};
