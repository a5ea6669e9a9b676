// Open, save and folder dialogs as callers know them.
#include "platform/dialogs/common_dialogs.h"

#include <algorithm>
#include <cstring>
#include <filesystem>

#include "platform/dialogs/file_dialog.h"
#include "platform/dialogs/folder_contents.h"
#include "platform/system/paths.h"
#include "platform/window/control_hooks.h"
#include "platform/window/display.h"
#include "platform/window/script.h"

namespace fs = std::filesystem;

namespace {

FileQuestion QuestionOf(const OPENFILENAME& choice, FileQuestion::Kind kind, const std::string& first) {
    FileQuestion question;
    question.kind = kind;
    question.title = choice.lpstrTitle            ? choice.lpstrTitle
                     : kind == FileQuestion::Save ? InUsersLanguage("Save As", "Speichern unter")
                                                  : InUsersLanguage("Open", "Öffnen");
    question.extension = choice.lpstrDefExt ? choice.lpstrDefExt : "";
    question.several = kind == FileQuestion::Open && choice.Flags & OFN_ALLOWMULTISELECT;
    question.mustExist = choice.Flags & OFN_FILEMUSTEXIST;
    question.askBeforeReplacing = kind == FileQuestion::Save && choice.Flags & OFN_OVERWRITEPROMPT;
    question.askBeforeCreating = choice.Flags & OFN_CREATEPROMPT;
    // The filter is a row of pairs, name and patterns, each string ended by a zero and the whole
    // by an empty name, as in "Text\0*.txt\0\0". Names and patterns have to come in pairs, since
    // both are read before the next test.
    for (const char* text = choice.lpstrFilter; text && *text;) {
        const char* patterns = text + std::strlen(text) + 1;
        question.filters.emplace_back(text, patterns);
        text = patterns + std::strlen(patterns) + 1;
    }
    // The request counts filters from 1, the question from 0; a 0 in the request also means the
    // first. ChooseFiles turns it back.
    question.filter = choice.nFilterIndex ? choice.nFilterIndex - 1 : 0;

    const std::size_t slash = first.find_last_of("\\/");
    question.name = slash == std::string::npos ? first : first.substr(slash + 1);
    if (slash != std::string::npos)
        question.folder = LinuxPath(first.substr(0, slash + 1));
    else if (choice.lpstrInitialDir)
        question.folder = LinuxPath(choice.lpstrInitialDir);
    return question;
}

std::vector<std::string> SplitPaths(const std::string& paths) {
    std::vector<std::string> split;
    for (std::size_t start = 0; start < paths.size();) {
        // Without a further semicolon, npos is cut down to the length, so the last path ends
        // there. An empty text gives no paths, which the callers take as cancelled.
        const std::size_t end = std::min(paths.find(';', start), paths.size());
        split.push_back(LinuxPath(paths.substr(start, end - start)));
        start = end + 1;
    }
    return split;
}

// A script answers in place of the dialog; its filter counts from 1, and 0 leaves the one in
// question. The result is empty too when there is no display to ask on.
std::vector<std::string> Ask(HWND owner, FileQuestion& question) {
    if (const auto scripted = ScriptedFile()) {
        if (scripted->filter) question.filter = scripted->filter - 1;
        return SplitPaths(scripted->path);
    }
    return Display::Get() ? AskForFiles(owner, question) : std::vector<std::string>();
}

// The folder itself or the next one around it that is there; empty for none.
std::string NearestFolder(const std::string& path) {
    std::string folder = ShownPath(path);
    // With it, is_directory gives false for a folder that can't be reached instead of throwing,
    // and the search goes on outwards.
    std::error_code unreachable;
    while (!folder.empty() && !fs::is_directory(folder, unreachable)) folder = ParentFolder(folder);
    return folder;
}

std::vector<std::string> ChooseFiles(OPENFILENAME& choice, FileQuestion::Kind kind,
                                     const std::string& first) {
    FileQuestion question = QuestionOf(choice, kind, first);
    std::vector<std::string> paths = Ask(choice.hwndOwner, question);
    for (std::string& path : paths) path = SystemPath(path);
    // Only with a result, so that cancelling leaves the program's filter as it was.
    if (!paths.empty()) choice.nFilterIndex = static_cast<DWORD>(question.filter + 1);
    return paths;
}

}  // namespace

std::vector<std::string> AskForFilesToOpen(OPENFILENAME& choice, const std::string& first) {
    return ChooseFiles(choice, FileQuestion::Open, first);
}

std::string AskForFileToSave(OPENFILENAME& choice, const std::string& first) {
    const std::vector<std::string> paths = ChooseFiles(choice, FileQuestion::Save, first);
    return paths.empty() ? "" : paths.front();
}

std::optional<std::string> AskForFolder(HWND owner, const std::string& prompt, const std::string& start) {
    FileQuestion question;
    question.kind = FileQuestion::Folder;
    question.title = InUsersLanguage("Browse for Folder", "Ordner wählen");
    question.prompt = prompt;
    question.folder = NearestFolder(start);
    const std::vector<std::string> paths = Ask(owner, question);
    // Nothing rather than an empty string, so cancelling can't be taken for a folder.
    if (paths.empty()) return std::nullopt;
    return SystemPath(paths.front());
}
