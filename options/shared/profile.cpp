#include "options/shared/profile.h"

#include <algorithm>
#include <cctype>
#include <cstdio>

#include "platform/system/numbers.h"
#include "platform/system/text.h"
#include "platform/system/western_text.h"

namespace {

bool BeginsWithQuote(std::string_view text) {
    return text.starts_with('"') || text.starts_with('\'');
}

// One that people have typed may stand alone, or have a remark behind the second one.
std::string WithoutQuotes(const std::string& value) {
    if (!BeginsWithQuote(value)) return value;
    const std::size_t last = value.find_last_of(value[0]);
    return value.substr(1, last > 0 ? last - 1 : std::string::npos);
}

std::string Escape(std::string_view text) {
    std::string escaped;
    for (const char letter : text) {
        const auto byte = static_cast<unsigned char>(letter);
        char code[4];
        std::snprintf(code, sizeof(code), "%%%02X", byte);
        const bool isPlain = byte > ' ' && byte < 0x80 && letter != '%' && letter != '=';
        escaped += isPlain ? std::string(1, letter) : code;
    }
    return escaped;
}

std::string Unescape(const std::string& text) {
    std::string plain;
    for (std::size_t i = 0; i < text.size(); ++i) {
        const std::string code = text[i] == '%' ? text.substr(i + 1, 2) : "";
        if (code.size() < 2 || !std::isxdigit(static_cast<unsigned char>(code[0])) ||
            !std::isxdigit(static_cast<unsigned char>(code[1]))) {
            plain += text[i];
            continue;
        }
        plain += static_cast<char>(std::stoi(code, nullptr, 16));
        i += 2;
    }
    return plain;
}

}  // namespace

CProfile::CProfile(std::string file, std::string section)
    : file_(std::move(file)), section_(std::move(section)) {}

void CProfile::Select(std::string file, std::string section) {
    Flush();
    file_ = std::move(file);
    section_ = std::move(section);
}

std::string CProfile::ReadText(const std::string& key, const std::string& fallback) const {
    const auto isKey = [&](const auto& value) { return EqualNoCase(value.first, key); };
    const auto waits = std::find_if(waiting_.rbegin(), waiting_.rend(), isKey);
    std::string value = waits != waiting_.rend()
                            ? waits->second
                            : ReadIniText(section_.c_str(), key.c_str(), "", file_.c_str());
    value = WithoutQuotes(value);
    if (unescapesOnRead) value = Unescape(value);
    return value.empty() ? fallback : FromWestern(value);
}

double CProfile::Read(const std::string& key, double fallback) const {
    const std::string text = ReadText(key);
    return text.empty() ? fallback : ReadNumber(text);
}

std::vector<std::string> CProfile::Keys() const {
    return ReadIniKeys(section_.c_str(), file_.c_str());
}

void CProfile::Write(const std::string& key, std::string_view text) {
    std::string value = ToWesternStore(text);
    if (escapesOnWrite) value = Escape(value);
    if (BeginsWithQuote(value)) value = "'" + value + "'";  // reading takes a pair away
    waiting_.emplace_back(key, std::move(value));
}

void CProfile::Write(const std::string& key, double number) {
    Write(key, WriteNumber("%.17g", number));
}

void CProfile::Remove() {
    waiting_.clear();
    WritePrivateProfileString(section_.c_str(), nullptr, nullptr, file_.c_str());
}

bool CProfile::Flush() {
    const IniValues values = std::exchange(waiting_, {});
    return values.empty() || WriteIniValues(section_.c_str(), values, file_.c_str());
}
