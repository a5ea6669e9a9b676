// What the host does with each page between scanner and application.
//
// Pages come as the scanner gives them: in black and white, or in 8 bits a sample where the host has work to do, grey as ink
// (0 is white) and colour as light. The steps and their order stand in stage.cpp; dots are the work of the maker's libraries
// (makers/brisca). Where one is missing, pages go on without its step.
#pragma once

#include <array>
#include <memory>

#include "drivers/brisca/page_cut.h"
#include "drivers/brisca/page_tests.h"
#include "kit/scan/page_filter.h"

class CurlewDriverC;

struct PageTones {
    static constexpr int normal = 128;  // of 1 to 255
    int brightness = normal, contrast = normal;
};

// What the scan tells of each side, and of the sheet once it has passed.
struct SideNote {
    bool isFront = true;
    int surplusLines = 0;  // at the end, where the other side's camera saw more
    int sliceLevel = 128;  // light below which a dot is black
    PageTones tones{};
};
struct MeasuredSheet {
    int left = 0, width = 0;  // dots on the scan; 0: it wasn't measured
};

struct PageWork {
    enum BlackAndWhite { No, ByLevel, ByDiffusion, Text };

    explicit PageWork(CurlewDriverC& driver);

    int dotsPerInch;
    bool cutsOut;
    std::array<brisca::PageCut, 2> cuts;  // front, back
    int mostPrint;  // that a side may have to be left out as blank, in 1/1000 of it; -1: none is
    int printLevel;
    std::string patchCodes;  // letters of those that part jobs
    brisca::PatchDirection patchDirection;
    int patchLevel;
    bool simulatesPatch;  // each sheet begins a job, as if one lay before it
    bool savesUnread;     // those without one are kept as pictures, for whoever wants to know why
    bool keepsPatchSheets;
    BlackAndWhite blackAndWhite;  // of grey; No: pages stay as they come
    int brightness;
    bool cropsToContent;
    bool inverts;

    bool HasSteps() const;  // else pages go on as they came
};

// Sheets with a patch code. Without scan-ahead each page is a scan of its own, so the driver remembers them.
struct PatchSheets {
    enum NewJob : LONG { NoJob, Begins, BehindDelivered };  // as applications are told

    bool isAtHand = false;
    NewJob newJob = NoJob;  // with the next page that isn't one
    DWORD lastJob = 0;      // when that was found out
};

struct MakerLibraries {
    explicit MakerLibraries(const PageWork& work);
    OptionalLibrary pages, slant, levels, text;
};

struct PageInWork {
    const PageWork& work;
    const MakerLibraries& libraries;
    SideNote side;
    PageImage image;
    MeasuredSheet sheet{};
    int besideSheet = 0, aboveSheet = 0;  // dots of the roller that are left around it
};

// Called on the application's thread before a scan starts; settings are those of the scan from here on.
std::unique_ptr<PageStage> MakePageStage(CurlewDriverC& driver, PatchSheets& patchSheets);

// What the stage would make of a side with the settings that the scan has now.
PageImage Preview(CurlewDriverC& driver, bool isFront, PageImage page);

// ---- For this folder's own files

// Each leaves a page alone whose settings don't ask for it, and what it can't work on: drawn pages that stand in for a
// scanner's come in black and white already. Throw error::OutOfMemory and error::General.
void CutOutPage(PageInWork& page);
void AdjustTones(PageInWork& page);
bool IsBlank(const PageInWork& page);
bool PartsJobs(const PageInWork& page);
void MakeBlackAndWhite(PageInWork& page);
void CropToContent(PageInWork& page);
void Invert(PageInWork& page);
