// Open, save and folder dialogs as callers know them.
#include "platform/dialogs/common_dialogs.h"

#include <algorithm>
#include <cstring>

#include "platform/dialogs/file_dialog.h"
#include "platform/system/handles.h"
#include "platform/system/paths.h"
#include "platform/system/text.h"
#include "platform/window/control_hooks.h"
#include "platform/window/display.h"
#include "platform/window/script.h"

namespace {

thread_local DWORD lastFailure = 0;

FileQuestion QuestionOf(const OPENFILENAME& choice, FileQuestion::Kind kind) {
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
    for (const char* text = choice.lpstrFilter; text && *text;) {
        const char* patterns = text + std::strlen(text) + 1;
        question.filters.emplace_back(text, patterns);
        text = patterns + std::strlen(patterns) + 1;
    }
    question.filter = choice.nFilterIndex ? choice.nFilterIndex - 1 : 0;

    const std::string name = choice.lpstrFile ? choice.lpstrFile : "";
    const std::size_t slash = name.find_last_of("\\/");
    question.name = slash == std::string::npos ? name : name.substr(slash + 1);
    if (slash != std::string::npos)
        question.folder = LinuxPath(name.substr(0, slash + 1));
    else if (choice.lpstrInitialDir)
        question.folder = LinuxPath(choice.lpstrInitialDir);
    return question;
}

std::vector<std::string> SplitPaths(const std::string& paths) {
    std::vector<std::string> split;
    for (std::size_t start = 0; start < paths.size();) {
        const std::size_t end = std::min(paths.find(';', start), paths.size());
        split.push_back(LinuxPath(paths.substr(start, end - start)));
        start = end + 1;
    }
    return split;
}

std::vector<std::string> Ask(HWND owner, FileQuestion& question) {
    if (const auto scripted = ScriptedFile()) {
        if (scripted->filter) question.filter = scripted->filter - 1;
        return SplitPaths(scripted->path);
    }
    return Display::Get() ? AskForFiles(owner, question) : std::vector<std::string>();
}

std::vector<std::string> ChooseFiles(OPENFILENAME& choice, FileQuestion::Kind kind) {
    FileQuestion question = QuestionOf(choice, kind);
    std::vector<std::string> paths = Ask(choice.hwndOwner, question);
    for (std::string& path : paths) path = SystemPath(path);
    if (!paths.empty()) choice.nFilterIndex = static_cast<DWORD>(question.filter + 1);
    return paths;
}

// One path, or the folder and the names, each with its zero.
std::string Joined(const std::vector<std::string>& paths, std::size_t& nameOffset) {
    nameOffset = paths.front().find_last_of('\\') + 1;
    if (paths.size() == 1) return paths.front() + '\0';
    std::string joined = paths.front().substr(0, nameOffset - 1) + '\0';
    for (const std::string& path : paths) joined += path.substr(path.find_last_of('\\') + 1) + '\0';
    return joined + '\0';
}

BOOL Choose(OPENFILENAME& choice, FileQuestion::Kind kind) {
    lastFailure = 0;
    const std::vector<std::string> paths = ChooseFiles(choice, kind);
    if (paths.empty()) return FALSE;
    std::size_t nameOffset = 0;
    const std::string text = Joined(paths, nameOffset);
    if (!choice.lpstrFile || text.size() > choice.nMaxFile) {
        lastFailure = FNERR_BUFFERTOOSMALL;
        return FALSE;
    }
    std::memcpy(choice.lpstrFile, text.data(), text.size());
    const std::string name = choice.lpstrFile + nameOffset;
    const std::size_t dot = name.find_last_of('.');
    choice.nFileOffset = static_cast<WORD>(nameOffset);
    choice.nFileExtension = static_cast<WORD>(dot == std::string::npos ? 0 : nameOffset + dot + 1);
    if (choice.lpstrFileTitle) CopyText(name, choice.lpstrFileTitle, static_cast<int>(choice.nMaxFileTitle));
    return TRUE;
}

struct ChosenFolder : HandleObject {
    explicit ChosenFolder(std::string where) : path(std::move(where)) {}
    std::string path;
};

}  // namespace

BOOL GetOpenFileName(OPENFILENAME* choice) {
    return Choose(*choice, FileQuestion::Open);
}

static std::vector<std::string> AskWithoutBuffer(OPENFILENAME& choice, FileQuestion::Kind kind,
                                                 std::string& first) {
    choice.lpstrFile = first.data();
    const std::vector<std::string> paths = ChooseFiles(choice, kind);
    choice.lpstrFile = nullptr;
    return paths;
}

std::vector<std::string> AskForFilesToOpen(OPENFILENAME& choice, std::string first) {
    return AskWithoutBuffer(choice, FileQuestion::Open, first);
}

std::string AskForFileToSave(OPENFILENAME& choice, std::string first) {
    const std::vector<std::string> paths = AskWithoutBuffer(choice, FileQuestion::Save, first);
    return paths.empty() ? "" : paths.front();
}

DWORD CommDlgExtendedError() {
    return lastFailure;
}

PIDLIST SHBrowseForFolder(BROWSEINFO* choice) {
    const auto root = FindHandle<ChosenFolder>(choice->pidlRoot);
    FileQuestion question;
    question.kind = FileQuestion::Folder;
    question.title = InUsersLanguage("Browse for Folder", "Ordner wählen");
    question.prompt = choice->lpszTitle ? choice->lpszTitle : "";
    question.folder = root ? root->path : "";
    const auto paths = Ask(choice->hwndOwner, question);
    if (paths.empty()) return 0;
    if (choice->pszDisplayName)
        CopyText(paths.front().substr(paths.front().find_last_of('/') + 1), choice->pszDisplayName, MAX_PATH);
    return AddHandle(std::make_shared<ChosenFolder>(paths.front()));
}

BOOL SHGetPathFromIDList(PIDLIST folder, char* path) {
    const auto chosen = FindHandle<ChosenFolder>(folder);
    return chosen && CopyText(SystemPath(chosen->path), path, MAX_PATH) > 0;
}

void ILFree(PIDLIST folder) {
    RemoveHandle(folder);
}
