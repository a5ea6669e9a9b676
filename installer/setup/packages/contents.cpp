/*
 * Turns the rows of a package table into the Contents that an installation has to bring: files,
 * folders, registry and settings values, copies, deletions, services and remarks. ChooseContents
 * gives each row to a Chooser, which drops those whose statement isn't switched on and sends the
 * others to the method for their kind. Most methods write to contents_ at once; shortcuts and data
 * sources are only collected, because they depend on rows that may come later. Take finishes them
 * and moves the result out, so it has to be the last call.
 */
#include "installer/setup/packages/contents.h"

#include <dlfcn.h>

#include <algorithm>
#include <span>

#include "installer/script/files.h"
#include "installer/script/machine.h"
#include "installer/script/menu_entry.h"
#include "installer/script/messages.h"
#include "installer/script/texts.h"
#include "installer/script/variables.h"
#include "installer/setup/packages/desktop_files.h"
#include "installer/setup/packages/services.h"
#include "platform/com/units.h"
#include "platform/system/ini.h"
#include "platform/system/ini_file.h"
#include "platform/system/paths.h"
#include "platform/system/processes.h"
#include "platform/system/shell.h"

namespace installer {

namespace {

using Values = std::map<std::string, std::string, LessNoCase>;

// "A" and the statement's identifier
bool IsSwitch(const std::pair<std::string, std::string>& property) {
    // "A" and eight characters: the property "AB1234567" with a true value switches on the
    // statement "B1234567".
    constexpr std::size_t length = 9;
    return property.first.size() == length && property.first.starts_with('A') && IsTrueText(property.second);
}

// Keeps only a reference to the run, which has to outlive it.
class Chooser {
  public:
    explicit Chooser(const PackageRun& run) : run_(run) {
        for (const auto& [name, value] : run.properties) values_[name] = ExpandNewlines(value);
        // Set after the copying, so that these win over properties of the same names.
        values_["TARGETDIR"] = RemoveBackslash(run.targetFolder);
        if (!run.language.empty()) values_["ProductLanguage"] = LanguageNameToLCID(run.language);
        for (const auto& property : run.properties) {
            if (IsSwitch(property)) switchedOn_.insert(property.first.substr(1));
        }
    }

    void Add(const PackageRow& row) {
        // Tested before the kind: a row of an unknown kind stops the installation only if its
        // statement was chosen.
        if (!switchedOn_.contains(row[0])) return;
        const auto kind = std::ranges::find(Kinds(), row.kind, &Kind::name);
        if (kind == Kinds().end()) throw Failure(Message::PackageTooNew, row.kind);
        // Without a full installation there are entry points alone, which start setup for the rest.
        if (run_.fullInstall || kind->isEntryPoint) (this->*kind->add)(row);
    }

    // The order matters. AddRemoval looks through the collected shortcuts and may add one, and
    // PlaceShortcut asks which files, folders and copies there are, so it comes last.
    Contents Take() {
        for (const PackageRow& source : dataSources_) AddDataSource(source);
        AddRemoval();
        for (const MenuEntry& shortcut : shortcuts_) PlaceShortcut(shortcut);
        return std::move(contents_);
    }

  private:
    struct Kind {
        std::string_view name;
        void (Chooser::*add)(const PackageRow& row);
        bool isEntryPoint = false;
    };
    // A new kind needs a line here and a method. "assembly" is listed although nothing is done for
    // it: otherwise its rows would be refused as those of a package that is too new.
    static std::span<const Kind> Kinds() {
        static constexpr Kind rows[] = {
            {"file", &Chooser::AddFile},
            {"folder", &Chooser::AddFolder},
            {"registry", &Chooser::AddRegistry},
            {"shortcut", &Chooser::AddShortcut, true},
            {"filetype", &Chooser::AddFileType, true},
            {"environment", &Chooser::AddEnvironment},
            {"ini", &Chooser::AddSetting},
            {"copy", &Chooser::AddCopy},
            {"delete", &Chooser::AddDeletion},
            {"service", &Chooser::AddService},
            {"control", &Chooser::AddControl},
            {"odbcdriver", &Chooser::AddDatabaseDriver},
            {"datasource", &Chooser::KeepDataSource},
            {"assembly", &Chooser::PassOver},
        };
        return rows;
    }

