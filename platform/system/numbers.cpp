/*
 * Reads and writes numbers under the "C" locale, so the decimal mark stays a point where the
 * application has set a comma.
 */
#include "platform/system/numbers.h"

#include <locale.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>

// The C library's own, which needs no files.
static locale_t Plain() {
    static const locale_t plain = newlocale(LC_ALL_MASK, "C", nullptr);
    return plain;
}

double ReadNumber(const std::string& text, std::size_t* length) {
    char* end = nullptr;
    const double number = strtod_l(text.c_str(), &end, Plain());
    if (length) *length = static_cast<std::size_t>(end - text.c_str());
    return number;
}

std::string WriteNumber(const char* format, double number) {
    // Changes the locale of this thread alone; others go on with theirs.
    const locale_t before = uselocale(Plain());
    // The first call only measures; a failure, -1, becomes an empty text.
    std::string text(static_cast<std::size_t>(std::max(std::snprintf(nullptr, 0, format, number), 0)), '\0');
    std::snprintf(text.data(), text.size() + 1, format, number);
    uselocale(before);
    return text;
}
