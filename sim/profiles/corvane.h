// Scanners with a Corvane engine inside: a flatbed with a feeder whose sensor has to be evened out by the driver. Several
// makers build them in, so a profile of theirs says what its model has and adds what only that knows:
//
//     HeronScanner::HeronScanner(const std::string& name)
//         : CorvaneScanner(name, {.vendor = "HERON", .product = "HN-30", .opticalResolution = 600}) {}
//     bool HeronScanner::GiveOwn(Command& command, int type) { ... }  // a READ that the engine doesn't know
//
//     [HN-30 Front desk]
//     Glass=letter          what lies on the flatbed
//     WarmUp=0              milliseconds that the lamp needs, once it is switched on
//     Duplex=1              0: it sees one side only
//     Flatbed=1             0: it has a feeder only
//     Interlaced=0          1: both sides of a sheet come in turn, a block of each
//     PixelBoundary=4       dots: lines are a multiple of it
//     SampleBytes=2         of calibration lines
//
// What a driver sends shows in the picture: a wrong factor is a stripe, planes in the wrong order are a cast, a line that
// is too short leans over.
#pragma once

#include <array>
#include <chrono>

#include "sim/scanner.h"
#include "sim/sensor.h"

namespace sim {

struct CorvaneModel {
    std::string_view vendor = "CORVANE";
    std::string_view product;
    std::string_view revision = "1.00";
    int opticalResolution = 600;
    int glassWidth = 2550, glassLength = 3508;    // 1/300 inch
    int feederWidth = 2630, feederLength = 4281;  // the same
    bool hasDuplex = true;
    bool comesInTurn = false;      // of both sides a block each, unless the section says otherwise
    bool mirrorsFeeder = true;     // lines of the feeder come from the right
    bool centresSheets = false;    // they go through the middle of the feeder, not along its left edge
    bool hasPlanes = false;        // a line of colour is a red one, a green one and a blue one
    int linesApart = 0;            // at the optical resolution: from what red sees to what blue sees
    int white = 0xFFFF;            // of a sample in a line of white
    int evenFactor = 16384;        // the one that changes nothing
    std::size_t formatBytes = 32;  // of what it tells of lines for calibration
    bool seesInTheDark = false;    // a little: hosts send how much, before the factors
    std::size_t toneLevels = 256;  // of a tone table; 0: any
    bool isUsb = true;             // READ has the qualifier 0A0D there
    bool hasStatusByte = false;    // on USB, behind the data
    bool hasLongCommands = false;  // on USB: ten bytes, whatever the command
    // Black and white
    bool hasDarkTones = false;  // its tone tables tell darkness
    bool whiteIsOne = false;
    bool hasFixedThreshold = false;  // hosts send the brightness in its place
    int patterns = 1;                // for photographs; the one behind them hands on errors
    int sizeUnits = 1;               // of a window's width and length, 1/1200 inch
    bool hasHighByteFirst = false;   // in white lines and factors; tone tables have words then
    bool endsWithSheet = false;      // the feeder: lines behind the sheet's end don't come
    bool evensItself = false;        // nobody has to calibrate it
    bool lightsItself = false;       // its lamp goes on with the scanner
    bool feedsOn = false;            // behind a sheet's last byte the next READ brings the next sheet
    int pixelBoundary = 4;           // unless the section says otherwise
};

class CorvaneScanner : public Scanner {
  public:
    CorvaneScanner(const std::string& name, const CorvaneModel& model);

    void WarmUp(std::chrono::milliseconds duration);  // the lamp went out and takes as long
    void PressButton(int number);                     // on the panel

    // On USB the same commands come through pipes (corvane_usb.cpp).
    std::size_t WriteRaw(std::span<const std::uint8_t> data, const Patience& patience) override;
    std::optional<std::size_t> ReadRaw(std::span<std::uint8_t> data, const Patience& patience) override;
    bool ReadEvent(std::span<std::uint8_t, 8> event, const Patience& patience) override;

  protected:
    // What a model tells of itself beyond the usual; `inquiry` has 96 bytes.
    virtual void Describe(Reply& /*inquiry*/) const {}
    // What it tells of its white lines; 32 bytes.
    virtual Reply CalibrationFormat(int columns, int sampleBytes, int lines, bool isNeeded) const;
    // READ and SEND of types that only this model knows. False: it doesn't either.
    virtual bool GiveOwn(Command& /*command*/, int /*type*/) { return false; }
    virtual bool TakeOwn(Command& /*command*/, int /*type*/) { return false; }

    Sense SenseOf(Trouble trouble) const override;
    void Start() override;

    // How a sheet passes the sensor: where it lies on the way, and on what.
    virtual Window Frame(const Sheet& sheet, const Window& window) const;
    // The last byte of a sheet is on its way. What this throws comes with it.
    virtual void OnReadOut() {}

