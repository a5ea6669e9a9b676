#include "options/shared/memory_section.h"

#include <algorithm>

#include "platform/system/characters.h"
#include "platform/system/western_text.h"

namespace {

constexpr std::size_t nowhere = std::string_view::npos;

// Letters beyond ASCII are compared as they are.
std::size_t FindNoCase(std::string_view text, std::string_view part, std::size_t from = 0) {
    const auto isSame = [](char a, char b) { return PlainUpper(a) == PlainUpper(b); };
    if (from > text.size()) return nowhere;
    const auto found = std::search(text.begin() + static_cast<std::ptrdiff_t>(from), text.end(), part.begin(),
                                   part.end(), isSame);
    return found == text.end() ? nowhere : static_cast<std::size_t>(found - text.begin());
}

}  // namespace

MemorySection::MemorySection(std::span<char> block, std::string begin, std::string end, Search search)
    : block_(block), begin_(std::move(begin)), end_(std::move(end)), search_(search) {
    const std::string_view all(block_.data(), block_.size());
    const std::size_t found = FindNoCase(all, begin_);
    const std::size_t start = found == nowhere ? nowhere : found + begin_.size() + 1;
    const std::size_t stop = start == nowhere ? nowhere : FindNoCase(all, end_, start);
    isThere_ = stop != nowhere;
    if (!isThere_) return;
    place_ = found;
    entries_ = all.substr(start, stop - start);
}

std::size_t MemorySection::Find(const std::string& key) const {
    if (search_ == Search::AnyPlace) return FindNoCase(entries_, key);
    std::size_t place = FindNoCase(entries_, key + '=');
    while (place != nowhere && place > 0 && entries_[place - 1] != '\0')
        place = FindNoCase(entries_, key + '=', place + 1);
    return place;
}

bool MemorySection::Read(const std::string& key, std::string& value) const {
    const std::size_t place = Find(key);
    const std::size_t sign = place == nowhere ? nowhere : entries_.find('=', place);
    if (sign == nowhere) return false;
    value = FromWestern(entries_.c_str() + sign + 1);
    return true;
}

void MemorySection::Write(const std::string& key, const std::string& value) {
    const std::string entry = key + '=' + ToWesternStore(value.c_str());
    const std::size_t place = Find(key);
    if (place == nowhere) {
        entries_ += entry + '\0';
    } else {
        entries_.replace(place, std::min(entries_.find('\0', place), entries_.size()) - place, entry);
    }
}

bool MemorySection::Store() {
    const std::string section = begin_ + '\0' + entries_ + end_ + '\0';
    if (section.size() > block_.size() - place_) return false;
    std::ranges::copy(section, block_.begin() + static_cast<std::ptrdiff_t>(place_));
    return isThere_ = true;
}
