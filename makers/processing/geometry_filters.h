// Filters that put right how a page lay in the scanner.
#pragma once

#include "makers/processing/engine.h"

class Deskew final : public Engine<Deskew, IDeskew> {
  public:
    static constexpr CLSID id = deskew;
    static constexpr char name[] = "Deskew";

    Deskew();
    void Process(Page& page) override;

  private:
    enum { FillColor, Direction };

    HRESULT put_KeepsSize(std::int16_t keeps) override { return keeps ? S_OK : E_NOTIMPL; }
    HRESULT put_FillColor(LONG color) override { return Set(FillColor, color); }
    HRESULT get_FillColor(LONG* color) override { return Answer(FillColor, color); }
    HRESULT put_Direction(LONG direction) override { return Set(Direction, direction); }
    HRESULT get_Direction(LONG* direction) override { return Answer(Direction, direction); }
};

class BlackOverscanRemoval final : public Engine<BlackOverscanRemoval, IBlackOverscanRemoval> {
  public:
    static constexpr CLSID id = blackOverscanRemoval;
    static constexpr char name[] = "BlackOverscanRemoval";

    BlackOverscanRemoval();
    void Process(Page& page) override;

  private:
    enum { Crops, ColorThreshold, GreyThreshold, ColorContrast, GreyContrast };
    int GetDarkest(const Pixels& pixels) const;  // level that still counts as dark

    HRESULT put_Crops(std::int16_t crops) override { return Set(Crops, crops); }
    HRESULT put_ColorThreshold(std::int16_t level) override { return Set(ColorThreshold, level); }
    HRESULT get_ColorThreshold(std::int16_t* level) override { return Answer(ColorThreshold, level); }
    HRESULT put_GreyThreshold(std::int16_t level) override { return Set(GreyThreshold, level); }
    HRESULT get_GreyThreshold(std::int16_t* level) override { return Answer(GreyThreshold, level); }
    HRESULT put_ColorContrast(std::int16_t percent) override { return Set(ColorContrast, percent); }
    HRESULT get_ColorContrast(std::int16_t* percent) override { return Answer(ColorContrast, percent); }
    HRESULT put_GreyContrast(std::int16_t percent) override { return Set(GreyContrast, percent); }
    HRESULT get_GreyContrast(std::int16_t* percent) override { return Answer(GreyContrast, percent); }
};

// Leaves what lies within black borders, or what is printed.
class Crop final : public Engine<Crop> {
  public:
    static constexpr CLSID id = filter::Crop;
    static constexpr char name[] = "Crop";

    Crop();
    void Process(Page& page) override;
};

// Where the paper lies on a black backing; nothing when none is seen around it.
const std::optional<PaperPlace>& FindPaper(Page& page);
// The pixels become a part of themselves, which may lie turned; the paper moves with them.
void Replace(Page& page, Pixels pixels, const TurnedArea& part);
void Cut(Page& page, const RECT& part);

RECT FindPrint(Page& page);
// Degrees by which the page has turned clockwise; 0 when that can't be told.
double FindSkew(Page& page, SkewDirection direction);
