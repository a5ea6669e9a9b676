// Translated texts: one language file a driver, and the driver whose turn it is.
#include <algorithm>
#include <cctype>
#include <deque>
#include <map>
#include <mutex>
#include <optional>
#include <set>

#include "platform/system/language_file.h"
#include "platform/system/lasting.h"
#include "platform/system/locale.h"
#include "platform/system/meanwhile.h"
#include "platform/system/paths.h"
#include "platform/system/runtime_file.h"
#include "platform/system/text.h"
#include "platform/window/window.h"
#include "runtime/lw1.h"
#include "runtime/translations.h"

namespace {

// A name with a folder is taken as it stands; a bare one is looked up among the runtime's files.
std::string PlaceOf(std::string_view file) {
    if (file.find_first_of("\\/") != file.npos) return std::string(file);
    return FindRuntimeFile(std::string(file));
}

// What all threads share: the loaded files, the user's language and the texts handed out by
// number. The functions of this file that take a Texts expect their caller to hold `lock`.
struct Texts {
    Texts() { Load("LW1", "lw1.loc"); }  // the runtime has something to say before any driver comes

    // Drivers load theirs each time they are opened: it takes the place of the same file.
    void Load(const std::string& module, std::string_view file) {
        const std::string place = PlaceOf(file);
        auto texts = LanguageFile::Read(place);
        // An unreadable file changes nothing: texts loaded earlier from the same place stay.
        if (!texts) return;
        // Without this, each opening of a driver would add another copy of its file. The new one
        // goes to the front, so its texts win over older files of the module.
        std::erase_if(files[module], [&](const Source& source) { return source.place == place; });
        files[module].push_front({place, std::move(*texts)});
    }

    struct Source {
        std::string place;
        LanguageFile texts;
    };

    // Can't be taken twice by one thread, so nothing that holds it may call Translated or another
    // function that locks.
    std::mutex lock;
    LANGID language = GetUserDefaultLangID();
    std::map<std::string, std::deque<Source>, std::less<>> files;  // by driver; the latest file first
    // Only ever grows, so a number once given out keeps its text, even after the language changes.
    std::deque<std::string> found;                                 // text number id - 1
    std::map<std::string, UINT, std::less<>> ids;
};

Texts& AllTexts() {
    static Lasting<Texts> texts;
    return *texts;
}

// Each thread has its own active driver and its own language on trial, so two threads don't
// disturb each other.
thread_local std::string activeModule;
thread_local std::optional<LANGID> languageTried;

std::string ModuleNameOf(std::string_view file) {
    const std::string name = FileNameOf(file);
    // "lw1.loc" becomes "LW1". A name without a dot is kept whole, as npos takes all of it.
    return ToUpper(name.substr(0, name.rfind('.')));
}

// Searches the active driver's files first, then those of all modules in the order of their names.
// The same English text can thus read differently from driver to driver. The pointer leads into
// `texts` and is good only while the lock is held.
const std::string* FindTranslation(const Texts& texts, std::string_view english) {
    // FindInAnyLanguage sets a language for this thread alone; otherwise the shared one counts.
    const LANGID language = languageTried.value_or(texts.language);
    const auto search = [&](const std::deque<Texts::Source>& files) -> const std::string* {
        for (const Texts::Source& file : files) {
            if (const std::string* text = file.texts.Find(english, language)) return text;
        }
        return nullptr;
    };
    if (const auto own = texts.files.find(activeModule); own != texts.files.end()) {
        if (const std::string* text = search(own->second)) return text;
    }
    for (const auto& [module, files] : texts.files) {
        if (const std::string* text = search(files)) return text;
    }
    return nullptr;
}

// "None~DropoutColor" tells translators which "None" is meant; readers see "None".
std::string_view WithoutContext(std::string_view text) {
    const std::size_t mark = text.rfind('~');
    // A mark at the very end has no context behind it and belongs to the text.
    if (mark == text.npos || mark + 1 == text.size()) return text;
    for (const char letter : text.substr(mark + 1)) {
        // Context is a single word: "about ~5 mm" has a space after the mark and stays whole. The
        // cast is needed because isalnum isn't defined for negative characters.
        if (!std::isalnum(static_cast<unsigned char>(letter)) && letter != '_') return text;
    }
    return text.substr(0, mark);
}

UINT IdOf(Texts& texts, std::string_view text) {
    // Equal texts share one number, so repeated lookups don't let the list grow.
    if (const auto known = texts.ids.find(text); known != texts.ids.end()) return known->second;
    texts.found.emplace_back(text);
    // The size after adding is the number: the first text gets 1, which leaves 0 free for "no
    // translation".
    return texts.ids[texts.found.back()] = static_cast<UINT>(texts.found.size());
}

// What the user reads in place of an English text.
std::string_view Shown(const Texts& texts, std::string_view english) {
    const std::string* translation = FindTranslation(texts, english);
    // A translation equal to its key counts as none, or else the reader would see the context
    // mark. The view leads into `texts` or into `english`, so it has to be copied before either
    // goes.
    return translation && *translation != english ? *translation : WithoutContext(english);
}

void LocalizeText(HWND window) {
    char text[1024];
    if (GetWindowText(window, text, sizeof(text)) == 0) return;
    const std::string translated = Translated(text);
    // Windows whose text stays the same aren't set again, which spares them a message and a
    // repaint.
    if (translated != text) SetWindowText(window, translated.c_str());
}

}  // namespace

