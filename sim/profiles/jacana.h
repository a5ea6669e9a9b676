// VK-38: a flatbed with a feeder for both sides. It has a start key and a cancel key, and an endorser that prints a line on
// each sheet.
//
//     [Mail room]
//     Profile=jacana
//     Connection=SCSI 3
//     Feeder=duplex         duplex, simple or none
//     Endorser=1            0: it has none
//     Processor=1           0: it can't work on images by itself
#pragma once

#include <array>

#include "sim/scanner.h"

namespace sim {

class JacanaScanner final : public Scanner {
  public:
    explicit JacanaScanner(const std::string& name);

    void PressStart();
    void PressCancel();
    std::vector<std::string> Printed() const override;  // by the endorser, a line for each sheet
    std::string InkReplaced() const;                    // what it was told last of its ink cartridge
    int Diagnoses() const;                              // how often it has tested itself

  private:
    // Who it is and how it is (jacana.cpp)
    void Inquiry(Command& command);
    void TestUnitReady(Command& command);
    void Reserve(Command& command);
    void Release(Command& command);
    void Diagnose(Command& command);
    Sense SenseOf(Trouble trouble) const override;
    bool StopsFor(Trouble trouble) override;
    void Start() override;
    void RequireReserved();

    // What the driver sets (jacana_settings.cpp)
    struct Area;
    struct Tone;
    void ModeSelect(Command& command);
    void SetWindow(Command& command);
    Area ReadWindow(const Fields& data);
    void ReadHalftone(Window& window, int composition, int code, int pattern);
    void ReadSection(const Fields& data, Area& area);
    void Send(Command& command);
    void KeepDither(int number, const Fields& data);
    void KeepTones(int number, const Fields& data);
    void Print(const Fields& data);

    // Sheets and pictures (jacana_pages.cpp)
    void Position(Command& command);
    void Read(Command& command);
    void ReadImage(Command& command);
    void BeginSide();
    void LoadSheet();
    void LeaveSheet();
    Picture Photograph(const Sheet& sheet, SheetSide side) const;
    std::vector<std::uint8_t> ToneCurve(const Tone& tone) const;

    enum Source { Glass = 0, Front = 1, Duplex = 2, BackFirst = 8, BackOnly = 32 };

    struct Tone {
        int gamma = 0;
        int brightness = 128;
        int contrast = 128;
    };
    struct Area {
        Window picture;
        int compression = 0;
        bool cutsLines = false;  // to whole bytes
        bool isMirrored = false;
        Tone tone;
        bool hasChannels = false;
        std::array<Tone, 4> channels;  // all, red, green, blue
        bool removesSpecks = false;
        std::vector<Window> sections;  // with a black and white of their own
        int frame = 0;                 // millimetres at the edges that stay white
    };

    const bool hasEndorser_, hasProcessor_;

    // Lost when it is switched off
    std::map<int, std::vector<std::uint8_t>> modes_;  // parameters by page
    std::optional<std::array<Area, 2>> areas_;        // front, back
    std::map<int, DitherPattern> dithers_;
    std::map<int, std::vector<int>> tones_;  // 1024 levels of 10 bits
    bool isReserved_ = false;
    bool startKey_ = false, cancelKey_ = false;

    // The sheet at hand
    std::deque<SheetSide> sidesLeft_;
    std::vector<std::uint8_t> stream_;
    std::size_t read_ = 0;
    bool isSideOpen_ = false;
    int rows_ = 0;  // of the last side
    std::optional<std::string> toPrint_;

    std::vector<std::string> printed_;
    std::string inkReplaced_;
    int diagnoses_ = 0;
};

}  // namespace sim
