// The raw picture of a side: the light in it, and where the document lies.
#pragma once

#include <list>
#include <memory>
#include <optional>
#include <utility>

#include "makers/ostrel/document.h"
#include "platform/system/page_memory.h"

using PageBuffer = std::shared_ptr<std::uint8_t[]>;

// Rows of a picture, or of what has been made of them.
struct Part {
    PixelRows rows{};
    PageBuffer own;  // none: they lie elsewhere
};

class Picture {
  public:
    explicit Picture(const HipPage& page);

    const PixelRows& Rows() const { return rows_; }  // of 1, 8 or 24 bits a dot
    // A byte a dot: 0 is white, 255 black. Made at the first call, which must be over before others read it.
    const PixelRows& Ink(const HipDropOut& dropOut);

    void FindDocument();
    LONG Skew() const;  // 1/100 degree

    // What belongs to an image. Its size is that of the image's dots, which may be others than the picture's.
    struct Piece {
        TurnedArea area;
        int width, lines;
    };
    Piece PieceFor(const HipImage& image) const;
    // Where the document lies on such a piece, without dots that are half backing.
    std::optional<PaperPlace> DocumentOn(const Piece& piece) const;

  private:
    bool StaysBlackAndWhite() const;
    void Widen();
    TurnedArea AreaFor(const HipImage& image) const;

    const HipPage& page_;
    PixelRows rows_;
    PageBuffer converted_;
    std::list<std::pair<HipDropOut, Part>> ink_;
    std::optional<PaperPlace> document_;
    double skew_ = 0;
};

// The piece of these rows, upright, in `target`. Without a target it stays where it is if it can.
Part CutOut(const PixelRows& rows, const Picture::Piece& piece, Paper paper, BYTE* target = nullptr,
            TurnedBytes bytes = TurnedBytes::BlendedOfFour);
