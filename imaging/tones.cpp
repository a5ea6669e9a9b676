/*
 * Replaces levels by looking them up in tables, one for all bytes or one for each of a pixel's
 * three, with ForRowBands splitting the rows.
 */
#include "imaging/tones.h"

#include "imaging/row_bands.h"

void MapTones(const WritableRows& rows, const ToneTable& tones) {
    ForRowBands(rows.lines, rows.rowBytes, [&](int first, int end) {
        for (std::uint8_t *byte = rows.Row(first), *last = rows.Row(end); byte != last; ++byte)
            *byte = tones[*byte];
    });
}

void MapTones(const WritableRows& rows, const ToneTable& first, const ToneTable& second,
              const ToneTable& third) {
    ForRowBands(rows.lines, rows.rowBytes, [&](int from, int end) {
        for (int y = from; y < end; ++y) {
            std::uint8_t* const row = rows.Row(y);
            // Stops after the row's last pixel, so here the padding keeps its bytes.
            for (std::uint8_t *pixel = row, *last = row + 3 * rows.width; pixel != last; pixel += 3) {
                pixel[0] = first[pixel[0]];
                pixel[1] = second[pixel[1]];
                pixel[2] = third[pixel[2]];
            }
        }
    });
}
