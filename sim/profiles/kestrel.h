// Document scanners that read both sides of a sheet in one pass and print on it. The models differ by a table
// (kestrel_models.cpp): some have a flatbed, take wide sheets, or print before the scan.
//
//     [Mail room]
//     Profile=kestrel
//     Connection=Still Image
//     Product=TK-38         what INQUIRY tells; an unknown one has the features of the TK-37
//     Firmware=0310
//     Glass=letter          what lies on the flatbed
//     Imprinter=1           0: none is fitted
//     Ink=80                percent
//     WarmUp=0              milliseconds until the lamp is ready
//     SerialNumber=370815
//     PagesFed=0            kept up to date, as are PagesOnGlass and FirstDate
//     PickRollerSince=0     the value of PagesFed when the roller was new; BrakeRollerSince the same
#pragma once

#include <array>
#include <chrono>

#include "sim/scanner.h"

namespace sim {

// What tells the models apart. Lengths in 1/1200 inch.
struct KestrelModel {
    std::string_view product;  // the beginning of its name
    int width = 10624;         // of the widest window
    int paperWidth = 10624;
    int flatbedWidth = 0;                      // 0: it has none
    int sideMargin = 752, topMargin = 752;     // that it can show beyond the sheet, on each side of it
    std::size_t capabilityLength = 104;        // those before them don't tell their margins
    std::string_view dropOutColours = "-RGB";  // by their codes; M: a mixture of light
    std::string_view modePages = "3789AC";     // the last digits of their codes, 33h to 3Ch
    bool isBackedBlack = false;                // until the backing page says otherwise
    bool hasColourEmphasisApart = false;  // windows of colour pages have it where others have the simple DTC
    bool printsInFront = false;           // too
    bool hasImprinter = true;             // can have one
};
const KestrelModel& FindKestrelModel(std::string_view product);

class KestrelScanner final : public Scanner {
  public:
    explicit KestrelScanner(const std::string& name);

    void WarmUp(std::chrono::milliseconds duration);  // the lamp went out and takes as long
    void SetInk(int percent);
    // Each piece of a sheet that is scanned on both sides comes when it was asked for so often in vain.
    void Hesitate(int times);
    // By the imprinter, a line for each sheet. Those printed before the scan begin with "^".
    std::vector<std::string> Printed() const override;

  private:
    // Who it is and how it is (kestrel.cpp)
    void Inquiry(Command& command);
    void GiveCapabilities(Command& command);
    void TestUnitReady(Command& command);
    void Reserve(Command& command);
    void Release(Command& command);
    void SendDiagnostic(Command& command);
    void ReceiveDiagnostic(Command& command);
    void SetFirstDate(const Fields& date);
    Reply Counters() const;
    void HardwareStatus(Command& command);
    int ErrorCode() const;
    void Control(Command& command);
    void CheckLamp() const;
    Sense SenseOf(Trouble trouble) const override;
    void Start() override;

    // What the driver sets (kestrel_settings.cpp)
    void ModeSelect(Command& command);
    void CheckModePage(int code, const Fields& values);
    void SetWindow(Command& command);
    struct Area;
    Area ReadWindow(const Fields& descriptor, bool second);
    void ReadHalftone(const Fields& descriptor, Window& picture);
    void ReadCompression(const Fields& descriptor, Area& area);
    void ReadPaper(const Fields& descriptor, bool second, Area& area);
    void Send(Command& command);
    void TakeDither(const Fields& data);
    void TakeTones(const Fields& data, int side);
    void TakeQuantisers(const Fields& data);
    void TakeImprint(const Fields& data);
    void SetImprintCounter(Command& command);

    // Sheets and pictures (kestrel_pages.cpp)
    struct Side;
    void Position(Command& command);
    const Sheet& SheetInPlace();
    void SheetLeaves();
    bool StopsFor(Trouble trouble) override;
    void Scan(Command& command);
    void ScanCompressed(const Sheet& sheet, const std::vector<SheetSide>& sides);
    void Deliver(SheetSide side, std::shared_ptr<const Picture> picture);
    Window Photograph(const Sheet& sheet, SheetSide side) const;
    void Read(Command& command);
    void GivePageSize(Command& command, const Side& side);
    void GiveSeparator(Command& command);
    Side& ScannedSide(int qualifier);

    int MaxWidth() const { return onGlass_ ? is_.flatbedWidth : is_.width; }  // 1/1200 inch
    int MaxLength() const { return onGlass_ ? 14032 : 40800; }
    // A byte of a mode page, 0 until the driver sends that page.
    int Mode(int page, std::size_t byte) const;
    bool DetectsLength() const { return !onGlass_ && Mode(0x3C, 1) & 0x80; }

    struct Area {
        Window picture;
        int toneTable = 0;    // 128 the front's, 129 the back's
        int compression = 0;  // 0x81 JPEG
        int quality = 0;      // 1 to 7; 8: the tables that were sent
        int paperWidth = 0;
    };
    struct Side {
        std::shared_ptr<const Picture> picture;  // or a compressed stream
        std::span<const std::uint8_t> left;      // of it
        int width = 0;
        int lines = 0;
        int announcedLines = 0;  // by the window, which may be longer than the sheet
    };
    struct Imprint {
        std::string before, after;
        int digits = 0;  // of the counter; 0: none
        int step = 0;
        bool on = false;
        bool inFront = false;
    };

    const std::optional<Area>& AreaOf(SheetSide side) const { return areas_[side == SheetSide::Back]; }
    std::optional<Side>& SideOf(SheetSide side) { return sides_[side == SheetSide::Back]; }

    const std::string model_;
    const KestrelModel& is_;
    const bool hasImprinter_;

    // Lost when it is switched off
    bool onGlass_ = false;
    std::map<int, std::vector<std::uint8_t>> modes_;
    std::array<std::optional<Area>, 2> areas_;  // front, back
    std::array<std::vector<std::uint8_t>, 2> tones_;
    std::vector<std::uint8_t> quantisers_;
    DitherPattern dither_;
    Imprint imprint_;
    int imprintCount_ = 0;
    std::vector<std::uint8_t> diagnosis_;  // waits to be fetched
    std::array<std::optional<Side>, 2> sides_;
    bool behindSeparator_ = false;
    bool doubleFed_ = false;
    int askedInVain_ = 0;

    int ink_;
    int hesitation_ = 0;
    std::chrono::steady_clock::time_point lampReady_;
    std::vector<std::string> printed_;
    int pagesFed_;
    int pagesOnGlass_;
};

}  // namespace sim
