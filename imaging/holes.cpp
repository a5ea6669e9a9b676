// A hole crosses some of the rows that are looked at. From there its middle is found, and then whether it's a disc.
#include "imaging/holes.h"

#include <algorithm>
#include <cstdlib>

#include "imaging/bits.h"

namespace {

// The box around a black spot; width and height are plain differences, since right and bottom lie
// outside.
struct Disc {
    int left, top, right, bottom;  // the last two are the first ones outside

    int Width() const { return right - left; }
    int Height() const { return bottom - top; }
};

// Looks for runs of black that could cross a hole, measures the spot around each and clears it
// when it passes as a hole. At 300 dots per inch a hole is 53 to 106 dots wide and at most 236
// from an edge.
class HoleSearch {
  public:
    HoleSearch(const WritableRows& page, int dotsPerInch)
        : page_(page),
          smallest_(ToDots(4.5, dotsPerInch)),
          largest_(ToDots(9, dotsPerInch)),
          nearEdge_(ToDots(20, dotsPerInch)) {}

    void Remove() {
        // Rows half the smallest hole apart can't miss one: some row passes within a quarter of
        // its width from the middle, where the run is still about 0.87 of the width. The 1 keeps
        // the loop moving at very low resolutions.
        for (int y = 0; y < page_.lines; y += std::max(smallest_ / 2, 1)) {
            ForEachRun(page_.Row(y), page_.width, true, [&](int from, int end) {
                if (end - from < smallest_ / 2 || end - from > largest_) return;
                const Disc disc = Outline((from + end) / 2, y);
                if (IsHole(disc)) Clear(disc);
            });
        }
    }

  private:
    static int ToDots(double millimetres, int dotsPerInch) {
        return static_cast<int>(millimetres * dotsPerInch / 25.4);
    }

    // Of what is black around this point, measured through its middle.
    Disc Outline(int x, int y) const {
        // The middle of a run lies above or below a disc's centre, so going up and down from there
        // gives the full height.
        Disc disc{x, y, x + 1, y + 1};
        while (disc.top > 0 && y - disc.top <= largest_ && IsBlack(page_.Row(disc.top - 1), x)) --disc.top;
        while (disc.bottom < page_.lines && disc.bottom - y <= largest_ && IsBlack(page_.Row(disc.bottom), x))
            ++disc.bottom;
        // Halfway between top and bottom the disc is widest, whichever row the search came from.
        // Point x is black there too, as the column has just been followed through it.
        const BYTE* middle = page_.Row((disc.top + disc.bottom) / 2);
        while (disc.left > 0 && x - disc.left <= largest_ && IsBlack(middle, disc.left - 1)) --disc.left;
        while (disc.right < page_.width && disc.right - x <= largest_ && IsBlack(middle, disc.right))
            ++disc.right;
        return disc;
    }

    bool IsHole(const Disc& disc) const {
        const auto [shorter, longer] = std::minmax({disc.Width(), disc.Height()});
        // Scans may stretch a disc a little: 60 x 72 passes, as 12 isn't more than 72 / 6, but 59
        // x 72 doesn't.
        if (shorter < smallest_ || longer > largest_ || longer - shorter > longer / 6) return false;
        const int toSide = std::min(disc.left, page_.width - disc.right);
        const int toEnd = std::min(disc.top, page_.lines - disc.bottom);
        // The nearest of the four edges decides.
        if (std::min(toSide, toEnd) > nearEdge_) return false;

        int black = 0;
        for (int y = disc.top; y < disc.bottom; ++y) black += CountBlack(page_.Row(y), disc.left, disc.right);
        const double share = static_cast<double>(black) / (disc.Width() * disc.Height());
        // A full square would have 1 and one standing on its corner 0.5, so both fall out.
        return share > 0.7 && share < 0.87 && StandsAlone(disc);  // a disc has 0.785 of its box
    }

    // Nearly nothing black goes on behind its outline.
    bool StandsAlone(const Disc& disc) const {
        constexpr int gap = 2;
        const int left = std::max(disc.left - gap, 0), right = std::min(disc.right + gap, page_.width);
        const int top = std::max(disc.top - gap, 0), bottom = std::min(disc.bottom + gap, page_.lines);
        // Counts a frame one dot thick around the box. Letters or lines that touch the spot cross
        // it: with a width of 60, 15 black dots are too many.
        int black = CountBlack(page_.Row(top), left, right) + CountBlack(page_.Row(bottom - 1), left, right);
        for (int y = top; y < bottom; ++y)
            black += IsBlack(page_.Row(y), left) + IsBlack(page_.Row(y), right - 1);
        return black < disc.Width() / 4;
    }

    void Clear(const Disc& disc) const {
        // One dot more on each side, for ragged edges that stick out of the measured box.
        const int left = std::max(disc.left - 1, 0), right = std::min(disc.right + 1, page_.width);
        for (int y = std::max(disc.top - 1, 0); y < std::min(disc.bottom + 1, page_.lines); ++y)
            FillPixels(page_.Row(y), left, right, false);
    }

    const WritableRows& page_;
    const int smallest_, largest_, nearEdge_;  // dots
};

}  // namespace

void RemoveHoles(const WritableRows& page, int dotsPerInch) {
    HoleSearch(page, dotsPerInch).Remove();
}
