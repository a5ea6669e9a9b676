// Work that the processor's cores do together.
#pragma once

#include <cstddef>
#include <functional>

// Calls part(0) to part(count - 1), several at a time, and returns when all are done. What a part throws is thrown then.
// Their threads stay for the next time, because beginning one can take longer than the work itself.
void ShareWork(std::size_t count, const std::function<void(std::size_t number)>& part);
