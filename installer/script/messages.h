// The texts that setup shows outside the wizard's pages, in the user's language.
#pragma once

#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

#include "platform/types.h"

namespace installer {

// By their line in a language block, and behind it; see messages.cpp for the texts.
enum class Message {
    ResourceNotFound = 2,
    ResourceDamaged = 3,
    DatabaseNotFound = 4,
    RuntimeError = 5,
    Bytes = 6,
    Kilobytes = 7,
    Megabytes = 8,
    GetUndefined = 9,
    SetUndefined = 10,
    Copying = 11,
    CopyFailed = 12,
    Downloading = 13,
    DownloadFailed = 14,
    Extracting = 15,
    ExtractFailed = 16,
    LocateSources = 17,
    SourcesNotFound = 18,
    GeneralFailure = 19,
    ScriptError = 20,
    PercentComplete = 21,
    BytesReceived = 22,
    WizardTitle = 23,
    Preparing = 24,
    RetryDownload = 25,  // to 53: the texts of the forms that ask whether to try again
    Yes = 31,
    No = 32,
    RetryExtraction = 33,
    Ok = 38,
    Cancel = 39,
    ReallyCancel = 40,
    Error = 44,
    Warning = 45,
    OutOfDiskSpace = 48,
    LastOfRetryForms = 53,
    SelectLanguage = 89,
    WhichLanguage = 90,
    NoMovies = 112,
    InstallComponent = 113,
    InstallEntireComponent = 114,
    LeaveOutComponent = 115,
    CannotWrite = 116,
    CannotRead = 117,
    CannotMakeFolder = 118,
    FolderInTheWay = 119,
    RegistryRefused = 120,
    PackageDamaged = 121,
    ContentMissing = 122,
    PackageTooNew = 123,
    NoPlaceForFile = 124,
    NoFolderNamed = 125,
    NoHomeFolder = 126,
    PatchForOtherVersion = 127,
    ForeignFiles = 134,
    ReplaceForeignFiles = 135,
    DigitGroups = 136,
    OtherSetupRuns = 137,
    FileInTheWay = 138,
    OthersCanWrite = 139,
    ServerRefuses = 140,
    ServerUnreachable = 141,
    ConnectionBroke = 142,
    ListDamaged = 143,
    LettersMissing = 144,
    NoNumber = 145,
    RestartToComplete = 146,
    RestartToGoOn = 147,
    RestartAndRunAgain = 148,
    TooLittleRoom = 149,
    FolderIsOpen = 150,
    OthersShareFolder = 151,
    RestartNow = 152,
    UseSharedFolder = 153,
    ProgramMissing = 154,
    RemoveProduct = 155,
};

// Something went wrong that the user is told in their language. what() is English, for the log.
struct Failure : std::runtime_error {
    // `name` stands for "%1" in the sentence; the system's own reason, if any, follows it.
    explicit Failure(Message sentence, const std::string& name = "", DWORD reason = 0);

    Message sentence;
    std::string name;
    DWORD reason;
};

// Why root installs no programs in a folder where others can write, there or not.
Failure UnsafeFolder(const std::string& folder);

class Messages {
  public:
    static constexpr int blockLines = 115;

    Messages();  // English

    const std::string& operator[](Message message) const { return texts_[static_cast<int>(message)]; }

    int Count() const { return static_cast<int>(texts_.size()); }
    std::string Sentence(Message sentence, const std::string& name, DWORD reason) const;  // as in Failure
    std::string TextOf(const std::exception& error) const;  // its own text unless it is a Failure
    // What the system says in English, in the user's language if there is a message for it.
    std::string ReasonText(const std::string& why) const;

    // The block of the user's language, else the last one. A file with a single block may go on with the
    // messages behind it.
    void LoadLanguageFile(const std::string& file);
    std::string LanguageBlock() const;  // as such a file holds it

  private:
    std::vector<std::string> texts_;
};

// "Title - Kiltervane Wizard", in the user's language; the title alone when the kit's name is to be hidden.
std::string GetWizardCaption(const Messages& messages, const std::string& title, bool titleOnly);
std::string GetWizardCaptionSuffix();  // in English

WORD GetDefaultLangID(bool user, bool primary);
std::string LanguageNameToLCID(std::string_view name);   // decimal; "1033" for an unknown name
std::string LCIDToLanguageName(LCID language);           // empty when there is none
std::string CodeOfLanguage(const std::string& name);     // "de" for "German"; empty for an unknown name
std::string OwnNameOfLanguage(const std::string& name);  // "Deutsch" for "German"; unknown ones stay

// "1,048,575 bytes", "1,024 KB".
std::string FormatByteSize(const Messages& messages, std::int64_t bytes);
std::string GroupDigits(const Messages& messages, std::int64_t number);

}  // namespace installer
