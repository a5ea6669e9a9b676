/*
 * Holds the installer's sentences, the errors that carry them, and the names and numbers of
 * languages. A Messages object starts with the English table, and LoadLanguageFile puts a file's
 * lines over it. A Failure keeps its sentence, name and reason beside its English text, so that
 * TextOf can say it again in the language loaded by then. One table turns names of languages into
 * system numbers and back, and also gives LoadLanguageFile the name to look for. Sizes take their
 * units and separators from the messages.
 */
#include "installer/script/messages.h"

#include <sys/stat.h>

#include <algorithm>
#include <cstdlib>
#include <filesystem>

#include "installer/script/files.h"
#include "installer/script/texts.h"
#include "platform/system/errors.h"
#include "platform/system/locale.h"
#include "platform/system/paths.h"
#include "platform/system/text.h"

namespace installer {

namespace {

// `line` is the index of the text in the table of Messages, counted from 1. The last row has to
// have the highest one, as that table gets its size from it.
struct MessageRow {
    int line;
    const char* text;
};
// What stands between 91 and 111 in a language block isn't used.
constexpr MessageRow english[] = {
    {1,
     "Please install the common controls update from Microsoft before attempting to install this product."},
    {2, "Setup resource not found"},
    {3, "Setup resource decompression failure"},
    {4, "Setup database not found"},
    {5, "Runtime error in install: "},
    {6, "bytes"},
    {7, "KB"},
    {8, "MB"},
    {9, "Attempting to get value of undefined variable "},
    {10, "Attempting to set value of undefined variable "},
    {11, "Copying: "},
    {12, "Unable to copy installation data to local folders"},
    {13, "Downloading Web Media: "},
    {14, "Unable to download installation data from the web"},
    {15, "Extracting Web Media: "},
    {16, "Unable to extract installation data downloaded from the web"},
    {17, "Please locate your original setup sources to continue operation"},
    {18, "Original setup sources required to complete operation, sources not found"},
    {19, "General setup failure"},
    {20, "Runtime error in setup script:"},
    {21, "% complete"},
    {22, "bytes received"},
    {23, "Kiltervane Wizard"},
    {24, "Kiltervane is preparing the Kiltervane Wizard which will install this application. Please wait."},
    {25, "Retry Download?"},
    {26, "Downloading of installation data from the web has failed. Would you like to try again?"},
    {27, " Proxy Information (optional) "},
    {28, "Proxy &Server:"},
    {29, "Proxy &Port:"},
    {30,
     "If you choose No, setup will exit. However, you will be able to resume your download from where it "
     "left off when you re-run setup."},
    {31, "&Yes"},
    {32, "&No"},
    {33, "Retry Extraction?"},
    {34, "Extraction of installation data downloaded from the web has failed. What would you like to do?"},
    {35, "&Download a fresh copy of the installation data."},
    {36, "Try to &extract the existing download data again."},
    {37, "If you choose Cancel, setup will exit. Your existing download data will be preserved."},
    {38, "&OK"},
    {39, "&Cancel"},
    {40, "Are you sure you want to cancel?"},
    {41, "Proxy &User:"},
    {42, "Proxy Pass&word:"},
    {43, "Fatal Error"},
    {44, "Error"},
    {45, "Warning"},
    {46, "Message"},
    {47, "Files in Use"},
    {48, "Out of Disk Space"},
    {49,
     "Downloading of installation data from the web has failed. Please make sure you are connected to the "
     "Internet."},
    {50, "Would you like to:"},
    {51, "Try to &resume the broken download?"},
    {52, "Download a &new copy of the data instead?"},
    {53,
     "If you choose Cancel, setup will exit. However, you will be able to resume your download from where it "
     "left off when you re-run setup."},
    {54, ""},
    {55, "Locating resource"},
    {56, "Connecting to"},
    {57, "Redirecting to"},
    {58, "Beginning data transfer"},
    {59, "Transferring data"},
    {60, "Finishing data transfer"},
    {61, "Beginning component download"},
    {62, "Installing components"},
    {63, "Finishing component download"},
    {64, "Resuming broken download"},
    {65, "Requesting data"},
    {66, "CLASSID available"},
    {67, "Download data recognized"},
    {68, "Saving download information"},
    {69, "Beginning synchronous operation"},
    {70, "Finishing synchronous operation"},
    {71, "Beginning data upload"},
    {72, "Uploading data"},
    {73, "Finishing data upload"},
    {74, "Protocol CLASSID"},
    {75, "Encoding"},
    {76, "Download data recognized and verified"},
    {77, "Class install location"},
    {78, "Decoding"},
    {79, "Loading data handler"},
    {80, "Content disposition attach"},
    {81, "Download data filtered"},
    {82, "CLSID can instantiate"},
    {83, "COM services unavailable"},
    {84, "Direct bind"},
    {85, "Unrecognized download data"},
    {86, "Detecting proxy information"},
    {87, "Accept ranges"},
    {88,
     "A previously executed setup still has pending operations on the system. Please restart your computer "
     "before attempting to install this product."},
    {89, "Select Setup Language"},
    {90, "Please select the language to use during the installation:"},
    {112, "Unable to play Flash movie"},
    {113, "Will be &installed on local hard drive"},
    {114, "&Entire feature will be installed on local hard drive"},
    {115, "Entire feature will be &unavailable"},
    {116, "\"%1\" can't be written."},
    {117, "\"%1\" can't be read."},
    {118, "The folder \"%1\" can't be created."},
    {119, "A folder is in the way of \"%1\"."},
    {120, "The registry can't be changed."},
    {121, "The package is damaged."},
    {122, "The package doesn't hold \"%1\". Please repair the product with its whole setup first."},
    {123, "The package needs a newer setup program: it has a \"%1\"."},
    {124, "The package has no place for the file \"%1\"."},
    {125, "\"%1\" names no folder."},
    {126, "There is no home folder for the variable \"%1\"."},
    {127, "This patch is for another version of the product."},
    // The system's reasons that installing meets, in its own words:
    {128, "Access is denied."},
    {129, "The disk is write-protected."},
    {130, "There is not enough space on the disk."},
    {131, "The file is in use by another program."},
    {132, "The file name is too long."},
    {133, "The device reported an error."},
    {134, "These files are there already and don't belong to the product:%1"},
    {135, "Do you want to replace them?"},
    {136, ","},  // between groups of three digits
    {137, "Another setup is running. This one continues when it has finished."},
    {138, "\"%1\" is in the way. Please move it or choose another folder."},
    {139,
     "Others could change the programs in \"%1\", and root would run them. Please choose a folder in which "
     "only root can write, as one in \"/opt\"."},
    {140, "The server answers with error %1."},
    {141, "The server \"%1\" can't be reached."},
    {142, "The connection was lost."},
    {143,
     "The list of what is installed is damaged: \"%1\". Please install the product again; then it can be "
     "removed."},
    {144, "\"%1\" can't hold some of the characters. Save it as UTF-8 and try again."},
    {145, "\"%1\" is no number that the registry can hold."},
    {146, "Please restart your computer to complete the installation."},
    {147, "Please restart your computer. The installation continues when you log in again."},
    {148, "Please restart your computer, and then run the setup again to continue."},
    {149,
     "The disk has too little room: %1 are missing. Please leave out some components, or choose another "
     "folder. Do "
     "you want to go on all the same?"},
    {150,
     "Others can write to \"%1\", and could change the programs there, which root would run. Please choose "
     "another "
     "folder, or close this one with \"chmod go-w\" and try again."},
    {151, "Others can write to \"%1\", too, and could change the programs that you start there."},
    {152, "Restart now?"},
    {153, "Do you want to use this folder all the same?"},
    {154, "There is no program \"%1\"."},
    {155, "Remove %1"},
};

// `name` is a key, compared without regard to case with callers' names and those in language
// files, so even an odd spelling has to stay. `number` is the system's, for language and country
// together.
struct Language {
    const char* name;
    LCID number;
    const char* ownName;
};
constexpr Language languages[] = {
    {"Arabic", 1025, "العربية"},
    {"Catalan", 1027, "Català"},
    {"Chinese (Taiwan)", 1028, "中文（繁體）"},
    {"Chinese (PRC)", 2052, "中文（简体）"},
    {"Czech", 1029, "Čeština"},
    {"Danish", 1030, "Dansk"},
    {"German", 1031, "Deutsch"},
    {"Greek", 1032, "Ελληνικά"},
    {"English", 1033, "English"},
    {"Spanish", 3082, "Español"},
    {"Estonian", 1061, "Eesti"},
    {"Finnish", 1035, "Suomi"},
    {"French", 1036, "Français"},
    {"Hebrew", 1037, "עברית"},
    {"Hungarian", 1038, "Magyar"},
    {"Italian", 1040, "Italiano"},
    {"Japanese", 1041, "日本語"},
    {"Korean", 1042, "한국어"},
    {"Lithuanian", 1063, "Lietuvių"},
    {"Latvian", 1062, "Latviešu"},
    {"Dutch", 1043, "Nederlands"},
    {"Norwegian", 1044, "Norsk"},
    {"Polish", 1045, "Polski"},
    {"Portugese (Brazil)", 1046, "Português (Brasil)"},
    {"Portugese (Portugal)", 2070, "Português (Portugal)"},
    {"Romanian", 1048, "Română"},
    {"Russian", 1049, "Русский"},
    {"Croatian", 1050, "Hrvatski"},
    {"Slovak", 1051, "Slovenčina"},
    {"Swedish", 1053, "Svenska"},
    {"Thai", 1054, "ไทย"},
    {"Turkish", 1055, "Türkçe"},
    {"Slovenian", 1060, "Slovenščina"},
    {"Vietnamese", 1066, "Tiếng Việt"},
    {"Basque", 1069, "Euskara"},
};

// Fits the whole number, country included: 1031 is found, but Austria's 3079 gives null. The
// pointer leads into a constant table and stays valid.
const Language* FindLanguage(LCID number) {
    for (const Language& language : languages) {
        if (language.number == number) return &language;
    }
    return nullptr;
}

}  // namespace

// Paths are shown as their readers know them.
static std::string ShownName(const std::string& name) {
    // A drive letter puts ":\" at index 1, as in "C:\Data"; only then is the name rewritten as a
    // path. Others, such as a server or a variable, stay as they are.
    return name.find(":\\") == 1 ? ShownPath(name) : name;
}

// The base class gets the English sentence, as a fresh Messages holds no other language. `name` is
// kept in its shown form, and TextOf uses it without converting it again.
Failure::Failure(Message sentence, const std::string& name, DWORD reason)
    : std::runtime_error(Messages().Sentence(sentence, ShownName(name), reason)),
      sentence(sentence),
      name(ShownName(name)),
      reason(reason) {}

Failure UnsafeFolder(const std::string& folder) {
    std::filesystem::path place = LinuxPath(NearestThere(folder));
    struct stat status {};
    // Climbs while the folders belong to root, and ends at "/" without looking at it. stat has to
    // come before the look at the owner, because it fills `status`; if it fails, the climb ends,
    // too.
    while (place.has_relative_path() && stat(place.c_str(), &status) == 0 && status.st_uid == 0) {
        const bool isForAll = status.st_mode & S_ISVTX;  // as /tmp, which has to stay so
        // Names the open folder itself, not the one asked for: if "/opt/app" is root's with mode
        // 0755 and "/opt" has 0775, the answer is "/opt". With the sticky bit, as in mode 1777, a
        // folder is passed over and the climb goes on.
        if (!isForAll && status.st_mode & (S_IWGRP | S_IWOTH)) return Failure(Message::FolderIsOpen, place);
        place = place.parent_path();
    }
    return Failure(Message::OthersCanWrite, folder);
}

// Room for the highest line, 155, and for an unused place 0, so 156 in all. Lines without a row,
// such as 91 to 111, stay empty.
Messages::Messages() : texts_(std::rbegin(english)->line + 1) {
    for (const MessageRow& row : english) texts_[row.line] = row.text;
}

// Puts the name in place of "%1" and adds the reason, if there is one, as a sentence of its own:
// "/opt/a" can't be written. Access is denied.
std::string Messages::Sentence(Message sentence, const std::string& name, DWORD reason) const {
    const std::string text = ReplaceText((*this)[sentence], "%1", name, false, false);
    if (reason == ERROR_SUCCESS) return text;
    return text + " " + ReasonText(ErrorText(reason));
}

// Goes from the English text to its row, and from there to the loaded language. The comparison is
// exact, so a reason whose English words were changed here would no longer be translated; one
// without a row comes back as it is.
std::string Messages::ReasonText(const std::string& why) const {
    const auto row = std::ranges::find(english, why, &MessageRow::text);
    return row == std::end(english) ? why : texts_[row->line];
}

std::string Messages::TextOf(const std::exception& error) const {
    const auto* const failure = dynamic_cast<const Failure*>(&error);
    return failure ? Sentence(failure->sentence, failure->name, failure->reason) : error.what();
}

// Starts over from English, so nothing of a language loaded before remains, and a file that can't
// be read leaves English.
void Messages::LoadLanguageFile(const std::string& file) {
    *this = Messages();
    const Texts lines = ReadLines(file).value_or(Texts());
    // In a file with fewer lines than the table, line n is message n, so what follows the block
    // goes to the places after it. The upper bound keeps the copy inside the table: with 156
    // places, at most 155 lines fit.
    if (lines.size() > blockLines && lines.size() < texts_.size())
        std::copy(lines.begin() + blockLines, lines.end(), texts_.begin() + 1 + blockLines);
    const std::string wanted = ToUpper(LCIDToLanguageName(GetDefaultLangID(true, true)));
    // The first block has no name in front of it.
    for (std::size_t start = 0; start + blockLines <= lines.size(); start += blockLines + 1) {
        std::copy_n(lines.begin() + start, blockLines, texts_.begin() + 1);
        // The step of blockLines + 1 leaves one line between two blocks, and lines[start - 1] is
        // that one: the name of the block just copied. At 0 there is none, hence the check first.
        if (start > 0 && ToUpper(lines[start - 1]) == wanted) break;
    }
}

// The counterpart of a block in a language file: messages 1 to blockLines, without place 0 and
// without the later ones.
std::string Messages::LanguageBlock() const {
    return JoinLines({texts_.begin() + 1, texts_.begin() + 1 + blockLines});
}

std::string GetWizardCaptionSuffix() {
    return " - Kiltervane Wizard";
}
std::string GetWizardCaption(const Messages& messages, const std::string& title, bool titleOnly) {
    if (titleOnly) return title;
    return (title.empty() ? "" : title + " - ") + messages[Message::WizardTitle];
}

// --- Languages ---

WORD GetDefaultLangID(bool user, bool primary) {
    // The system gives the number as hexadecimal digits: "0407" is 0x407, or 1031. If it writes
    // none, the result is 0.
    char digits[16] = {};
    const LCID locale = user ? GetUserDefaultLCID() : GetSystemDefaultLCID();
    GetLocaleInfo(locale, primary ? LOCALE_IDEFAULTLANGUAGE : LOCALE_ILANGUAGE, digits, sizeof digits);
    return static_cast<WORD>(std::strtoul(digits, nullptr, 16));
}

// An unknown name gives the number of English, so the result alone doesn't tell whether the name
// was found.
std::string LanguageNameToLCID(std::string_view name) {
    for (const Language& language : languages) {
        if (EqualNoCase(language.name, name)) return std::to_string(language.number);
    }
    return "1033";
}

// Tries the exact number, then the language without its country: 3079 isn't in the table, but the
// system calls its language "German", which is.
std::string LCIDToLanguageName(LCID number) {
    if (const Language* language = FindLanguage(number)) return language->name;
    char name[100] = {};
    GetLocaleInfo(number, LOCALE_SENGLANGUAGE, name, sizeof name);
    const std::string main = LanguageNameToLCID(name);
    // Here 1033 means another country's English or an unknown language, and both give an empty
    // name; 1033 itself was found above. Any other number comes from the table, so FindLanguage
    // doesn't give null.
    return main == "1033" ? "" : FindLanguage(static_cast<LCID>(std::stoul(main)))->name;
}

// The short code that the system has for the language, as "de" for "German"; empty when the table
// has no such name.
std::string CodeOfLanguage(const std::string& name) {
    char code[8] = {};
    for (const Language& language : languages)
        if (EqualNoCase(language.name, name))
            GetLocaleInfo(language.number, LOCALE_SISO639LANGNAME, code, sizeof code);
    return code;
}

std::string OwnNameOfLanguage(const std::string& name) {
    for (const Language& language : languages) {
        if (EqualNoCase(language.name, name)) return language.ownName;
    }
    return name;
}

// --- Sizes ---

std::string GroupDigits(const Messages& messages, std::int64_t number) {
    std::string digits = std::to_string(number);
    // Keeps a separator from following the minus sign: -123456 gets one at 4 and none at 1, which
    // gives -123,456 in English.
    const int first = number < 0 ? 1 : 0;
    // Goes from right to left, so that an insertion doesn't move the places still to come: 1234567
    // gets one at 4, then at 1, and becomes 1,234,567.
    for (int at = static_cast<int>(digits.size()) - 3; at > first; at -= 3)
        digits.insert(at, messages[Message::DigitGroups]);
    return digits;
}

// Kilobytes begin only at 1 MB and megabytes at 1 GB, so their numbers are at least 1,024: 1048576
// bytes are "1,024 KB" in English. The division drops the remainder.
std::string FormatByteSize(const Messages& messages, std::int64_t bytes) {
    if (bytes < 0x100000) return GroupDigits(messages, bytes) + " " + messages[Message::Bytes];
    if (bytes < 0x40000000) return GroupDigits(messages, bytes / 1024) + " " + messages[Message::Kilobytes];
    return GroupDigits(messages, bytes / 1048576) + " " + messages[Message::Megabytes];
}

}  // namespace installer
