/*
 * Sends requests to an option library and receives the answers through callbacks, one page or line
 * at a time.
 */
#include "options/host/library.h"

#include <cstdio>

void AddLibraryPages(const AskLibrary& ask, std::vector<PROPSHEETPAGE>& pages, LONG language) {
    for (PROPSHEETPAGE& page : pages) page.dwFlags |= PSP_PREMATURE;  // libraries look for their controls
    ask({.function = DPE_FUNC_W32_ADDPAGES,
         .addPage = [](const PROPSHEETPAGE* added, INT_PTR context) -> BOOL {
             // The callback can't capture anything, so the vector's address travels as the
             // argument and comes back as the context.
             reinterpret_cast<std::vector<PROPSHEETPAGE>*>(context)->push_back(*added);
             return TRUE;
         },
         .argument = reinterpret_cast<INT_PTR>(&pages),
         .language = language});
}

void PrintState(const AskLibrary& ask) {
    const OptionReport report{.line = [](INT_PTR, LONG level, const char* line) {
        // Two blanks for each level: level 2 is indented by four.
        std::printf("%*s%s\n", static_cast<int>(2 * level), "", line);
    }};
    ask({.function = DPE_FUNC_DIAG_STAT, .argument = reinterpret_cast<INT_PTR>(&report)});
}