ResultWord LW1_LoadLocalization(const char* file) {
    if (!file) return MakeResult(error::BadParameter, 0);
    Texts& texts = AllTexts();
    const std::scoped_lock guard(texts.lock);
    // Files loaded while a driver is active belong to it, whatever they are called; otherwise the
    // file's name decides.
    texts.Load(activeModule.empty() ? ModuleNameOf(file) : activeModule, file);
    return 0;
}

UINT LW1_LookupString(const char* text, UINT* length) {
    if (!text) return 0;
    Texts& texts = AllTexts();
    const std::scoped_lock guard(texts.lock);
    const std::string_view shown = Shown(texts, text);
    // Counts the closing zero and is filled in even when the answer is 0. For "Cancel" shown as
    // "Abbruch" it is 8, the room that LW1_CopyString needs.
    if (length) *length = static_cast<UINT>(shown.size()) + 1;
    return shown == text ? 0 : IdOf(texts, shown);
}

char* LW1_CopyString(char* destination, UINT id, UINT length) {
    Texts& texts = AllTexts();
    const std::scoped_lock guard(texts.lock);
    if (!destination || length == 0) return destination;
    const std::string_view text =
        id == 0 || id > texts.found.size() ? std::string_view{} : texts.found[id - 1];
    CopyText(text, destination, static_cast<int>(length));
    return destination;
}

std::string Translated(std::string_view text) {
    Texts& texts = AllTexts();
    const std::scoped_lock guard(texts.lock);
    return std::string(Shown(texts, text));
}

std::string InEnglish(std::string_view text) {
    Texts& texts = AllTexts();
    const std::scoped_lock guard(texts.lock);
    // Takes the first match in any module, whichever driver is active. A text that no file knows
    // comes back unchanged.
    for (const auto& [module, files] : texts.files)
        for (const Texts::Source& file : files)
            if (const std::string* english = file.texts.FindEnglish(text)) return *english;
    return std::string(text);
}

std::vector<std::string> TranslationsOf(const char* moduleName) {
    Texts& texts = AllTexts();
    const std::scoped_lock guard(texts.lock);
    std::vector<std::string> all;
    // An unknown module gets an empty entry here, which later searches pass over. The name must
    // not be null.
    for (const Texts::Source& file : texts.files[moduleName])
        for (std::string& text : file.texts.TextsIn(texts.language)) all.push_back(std::move(text));
    return all;
}

bool FindInAnyLanguage(const std::function<bool()>& work) {
    Texts& texts = AllTexts();
    std::set<LANGID> languages;
    {
        // Held only while the languages are gathered: `work` will look up texts, and that takes
        // the lock again.
        const std::scoped_lock guard(texts.lock);
        for (const auto& [module, files] : texts.files)
            for (const Texts::Source& file : files) languages.merge(file.texts.Languages());
    }
    const Meanwhile asBefore(languageTried, std::optional<LANGID>());
    // Stops at the first language for which `work` answers true. With no language loaded, it isn't
    // called at all.
    return std::ranges::any_of(languages, [&](LANGID language) {
        languageTried = language;
        return work();
    });
}

// Reaches the window and its direct children, not theirs. No lock is held here, since setting a
// text runs window procedures that may ask for translations themselves.
void LW1_LocalizeWindow(HWND window) {
    LocalizeText(window);
    for (HWND child = GetWindow(window, GW_CHILD); child; child = GetWindow(child, GW_HWNDNEXT)) {
        LocalizeText(child);
    }
}

void LW1_SetActiveModule(const char* moduleName) {
    // Null ends the driver's turn on this thread.
    activeModule = moduleName ? moduleName : "";
}

LANGID LW1_GetLanguageId() {
    Texts& texts = AllTexts();
    const std::scoped_lock guard(texts.lock);
    return texts.language;
}

void LW1_SetLanguageId(LANGID language) {
    Texts& texts = AllTexts();
    const std::scoped_lock guard(texts.lock);
    // Holds for all threads from their next lookup on; windows already localized keep their texts.
    texts.language = language;
}
