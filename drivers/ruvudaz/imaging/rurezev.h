// Black and white pages that the host makes of grey ones, as "DTCSelection" and the settings around it say.
//
// How it is to be done comes with each page, as a note.
#pragma once

#include <array>

#include "drivers/ruvudaz/imaging/page_stage.h"
#include "makers/tarvick/tarvick.h"

class RureZevParameters {
  public:
    enum Parameter {
        Mode,
        Brightness,
        Contrast,
        Smoothing,
        Patch,
        Filter,
        Halftone,
        Emphasis,
        Gradation,
        Tracking,
        Outline,
        ImageType,
        Count
    };

    LONG operator[](Parameter parameter) const { return values_[parameter]; }
    void Set(Parameter parameter, LONG value) { values_[parameter] = value; }

    // The words that the library knows them by.
    DWORD FilterWord() const;
    DWORD ModeWord() const;
    DWORD OptionsWord() const;

  private:
    std::array<LONG, Count> values_{};
};

class RureZevStage final : public RuvudazPageStage {
  public:
    // The libraries stay loaded while the stage runs.
    RureZevStage(const ImageLibraries& libraries, DWORD kind, const RureZevParameters& parameters)
        : libraries_(libraries), kind_(kind), parameters_(parameters) {}

  private:
    void Process(WholePage page) override;

    PageImage MakeBlackAndWhite(const PageImage& grey) const;
    const OptionalLibrary& Library() const;
    void ProcessBand(const PageImage& grey, int first, int lines, const PageImage& result) const;

    const ImageLibraries& libraries_;
    const DWORD kind_;
    RureZevParameters parameters_;  // of the last page that had some
};
