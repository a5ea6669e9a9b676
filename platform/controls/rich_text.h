#pragma once

#include <string>
#include <string_view>

// The words of a text in Rich Text Format, with line ends and tabs; pictures, fonts and colours are left out.
// A text in another format stays as it is.
std::string PlainText(std::string_view richText);
