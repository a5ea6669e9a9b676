// Pages of scanners that send raw pictures: Drumlin makes the images of them that the settings ask for. A side's picture comes
// with its first window. The image for its second one is made with it, and waits until that window's page comes, which
// has no data of its own.
//
//     void FulmarDriverC::SendWindowTags() {
//         SDKDriverBaseC::SendWindowTags();
//         PutTag(tag::ImageWidth, 2630);  // ... and whatever else the raw picture is like
//         PutTag(tag::Compression, RawPicture::untouched);
//         PutNote(RawPicture{.window = CurrentWindow(), .resolution = 300});
//     }
#pragma once

#include <array>
#include <map>
#include <memory>

#include "drivers/ostrel/driver.h"
#include "drivers/ostrel/imaging/host_library.h"
#include "drivers/ostrel/jpeg_tables.h"
#include "kit/scan/whole_page_stage.h"

// What the scan tells of each window's page; without it a page passes as it is.
struct RawPicture {
    int window;  // 1, 2, -1 or -2; the rest is of the side's first one, which brings the picture
    int resolution = 0;
    LONG left = 0, top = 0;   // dots: where a page of the chosen size begins
    bool isSwitched = false;  // by a patch sheet: the side to its other window

    static constexpr LONG untouched = 50001;  // a compression: nobody repairs the picture on its way here
};

// What the sensor sees of each side before the first sheet comes. The driver keeps them while it scans.
struct ControlLines {
    std::vector<std::uint8_t> data;
    HipPicture rows;  // without data: there are none
};
using BothControlLines = std::array<ControlLines, 2>;  // front, back

// What raw pictures must have for all that is wanted of them: how far down, in 1/1200 inch, and whether some of the way
// around the documents, because they are cut out.
int GetLowestEdge(OstrelDriverC& driver);
bool CutsDocuments(OstrelDriverC& driver);
// Of a side's pictures one that shows an area of the page, if there is one: the page of the other is the scanner's whole way.
int GetPictureOfPage(OstrelDriverC& driver, int window);

// Makes pages of what the scanner sends, and tells how large they are in the end.
void AddHostImages(PageStages& stages, OstrelDriverC& driver, CHostIP& library,
                   const BothControlLines& controlLines);

class HostImages final : public WholePageStage {
  public:
    HostImages(OstrelDriverC& driver, CHostIP& library, const BothControlLines& controlLines);

  private:
    // What a window's settings ask for: an image in black and white, or one in grey or colour.
    struct Wish {
        HipLevels levels;
        HipBlackAndWhite bits;
        std::array<BYTE, 128> jpegTables{};
        const char* jpegQuality = "";
        int blankUpTo = 0;  // ink in 1/1000; 0: blank pages come, too

        bool IsBitonal() const { return bits.format != HipNothing; }
    };
    struct Side {
        std::vector<std::uint8_t> tones;
        HipCameraRecord camera;
    };
    struct Made {
        PageImage image;
        LONG compression = 0, photometric = 0, skew = 0, resolution = 0;
        LONG ink = 0;  // in 1/1000
        bool isBlank = false;
    };
    struct Buffers {
        std::unique_ptr<SDKMsgDataC> levels, bits;
    };

    static Wish ReadWish(OstrelDriverC& driver, int window);
    static void ReadBitonal(OstrelDriverC& driver, HipBlackAndWhite& bits);
    static Side ReadSide(OstrelDriverC& driver, int window);

    void Process(WholePage page) override;
    void OnScanEnd() override;

    void Begin();
    void MakeImages(WholePage& page, const RawPicture& raw);
    void AskFor(const Wish& wish, HipPage& side) const;
    Buffers Run(HipPage& page) const;
    static Made TakeOver(const Wish& wish, const HipPage& side, Buffers& buffers);

    CHostIP& library_;
    const BothControlLines& controlLines_;
    const bool reportsInk_;
    const std::vector<int> windows_;  // that are scanned
    std::map<int, Wish> wishes_;      // by window
    std::array<Side, 2> sides_;       // front, back
    std::map<int, Made> made_;        // by window, until its page comes
    bool hasBegun_ = false;
};
