// Production scanners of the maker Ostrel: s195, s175, s115 and s943. Each side has a camera for colour and one for black and
// white, and a sheet may give all four pictures. The scanner crops, straightens, compresses and imprints by itself.
//
//     [Mail room]
//     Profile=ostrel
//     Connection=SCSI 3
//     Product=s195
//     Duplex=1              0: it sees the front only. What follows is missing with 0, too
//     Imprinter=1
//     Sensors=1             it can look for double feeds with some of its three sensors only
//     ColourDetection=1
//     Hoppers=1             for 100 and 250 sheets beside the large one
//     WhiteBackground=0     1: no edges are seen before it, but folded corners are
//
// The s755 is of the same family, but leaves its pictures to the host (s755.h).
#pragma once

#include <array>
#include <functional>

#include "sim/scanner.h"

namespace sim {

class OstrelScanner : public Scanner {
  public:
    explicit OstrelScanner(const std::string& name);

    void PressStart();           // at the scanner: the transport runs again
    void CoolDown(int seconds);  // so long its lamps aren't warm enough to scan
    void OverlapUnder(
        int sensors);  // where sheets that are fed together lie on one another: 4 left, 2 middle, 1 right
    void FoldCorner(int page);   // the page-th one that is fed from now on
    void FeedAhead(int sheets);  // while one is read, as long as the transport runs

    std::vector<std::string> Printed() const override;  // by the imprinter, a line for each sheet
    std::vector<std::uint8_t> Configuration() const;
    std::vector<std::uint8_t> Clock(const std::string& item) const;  // "LC" or "GT" as it was set last
    std::string Calibrated() const;                                  // what it was: "IC, UC"

  protected:
    static constexpr Sense commandFailed{5, 0x83, 0};

    // How the blocks of a series are.
    struct Series {
        std::size_t headerLength;
        int orderLength;                           // that orders without data announce
        std::map<std::string, std::size_t> items;  // that can be set, with their lengths
        std::vector<std::string> calibrations;
    };
    OstrelScanner(const std::string& name, const Series& series);

    // What the configuration says.
    struct Orders {
        std::vector<int> cameras{};
        int timeOut = 10;        // seconds; 0: none
        bool onlyStops = false;  // ... the transport, and the job goes on
        int thickness = 0, sensorsOff = 0;
        int longest = 0;
        enum { StopTransport, GoOn, EndOfJob } onDoubleFeed = StopTransport;
        int sheets = 0;                                         // 0: all
        bool patchesSwitch = false, patchesSwitchBoth = false;  // ... between cameras
        // Printed line: C counter, D to F dates, T time, B blank, S and 2 to 6 messages
        std::string places{};
        std::vector<std::string> messages{};
        int delimiter = 0, countForm = 0, digits = 9;
    };
    struct Image {
        std::vector<std::uint8_t> header;
        std::vector<std::uint8_t> data;
        std::function<void(Image&)> draw{};  // what isn't there yet
    };

    virtual void Inquiry(Command& command);
    virtual void GetWindow(Command& command);
    virtual void SetWindow(Command& command);
    virtual void Configure(const Fields& data);
    virtual std::vector<std::uint8_t> OwnItem(const std::string&) { return {}; }
    virtual void KeepOwnItem(const std::string&, const Fields&) {}
    virtual void Obey(const std::string& order);
    virtual void GiveHeader(Command& command);
    virtual void TakeImages(const Sheet& sheet);
    virtual bool HasSheet() const { return HasPaper(); }
    virtual Sheet TakeSheet();
    void Start() override;

    bool Has(const char* feature) const { return Setting(feature, "1") != "0"; }
    void RequireWarm(int state);
    void ReadFrame(const Fields& data, Window& window, int widest, int longest, int group);
    std::string Print();
    static bool IsPatch(const Sheet& sheet) { return sheet.name.starts_with("patch"); }
    static int PatchKind(const Sheet& sheet);
    static std::vector<std::uint8_t> WithLength(std::vector<std::uint8_t> data);