    std::string Value(const PackageRow& row, std::size_t column) const { return Expand(row[0], row[column]); }

    // [1] is the statement's first value, [NAME] a property.
    std::string Expand(const std::string& statement, const std::string& text) const {
        // For the statement "B1234567", "[1]" is looked up as "PB1234567_1" and "[TARGETDIR]" as
        // it stands. done marks how far the text has been copied. An unknown name stays in the
        // text with its brackets, and the search goes on behind its "[", so that "[a[1]" still has
        // its "[1]" replaced. Values are not expanded again themselves.
        std::string expanded;
        std::size_t done = 0;
        for (std::size_t open = text.find('['); open != text.npos; open = text.find('[', open + 1)) {
            const std::size_t close = text.find(']', open);
            if (close == text.npos) break;
            const std::string name = text.substr(open + 1, close - open - 1);
            auto value = values_.find(ParseNumber(name) ? "P" + statement + "_" + name : name);
            if (value == values_.end()) continue;
            expanded.append(text, done, open - done).append(value->second);
            done = close + 1;
        }
        return expanded.append(text, done);
    }

    // Gives a path one spelling, because paths are keys in contents_ and are looked up there
    // again. "C:\App\\a.txt" loses one backslash; the search starts at 1 so that a double one at
    // the very beginning, as in a network path, stays.
    static std::string FilePath(const std::string& folder, const std::string& name) {
        std::string path = AddBackslash(SystemPath(LinuxPath(folder))) + name;
        for (std::size_t twice; (twice = path.find("\\\\", 1)) != path.npos;) path.erase(twice, 1);
        return path;
    }

    // For files that are to be written. A folder can be empty because its property is; that stops
    // the installation instead of putting the file somewhere else.
    static std::string Place(const std::string& folder, const std::string& name) {
        if (folder.empty() || !IsPlainName(name)) throw Failure(Message::NoPlaceForFile, name);
        return FilePath(folder, name);
    }

    // For copying and deleting, where a path that has come to mean a whole drive would do the
    // greatest harm.
    static std::string Pattern(const std::string& path) {
        if (MeansWholeDrive(path)) throw Failure(Message::NoFolderNamed, path);
        return FilePath(FolderOf(path), FileNameOf(path));
    }

    // "HKMU" depends on whom the installation is for; other roots stay as they are.
    std::string Root(const std::string& root) const {
        return root != "HKMU" ? root : run_.allUsers ? "HKLM" : "HKCU";
    }

    // Menus show what lies in their own folder: a name alone, as STARTMENU, is one in it.
    std::string ShortcutFolder(const std::string& folder) const {
        return IsWholePath(folder) ? folder : GetMenuFolder(run_.allUsers) + folder;
    }

    // --- The kinds of rows, with the columns that table.h tells ---

    void AddFile(const PackageRow& row) {
        // The digest in row[4] leads to the content. A later row for the same path replaces the
        // earlier one.
        contents_.files[Place(Value(row, 1), row[2])] = {row[4], row[3] == "program"};
    }

    void AddFolder(const PackageRow& row) {
        // An empty folder is passed over here, not refused as it is for a file. Folders are kept
        // without their last backslash, and IsToBeOpened finds them in that form.
        if (const std::string folder = Value(row, 1); !folder.empty())
            contents_.folders.insert(RemoveBackslash(FilePath(folder, "")));
    }

