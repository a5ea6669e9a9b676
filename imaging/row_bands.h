// Work on a large page, shared between the processor's cores.
#pragma once

#include <cstddef>
#include <functional>

// Calls work(first, end) for bands that cover rows 0 to `rows`, several at a time when there are bytes
// enough. Bands begin at multiples of `step` rows. What `work` throws reaches the caller.
void ForRowBands(int rows, std::size_t bytesPerRow, const std::function<void(int first, int end)>& work,
                 int step = 1);
