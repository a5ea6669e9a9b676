// Wizard pages as the build tool leaves them: a tree of controls with their properties.
#pragma once

#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "platform/system/text.h"

namespace installer {

// Values are texts: sets as "[akLeft, akTop]", lists of strings line by line, pictures as their bytes.
struct PageObject {
    std::string className;
    std::string name;
    std::map<std::string, std::string, LessNoCase> properties;
    std::vector<PageObject> children;

    std::string Text(std::string_view property, std::string_view otherwise = "") const;
    int Number(std::string_view property, int otherwise = 0) const;
    bool IsTrue(std::string_view property, bool otherwise = false) const;
};

// Both forms: text ("object Welcome: TForm ...") and binary ("TPF0"). Throws std::runtime_error.
PageObject ParsePage(std::string_view file);

}  // namespace installer
