/*
 * Cuts rows into 1 to 32 bands by their bytes and hands them to ShareWork. Each band keeps its
 * exception in its own slot; once ShareWork returns, the lowest band's is thrown again.
 */
#include "imaging/row_bands.h"

#include <algorithm>
#include <exception>
#include <vector>

#include "platform/system/share_work.h"

// Less isn't worth sharing. There may be more bands than cores: who is done early takes another one.
static constexpr std::size_t bytesPerBand = 1 << 19;

void ForRowBands(int rows, std::size_t bytesPerRow, const std::function<void(int first, int end)>& work,
                 int step) {
    if (rows <= 0) return;
    constexpr std::size_t mostBands = 32;
    const std::size_t bands = std::clamp<std::size_t>(rows * bytesPerRow / bytesPerBand, 1, mostBands);
    // Of 3000 rows in 5 bands, band 1 begins at 600, or at 592 with a step of 16. A large step can
    // leave bands empty, which `run` skips.
    const auto begin = [&](std::size_t band) {
        return band == bands ? rows : static_cast<int>(rows * band / bands / step * step);
    };

    std::vector<std::exception_ptr> errors(bands);
    const auto run = [&](std::size_t band) {
        try {
            if (begin(band) < begin(band + 1)) work(begin(band), begin(band + 1));
        } catch (...) {
            errors[band] = std::current_exception();
        }
    };

    ShareWork(bands, run);
    for (const std::exception_ptr& error : errors) {
        if (error) std::rethrow_exception(error);
    }
}
