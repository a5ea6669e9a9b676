// A section of a settings file, with typed values. What is written waits until Flush or the end, and then all of it is in
// the file at once; reading sees it before.
//
//     CProfile profile("C:\\Kvt\\KVT.INI", "ferret");
//     const int largest = profile.Read("m_iForceTMax", 8);
//     profile.Write("LastCleaning", now);
#pragma once

#include <concepts>
#include <cstdlib>
#include <string>
#include <vector>

#include "platform/system/ini.h"

class CProfile {
  public:
    explicit CProfile(std::string file = "WIN.INI", std::string section = "");
    ~CProfile() { Flush(); }
    CProfile(const CProfile&) = delete;
    CProfile& operator=(const CProfile&) = delete;

    void Select(std::string file, std::string section);
    const std::string& File() const { return file_; }
    const std::string& Section() const { return section_; }

    // Missing and empty values have the fallback.
    std::string ReadText(const std::string& key, const std::string& fallback = "") const;
    template <std::integral Number>
    Number Read(const std::string& key, Number fallback = 0) const {
        const std::string text = ReadText(key);
        return text.empty() ? fallback : static_cast<Number>(std::strtoll(text.c_str(), nullptr, 10));
    }
    double Read(const std::string& key, double fallback) const;
    std::vector<std::string> Keys() const;  // that are in the file
    bool Exists() const { return !Keys().empty(); }

    void Write(const std::string& key, std::string_view text);
    void Write(const std::string& key, const char* text) { Write(key, std::string_view(text)); }
    void Write(const std::string& key, std::integral auto number) { Write(key, std::to_string(number)); }
    void Write(const std::string& key, double number);
    void Remove();  // the whole section
    bool Flush();

    // Blanks, "%", "=" and letters beyond ASCII as "%20", "%25" and so on.
    bool escapesOnWrite = false;
    bool unescapesOnRead = false;

  private:
    std::string file_;
    std::string section_;
    IniValues waiting_;
};
