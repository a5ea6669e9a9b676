/*
 * Fetches the program's own words from its resources; what isn't found comes back as an empty
 * string, so callers need no check.
 */
#include "tools/capture/texts.h"

#include "platform/system/resources.h"

std::string Text(int id, std::initializer_list<TextValue> values) {
    return FillIn(FindString(0, static_cast<UINT>(id)).value_or(""), values);
}

std::string PlainWords(const std::string& error) {
    // Without a line break rfind gives npos, and substr then keeps the whole text.
    return error.ends_with(']') ? error.substr(0, error.rfind('\n')) : error;
}

std::string HelpText() {
    const auto text = FindResourceData(0, RT_RCDATA, "HELP");
    return text ? std::string(reinterpret_cast<const char*>(text->data()), text->size()) : "";
}
