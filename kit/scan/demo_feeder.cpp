/*
 * Draws pages in place of a scanner. DevStartWindow takes a sheet from the feeder, SendWindowTags
 * fills page_ from the driver's tags and sets row_ back, and DevReadNext draws the page in pieces
 * until row_ reaches its end. DrawRow packs into samples what LightAt says of each dot. Both rely
 * on page_, so the tags must be sent before data are read.
 */
#include "kit/scan/demo_feeder.h"

#include <algorithm>

#include "kit/settings/standard_settings.h"

bool DemoFeeder::DevPaperReady() {
    // Finding the feeder empty also fills it: this call says no, and the next one finds three
    // sheets.
    if (sheets_ > 0) return true;
    sheets_ = fullFeeder;
    return false;
}

void DemoFeeder::DevStartWindow() {
    const ScanThread& scan = driver_.Scan();
    // Only the window that starts a sheet takes one, so further windows of that sheet leave the
    // count alone.
    if (!scan.IsSheetStart() || scan.IsFlatbed()) return;
    if (!DevPaperReady()) throw error::NoPage;
    --sheets_;
}

// Plain pixels, whatever the scanner itself would send.
void DemoFeeder::SendWindowTags() {
    driver_.PutPageTags();
    const bool isTurned = GetFeedOrientation(driver_) % 2 == 0 && !driver_.GetCapabilities().deviceRotation;
    // At least 1, because LightAt divides by the resolutions and DevReadNext needs a row to draw.
    const auto number = [&](int id) { return std::max(static_cast<int>(driver_.GetTagLong(id, 0, 1)), 1); };
    const auto resolution = [&](int id) {
        return std::max(static_cast<int>(driver_.GetTag(id).GetRat().Whole()), 1);
    };
    page_ = {.width = number(isTurned ? tag::ImageLength : tag::ImageWidth),
             .lines = number(isTurned ? tag::ImageWidth : tag::ImageLength),
             .dotsPerInch = resolution(isTurned ? tag::YResolution : tag::XResolution),
             .linesPerInch = resolution(isTurned ? tag::XResolution : tag::YResolution),
             .bits = number(tag::BitsPerSample),
             .samples = number(tag::SamplesPerPixel)};
    driver_.OnDemoPage(page_.width, page_.lines);
    page_.isInk = page_.samples == 1;
    row_ = 0;
    const std::pair<int, LONG> plain[] = {{tag::Compression, 1},
                                          {tag::PlanarConfiguration, 1},
                                          {tag::LineAlignment, 1},
                                          {tag::FillOrder, 1},
                                          {tag::PhotometricInterpretation, page_.isInk ? 0 : 2}};
    for (const auto& [id, value] : plain) driver_.PutTag(id, value);
}

void DemoFeeder::DevReadNext(SDKMsgPtr& data) {
    constexpr int rowsAtOnce = 64;
    const auto line =
        (static_cast<std::size_t>(page_.width) * static_cast<std::size_t>(page_.samples * page_.bits) + 7) /
        8;
    // A page of 150 lines comes as 64, 64 and 22.
    const int rows = std::min(rowsAtOnce, page_.lines - row_);
    auto piece = std::make_unique<SDKMsgDataC>(line * static_cast<std::size_t>(rows));
    for (int y = 0; y < rows; ++y)
        DrawRow(row_++, piece->Data().subspan(line * static_cast<std::size_t>(y), line));
    // Must be set before the throw, since the last piece comes together with EndOfData.
    data = std::move(piece);
    if (row_ == page_.lines) throw error::EndOfData;
}

void DemoFeeder::DrawRow(int y, std::span<std::uint8_t> row) const {
    std::ranges::fill(row, 0);
    std::size_t bit = 0;
    const auto bits = static_cast<std::size_t>(page_.bits);
    for (int x = 0; x < page_.width; ++x) {
        const Light light = LightAt(x, y);
        for (int colour = 0; colour < page_.samples; ++colour, bit += bits) {
            const int level = page_.samples == 1
                                  ? (light.colours[0] + 2 * light.colours[1] + light.colours[2]) / 4
                                  : light.colours[std::min(colour, 2)];
            const int sample = page_.isInk ? 255 - level : level;
            // With 16 bits both bytes get the value, so 0x8B becomes 0x8B8B. Smaller samples keep
            // its upper bits and are or-ed into the row, which is why it is zeroed first: with 4
            // bits, 0x8B adds 0x80 in the first half of a byte and 0x08 in the second.
            if (bits >= 8)
                std::fill_n(&row[bit / 8], bits / 8, static_cast<std::uint8_t>(sample));
            else
                row[bit / 8] |= static_cast<std::uint8_t>(sample >> (8 - bits) << (8 - bits - bit % 8));
        }
    }
}

// A letter: a coloured bar with as many squares as sheets are through, and below it words that nobody can read. The
// back has no bar.
DemoFeeder::Light DemoFeeder::LightAt(int x, int y) const {
    constexpr Light paper{{255, 255, 255}}, ink{{110, 115, 125}}, bar{{0, 90, 170}};
    constexpr int margin = 75, barHeight = 50, square = 25;  // 1/100 inch, as all that follows
    // A page of 1.5 inches or less either way has nothing within the margins and stays white.
    const int width = page_.width * 100 / page_.dotsPerInch - 2 * margin;
    const int height = page_.lines * 100 / page_.linesPerInch - 2 * margin;
    const int left = x * 100 / page_.dotsPerInch - margin, top = y * 100 / page_.linesPerInch - margin;
    if (left < 0 || left >= width || top < 0 || top >= height) return paper;
    if (top < barHeight) {
        if (!driver_.Scan().IsFrontSide()) return paper;
        // Places are 25 wide, and every second one can hold a square: left 75 is place 3, so
        // number is 1. DevStartWindow has already taken the sheet, so the first one shows 3 - 2 =
        // 1 square.
        const int number = left / square / 2;
        const bool isSquare =
            left / square % 2 == 1 && number < fullFeeder - sheets_ && std::abs(2 * top - barHeight) < square;
        return isSquare ? paper : bar;
    }
    constexpr int lineHeight = 16, letterHeight = 7, linesOfParagraph = 7, wordWidth = 45;
    // Place 0 is the empty line before a paragraph, and place 7 its last line, which ends after
    // two fifths of the width.
    const int line = (top - barHeight) / lineHeight, place = line % (linesOfParagraph + 1);
    const bool isBetweenLines = place == 0 || (top - barHeight) % lineHeight >= letterHeight;
    const bool isBehindParagraph = place == linesOfParagraph && left > width * 2 / 5;
    const int gap = 5 + left / wordWidth * 7 % 5 + line * 3 % 4;
    return isBetweenLines || isBehindParagraph || left % wordWidth >= wordWidth - gap ? paper : ink;
}
