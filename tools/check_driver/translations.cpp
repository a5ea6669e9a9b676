/*
 * Finds texts that a user of another language would still read in English, by two routes: English
 * texts are looked up in the language file, and texts as shown are compared with what the driver
 * has loaded. Both end in Tell, which keeps one memory of the texts already named. AddLoaded and
 * AddName have to run before FindForeign, because with an empty known_ any text with a word counts
 * as foreign.
 */
#include "tools/check_driver/translations.h"

#include <algorithm>
#include <cstdio>
#include <regex>

#include "platform/system/languages.h"
#include "platform/system/paths.h"
#include "platform/system/text.h"
#include "runtime/lw1.h"
#include "runtime/translations.h"

namespace {

// Two letters side by side, at least one of them small, make a word: "Page" has one, "JPEG" and
// "A4" don't. "mm" counts too, so FindForeign takes measures off first.
bool HasWord(const std::string& text) {
    static const std::regex word("[A-Za-z][a-z]|[a-z][A-Z]");
    return std::regex_search(text, word);
}

std::string WithoutMeasures(const std::string& text) {
    static const std::regex measures("( - )?[0-9.,]+( x [0-9.,]+)? ?(mm|cm|in|dpi)\\b");
    return std::regex_replace(text, measures, "");
}

std::vector<std::string> SplitAtPlaces(const std::string& text) {
    static const std::regex place("%[0-9.]*l?[a-zA-Z]");
    std::vector<std::string> pieces{""};
    std::size_t end = 0;
    for (std::sregex_iterator found(text.begin(), text.end(), place), last; found != last; ++found) {
        const auto start = static_cast<std::size_t>(found->position());
        pieces.back() = text.substr(end, start - end);
        pieces.emplace_back();
        end = start + static_cast<std::size_t>(found->length());
    }
    pieces.back() = text.substr(end);
    return pieces;
}

// What fills a place isn't looked at. Each search starts behind the previous piece, so the pieces
// keep their order and can't overlap: "ab" isn't made of "ab" and "b", though it starts and ends
// with them.
bool IsMadeOf(const std::vector<std::string>& pieces, const std::string& text) {
    if (pieces.size() == 1) return text == pieces[0];
    if (!text.starts_with(pieces.front()) || !text.ends_with(pieces.back())) return false;
    std::size_t end = 0;
    for (const std::string& piece : pieces) {
        const std::size_t found = text.find(piece, end);
        if (found == text.npos) return false;
        end = found + piece.size();
    }
    return true;
}

}  // namespace

Translations::Translations(const std::string& driver, bool isFinished)
    : driver_(driver), isFinished_(isFinished), language_(LW1_GetLanguageId()) {
    if (PRIMARYLANGID(language_) == LANG_ENGLISH) return;
    file_ = LanguageFile::Read(WindowsFolder() + "\\ORRINLT\\" + driver + ".loc");
}

void Translations::AddLoaded() {
    for (const std::string& text : TranslationsOf(ToUpper(driver_).c_str())) {
        AddName(text);
        const Pieces pieces = SplitAtPlaces(text);
        // "%s" alone splits into two empty pieces, which would match whatever is shown; so at
        // least one piece needs a word.
        if (std::ranges::any_of(pieces, HasWord)) known_.push_back(pieces);
    }
}

std::vector<std::string> Translations::Tell(const std::vector<std::string>& texts, auto isMissing) {
    std::vector<std::string> faults;
    // The order of the tests matters: FindMissing's lambda dereferences file_, and told_ comes
    // last so that only missing texts are remembered.
    for (const std::string& text : texts)
        if (file_ && HasWord(text) && isMissing(text) && told_.insert(text).second)
            faults.push_back('"' + text + "\" isn't translated: a texts.loc lacks it");
    if (isFinished_) return faults;
    for (const std::string& fault : faults) std::puts(fault.c_str());
    return {};
}

std::vector<std::string> Translations::FindMissing(const std::vector<std::string>& english) {
    return Tell(english, [this](const std::string& text) { return !file_->Find(text, language_); });
}

std::vector<std::string> Translations::FindLonger(const std::vector<std::string>& english,
                                                  std::size_t most) const {
    std::vector<std::string> faults;
    for (const std::string& text : english)
        if (const std::string* found = file_ ? file_->Find(text, language_) : nullptr;
            found && found->size() > most)
            faults.push_back('"' + *found + "\" is cut off behind " + std::to_string(most) + " bytes");
    return faults;
}

std::vector<std::string> Translations::FindForeign(const std::vector<std::string>& shown) {
    return Tell(shown, [this](const std::string& text) {
        const std::string name = WithoutMeasures(text);
        return HasWord(name) && !IsKnown(name) && !IsKnown(text);
    });
}

// "Front - Normal" is made of two.
bool Translations::IsKnown(const std::string& shown) const {
    // Cuts at the first joint and leaves further ones to the recursion. If a half is unknown, the
    // whole is still tried, since one translation may itself contain " - ".
    if (const std::size_t joint = shown.find(" - "); joint != shown.npos)
        if (IsKnown(shown.substr(0, joint)) && IsKnown(shown.substr(joint + 3))) return true;
    return std::ranges::any_of(known_, [&](const Pieces& pieces) { return IsMadeOf(pieces, shown); });
}
