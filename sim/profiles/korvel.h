// The Korvel 7, a scanner for cheques with a reader for their code line, an imprinter and a sensor on each side.
//
// Cheques go through lengthwise: each line is a column of the cheque, from its lower edge up. Section keys besides those
// of sim/README.md:
//
//     Aged=1    its lamp is old: towards the edges there is less light until the scanner is calibrated
#pragma once

#include <array>

#include "sim/profiles/korvel_records.h"
#include "sim/scanner.h"
#include "sim/sensor.h"

namespace sim {

class KorvelScanner final : public Scanner {
  public:
    explicit KorvelScanner(const std::string& name);

    // For tests.
    std::vector<std::uint8_t> Firmware() const;
    std::vector<std::uint8_t> Imprint() const;  // as it came, with its header
    std::vector<std::uint8_t> Configuration() const;

  private:
    using Bytes = std::span<const std::uint8_t>;
    struct WordRow;
    static const WordRow words[];

    void Inquiry(Command& command);
    void Take(Command& command);
    void Answer(Command& command);
    void Start() override;
    Sense SenseOf(Trouble trouble) const override;
    bool StopsFor(Trouble trouble) override;

    void TakeConfiguration(Bytes data);
    void TakeSensor(Bytes data);
    void TakeDevice(Bytes data);
    void TakeCalibration(Bytes data);
    void TakeImprint(Bytes data);
    void BeginFirmware(Bytes data);
    void TakeFirmware(Bytes data);
    void EndFirmware(Bytes data);
    void EjectSheet(Bytes);
    void DrawIn(Bytes);
    void Measure(Bytes);
    void FeedSheet(Bytes);
    void EndPage(Bytes);
    void Nothing(Bytes) {}

    int Modes() const { return korvel::GetWord(configuration_, korvel::configuration::modes); }
    int Resolution() const { return configuration_[korvel::configuration::resolution]; }
    korvel::Status TellStatus();
    void Photograph(const Sheet& sheet, int longest);
    std::vector<std::uint8_t> PhotographSide(const Sheet& sheet, SheetSide side, int length);
    std::vector<float> LightOf(SheetSide side) const;

    const bool isAged_;
    const std::array<Sensor, 2> sensors_;

    // It remembers these without power.
    std::vector<std::uint8_t> configuration_, device_, calibration_, firmware_;

    std::uint32_t asked_ = 0;           // the word whose answer is to be fetched
    std::vector<std::uint8_t> sensor_;  // set apart from the calibration, until that comes
    std::vector<std::uint8_t> imprint_;
    std::optional<std::vector<std::uint8_t>> release_;  // on its way
    int errors_ = 0;
    bool isConfigured_ = false;

    enum class Page { None, Moving, Over };
    Page page_ = Page::None;
    std::vector<std::uint8_t> lines_;
    Bytes left_;
    std::size_t lineBytes_ = 1;
    int linesReady_ = 0, busyFor_ = 0;  // busy: so many looks at the status
    std::string codeLine_;
    bool hasCodeLine_ = false;
};

}  // namespace sim
