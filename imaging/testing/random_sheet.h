// Sheets as they lie on a scanner, drawn at random, for whoever looks for pages: what nobody has thought of shows here. Each
// can be told from its backing along a quarter of every edge.
//
//     const RandomSheet sheet = DrawRandomSheet(SheetKind::Card, seed, 200, 5);
//     const auto found = ScannedSheet(sheet.Rows(), sheet.dotsPerInch).Paper();
//     const bool isRight = found && sheet.Miss(*found) < millimetre;
#pragma once

#include <algorithm>
#include <array>
#include <cmath>
#include <functional>
#include <numbers>
#include <random>
#include <vector>

#include "imaging/turn_upright.h"

// Draws sheets whose true place is known, so that the answer of a search can be measured against
// it. The constructor of SheetDrawer picks backing, paper, size and content until all four edges
// stand out, and Draw then picks angle and margins and works out every pixel by asking which point
// of the unturned sheet lies there. Both take their numbers from one generator, so a draw that is
// added, dropped or moved changes what a seed gives from there on. Miss compares a found area with
// the place that Draw noted.
enum class SheetKind { Letter, Card, CardWithDarkBlock, Photograph, DarkSheet };

// How it lies under the scanner's light.
struct SheetLight {
    double soft = 0;  // inches that its edges take from paper to backing: it stands off the glass
    double beside =
        0;  // levels by which the backing is lighter or darker at its right edge; fades out within 1/4 inch
};

struct RandomSheet {
    int dotsPerInch = 200;
    int backing = 0;  // its level, which is 0 to 60, or 190 to 250
    int width = 0, lines = 0, bits = 8;
    std::vector<std::uint8_t> pixels{};
    TurnedArea place{};

    // The rows have no padding and point into `pixels`, so the sheet must outlive them.
    PixelRows Rows() const {
        return {pixels.data(), static_cast<std::size_t>(width * bits / 8), width, lines, bits};
    }

    // How far the farthest corner is off, in inches.
    double Miss(const TurnedArea& found) const {
        const auto corner = [](const TurnedArea& area, int i) {
            // Turns the corner's offset from the middle by the area's angle, clockwise as y points
            // down. An area of 100 by 50 without an angle has its corner 0 at 50 to the left of
            // the middle and 25 above it.
            const double angle = area.angle * std::numbers::pi / 180;
            const double x = (i % 2 - 0.5) * area.width, y = (i / 2 - 0.5) * area.lines;
            return std::pair(area.middleX + x * std::cos(angle) - y * std::sin(angle),
                             area.middleY + x * std::sin(angle) + y * std::cos(angle));
        };
        double farthest = 0;
        for (int i = 0; i < 4; ++i) {
            const auto [x, y] = corner(found, i);
            // Corners are compared by number, so the right rectangle found upside down counts as a
            // miss.
            const auto [trueX, trueY] = corner(place, i);
            farthest = std::max(farthest, std::hypot(x - trueX, y - trueY));
        }
        return farthest / dotsPerInch;
    }
};

class SheetDrawer {
  public:
    SheetDrawer(SheetKind kind, unsigned seed) : random_(seed) {
        // Each try goes on with the same generator, so it differs from the one before.
        do Choose(kind);
        while (!ShowsItsEdges());
    }