    // What SET WINDOW has told, of both sides.
    struct Area {
        Window picture;
        bool fromFeeder = false;
        std::vector<SheetSide> sides;
        bool isNegative = false;
        std::size_t lineBytes = 0;
        int lines = 0;         // of each side
        int longestSheet = 0;  // 1/1200 inch; 0: any
        int highlight = 255, shadow = 0;
        std::array<int, 3> exposures{};  // percent
    };
    const std::optional<Area>& Set() const { return area_; }
    std::vector<std::uint8_t>& KeptBytes() { return memory_; }  // without power
    bool HasGlass() const { return hasGlass_; }

  private:
    // corvane.cpp
    void TestUnitReady(Command& command);
    void Inquiry(Command& command);
    void Reserve(Command& command);
    void Release(Command& command);
    void Position(Command& command);
    void MediaCheck(Command& command);
    int PixelBoundary(ImageKind kind) const { return BitsOf(kind) == 1 ? 8 : pixelBoundary_; }
    static int BitsOf(ImageKind kind) {
        return kind == ImageKind::Colour ? 24 : kind == ImageKind::Grey ? 8 : 1;
    }

    // Lamp, window, tables (corvane_settings.cpp)
    enum Lamp { LampOff, LampReady, LampCold };
    int LampState() const;
    void SwitchLamp(bool on);
    void SetWindow(Command& command);
    Area ReadWindow(const Fields& data);
    void ReadKind(const Fields& data, Window& window);
    void CheckArea(const Area& area);
    void Send(Command& command);
    bool TakeForMakers(Command& command, int type) const;
    void TakeTones(Command& command);
    void TakeShading(Command& command);
    void TakeGains(Command& command);
    void GiveCalibrationFormat(Command& command);
    void GiveSensorLines(Command& command, bool inColour, bool isWhite = true);
    int DarkOf(int column, int colour) const;
    void TakeDark(Command& command, int colour);
    void GiveRawFormat(Command& command);
    void GiveRawLines(Command& command);
    int RawColumns() const { return model_.glassWidth * model_.opticalResolution / 300; }
    bool IsShaded() const;
    int Columns() const;
    double GainOf(int column, int colour) const;
    double Brightness(int colour) const;
    ColumnGains Gains() const;

    // Sheets and pictures (corvane_pages.cpp)
    void Scan(Command& command);
    void ScanSheet();
    std::vector<std::uint8_t> Photograph(const Sheet& sheet, SheetSide side) const;
    std::vector<std::uint8_t> LevelsOf(std::size_t colour) const;
    std::vector<std::uint8_t> ApartByColour(const std::vector<std::uint8_t>& pixels) const;
    void MixColours(std::vector<std::uint8_t>& pixels) const;
    bool IsReadOut() const;
    void Read(Command& command);
    void ReadImage(Command& command);

    const CorvaneModel model_;
    const Sensor sensor_;
    const bool hasDuplex_, hasGlass_;
    const bool isInterlaced_;
    const int pixelBoundary_;
    const std::size_t sampleBytes_;
    std::chrono::milliseconds warmUp_;

    // Lost when it is switched off
    std::optional<std::chrono::steady_clock::time_point> lampReady_;  // none: it is off
    std::optional<Area> area_;
    std::array<std::vector<std::uint8_t>, 3> tones_;     // red, green, blue
    std::array<std::vector<std::uint16_t>, 3> shading_;  // factors as they came
    bool isGreyShading_ = false;
    int shadedFrom_ = 0, shadedResolution_ = 0;  // where those columns lie
    bool knowsDark_ = false;
    std::vector<std::uint8_t> matrix_;  // nine words: 1000h the sign, 0400h one
    std::array<int, 3> gainSteps_{};    // up to 63
    std::vector<std::uint8_t> white_;   // lines on their way
    std::span<const std::uint8_t> whiteLeft_;
    std::vector<std::uint8_t> memory_ = std::vector<std::uint8_t>(128);  // stays
    struct Side {
        std::vector<std::uint8_t> data;
        std::span<const std::uint8_t> left;
    };
    std::mutex pipes_;
    std::vector<std::uint8_t> pending_;              // of a command that hasn't come whole yet
    std::deque<std::vector<std::uint8_t>> answers_;  // data, then its status, each by itself
    std::uint8_t status_ = 0, button_ = 0;
    std::condition_variable_any buttonPressed_;
    static constexpr std::uint8_t gone = 0xFF;  // in place of a status
    void Answer(std::span<const std::uint8_t> command, std::span<std::uint8_t> data,
                const std::stop_token& stop);

    std::vector<Side> scanned_;  // in the order in which they come
    std::size_t turn_ = 0;
};

}  // namespace sim
