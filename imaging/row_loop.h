// Marks a function that works on whole rows: it is built for the widest vectors that the processor has, too.
//
//     ROW_LOOP void Mix(const std::uint8_t* row, int width, std::uint8_t* result) { ... }
#pragma once

// The sanitizers don't know the way of choosing between them.
#if defined(__SANITIZE_ADDRESS__) || defined(__SANITIZE_THREAD__)
#define ROW_LOOP
#else
#define ROW_LOOP [[gnu::flatten, gnu::target_clones("avx2", "default")]]
#endif
