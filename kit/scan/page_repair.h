// Scanners deliver the same page in many ways: colours line by line, lines padded, sides mirrored, black as 0 or
// as 1. Repair steps put that right on the way to the application, so that drivers needn't.
//
// A step takes one message after the other and passes on what becomes of it. It decides at a page's first data, by
// the attributes that went by, whether the page concerns it. A driver steers steps with tags of its own (namespace
// repair), which go no further.
#pragma once

#include <array>
#include <deque>
#include <map>
#include <memory>
#include <vector>

#include "kit/scan/queue.h"

namespace repair {
inline constexpr int HoldPage = 30775;       // keep back what follows until the page has data
inline constexpr int DropPage = 30781;       // not 0: leave the page out, as far as it hasn't left
inline constexpr int Mirror = 30783;         // not 0: mirror each line
inline constexpr int OutputWidth = 30784;    // pixels; 0: as scanned
inline constexpr int linesOfColours = 5000;  // PlanarConfiguration: a red line, a green one, a blue one
}  // namespace repair

class RepairStep {
  public:
    RepairStep() = default;
    virtual ~RepairStep() = default;
    RepairStep(const RepairStep&) = delete;
    RepairStep& operator=(const RepairStep&) = delete;

    virtual void Take(SDKMsgPtr message) = 0;
    void LeadTo(RepairStep& next) { next_ = &next; }

  protected:
    void Pass(SDKMsgPtr message) { next_->Take(std::move(message)); }
    void PassTag(int tag, LONG value) { Pass(std::make_unique<SDKMsgTagLongC>(tag, value)); }

  private:
    RepairStep* next_ = nullptr;
};

// What a step knows of the page that passes: its attributes as numbers.
class PageAttributes {
  public:
    void Note(const SDKMsgC& message);
    LONG operator[](int tag) const;

    LONG Width() const { return (*this)[tag::ImageWidth]; }
    LONG Samples() const { return (*this)[tag::SamplesPerPixel]; }
    LONG Bits() const { return (*this)[tag::BitsPerSample]; }
    bool IsRaw() const { return (*this)[tag::Compression] == 1; }

  private:
    std::map<int, LONG> values_;
};

// ---- The steps, in the order in which pages pass them

// A page's head waits for its first data: a scan that ends before leaves no half page, only its error.
class HoldHead : public RepairStep {
  public:
    void Take(SDKMsgPtr message) override;

  private:
    void PassHeld();

    std::deque<SDKMsgPtr> held_;
    bool holding_ = false;
    bool dropping_ = false;
};

// Puts lines of single colours into the order red, green, blue, and lines that belong to a later page into that one.
//
// The channel of a data message tells: 0 and 4 complete data; 1 to 3 a line of the first to third colour; 5 to 8 and
// 9 to 12 the same for the page after this one and for the second after it, as are negative ones.
class OrderColourLines : public RepairStep {
  public:
    void Take(SDKMsgPtr message) override;

  private:
    void TakeData(std::unique_ptr<SDKMsgDataC> data);
    void EndPage();
    void Clear();

    using Lines = std::deque<std::unique_ptr<SDKMsgDataC>>;
    std::array<Lines, 3> colours_;
    std::array<Lines, 3> laterPages_;  // two side streams, then late lines
    bool isEmpty_ = false;             // the page has had no data yet
};

// Raw pages leave with 0 for white when they are grey or black and white, and with 0 for black in colour; colours in JPEG
// are light and two differences.
class FixPhotometric : public RepairStep {
  public:
    void Take(SDKMsgPtr message) override;

  private:
    void BeginData();

    PageAttributes page_;
    bool isFirst_ = false;
    bool inverts_ = false;
};

// Base of the steps that turn each line of a raw page into another one.
class ConvertLines : public RepairStep {
  public:
    void Take(SDKMsgPtr message) final;

  protected:
    struct Format {
        std::size_t input = 0;  // bytes a line; 0: the page stays as it is
        std::size_t output = 0;
    };
    // At the first data. May announce attributes that change with PassTag.
    virtual Format Begin(const PageAttributes& page) = 0;
    virtual void Convert(const std::uint8_t* input, std::uint8_t* output) = 0;
    // Whether the step takes the tag for itself.
    virtual bool TakesTag(int /*tag*/, LONG /*value*/) { return false; }

  private:
    void TakeData(std::span<const std::uint8_t> data);
    void ConvertLine(const std::uint8_t* line);
    void PassOutput();
    void EndPage();

    PageAttributes page_;
    Format format_;
    bool isFirst_ = false;
    std::vector<std::uint8_t> partLine_;
    std::unique_ptr<SDKMsgDataC> output_;
    std::size_t used_ = 0;
};

// Takes the fill bytes out that end each line, and makes pixels of three lines of single colours.
class PackLines : public ConvertLines {
  private:
    Format Begin(const PageAttributes& page) override;
    void Convert(const std::uint8_t* input, std::uint8_t* output) override;
    bool TakesTag(int tag, LONG value) override;

    std::size_t alignment_ = 1;
    std::size_t width_ = 0;
    std::size_t bits_ = 0;
    std::size_t colourLine_ = 0;  // bytes from one colour to the next; 0: pixels are whole already
    std::size_t outputLine_ = 0;
};

// Mirrors lines, and cuts or widens them.
class MirrorLines : public ConvertLines {
  private:
    Format Begin(const PageAttributes& page) override;
    void Convert(const std::uint8_t* input, std::uint8_t* output) override;
    bool TakesTag(int tag, LONG value) override;

    bool mirrors_ = false;
    LONG outputWidth_ = 0;
    int pixelBits_ = 1;
    Format format_;
};

// Keeps the upper half of 8-bit grey samples, two to a byte.
class GreyTo4Bits : public ConvertLines {
  private:
    Format Begin(const PageAttributes& page) override;
    void Convert(const std::uint8_t* input, std::uint8_t* output) override;
    bool TakesTag(int tag, LONG value) override;

    bool isWanted_ = false;
    std::size_t width_ = 0;
};

// Replaces colours by entries of a palette (kit/settings/palette.h).
class ReduceColours : public ConvertLines {
  private:
    Format Begin(const PageAttributes& page) override;
    void Convert(const std::uint8_t* input, std::uint8_t* output) override;
    bool TakesTag(int tag, LONG value) override;

    bool isWanted_ = false;
    std::size_t width_ = 0;
    LONG bits_ = 0;
};

// Writes size and resolution into the headers of JPEG pages: many scanners learn the length of a page only at its end.
class FixJpegHeaders : public RepairStep {
  public:
    void Take(SDKMsgPtr message) override;

  private:
    void PassPage();
    std::unique_ptr<SDKMsgDataC> TakeHead();
    void PassParts(SDKMsgDataC& data, std::size_t begin);

    PageAttributes page_;
    Rational resolution_{200, 1};
    bool isFirst_ = false;
    bool rewrites_ = false;
    std::deque<std::unique_ptr<SDKMsgDataC>> data_;
};

// The queue between scanner and application, with all steps. They run in the thread that takes messages out.
class PageQueue : public SDKScanQueueC {
  public:
    PageQueue();
    SDKMsgPtr Get(int milliseconds = -1) override;
    void Reset() override;

  private:
    struct Repaired : RepairStep {
        void Take(SDKMsgPtr message) override { messages.push_back(std::move(message)); }
        std::deque<SDKMsgPtr> messages;
    };
    std::vector<std::unique_ptr<RepairStep>> steps_;
    Repaired repaired_;
};