    void AddRegistry(const PackageRow& row) {
        AddValue({Root(row[1]), Value(row, 2), Value(row, 3)}, row[4], Value(row, 5));
    }
    void AddValue(const RegistryPlace& place, const std::string& type, const std::string& value) {
        if (type != "number") return static_cast<void>(contents_.values[place] = RegistryText(value));
        // What isn't a number becomes -1 and fails together with the negative ones; the range is 0
        // to 4294967295, that of a DWORD.
        const std::int64_t number = ParseNumber(value).value_or(-1);
        if (number < 0 || number > 0xFFFFFFFF) throw Failure(Message::NoNumber, value);
        contents_.values[place] = RegistryNumber(static_cast<DWORD>(number));
    }

    void AddShortcut(const PackageRow& row) {
        MenuEntry shortcut{Value(row, 1), Value(row, 2), Value(row, 3),
                           Value(row, 4), Value(row, 5), Value(row, 6)};
        // The program itself isn't installed in this case, so its arguments and working folder
        // would mean nothing to the setup that is started instead.
        if (!run_.fullInstall) {
            shortcut.program = run_.keptSetup;
            shortcut.arguments = shortcut.workingFolder = "";
        }
        // Texts that the run has for this statement replace those of the row. There is no break:
        // of several with the same key the last one counts.
        for (const PackageText& text : run_.shortcuts) {
            if (!EqualNoCase(text.key, row[0])) continue;
            shortcut.name = text.first;
            shortcut.description = text.second;
            shortcut.others = text.others;
        }
        shortcuts_.push_back(std::move(shortcut));
    }

    // No desktop here lists what is installed. Scripts may have an entry of their own for the kept setup.
    void AddRemoval() {
        const auto startsSetup = [&](const MenuEntry& shortcut) {
            return LinuxPath(shortcut.program) == LinuxPath(run_.keptSetup);
        };
        // The name becomes that of a file, so one that isn't plain means that no entry is added.
        const bool isMissing = run_.fullInstall && IsPlainName(run_.removal.first);
        if (isMissing && std::ranges::none_of(shortcuts_, startsSetup))
            shortcuts_.push_back({.name = run_.removal.first,
                                  .program = run_.keptSetup,
                                  .arguments = "REMOVE=TRUE MODIFY=FALSE",
                                  .others = run_.removal.others});
    }

    // A folder, or a copy of a manual, that isn't there yet.
    bool IsToBeOpened(const std::string& path) const {
        const std::string place = FilePath(FolderOf(path), FileNameOf(path));
        // The document isn't at its target yet, so its source is tested: the copy's source folder
        // with the file name that the shortcut wants.
        const auto brings = [&](const LocalFiles& copy) {
            return EqualNoCase(copy.target, FolderOf(place)) &&
                   IsDocument(FolderOf(copy.pattern) + FileNameOf(place));
        };
        return (!path.empty() && place.ends_with('\\')) || contents_.folders.contains(place) ||
               std::ranges::any_of(contents_.copies, brings);
    }

    // Once it is known what else comes: manuals are opened, not started.
    void PlaceShortcut(const MenuEntry& shortcut) {
        const std::string folder = ShortcutFolder(shortcut.folder);
        const std::string& program = shortcut.program;
        // Such a folder gets a command under the shortcut's bare name, any other a ".desktop"
        // file.
        if (IsForCommands(RemoveBackslash(folder))) {
            // A link can't tell the program of another root folder, so only terminals of that one have it.
            if (HasOwnRoot() && !IsBelowRoot(LinuxPath(folder))) return;
            contents_.commands[Place(folder, shortcut.name)] = CommandText(shortcut);
            return;
        }
        // For a file of this package its own row tells whether it is a program. Only for others is
        // it judged by the address, the file or what the copies bring.
        const auto own = contents_.files.find(FilePath(FolderOf(program), FileNameOf(program)));
        const bool isDocument = own == contents_.files.end()
                                    ? IsWebAddress(program) || IsDocument(program) || IsToBeOpened(program)
                                    : !own->second.isProgram;
        const bool isSetup = LinuxPath(program) == LinuxPath(run_.keptSetup);
        AddText(Place(folder, shortcut.name + ".desktop"), MenuEntryText(shortcut, isSetup, isDocument), true,
                false);
    }

