// The scanner speaks bytes instead of SCSI. Commands are ESC or FS and a letter; it answers them with ACK or NAK, or with a
// block of data. Numbers are little-endian.
#pragma once

#include <array>

#include "kit/device/sti_transport.h"

enum class Source : std::uint8_t { Glass = 0, Feeder = 1, Duplex = 2 };

struct ScannerStatus {
    bool isBroken = false;
    bool hasFeeder = false;  // ... and it is switched on
    bool hasFault = false;
    bool isJammed = false;
    bool isCoverOpen = false;
    bool hasDuplex = false;
    bool isEmpty = false;  // the feeder

    bool HasPaper() const { return hasFeeder && !isEmpty; }
};

// What a page is to be like.
struct PageParameters {
    int xResolution = 200, yResolution = 200;
    int left = 0, top = 0, width = 0, length = 0;  // dots
    int colourMode = 0;                            // 13h, or the colour that drops out times 16
    int bits = 1;
    Source source = Source::Glass;
    int draft = 0;
    int linesOfBlock = 1;  // a wish
    int gamma = 0, brightness = 0, colourCorrection = 0, halftone = 1, threshold = 0, sharpness = 0;
};

class OrioleDeviceC final : public SDKSTIPassthroughC {
  public:
    OrioleDeviceC() : SDKSTIPassthroughC({.speaksScsi = false}) {}
    bool MatchInquiry(const std::string& pattern, const std::string& mask, int length) override;

    void Identify();  // throws when it is another scanner
    void Select(Source source);
    ScannerStatus GetStatus();
    int GetSizeCode(Source source);  // of the paper
    void LoadSheet();
    void EjectSheet();
    void Reset();

    void SendColourMatrix(std::span<const std::uint8_t, 9> elements);
    void SendTones(char channel, std::span<const std::uint8_t> table);
    void SendPattern(int number, std::span<const std::uint8_t> limits);
    void SendParameters(const PageParameters& page);

    // A page comes in blocks.
    void StartPage();
    bool HasBlock() const { return blocksLeft_ > 0; }
    std::size_t BlockSize() const { return blocksLeft_ > 1 ? blockSize_ : lastBlockSize_; }
    void ReadBlock(std::span<std::uint8_t> data);  // of that size

  private:
    using Bytes = std::span<const std::uint8_t>;

    bool AcceptsDevice(const std::string& name) override;
    void WriteAll(Bytes data);
    void ReadAll(std::span<std::uint8_t> data,
                 int patience = 30'000);  // milliseconds: the lamp may have to warm up
    void ReadAnswer();
    void SendByte(std::uint8_t byte);
    void SendLetter(char letter);  // behind ESC
    void SendCommand(char letter, Bytes parameters);
    std::vector<std::uint8_t> ReadInformation(std::size_t longest, bool isState = true);

    std::size_t blockSize_ = 0, lastBlockSize_ = 0, blocksLeft_ = 0;
};