    RandomSheet Draw(int dotsPerInch, int noise, const SheetLight& light) {
        RandomSheet sheet{
            .dotsPerInch = dotsPerInch, .backing = static_cast<int>(backing_), .bits = One({8, 8, 24})};
        // The size of the angle runs from 0.1 to 10 degrees, evenly by its logarithm: a draw of
        // 0.5 gives 0.1 * 10 = 1 degree, so half of the sheets are turned by less than that.
        const double angle = One({-1, 1}) * 0.1 * std::pow(100, Between(0, 1)),
                     turn = angle * std::numbers::pi / 180;
        const double cosine = std::cos(turn), sine = std::sin(turn);
        const double wide = width_ * cosine + height_ * std::abs(sine),
                     high = height_ * cosine + width_ * std::abs(sine);
        // These margins surround the bounding box of the turned sheet, so the whole sheet is in
        // the picture.
        const double left = Between(0.1, 1.5), right = Between(0.1, 2.5), above = Between(0.1, 1),
                     below = Between(0.1, 1);
        const double middleX = left + wide / 2, middleY = above + high / 2;
        const int dots = dotsPerInch, samples = sheet.bits / 8;
        sheet.width = static_cast<int>((left + wide + right) * dots);
        sheet.lines = static_cast<int>((above + high + below) * dots);
        // Positions in `place` count from the middle of the first pixel, while inches count from
        // its outer edge, hence the half pixel.
        sheet.place = {middleX * dots - 0.5, middleY * dots - 0.5,
                       static_cast<int>(std::lround(width_ * dots)),
                       static_cast<int>(std::lround(height_ * dots)), angle};

        // Dust on the glass is seen as a line beside the paper.
        std::vector<double> dust(static_cast<std::size_t>(sheet.width));
        // Three of five sheets have no dust, one has a single line and one has three.
        for (int i = One({0, 0, 0, 1, 3}); i > 0; --i) {
            const double at = One({0, 1}) ? Between(0, left) : left + wide + Between(0, right);
            // Dust is at least 60, so 0 can mean that a column has none.
            dust[static_cast<std::size_t>(std::min(at * dots, sheet.width - 1.0))] = Between(60, 200);
        }
        // A table of 16384 noises is drawn once, as a draw for every sample would be slow. The top
        // 14 bits of `next` pick from it, which can't leave the table.
        std::array<float, 1 << 14> noises;
        std::normal_distribution<float> normal(0, static_cast<float>(noise));
        std::ranges::generate(noises, [&] { return normal(random_); });
        std::uint32_t next = 1;
        sheet.pixels.reserve(static_cast<std::size_t>(sheet.width * samples) *
                             static_cast<std::size_t>(sheet.lines));
        for (int row = 0; row < sheet.lines; ++row) {
            for (int column = 0; column < sheet.width; ++column) {
                const double toRight = (column + 0.5) / dots - middleX, down = (row + 0.5) / dots - middleY;
                // Turns the pixel's middle back by the angle, which gives inches from the sheet's
                // own top left corner.
                const double x = toRight * cosine + down * sine + width_ / 2,
                             y = down * cosine - toRight * sine + height_ / 2;
                const auto covered = [&](double place, double size) {
                    // The share rises evenly from 0 to 1 around the edge and is a half on it. At
                    // 200 dots with a sharp edge the rise takes 0.005 inch, so a point 0.001 inch
                    // inside gets 0.2 + 0.5 = 0.7.
                    return std::clamp(std::min(place, size - place) / std::max(light.soft, 1.0 / dots) + 0.5,
                                      0.0, 1.0);
                };
                const double share = covered(x, width_) * covered(y, height_);
                double level = backing_ + uneven_ * column / sheet.width;
                // Only the strip to the right of the sheet changes. With `beside` at 40, a point
                // 0.1 inch out gets 0.6 of it, or 24 levels.
                if (x > width_ && y > 0 && y < height_)
                    level = std::max(level + light.beside * std::max(1 - 4 * (x - width_), 0.0), 0.0);
                // Dust replaces the backing's level, but only where no part of the sheet covers
                // it.
                if (share > 0)
                    level += (LevelAt(x, y) - level) * share;
                else
                    level = dust[static_cast<std::size_t>(column)] > 0
                                ? dust[static_cast<std::size_t>(column)]
                                : level;
                // Each of a colour pixel's three bytes gets a noise of its own.
                for (int i = 0; i < samples; ++i) {
                    next = next * 1664525 + 1013904223;
                    const double seen = std::round(level + double{noises[next >> 18]});
                    sheet.pixels.push_back(static_cast<std::uint8_t>(std::clamp(seen, 0.0, 255.0)));
                }
            }
        }
        return sheet;
    }

  private:
    struct Block {
        double left, top, right, bottom;
    };
    struct Wave {
        double across, down, phase, height;
    };

    double Between(double from, double to) { return std::uniform_real_distribution(from, to)(random_); }
    // A value that is listed twice is twice as likely.
    int One(std::initializer_list<int> values) {
        return values.begin()[std::uniform_int_distribution<std::size_t>(0, values.size() - 1)(random_)];
    }

