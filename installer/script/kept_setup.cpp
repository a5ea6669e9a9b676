/*
 * Keeps a copy of the setup program and its data in an application data folder named after the
 * product's revision, so that the product can later be changed or removed, and registers it with
 * the system. The folder follows from the revision and ALLUSERS, while a registry key below
 * instancesKey tells where the installed copy really lies. An instance.dat in each folder says
 * whose copy it is, by which leftovers of other runs are found. Removing an entry deletes that
 * registry key too, so what depends on it has to be read before, and a new entry written after.
 */
#include "installer/script/kept_setup.h"

#include <algorithm>
#include <filesystem>

#include "installer/script/feature_selections.h"
#include "installer/script/files.h"
#include "installer/script/texts.h"
#include "platform/system/errors.h"
#include "platform/system/registry.h"
#include "platform/system/registry_store.h"

namespace installer {

namespace {

// An empty result means that there is no folder, and callers have to check for it. The revision
// becomes part of a path that is later deleted with all its contents, so nothing but a plain name
// may get in.
std::string FolderFor(const Product& product, bool allUsers) {
    return IsPlainName(product.revision) ? GetAppDataFolder(allUsers) + product.revision + "\\" : "";
}

void Write(const std::string& file, const Texts& lines) {
    if (!WriteWholeFile(file, JoinLines(lines))) throw Failure(Message::CannotWrite, file, GetLastError());
}

// Whose copy it is: product code, package code and title.
Texts ReadInstance(const std::string& folder) {
    Texts instance;  // without a folder there is none, whatever the current one holds
    if (!folder.empty()) instance = ReadLines(folder + "instance.dat").value_or(Texts());
    // Callers index the entries without a check; a missing or short file gives empty ones.
    instance.resize(3);
    return instance;
}

// Older versions say whose a copy is only once it is whole; but their script names the product.
bool IsFor(const Engine& engine, const std::string& folder) {
    const std::string& code = engine.product.code;
    // An empty code matches nothing, or it would equal the empty entry of an unreadable
    // instance.dat. Without that file the product code is searched for in the bytes of the copied
    // program.
    if (code.empty() || FileExists(folder + "instance.dat"))
        return !code.empty() && ReadInstance(folder)[0] == code;
    const auto program = ReadWholeFile(folder + FileNameOf(engine.setup.program));
    return program && program->find(code) != program->npos;
}

// What is in use is put aside and goes at the next restart.
void RemoveCopy(const Engine& engine, const std::string& folder) {
    if (RemoveFolderTree(folder)) return;
    const std::string parent = FolderOf(RemoveBackslash(folder));
    // Takes the first free name beside the folder: "~0", or "~1" if an earlier removal has left a
    // "~0".
    int number = 0;
    while (FolderExists(parent + "~" + std::to_string(number))) ++number;
    const std::string aside = parent + "~" + std::to_string(number);
    if (!MoveFile(RemoveBackslash(folder).c_str(), aside.c_str())) return;
    // The files are registered before their folder, because a folder can go only once it is empty.
    DeleteFileOnReboot(aside + "\\" + FileNameOf(engine.setup.program));
    DeleteFileOnReboot(aside + "\\kze.lib");
    DeleteFileOnReboot(aside);
}

}  // namespace

// --- Where it is ---

std::string KeptSetup::Folder() const {
    // Worked out anew at each call, so a change of ALLUSERS between two calls leads to another
    // folder.
    return FolderFor(engine_.product, engine_.variables.IsTrue("ALLUSERS"));
}

std::string KeptSetup::File(std::string_view extension) const {
    // The name comes from the package: with "scan.msi", ".dat" gives "scan.dat" in the kept
    // folder. Without a folder the result is empty, not a bare file name that would land in the
    // current one.
    const std::string folder = Folder();
    return folder.empty() ? "" : folder + FileNameWithoutExt(engine_.setup.package) + std::string(extension);
}

// Root may have installed the same product for all users: who has one of his own means that.
std::string KeptSetup::InstalledFolder() const {
    for (const HKEY root : {HKEY_CURRENT_USER, HKEY_LOCAL_MACHINE}) {
        const auto folder = ReadRegistryText(root, (instancesKey + engine_.product.code).c_str(), "");
        if (folder && !folder->empty()) return AddBackslash(*folder);
    }
    return "";
}

std::string KeptSetup::FindFile(std::string_view extension) const {
    const std::string installed = InstalledFolder();
    Texts folders{FolderFor(engine_.product, true), FolderFor(engine_.product, false)};
    // Runs that came to nothing may have left choices for other users.
    const bool isInstalled =
        std::ranges::any_of(folders, [&](const auto& folder) { return EqualNoCase(folder, installed); });
    // If the registered folder is one of the two for this revision, only that one counts.
    // Otherwise nothing or another revision is installed, and both are searched, the one for all
    // users first.
    if (isInstalled) folders = {installed};
    for (const std::string& folder : folders) {
        const std::string file = folder + FileNameWithoutExt(engine_.setup.package) + std::string(extension);
        // An empty folder is passed over, since the bare name would be looked for in the current
        // one.
        if (!folder.empty() && FileExists(file)) return file;
    }
    return "";
}

std::string KeptSetup::Language() const {
    Texts files{FindFile(".lan")};
    const std::string installed = InstalledFolder();
    // The installed copy may be of another revision, whose folder and package name FindFile
    // doesn't try; so any language file there will do. The list may come back empty, hence the
    // check below.
    if (files.front().empty() && !installed.empty()) files = FindAllFiles(installed + "*.lan", false, false);
    const Texts lines = files.empty() ? Texts() : ReadLines(files.front()).value_or(Texts());
    return lines.empty() ? "" : lines.front();
}

Uninstall KeptSetup::GetUninstall() const {
    const std::string key = uninstallKey + engine_.variables.GetVariable("TITLE");
    const std::string command =
        ReadRegistryText(engine_.ProductRoot(), key.c_str(), "UninstallString").value_or("");
    const std::size_t open = command.find('"');
    // Takes what stands between the first two quotes: "C:\x\setup.exe" REMOVE=TRUE gives
    // C:\x\setup.exe. Without a quote the whole text is the program, and without an entry both
    // results come from an empty text.
    const std::string program =
        open == command.npos ? command : command.substr(open + 1, command.find('"', open + 1) - open - 1);
    return {program, FolderOf(program)};
}

Texts KeptSetup::All() const {  // also of runs that were killed
    Texts folders{FolderFor(engine_.product, true), FolderFor(engine_.product, false), InstalledFolder()};
    for (const bool allUsers : {true, false}) {
        // Finds folders of other revisions too, as IsFor goes by the product code. A folder
        // already listed above can appear a second time.
        for (const std::string& folder : ListSubfolders(GetAppDataFolder(allUsers), false))
            if (IsFor(engine_, folder + "\\")) folders.push_back(folder + "\\");
    }
    // Callers delete each folder in the list, so an empty one must not get through.
    std::erase(folders, "");
    return folders;
}

// --- Its files ---

void KeptSetup::WriteInstance() const {
    const Product& product = engine_.product;
    // ReadInstance's callers use the first entry as the code and the third as the title, so this
    // order has to stay.
    Write(Folder() + "instance.dat",
          {product.code, product.revision, engine_.variables.GetVariable("TITLE")});
}

// Those of the running setup that aren't there yet.
Texts KeptSetup::Files() const {
    const Setup& setup = engine_.setup;
    const std::string base = setup.ProgramFolder() + setup.BaseName();
    Texts files = setup.Libraries();
    files.insert(files.end(), {setup.program, setup.package, base + ".res",
                               setup.ProgramFolder() + "lang.loc", setup.ProgramFolder() + "setup.bmp"});
    // When the kept copy itself is running, its files already lie in the folder and would be
    // copied onto themselves. Files that don't exist are left out, so Copy doesn't fail on an
    // optional one.
    std::erase_if(files, [&](const std::string& file) {
        return !FileExists(file) || EqualNoCase(file, Folder() + FileNameOf(file));
    });
    return files;
}

std::int64_t KeptSetup::Size() const {
    // A maintenance run counts no space for the copy.
    if (engine_.variables.IsTrue("MAINTENANCE")) return 0;
    std::int64_t size = 0;
    std::error_code none;
    for (const std::string& file : Files())
        size += static_cast<std::int64_t>(
            std::filesystem::file_size(LinuxPath(file), none));  // the package is a link
    return size;
}

void KeptSetup::Copy() const {
    WriteInstance();  // first: whoever finds half a copy knows whose it is
    for (const std::string& file : Files()) {
        const std::string copy = Folder() + FileNameOf(file);
        // A failure leaves the files copied so far; instance.dat is already there, so All finds
        // them later.
        if (!ReplaceFile(file, copy)) throw Failure(Message::CannotWrite, copy, GetLastError());
    }
}

void KeptSetup::KeepProperties() const {
    Texts lines;
    // Names and values alternate, one line each: two properties make four lines. A line break
    // within a value would shift all that follow.
    for (const auto& [name, value] : engine_.properties) lines.insert(lines.end(), {name, value});
    Write(File(".par"), lines);
}

void KeptSetup::KeepChoices() const {
    if (!SaveFeatureSelections(engine_, File(".dat"), false, true))
        throw Failure(Message::CannotWrite, File(".dat"), GetLastError());
    KeepProperties();
    const std::string language = engine_.variables.GetVariable("LANGUAGE");
    if (language.empty()) {
        // A file from an earlier choice would otherwise still be read by Language.
        DeleteFile(File(".lan").c_str());
    } else {
        Write(File(".lan"), {language});
    }
    // Choices can be kept without a copy of the program, and the folder must be recognizable then
    // too.
    WriteInstance();
}

// Has to run before WriteUninstallEntry: RemoveEntry deletes the keys by product code that the new
// entry writes.
void KeptSetup::ReplaceOthers() const {
    // The version before may have had another title, or other users.
    if (const std::string replaced = InstalledFolder(); !replaced.empty())
        RemoveEntry(ReadInstance(replaced)[2]);
    for (const std::string& other : All())
        if (!EqualNoCase(other, Folder())) RemoveFolderTree(other);
}

void KeptSetup::Remove() const {
    // The title under which the product was installed may differ from today's. It is read first,
    // because RemoveEntry deletes the key that leads to its instance.dat.
    if (const std::string title = ReadInstance(InstalledFolder())[2]; !title.empty()) RemoveEntry(title);
    // If instance.dat gave no title, the key with the installed folder still exists here. All has
    // to read it before the next line deletes it.
    const Texts copies = All();
    RemoveEntry(engine_.variables.GetVariable("TITLE"));
    for (const std::string& copy : copies) RemoveCopy(engine_, copy);
}

// --- The uninstall entry ---

void KeptSetup::WriteUninstallEntry() const {
    const ForAllUsers scope(
        engine_.variables.IsTrue("ALLUSERS"));  // whose setups may want to know that it is there
    const Product& product = engine_.product;
    const std::string title = engine_.variables.GetVariable("TITLE");
    const std::string program = Folder() + FileNameOf(engine_.setup.program);
    const auto write = [&](const std::string& key, const char* name, const std::string& value) {
        if (!WriteRegistryText(engine_.ProductRoot(), key.c_str(), name, value))
            throw Failure(Message::RegistryRefused);
    };
    // Below the product code stands the bare path; the full entry, which GetUninstall reads, goes
    // below the title.
    write(uninstallKey + product.code, "UninstallString", program);
    const std::pair<const char*, std::string> values[] = {
        {"DisplayIcon", program},
        {"DisplayName", title},
        {"UninstallString", QuoteArgument(program) + " REMOVE=TRUE MODIFY=FALSE"},
        {"ModifyPath", program},
        {"Publisher", product.company},
        {"Contact", product.contact},
        {"HelpLink", product.helpLink},
        {"URLUpdateInfo", product.updateLink},
        {"Comments", product.comments},
        {"InstallLocation", engine_.variables.GetVariable("TARGETDIR")},
    };
    for (const auto& [name, value] : values) write(uninstallKey + title, name, value);
    // Written last: if a write above is refused and throws, InstalledFolder isn't yet pointed to
    // this copy.
    write(instancesKey + product.code, "", Folder());
}

void KeptSetup::RemoveEntry(const std::string& title) const {
    const ForAllUsers scope(true);
    const std::string& code = engine_.product.code;
    const bool isNamed = title.find_first_not_of('\\') != title.npos;  // else all products' keys would go
    // Both roots are cleared, whatever ALLUSERS says now, since the product may have been
    // installed the other way before.
    for (const HKEY root : {HKEY_LOCAL_MACHINE, HKEY_CURRENT_USER}) {
        if (isNamed) RegDeleteTree(root, (uninstallKey + title).c_str());
        // A code that isn't a plain name could reach beyond the product's own keys, so the keys
        // made from it are left alone.
        if (!IsPlainName(code)) continue;
        RegDeleteTree(root, (uninstallKey + code).c_str());
        RegDeleteTree(root, (instancesKey + code).c_str());
        // The kit's own keys go with its last product; those with others below them are refused.
        for (std::string key = RemoveBackslash(instancesKey); !EqualNoCase(key, "SOFTWARE");
             key = RemoveBackslash(FolderOf(key))) {
            // Climbs from the key of the instances to its parents and stops below SOFTWARE.
            // RegDeleteKey refuses a key that still has others below it, which ends the climb; one
            // that is already missing doesn't, as its parent may still be there.
            const LONG error = RegDeleteKey(root, key.c_str());
            if (error != ERROR_SUCCESS && error != ERROR_FILE_NOT_FOUND) break;
        }
    }
}

}  // namespace installer
