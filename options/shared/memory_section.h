// Settings as texts in a block of memory that the host keeps: a text that begins the section, "key=value" texts, and one
// that ends it, each with its zero.
//
//     MemorySection section(block, "ferret Begin {", "} End ferret");
//     section.Write("F_Threshold", 128);
//     if (!section.Store()) ...      // there is no room: the block is as it was
#pragma once

#include <concepts>
#include <cstdlib>
#include <span>
#include <string>

class MemorySection {
  public:
    enum class Search {
        AnyPlace,   // where the key's letters stand first, also within a longer key
        WholeKeys,  // only in front of a "="
    };

    MemorySection(std::span<char> block, std::string begin, std::string end,
                  Search search = Search::AnyPlace);

    bool IsThere() const { return isThere_; }  // with both texts around it

    // False when the key isn't there; then the value stays as it is.
    bool Read(const std::string& key, std::string& value) const;
    template <std::integral Number>
    bool Read(const std::string& key, Number& number) const {
        std::string text;
        if (!Read(key, text)) return false;
        char* end = nullptr;
        const long long value = std::strtoll(text.c_str(), &end, 10);
        if (end != text.c_str()) number = static_cast<Number>(value);
        return end != text.c_str();
    }

    // In place of an older value.
    void Write(const std::string& key, const std::string& value);
    void Write(const std::string& key, std::integral auto number) { Write(key, std::to_string(number)); }
    void Clear() { entries_.clear(); }

    // Into the block; a new section begins at its start.
    bool Store();

  private:
    std::size_t Find(const std::string& key) const;

    const std::span<char> block_;
    const std::string begin_, end_;
    const Search search_;
    std::size_t place_ = 0;  // in the block
    std::string entries_;    // each with its zero
    bool isThere_ = false;
};
