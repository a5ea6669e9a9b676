// Where a page lies on its backing, for who cuts it out.
//
//     if (const auto page = FindPage(image, dotsPerInch, isDark)) TurnUpright(image, *page, ...);
//
// Each side is the outermost line on which a fair part of the page's outline lies, so a dark picture may reach the edge.
// Dust and the sensor's noise are no page.
#pragma once

#include <array>
#include <optional>
#include <span>

#include "imaging/turn_upright.h"
#include "platform/types.h"

// How much is torn off or folded, in dots along both edges.
struct TornCorner {
    int across = 0, down = 0;
};

struct FoundPage : TurnedArea {
    std::array<TornCorner, 4> corners{};  // upper left, upper right, lower left, lower right
};

constexpr int usualAccuracy = 50;  // places an inch that are looked at

// The backing is what shows along the image's border. `isDark`: the page's bytes are the lower ones. Nothing when no page
// stands out, or when it fills the image.
std::optional<FoundPage> FindPage(const PixelRows& image, int dotsPerInch, bool isDark,
                                  int accuracy = usualAccuracy);

// On a backing that is known, by its level in each column. What is darker counts as much as what is lighter. `isWhite`: as
// paper, so that shadows beside the page can't be told from it.
std::optional<FoundPage> FindPage(const PixelRows& image, int dotsPerInch,
                                  std::span<const std::uint8_t> backing, bool isWhite = false);

// On one that is as white as paper, which shows there only by its tint and by what is printed on it. All of that belongs to
// the page, but print alone doesn't tell where it ends: then there is none. `noise`: by how much the backing may look
// otherwise.
std::optional<FoundPage> FindPageOnWhite(const PixelRows& image, int dotsPerInch,
                                         std::span<const std::uint8_t> backing, int noise);

// Paper seldom ends between two dots: those that are half backing would frame the page with a thin line.
TurnedArea WithoutHalfDots(TurnedArea area, const PixelRows& image);

// The upright rectangle that holds an area, as far as the image goes.
RECT BoundsOf(const TurnedArea& area, const PixelRows& image);

// What a row of an image shows of the page's paper; nothing is an empty part at its end.
struct RowPart {
    int from, end;
};
RowPart PartOfRow(const FoundPage& page, int width, int y);
