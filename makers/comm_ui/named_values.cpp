#include "makers/comm_ui/named_values.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstdlib>

#include "platform/system/ini.h"
#include "platform/system/locale.h"
#include "platform/system/trimmed.h"

// "22,100,100,Old newspapers"
static NamedValues ParseItem(const NamedList& list, std::string text) {
    NamedValues item;
    for (const Field& field : list.fields) {
        const std::size_t comma = std::min(text.find(','), text.size());
        item.values.push_back(std::clamp(std::atoi(text.c_str()), field.minimum, field.maximum));
        text.erase(0, comma + 1);
    }
    item.name = std::move(text);
    return item;
}

void NamedList::Read(const char* file) {
    items.clear();
    for (std::size_t number = 1; number <= most; ++number) {
        const std::string text = ReadIniText(section, std::to_string(number).c_str(), "", file);
        if (text.empty()) break;
        items.push_back(ParseItem(*this, text));
    }
}

bool NamedList::Write(const char* file) const {
    IniValues lines;
    for (const NamedValues& item : items) {
        std::string text;
        for (const int value : item.values) text += std::to_string(value) + ",";
        lines.emplace_back(std::to_string(lines.size() + 1), text + item.name);
    }
    return WritePrivateProfileString(section, nullptr, nullptr, file) &&
           (lines.empty() || WriteIniValues(section, lines, file));
}

std::string ShowNumber(const Field& field, int value) {
    std::string text = std::to_string(value);
    if (field.decimals == 0) return text;
    const auto decimals = static_cast<std::size_t>(field.decimals);
    if (text.size() <= decimals) text.insert(0, decimals + 1 - text.size(), '0');
    char sign[5] = ".";
    GetLocaleInfo(GetUserDefaultLangID(), LOCALE_SDECIMAL, sign, sizeof(sign));
    return text.insert(text.size() - decimals, sign);
}

bool ReadNumber(const Field& field, const std::string& text, int& value) {
    std::string plain(Trimmed(text));
    std::ranges::replace(plain, ',', '.');
    double number = 0;
    const char* end = plain.data() + plain.size();
    const auto [stop, error] = std::from_chars(plain.data(), end, number);
    if (error != std::errc() || stop != end) return false;
    number = std::round(number * std::pow(10, field.decimals));
    if (!(field.minimum <= number && number <= field.maximum)) return false;
    value = static_cast<int>(number);
    return true;
}