    // For all programs of the next session: this user's, or everybody's.
    void AddEnvironment(const PackageRow& row) {
        const std::string name = SessionName(row[1]);
        if (!IsVariableName(name)) return LeaveOut("Set Environment \"" + name + "\"");
        // With a root folder of its own, even an installation for everybody writes to the home
        // folder, since the session reads nothing from that root.
        const bool isShared = run_.allUsers && !HasOwnRoot();
        const std::string home = isShared ? "" : HomeFolder();
        if (!isShared && home.empty()) throw Failure(Message::NoHomeFolder, name);
        const std::string folder = isShared ? "/etc/environment.d" : home + "/.config/environment.d";
        // A file of its own for each product: of several with one name, the session reads a single one.
        std::string code = ToLower(run_.productCode);
        // The name "PAGES" of the product "{12AB}" gives the file "PAGES.12ab.conf".
        std::erase_if(code, [](char letter) { return letter == '{' || letter == '}'; });
        const std::string file = name + "." + code;
        const std::string value = "=\"" + SessionValue(Value(row, 2)) + "\"\n";
        AddText(Place(folder, file + ".conf"), name + value, false, !isShared);
        // Terminals and log-ons from elsewhere don't read it: there "$$" would be a number.
        if (isShared)
            AddText(Place("/etc/profile.d", file + ".sh"),
                    "export " + name + ReplaceText(value, "$$", "\\$", false), false, false);
    }

    // A file that the package has no content for.
    void AddText(const std::string& path, const std::string& text, bool isProgram, bool isPrivate) {
        // Enters the text like a file of the package: the file has the digest, and the digest
        // leads to the text. Equal texts are therefore stored once.
        const std::string digest = DigestOf(text);
        contents_.files[path] = {digest, isProgram, isPrivate};
        contents_.texts[digest] = text;
    }

    void AddFileType(const PackageRow& row) {
        std::string type = Value(row, 1), description = Value(row, 2);
        const std::string extension = Value(row, 3);
        // Without a full installation, opening such a file starts the kept setup.
        const std::string command = run_.fullInstall ? Value(row, 4) : QuoteArgument(run_.keptSetup);
        for (const PackageText& text : run_.fileTypes) {
            if (!EqualNoCase(text.key, type)) continue;
            type = text.first;
            description = text.second;
            // Unlike with shortcuts, the first match counts.
            break;
        }
        const std::size_t name = extension.find_first_not_of('.');  // "pag" and ".pag" are the same
        // For ".pag" name is 1, for "pag" 0, and both give the key ".pag". An extension that is
        // empty or has only dots gives npos: the type is then entered without one and the desktop
        // isn't told of it.
        if (name != extension.npos) AddValue({"HKCR", "." + extension.substr(name), ""}, "text", type);
        AddValue({"HKCR", type, ""}, "text", description);
        const std::string verb = Value(row, 5).empty() ? "open" : Value(row, 5);
        // A type may come without a command; it then has a description but nothing to start.
        if (!command.empty())
            AddValue({"HKCR", type + "\\shell\\" + verb + "\\command", ""}, "text", command);
        if (name != extension.npos && !command.empty())
            ShowFileType(type, description, extension.substr(name), command, EqualNoCase(verb, "open"));
    }

