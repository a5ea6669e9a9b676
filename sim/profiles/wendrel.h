// Sheet-fed scanners of one command set: MWF 3577 and 3599, DT-L3146, 3147, 3171 and 3178, DT-R4826 and 4627. They feed
// by themselves: after one SCAN as many sheets as the windows say.
//
//     [Mail room]
//     Profile=wendrel
//     Connection=SCSI 3
//     Product=MWF 3577      what INQUIRY tells, and how both sides of a sheet come
//     Imprinter=post        pre, post, both with a comma, or none
//     LongPaper=1           0: pages up to 14 inches only
//     WaitsForPaper=1       0: somebody else has to look for sheets that are fed by hand
//     Without=PDigit,DTH    features (SupportData) that it lacks; without this line it has all
//     SheetTime=0           milliseconds that a sheet takes to go through
//     SerialNumber=0004711
#pragma once

#include <array>

#include "platform/types.h"
#include "sim/scanner.h"

namespace sim {

class WendrelScanner final : public Scanner {
  public:
    explicit WendrelScanner(const std::string& name);

    // What wears out and gets dirty, as GET WARNING tells it.
    struct Warnings {
        int cleanRollers = 0, replaceRollers = 0;  // percent
        bool frontLamp = false, backLamp = false, frontPlate = false, backPlate = false;
    };
    void Wear(const Warnings& warnings);
    Warnings GetWarnings() const;
    void SetCounter(int sheets);  // the user's own
    int GetCounter() const;
    std::vector<std::string> Printed() const override;  // a line for each sheet: "behind: No. 0000012"

  private:
    enum class Sides { LinesInTurn, BlocksInTurn, OneAfterTheOther };

    // Who it is and how it is (wendrel.cpp)
    void Inquiry(Command& command);
    void TestUnitReady(Command& command);
    void Ask(Command& command);    // E0h
    void Order(Command& command);  // E1h
    void SetTime(const Fields& time);
    Reply Support() const;
    Sense SenseOf(Trouble trouble) const override;
    bool StopsFor(Trouble trouble) override;
    void Start() override;
    bool Has(const char* feature) const;
    int DummyUnits() const;  // by how much the back begins later, 1/1200 inch

    // What the driver sets (wendrel_settings.cpp)
    struct Area;
    void SetWindow(Command& command);
    void ReadPlace(const Fields& data, Area& area);
    void ReadImageKind(const Fields& data, Area& area);
    void ReadPattern(int pattern, Window& picture);
    void ReadTone(const Fields& data, Area& area);
    void ReadFeeding(const Fields& data, Area& area);
    void SetSubWindow(Command& command);
    int CodeOf(const Sheet& sheet) const;
    void Obey(int code);  // from the next sheet on
    void Send(Command& command);
    struct Imprint;
    void SetImprinter(Command& command);
    std::string Print(Imprint& imprint);  // on the next sheet

    // Sheets and pictures (wendrel_pages.cpp)
    void Scan(Command& command);
    void BufferStatus(Command& command);
    void DrawIn();
    bool IsSheetDue() const;
    static int LengthBefore(const Sheet& sheet, const Area& area);
    Picture Photograph(const Sheet& sheet, int window) const;
    // With the other side's lines in between, where they come together.
    std::vector<std::uint8_t> AsSent(const Area& area, const Picture& picture, const Picture* other,
                                     int dummyLines, int number) const;
    void Read(Command& command);
    void ReadImage(Command& command);
    void GivePixelSize(Command& command);
    std::size_t LineUnit(const Area& area) const;
    int DummyLines(const Area& area) const;
    std::vector<int> CurvesOf(const Area& area, int window) const;
    bool IsDuplex() const { return areas_.contains(0) && areas_.contains(0x80); }

    struct Area {
        Window picture;
        std::map<int, Window> parts;  // that have a tone of their own
        int documentWidth = 0, documentLength = 0;
        bool seesEdges = false;  // begins before the paper and ends behind it, for crooked sheets
        bool endsWithPaper = false;
        bool isMirrored = false;
        bool isFast = false;
        int compression = 0, argument = 0;
        int curve = 0;       // 0x80: one that was sent
        int sheets = 0;      // to feed: 0 one, 255 all
        bool waits = false;  // sheets come by hand
        bool drawsAhead = true;
        bool stopsAtDoubleFeeds = false;  // else it beeps, or sees none
        bool seesCodes = false, seesSeparators = false;
        bool haltsAtSeparators = false;
    };
    struct Stream {
        std::vector<std::uint8_t> data;
        std::size_t read = 0;
        bool hasEnded = false;
    };
    struct ScannedSheet {
        int page = 0;
        int code = 0;               // of a control sheet
        std::map<int, Area> areas;  // as they were when it came
        std::map<int, Stream> streams;
    };
    struct Imprint {
        std::string text;  // as it was sent
        int orientation = 0;
        int digits = 0;  // of its counter
        int count = 0;   // sheets since it was set
    };

    const std::string product_;
    const Sides sides_;
    const DWORD sheetTime_;
    const bool isLarge_;  // takes two pictures a side and windows of 74 bytes

    // Lost when it is switched off
    std::map<int, Area> areas_;                       // by window
    std::map<int, std::vector<std::uint8_t>> tones_;  // by data type and channel
    DitherPattern dither_;
    std::array<std::optional<Imprint>, 2> imprints_;  // behind the scan, before it
    std::array<int, 6> clock_{};
    bool knowsTime_ = false;
    int timeOut_ = 0;  // seconds

    // The sheets of one SCAN
    bool runs_ = false;
    bool isHopperDown_ = false;  // where sheets can be fed by hand
    int sheetsLeft_ = 0;
    int nextPage_ = 0;
    int polls_ = 0;
    DWORD waitsSince_ = 0;
    std::deque<ScannedSheet> scanned_;
    std::optional<Sense> trouble_;  // of a sheet that was drawn in ahead

    Warnings warnings_;
    int counter_ = 0, counterStep_ = 1, counterShown_ = 2;
    std::vector<std::string> printed_;
};

}  // namespace sim