    void Choose(SheetKind kind) {
        backing_ = One({0, 0, 0, 0, 1}) ? Between(190, 250) : Between(4, 60);
        // Choose may run several times, so what an earlier try left must go. A block of zeros
        // covers no point, because its right and bottom edges don't belong to it.
        block_ = {};
        uneven_ = Between(-10, 10);
        paper_ = Between(200, 250);
        hasText_ = kind != SheetKind::Photograph;
        waves_.clear();
        const auto measure = [&](double width, double height, double from, double to) {
            // Half of the sheets have the usual size. For the others both sides are drawn apart,
            // so they may be upright, lying or nearly square.
            const bool isUsual = One({0, 1});
            width_ = isUsual ? width : Between(from, to);
            height_ = isUsual ? height : Between(from, to);
        };
        switch (kind) {
            case SheetKind::Letter: measure(8.27, 11.69, 4, 9); break;
            case SheetKind::Card: measure(3.37, 2.13, 2, 5); break;
            case SheetKind::CardWithDarkBlock:
                measure(3.37, 2.13, 2, 5);
                // Comes after measure, as the block is a share of the sheet's sides.
                AddBlock();
                break;
            case SheetKind::Photograph:
                measure(6, 4, 3, 7);
                // The waves come on top of this and may bring an edge close to the backing.
                // ShowsItsEdges sorts such sheets out.
                paper_ = Between(20, 200);
                for (int i = 0; i < 5; ++i)
                    waves_.push_back({Between(-2, 2), Between(-2, 2), Between(0, 6), Between(5, 45)});
                break;
            case SheetKind::DarkSheet: measure(8.27, 11.69, 3, 8); paper_ = Between(90, 150);
        }
    }

    // It lies along 40 to 75 % of an edge.
    void AddBlock() {
        const double share = Between(0.4, 0.75), from = Between(0, 1 - share), depth = Between(0.2, 0.45);
        const bool isLevel = One({0, 1}), isFar = One({0, 1});
        // The block touches the near or the far edge: a depth of 0.3 covers 0 to 0.3 of that side
        // or 0.7 to 1.
        const double start = isFar ? 1 - depth : 0, end = isFar ? 1 : depth;
        darkness_ = Between(0, 70);
        block_ = isLevel ? Block{from * width_, start * height_, (from + share) * width_, end * height_}
                         : Block{start * width_, from * height_, end * width_, (from + share) * height_};
    }

    double LevelAt(double x, double y) const {
        constexpr double margin = 0.4, line = 0.2;
        // The block comes first, so text never shows on it.
        if (x >= block_.left && x < block_.right && y >= block_.top && y < block_.bottom) return darkness_;
        // Ink fills the upper half of each line of 0.2 inch. The term with x * 7 makes words,
        // shifted from line to line, and the one with x * 31 breaks them into letters. Text keeps
        // 0.4 inch from the edges, so it plays no part where ShowsItsEdges looks.
        const bool isText =
            hasText_ && std::min({x, y, width_ - x, height_ - y}) > margin && std::fmod(y, line) < line / 2 &&
            std::fmod(x * 7 + std::floor(y / line) * 3.7, 1.0) > 0.45 && std::fmod(x * 31, 2.0) > 0.8;
        if (isText) return 40;
        double level = paper_;
        for (const Wave& wave : waves_)
            level += wave.height * std::sin(wave.across * x + wave.down * y + wave.phase);
        return std::clamp(level, 2.0, 253.0);
    }

    // Looks at 40 places just inside each edge and wants 10 of them to stand out. It compares with
    // backing_ alone, without the slope, noise and dust that Draw adds.
    bool ShowsItsEdges() const {
        constexpr int places = 40;
        constexpr double seen = 18, inside = 0.02;
        const auto shows = [&](const std::function<double(double)>& levelAt) {
            int count = 0;
            for (int i = 0; i < places; ++i) {
                const double above = levelAt((i + 0.5) / places) - backing_;
                // On a dark backing only lighter paper counts: over 30, level 49 does and 48
                // doesn't. On a light backing a difference either way will do.
                count += (backing_ > 100 ? std::abs(above) : above) > seen;
            }
            return count >= places / 4;
        };
        return shows([&](double at) { return LevelAt(inside, at * height_); }) &&
               shows([&](double at) { return LevelAt(width_ - inside, at * height_); }) &&
               shows([&](double at) { return LevelAt(at * width_, inside); }) &&
               shows([&](double at) { return LevelAt(at * width_, height_ - inside); });
    }

    std::mt19937 random_;
    double width_ = 0, height_ = 0, paper_ = 0, backing_ = 0, uneven_ = 0, darkness_ = 0;
    bool hasText_ = false;
    Block block_{};
    std::vector<Wave> waves_;
};

// `noise`: the sensor's, as a standard deviation.
inline RandomSheet DrawRandomSheet(SheetKind kind, int seed, int dotsPerInch, int noise,
                                   const SheetLight& light = {}) {
    return SheetDrawer(kind, static_cast<unsigned>(seed)).Draw(dotsPerInch, noise, light);
}