    // The desktop starts the command for files of this kind, another one than to open them if there is no such. A kind
    // that it doesn't know yet is described beside.
    void ShowFileType(const std::string& type, const std::string& description, const std::string& extension,
                      const std::string& command, bool isToOpen) {
        const std::string menu = GetMenuFolder(run_.allUsers), known = KnownKind(extension);
        // A type "Page File" with an unknown extension becomes "application/x-page-file".
        const std::string kind =
            known.empty() ? "application/x-" + ToLower(ReplaceText(type, " ", "-", false)) : known;
        Texts words = SplitCommandLine(command);
        if (words.empty() || !IsPlainName(type)) return;
        const std::string place = Place(menu, type + ".desktop");
        // With "%1" in front the file is itself the program, so there is nothing that could open
        // it.
        const bool startsItself = words[0] == "%1";
        // A command for another verb takes the place only while it is free, whereas "open"
        // overwrites what is there. So "open" wins in whichever order the rows come.
        if (startsItself || (!isToOpen && contents_.files.contains(place))) return;
        MenuEntry entry{.name = description.empty() ? type : description, .program = words[0], .opens = kind};
        // The first word is already the entry's program; the others become its arguments, quoted
        // again where they are joined.
        words.erase(words.begin());
        std::ranges::transform(words, words.begin(), WordForPrograms);
        entry.arguments = JoinCommandLine(words);
        AddText(place, MenuEntryText(entry, false, false), true, false);
        // The description goes into "mime\packages" beside the menu folder, not into it.
        if (known.empty())
            AddText(Place(FolderOf(RemoveBackslash(menu)) + "mime\\packages", type + ".xml"),
                    KindText(kind, description, extension), false, false);
    }

    void AddSetting(const PackageRow& row) {
        const std::string file = Value(row, 1), folder = FolderOf(file);
        // A bare file name means the Windows folder, as it does for the Windows functions that
        // write such settings.
        const std::string path = Place(folder.empty() ? WindowsFolder() : folder, FileNameOf(file));
        Texts files{path};
        const std::string shared = SharedIniFile(LinuxPath(path));
        // The value then goes to both files: the one that was named and the one that SharedIniFile
        // has for it.
        if (run_.allUsers && IsAdministrator() && !shared.empty()) files.push_back(SystemPath(shared));
        // The key is file, section and name. A line break in any part would start a line of its
        // own in the file, hence OneLine.
        for (const std::string& each : files)
            contents_.iniValues[{each, OneLine(Value(row, 2)), OneLine(Value(row, 3))}] =
                OneLine(Value(row, 4));
    }

    // --- Databases: the lists of unixODBC are settings files, of all users or of this one ---

    bool AreForAll() const { return run_.allUsers && !HasOwnRoot(); }

    void KeepDataSource(const PackageRow& row) { dataSources_.push_back(row); }
    void AddDatabaseDriver(const PackageRow& row) {
        const std::string folder = Value(row, 4), library = LinuxPath(Place(folder, row[2]));
        // Remembered for a single user too, although no list is written then: AddDataSource takes
        // the library from here.
        databaseDrivers_[row[1]] = library;
        if (!AreForAll()) return;
        const std::string list = SystemPath("/etc/odbcinst.ini");
        contents_.iniValues[{list, row[1], "Driver"}] = library;
        if (!row[3].empty()) contents_.iniValues[{list, row[1], "Setup"}] = LinuxPath(Place(folder, row[3]));
    }

    // This user's own name the library itself: he has no list of drivers.
    void AddDataSource(const PackageRow& row) {
        const std::string name = OneLine(row[1]), driver = row[2];
        const std::string list = SystemPath(AreForAll() ? "/etc/odbc.ini" : HomeFolder() + "/.odbc.ini");
        const auto own = databaseDrivers_.find(driver);
        // A driver that isn't from this package has no known library, so its name has to do, even
        // for a single user.
        const bool isListed = AreForAll() || own == databaseDrivers_.end();
        contents_.iniValues[{list, name, "Driver"}] = isListed ? driver : own->second;
        // "Server = db;Mode=a=b" gives "Server" the value "db" and "Mode" the value "a=b": only
        // the first sign divides. A part without one is skipped.
        for (const std::string& setting : SplitDelimitedText(Value(row, 3), ';')) {
            const std::size_t sign = setting.find('=');
            if (sign != setting.npos)
                contents_.iniValues[{list, name, std::string(TrimBlanks(setting.substr(0, sign)))}] =
                    WordForPrograms(std::string(TrimBlanks(setting.substr(sign + 1))));
        }
        // Loaded only to see whether unixODBC is there. The data source is entered in either case;
        // without the library there is a remark as well.
        void* const library = dlopen("libodbc.so.2", RTLD_LAZY);
        if (library) {
            dlclose(library);
            return;
        }
        contents_.remarks.push_back("The data source \"" + name +
                                    "\" can be used once unixODBC is installed on this computer");
    }

