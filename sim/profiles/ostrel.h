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
#pragma once

#include <array>

#include "sim/scanner.h"

namespace sim {

class OstrelScanner final : public Scanner {
  public:
    explicit OstrelScanner(const std::string& name);

    void PressStart();           // at the scanner: the transport runs again
    void CoolDown(int seconds);  // so long its lamps aren't warm enough to scan
    void OverlapUnder(
        int sensors);  // where sheets that are fed together lie on one another: 4 left, 2 middle, 1 right
    void FoldCorner(int page);  // the page-th one that is fed from now on

    std::vector<std::string> Printed() const;  // by the imprinter, a line for each sheet
    std::vector<std::uint8_t> Configuration() const;
    std::vector<std::uint8_t> Clock(const std::string& item) const;  // "LC" or "GT" as it was set last
    std::string Calibrated() const;                                  // what it was: "IC, UC"

  private:
    struct Model {
        const char* name;
        int pagesPerMinute;
        bool seesColour;
    };
    static const Model models[];

    // Who it is, and what has a name of two letters (ostrel.cpp)
    void Inquiry(Command& command);
    void TestUnitReady(Command&) {}
    void ReadItem(Command& command);
    void SendItem(Command& command);
    void Obey(const std::string& order);
    void Calibrate(const std::string& order);
    std::vector<std::uint8_t> OperatorLog(int language) const;
    std::vector<std::uint8_t> TableChecksums() const;
    bool Has(const char* feature) const { return Setting(feature, "1") != "0"; }
    bool IsWhite() const { return Setting("WhiteBackground", "0") != "0"; }
    Sense SenseOf(Trouble trouble) const override;
    bool StopsFor(Trouble trouble) override;
    void Start() override;
    void RequireWarm(int state);

    // What the driver sets (ostrel_settings.cpp)
    void GetWindow(Command& command);
    void SetWindow(Command& command);
    void ReadBitonal(const Fields& data, Window& window);
    void Configure(const Fields& data);
    void CheckImprint(const Fields& data);
    void KeepJpegTables(const Fields& data);
    void WriteBuffer(Command& command);

    // Sheets and pictures (ostrel_pages.cpp)
    struct Area;
    struct Image;
    std::map<int, Area> UsualAreas() const;
    void Scan(Command& command);
    void MoveTransport(const Fields& data);
    void EndJob();
    void DropImages();
    void Read(Command& command);
    void GiveHeader(Command& command);
    void DrawIn();
    void WaitForPaper();
    void LookForDoubleFeed(const Sheet& sheet);
    void TakeImages(const Sheet& sheet);
    std::vector<int> CamerasFor(const Sheet& sheet);
    bool SeesEnoughColour(const Sheet& sheet, int camera) const;
    Image MakeImage(const Sheet& sheet, int camera);
    Picture Photograph(const Sheet& sheet, int camera) const;
    void ApplyColourTable(Picture& picture, int camera) const;
    std::vector<std::uint8_t> Encode(const Picture& picture, int camera) const;
    std::string Print();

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

    struct Image {
        std::vector<std::uint8_t> header;
        std::vector<std::uint8_t> data;
    };

    const Model& model_;

    // Lost when it is switched off
    std::vector<std::uint8_t> configuration_;
    std::map<int, Area> areas_;
    std::map<int, std::vector<std::uint8_t>> jpegTables_;
    std::map<int, std::vector<std::uint8_t>> colourTables_;  // 1 front, 2 back
    std::map<std::string, std::vector<std::uint8_t>> clocks_;
    std::vector<std::string> calibrated_;

    // The job at hand
    bool isScanning_ = false, runs_ = false;
    int sheetsLeft_ = 0;
    std::map<SheetSide, int> chosenCamera_;  // with toggling patch sheets
    std::deque<Image> images_;
    std::vector<std::uint8_t> stream_;  // of the image whose header was read last
    std::size_t read_ = 0;
    std::optional<Sense> report_;
    std::uint32_t waitsSince_ = 0, calibratesUntil_ = 0, warmFrom_ = 0;
    bool isCalibrating_ = false;
    std::uint32_t counter_ = 0;

    // How the paper lies
    int overlap_ = 7;
    bool isDouble_ = false;
    int fed_ = 0, foldedPage_ = 0;
    std::vector<std::string> printed_;
};

}  // namespace sim
