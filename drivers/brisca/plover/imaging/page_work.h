// What the host does with each page between scanner and application.
//
// Pages come in 8 bits a sample, grey as ink (0 is white) and colour as light, at the size of the scanned window, which
// their tags tell. They leave as the settings want them. The steps and their order stand in stage.cpp, what each does in
// filters.cpp; dots are the work of the maker's libraries (makers/brisca).
#pragma once

#include <memory>
#include <optional>
#include <string>

#include "kit/scan/page_filter.h"
#include "kit/scan/page_image.h"
#include "makers/brisca/ocr_module.h"
#include "makers/brisca/quorlip.h"
#include "platform/system/optional_library.h"

class PloverDriverC;

namespace tag {
inline constexpr int RecognizedAngle = 1841;
inline constexpr int PrintedText = 5072;
}  // namespace tag

// Called on the application's thread before a scan starts; settings are those of the scan from here on.
std::unique_ptr<PageStage> MakePageStage(PloverDriverC& driver);

// What the stage would make of a side with the settings that the scan has now.
PageImage Preview(PloverDriverC& driver, bool isFront, PageImage page);

// Text is made black and white by its surroundings, with a brightness of its own; else as it stands on a pattern.
bool HasTextBrightness(PloverDriverC& driver);

// To find the page, the scanner shows all of its path, with this much of the dark roller around the sheet.
bool FindsPage(PloverDriverC& driver);
inline constexpr int rollerMillimetres = 10;

// ---- For this folder's own files

struct PageTones {
    int brightness, contrast;
    int exposure;  // 128: as the library finds it best
    int textBrightness;
};

// What the scan tells of each page.
struct PageNote {
    bool isFront = true;
    LONG sheet = 0;                    // both its sides have this number
    std::optional<PageTones> tones{};  // in place of the settings, which were others when the scan began
};

// What is wanted of the pages of one side.
struct PageWork : PageTones {
    enum BlackAndWhite { No, ByBrightness, BySurroundings, TextOnPattern, Text };
    static constexpr int automatic = -3;  // brightness

    PageWork(PloverDriverC& driver, int window);

    int dotsPerInch;
    int exposedPercent;  // of width and length, in the middle, that it looks at
    bool keepsTones;
    bool writesTones;  // into the folder for temporary files, for whoever wants to see them
    bool removesDust;
    bool cuts, straightens;
    int margin;                   // dots around the page that is cut out
    int left, top, width, lines;  // what is wanted of a page that isn't
    int cornerLeft, cornerTop;    // of the sheet on the picture, as it comes
    int sheetWidth, sheetLines;
    BlackAndWhite blackAndWhite;
    bool isFront;
    int dropOut, colourEmphasis;  // by the scanner: 1 red, 2 green, 3 blue
    DWORD cleaning;               // filters of BinFilterBlock
    int blankBorder;              // percent on each edge that don't count for it
    int mostPrint;  // that a side may have to be left out as blank, in 1/1000 of its area; -1: none is
    bool recognisesDirection;
    std::optional<OcrPlace> text;  // that is read, on the sheet
};

// Those that the work needs. When one isn't there, the user is told and the scan ends.
struct MakerLibraries {
    MakerLibraries(const PageWork& front, const PageWork& back);
    void CheckQuorlip() const;  // throws what went wrong in its last function, if it can tell
    OptionalLibrary quorlip, slant, text, direction, reading;
};

struct PageInWork {
    const PageWork& work;
    const MakerLibraries& libraries;
    PageImage image;
    PageTones tones = work;  // found or chosen
    bool isBlank = false;
    struct {
        int left, top, width, lines;
    } sheet{work.cornerLeft, work.cornerTop, work.sheetWidth, work.sheetLines};  // on the image
    std::string text{};
    int direction = 0;  // of its text, as the library tells it; 0: unknown

    BriscaImage Describe() const;
};

// Each leaves a page alone whose settings don't ask for it, and what it can't work on: drawn pages that stand in for a
// scanner's come in black and white already. Throws error::OutOfMemory and error::General.
void AdjustTones(PageInWork& page);
void RemoveDust(PageInWork& page);
void CutOutPage(PageInWork& page);
void FindBlank(PageInWork& page);
void MakeBlackAndWhite(PageInWork& page);
void CleanPage(PageInWork& page);
void TurnPage(PageInWork& page);
void ReadText(PageInWork& page);

// A folded sheet, opened: the front to the left of the back.
PageImage JoinSides(PageImage front, PageImage back);