    void AddCopy(const PackageRow& row) {
        // The backslash makes the target a folder, with no file name left to split off.
        // IsToBeOpened compares it in this form.
        contents_.copies.push_back(
            {Pattern(Value(row, 1)), Pattern(AddBackslash(Value(row, 2))), EqualNoCase(row[3], "move")});
    }

    void AddDeletion(const PackageRow& row) {
        // The two switches are independent, so one path can be in both lists.
        if (IsTrueText(row[2])) contents_.deletions.push_back(Pattern(Value(row, 1)));
        if (IsTrueText(row[3])) contents_.leftovers.insert(Pattern(Value(row, 1)));
    }

    void AddService(const PackageRow& row) {
        const std::string name = Value(row, 1), named = Value(row, 3), account = Value(row, 5);
        if (!IsServiceName(name)) return LeaveOut("Install Service \"" + name + "\"");
        // A program named without a folder is searched for. If it isn't found the installation
        // stops, while an unusable service name only leaves a remark.
        const std::string program = FolderOf(named).empty() ? FindProgram(named) : named;
        if (program.empty()) throw Failure(Message::ProgramMissing, named);
        if (!IsSafeForPrograms(program)) throw UnsafeFolder(FolderOf(program));
        // Outside the machine's own services the account is dropped, both here and in the text
        // below, and the user is told.
        if (!account.empty() && !AreForMachine())
            contents_.remarks.push_back("The service \"" + name +
                                        "\" runs as this user: only root can let \"" + account +
                                        "\" run it.");
        AddText(Place(ServiceFolder(), name + ".service"),
                ServiceText({OneLine(Value(row, 2)), program, OneLine(Value(row, 4)),
                             AreForMachine() ? OneLine(account) : "", OneLine(Value(row, 6))}),
                false, false);
    }

    void AddControl(const PackageRow& row) {
        const std::string name = Value(row, 1), action = ToLower(Value(row, 2));
        const bool isKnown = action == "start" || action == "stop" || action == "delete";
        if (!IsServiceName(name) || !isKnown)
            return LeaveOut("Control Service \"" + name + "\", \"" + action + "\"");
        contents_.controls.push_back({name, action});
        // This is the path that AddService writes to, so the service's description goes together
        // with the service.
        if (action == "delete") contents_.deletions.push_back(Place(ServiceFolder(), name + ".service"));
    }

    // For statements that can't be carried out here but shouldn't stop the rest: the user reads of
    // them in a remark.
    void LeaveOut(const std::string& statement) {
        contents_.remarks.push_back(statement + ": left out, this computer has nothing for it");
    }
    void PassOver(const PackageRow&) {}

    const PackageRun& run_;
    Values values_;
    std::set<std::string, LessNoCase> switchedOn_;
    std::vector<MenuEntry> shortcuts_;
    std::vector<PackageRow> dataSources_;                             // until all drivers are known
    std::map<std::string, std::string, LessNoCase> databaseDrivers_;  // their libraries
    Contents contents_;
};

}  // namespace

Contents ChooseContents(const PackageTable& table, const PackageRun& run) {
    Chooser chooser(run);
    // The rows go in as the table has them, which decides wherever a later one replaces an earlier
    // one.
    for (const PackageRow& row : table.rows) chooser.Add(row);
    return chooser.Take();
}

}  // namespace installer
