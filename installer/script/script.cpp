#include "installer/script/script.h"

#include "platform/system/text.h"

namespace installer {

Script::Script(ScriptLists lists) : lists_(std::move(lists)) {
    for (const std::string& identifier : lists_.identifiers) places_.emplace(identifier, Place());
    for (std::size_t list = 0; list < lists_.parameters.size(); ++list) {
        Place* current = nullptr;
        const Texts& entries = lists_.parameters[list];
        for (std::size_t i = 0; i < entries.size(); ++i) {
            const auto found = places_.find(entries[i]);
            if (found == places_.end()) {
                if (current) ++current->count;
            } else if (found->second.list < 0) {
                found->second = {static_cast<int>(list), i + 1, 0};
                current = &found->second;
            } else {
                current = nullptr;  // only the first counts
            }
        }
    }
}

static const std::string& Entry(const Texts& list, int line) {
    static const std::string none;
    return static_cast<std::size_t>(line) < list.size() ? list[line] : none;
}

const std::string& Script::Identifier(int line) const {
    return Entry(lists_.identifiers, line);
}
const std::string& Script::WebMediaBlock(int line) const {
    return Entry(lists_.webMediaBlocks, line);
}
bool Script::IsOff(int line) const {
    return Entry(lists_.flags, line) == "C";
}

int Script::ParameterCount(int line) const {
    const auto found = places_.find(Identifier(line));
    return found == places_.end() ? 0 : found->second.count;
}

std::string Script::Parameter(int line, int number) const {
    if (number < 1 || number > ParameterCount(line)) return "";
    const Place& place = places_.find(Identifier(line))->second;
    return lists_.parameters[place.list][place.first + number - 1];
}

std::string Product::WebMediaPassword(const std::string& block) const {
    std::string found;
    for (const std::string& wanted : {std::string("offline"), block})
        for (const auto& [owner, password] : webMediaPasswords)
            if (EqualNoCase(owner, wanted)) found = password;
    return found;
}

}  // namespace installer
