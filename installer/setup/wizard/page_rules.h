// The rules of a page, which change one control by what another one holds. A line each, in the page's side
// file:
//
//     IF (Accept.Checked = True)  THEN  Next.Enabled := True;
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace installer {

struct PageRule {
    std::string control, property;
    bool equals;  // else it applies when they differ
    std::string value;
    std::string target, targetProperty, newValue;
};

// Lines that aren't rules are left out.
std::vector<PageRule> ParsePageRules(std::string_view file);

}  // namespace installer
