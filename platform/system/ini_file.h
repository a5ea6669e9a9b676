// The lines of a settings file, as they stand there.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

class IniFile {
  public:
    explicit IniFile(std::string_view text);

    std::string Text() const;

    std::vector<std::string> Sections() const;
    std::vector<std::string> Keys(std::string_view section) const;
    std::optional<std::string> Find(std::string_view section, std::string_view key) const;

    void Set(std::string_view section, std::string_view key, std::string_view value);
    void Remove(std::string_view section, std::string_view key);
    void RemoveSection(std::string_view section);

  private:
    struct Line {
        std::string text{};     // with its line end
        std::string section{};  // name, on a line that begins one
        std::string key{};
        std::string value{};
        bool beginsSection = false;
        bool hasKey = false;
    };
    static Line ReadLine(std::string text);

    struct Range {
        std::size_t begin;  // the line after "[section]"
        std::size_t end;
    };
    std::optional<Range> FindSection(std::string_view section) const;
    std::optional<std::size_t> FindKey(Range range, std::string_view key) const;
    void Insert(std::size_t position, std::string text);

    std::vector<Line> lines_;
};

std::string_view TrimBlanks(std::string_view text);
std::string_view WithoutQuotes(std::string_view value);  // a pair of them around it is none of the value
