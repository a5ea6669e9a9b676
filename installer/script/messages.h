// The texts that setup shows outside the wizard's pages, in the user's language.
#pragma once

#include <array>
#include <string>
#include <string_view>

#include "platform/types.h"

namespace installer {

// By their line in a language block; see messages.cpp for the texts.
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
    RetryDownload = 25,
    RetryExtraction = 33,
    ReallyCancel = 40,
    Error = 44,
    OutOfDiskSpace = 48,
    SelectLanguage = 89,
};

class Messages {
  public:
    Messages();  // English

    const std::string& operator[](int line) const { return texts_[line]; }
    const std::string& operator[](Message message) const { return texts_[static_cast<int>(message)]; }

    // The block of the user's language, else the last one.
    void LoadLanguageFile(const std::string& file);
    std::string LanguageBlock() const;  // this table as such a file holds it

  private:
    std::array<std::string, 116> texts_;
};

// "Title - Kiltervane Wizard", in the user's language; the title alone when the kit's name is to be hidden.
std::string GetWizardCaption(const Messages& messages, const std::string& title, bool titleOnly);
std::string GetWizardCaptionSuffix();  // in English

WORD GetDefaultLangID(bool user, bool primary);
std::string LanguageNameToLCID(std::string_view name);  // decimal; "1033" for an unknown name
std::string LCIDToLanguageName(LCID language);          // empty when there is none

// "1,048,575 bytes", "1,024 KB".
std::string FormatByteSize(const Messages& messages, std::int64_t bytes);
std::string GroupDigits(std::int64_t number);

}  // namespace installer
