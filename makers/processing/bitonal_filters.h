// Filters for pages in black and white; others pass as they are.
#pragma once

#include "makers/processing/engine.h"

class InvertImage final : public Engine<InvertImage> {
  public:
    static constexpr CLSID id{"22FACBB9-A2C3-47DB-BC12-9882B0D0A09B"};
    static constexpr char name[] = "InvertImage";
    void Process(Page& page) override;
};

// Lines become thicker ...
class Dilation final : public Engine<Dilation> {
  public:
    static constexpr CLSID id{"7FDA70BB-8851-4242-9145-6D03871199F7"};
    static constexpr char name[] = "Dilation";
    Dilation();
    void Process(Page& page) override;
};

// ... or thinner.
class Erosion final : public Engine<Erosion> {
  public:
    static constexpr CLSID id{"44B437EC-5E76-4D8D-8525-19694047BCBD"};
    static constexpr char name[] = "Erosion";
    Erosion();
    void Process(Page& page) override;
};

// Black specks disappear ...
class NoiseRemoval final : public Engine<NoiseRemoval> {
  public:
    static constexpr CLSID id{"94B0B6A1-7139-4465-BF38-CF524890FD38"};
    static constexpr char name[] = "NoiseRemoval";
    NoiseRemoval();
    void Process(Page& page) override;
};

// ... and so does what reaches in from the edges.
class BorderRemoval final : public Engine<BorderRemoval> {
  public:
    static constexpr CLSID id{"683CD6A8-1E1D-43D0-8F3C-2B84D61DB4EB"};
    static constexpr char name[] = "BorderRemoval";
    void Process(Page& page) override;
};