    std::vector<std::uint8_t> configuration_;
    Orders orders_;
    std::deque<Image> images_;
    std::uint32_t warmFrom_ = 0;
    std::uint32_t counter_ = 0;
    bool isDouble_ = false;
    bool runs_ = false;  // the transport

  private:
    struct Model {
        const char* name;
        int pagesPerMinute;
        bool seesColour;
    };
    static const Model models[];

    // Who it is, and what has a name of two letters (ostrel.cpp)
    void TestUnitReady(Command&) {}
    void ReadItem(Command& command);
    void SendItem(Command& command);
    void Calibrate(const std::string& order);
    std::vector<std::uint8_t> OperatorLog(int language) const;
    std::vector<std::uint8_t> TableChecksums() const;
    bool IsWhite() const { return Setting("WhiteBackground", "0") != "0"; }
    Sense SenseOf(Trouble trouble) const override;
    bool StopsFor(Trouble trouble) override;

    // What the driver sets (ostrel_settings.cpp)
    void ReadBitonal(const Fields& data, Window& window);
    void CheckImprint(const Fields& data);
    void KeepJpegTables(const Fields& data);
    void WriteBuffer(Command& command);

    // Sheets and pictures (ostrel_pages.cpp)
    struct Area;
    std::map<int, Area> UsualAreas() const;
    void Scan(Command& command);
    void MoveTransport(const Fields& data);
    void EndJob();
    void DropImages();
    void Read(Command& command);
    void DrawIn();
    void WaitForPaper();
    void LookForDoubleFeed(const Sheet& sheet);
    std::vector<int> CamerasFor(const Sheet& sheet);
    bool SeesEnoughColour(const Sheet& sheet, int camera) const;
    void Draw(Image& image, const Sheet& sheet, int camera) const;
    Picture Photograph(const Sheet& sheet, int camera) const;
    void ApplyColourTable(Picture& picture, int camera) const;
    std::vector<std::uint8_t> Encode(const Picture& picture, int camera) const;

    // Cameras are numbered as windows are: 1 front bitonal, 2 back bitonal, 3 and 4 the same in colour.
    static SheetSide SideOf(int camera) { return camera % 2 ? SheetSide::Front : SheetSide::Back; }

    struct Area {
        Window picture;
        enum Cropping { Automatic, Fixed, RelativeToDocument, Aggressive };
        int cropping = Fixed;
        int overscan = 0;
        bool isStraightened = false;
        int rotation = 0;  // quarters
        int compression = 0;
        int noiseFilter = 0;
        int colourAmount = 0, colourThreshold = 0;  // from when on a sheet is a coloured one
    };
    struct ColourMeasure {
        int amount = 0, threshold = 0;
    };
    ColourMeasure MeasureColour(const Sheet& sheet, SheetSide side, int threshold) const;

    const Series series_;
    const Model& model_;

    // Lost when it is switched off
    std::map<int, Area> areas_;
    std::map<int, std::vector<std::uint8_t>> jpegTables_;
    std::map<int, std::vector<std::uint8_t>> colourTables_;  // 1 front, 2 back
    std::map<std::string, std::vector<std::uint8_t>> clocks_;
    std::vector<std::string> calibrated_;

    // The job at hand
    bool isScanning_ = false;
    int sheetsLeft_ = 0;
    std::map<SheetSide, int> chosenCamera_;  // with toggling patch sheets
    std::vector<std::uint8_t> stream_;       // of the image whose header was read last
    std::size_t read_ = 0;
    std::optional<Sense> report_;
    std::uint32_t waitsSince_ = 0, calibratesUntil_ = 0;
    bool isCalibrating_ = false;

    // How the paper lies
    int overlap_ = 7;
    int fed_ = 0, foldedPage_ = 0, ahead_ = 0;
    std::vector<std::string> printed_;
};

}  // namespace sim
