#include "imaging/row_bands.h"

#include <algorithm>
#include <exception>
#include <system_error>
#include <thread>
#include <vector>

// Less isn't worth a thread.
static constexpr std::size_t bytesPerBand = 1 << 20;

void ForRowBands(int rows, std::size_t bytesPerRow, const std::function<void(int first, int end)>& work,
                 int step) {
    if (rows <= 0) return;
    static const std::size_t cores = std::clamp(std::thread::hardware_concurrency(), 1u, 8u);
    const std::size_t bands = std::clamp<std::size_t>(rows * bytesPerRow / bytesPerBand, 1, cores);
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

    {
        std::vector<std::jthread> threads;
        threads.reserve(bands - 1);
        for (std::size_t band = 1; band < bands; band++) {
            try {
                threads.emplace_back(run, band);
            } catch (const std::system_error&) {
                run(band);  // no more threads to be had
            }
        }
        run(0);
    }
    for (const std::exception_ptr& error : errors) {
        if (error) std::rethrow_exception(error);
    }
}
