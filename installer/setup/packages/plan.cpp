#include "installer/setup/packages/plan.h"

#include <algorithm>
#include <filesystem>

#include "installer/script/files.h"
#include "installer/script/machine.h"
#include "installer/script/messages.h"
#include "installer/script/texts.h"
#include "platform/system/files.h"
#include "platform/system/held_path.h"
#include "platform/system/ini_file.h"
#include "platform/system/paths.h"

namespace installer {

namespace {

std::filesystem::file_time_type WriteTime(const std::string& path) {
    std::error_code none;
    return std::filesystem::last_write_time(LinuxPath(path), none);
}

class Planner {
  public:
    Planner(const InstalledProduct& old, InstalledProduct& product, const Contents& wanted,
            ContentSources& sources, bool isRemoval)
        : old_(old), product_(product), wanted_(wanted), sources_(sources), isRemoval_(isRemoval) {
        for (InstalledProduct& other : ListProducts()) {
            if (!EqualNoCase(other.code, product_.code)) others_.push_back(std::move(other));
        }
    }

    Changes Plan() {
        KeepOthersNames();
        PlanFiles();
        PlanIniValues();
        PlanValues();
        PlanRecord();
        return std::move(changes_);
    }

  private:
    // What is written here, as menu entries are, can have any name: the user's own of the same name stays.
    void KeepOthersNames() {
        product_.files.clear();
        for (const auto& [path, file] : wanted_.files) {
            std::string place = path;
            const std::string name = FileNameWithoutExt(path), end = FileNameOf(path).substr(name.size());
            for (int number = 2; wanted_.texts.contains(file.digest) && IsForeign(place, file); ++number)
                place = FolderOf(path) + name + " " + std::to_string(number) + end;
            product_.files.emplace(place, file);
        }
        product_.texts = wanted_.texts;
    }

    // In this order: a later step has the last word on a file.
    void PlanFiles() {
        changes_.isForAll = wanted_.isForAll;
        for (const std::string& pattern : wanted_.deletions) PlanDeletion(pattern);
        for (const LocalFiles& copy : wanted_.copies) PlanCopy(copy);
        for (const auto& [path, file] : product_.files) {
            if (!IsKeptForItsSettings(path, file)) Put(path, file);
            if (IsForeign(path, file)) changes_.foreignFiles.push_back(path);
        }
        for (const auto& [path, file] : old_.files) {
            const bool isPlanned = product_.files.contains(path) || changes_.files.contains(path);
            if (!isPlanned && !IsPlannedOtherwise(path) && IsAsInstalled(path, file)) GiveBack(path, file);
        }
        for (const std::string& pattern : old_.leftovers) {
            if (!isRemoval_) continue;
            IsSafeForPrograms(FolderOf(pattern)) ? PlanDeletion(pattern) : changes_.unsafe.push_back(pattern);
        }
        product_.leftovers.insert(wanted_.leftovers.begin(), wanted_.leftovers.end());
        changes_.folders.assign(wanted_.folders.begin(), wanted_.folders.end());
    }

    // The same file by another way: HOME may have been a link to the home, and the home itself before.
    bool IsPlannedOtherwise(const std::string& path) const {
        std::error_code error;
        const auto folder = std::filesystem::canonical(LinuxPath(FolderOf(path)), error);
        if (error) return false;
        return std::ranges::any_of(product_.files, [&](const auto& file) {
            if (!EqualNoCase(FileNameOf(file.first), FileNameOf(path))) return false;
            return std::filesystem::equivalent(LinuxPath(FolderOf(file.first)), folder, error);
        });
    }

    // Without a digest the file goes away.
    void Put(const std::string& path, const ContentFile& file) {
        const std::string place = LinuxPath(path);
        const bool isSo =
            file.digest.empty()
                ? !FileExists(path)
                : DigestOfFile(path) == file.digest &&
                      RightsFor(place, file, wanted_.isForAll) == AccessOf(place).rights &&
                      (!file.isProgram || IsSafeForPrograms(path));  // else it has a wrong owner
        if (isSo) {
            changes_.files.erase(path);
        } else {
            changes_.files[path] = file;
        }
    }

    // The user's own, which only has the name of one that the package brings.
    bool IsForeign(const std::string& path, const ContentFile& file) const {
        const bool isOurs = old_.files.contains(path) || IsShared(&InstalledProduct::files, path);
        std::error_code none;
        const bool isThere = std::filesystem::exists(std::filesystem::symlink_status(LinuxPath(path), none));
        return !isOurs && isThere && DigestOfFile(path) != file.digest;
    }

    // Where others can write, a link of theirs may lead root to files that only have the names of the product's.
    static bool IsAsInstalled(const std::string& path, const ContentFile& file) {
        return IsSafeForPrograms(FolderOf(path)) ||
               (LinkOfOthers(FolderOf(path)).empty() && DigestOfFile(path) == file.digest);
    }

    // The file goes, unless another product has one of that name: its own menu entry comes back there.
    void GiveBack(const std::string& path, const ContentFile& file) {
        const auto other = FindOther(&InstalledProduct::files, path);
        if (!other) return Put(path, {});
        if (DigestOfFile(path) != file.digest) return;
        for (const InstalledProduct& each : others_) {
            const auto text = each.texts.find(other->digest);
            if (text == each.texts.end()) continue;
            sources_.texts.insert(*text);
            return Put(path, *other);
        }
    }

    // What another product has in a place that this one has had, too.
    template <typename Map>
    const typename Map::mapped_type* FindOther(Map InstalledProduct::*map,
                                               const typename Map::key_type& place) const {
        for (const InstalledProduct& other : others_)
            if (const auto found = (other.*map).find(place); found != (other.*map).end())
                return &found->second;
        return nullptr;
    }

    template <typename List, typename Item>
    bool IsShared(List InstalledProduct::*list, const Item& item) const {
        return std::ranges::any_of(others_, [&](const auto& other) { return (other.*list).contains(item); });
    }

    void PlanDeletion(const std::string& pattern) {
        for (const std::string& path : FindAllFiles(pattern, false, false)) {
            if (!IsShared(&InstalledProduct::files, path)) Put(path, {});
        }
    }

    // Copies are the user's from then on: they stay, and repairs don't put older files over them.
    void PlanCopy(const LocalFiles& copy) {
        for (const std::string& source : FindAllFiles(copy.pattern, false, false)) {
            const std::string target = copy.target + FileNameOf(source);
            const bool isNewer = FileExists(target) && !changes_.files.contains(target) &&
                                 WriteTime(target) > WriteTime(source);
            if (isNewer || EqualNoCase(source, target)) continue;
            const HeldPath held(LinuxPath(source));
            const std::string digest = DigestOfFile(held.Place());
            if (digest.empty()) throw Failure(Message::CannotRead, source);
            sources_.files[digest] = source;
            const FileAccess access = AccessOf(held.Place());
            ContentFile file{digest, (access.rights & 0100) != 0, (access.rights & 0004) == 0};
            if (file.isPrivate) file.source = access;
            Put(target, file);
            if (copy.isMove && !IsShared(&InstalledProduct::files, source)) Put(source, {});
        }
    }

    // --- Settings files: what others have written in them stays, and so do links to where the user keeps them ---

    // The product's own, unchanged since the last run but for its settings.
    bool IsKeptForItsSettings(const std::string& path, const ContentFile& file) const {
        const auto old = old_.files.find(path);
        const bool isOld = old != old_.files.end() && old->second.digest == file.digest;
        return isOld && FileExists(path) && !changes_.files.contains(path) &&
               std::ranges::any_of(wanted_.iniValues, [&](const auto& value) {
                   return EqualNoCase(FileBehind(value.first.file), FileBehind(path));
               });
    }

    void PlanIniValues() {
        struct Settings {
            std::string path;
            FileText file;
            std::optional<FileAccess> source;
            IniFile values{file.text};
        };
        std::map<std::string, Settings, LessNoCase>
            files;  // by what a link leads to: one file may have two names
        const auto open = [&](const std::string& path) -> IniFile& {
            const std::string behind = FileBehind(path);
            auto known = files.find(behind);
            if (known == files.end()) {
                const HeldPath held(LinuxPath(path));
                const std::string& place = held.Place();
                const auto source = FileExists(place) ? std::optional(AccessOf(place)) : std::nullopt;
                known =
                    files.emplace(behind, Settings{path, FileText(ContentToBe(path, place)), source}).first;
            }
            return known->second.values;
        };
        const auto behind = [](const IniPlace& place) {
            return IniPlace{FileBehind(place.file), place.section, place.key};
        };
        std::set<IniPlace, ByPlace> wanted;
        for (const auto& [place, text] : wanted_.iniValues) wanted.insert(behind(place));
        for (const auto& [place, text] : old_.iniValues) {
            // Where the product's own file goes, the user's stays behind his link to it.
            const bool staysBehind =
                changes_.files.contains(place.file) && std::filesystem::is_symlink(LinuxPath(place.file));
            const std::string path = staysBehind ? FileBehind(place.file) : place.file;
            const bool isWanted = wanted.contains(behind(place)) || changes_.files.contains(path);
            if (isWanted || !FileExists(path) || !LinkOfOthers(path).empty()) continue;
            IniFile& file = open(path);
            if (const auto other = FindOther(&InstalledProduct::iniValues, place)) {
                const bool isOurs = text && file.Find(place.section, place.key) == text;
                if (*other && isOurs) file.Set(place.section, place.key, **other);
                continue;
            }
            file.Remove(place.section, place.key);
            if (file.Keys(place.section).empty()) file.RemoveSection(place.section);
        }
        product_.iniValues.clear();
        for (const auto& [place, text] : wanted_.iniValues) {
            open(place.file).Set(place.section, place.key, text);
            product_.iniValues[place] = text;
        }
        for (auto& [name, settings] : files) {
            settings.file.text = settings.values.Text();
            PutText(settings.path, settings.file, settings.source);
        }
    }

    std::string ContentToBe(const std::string& path, const std::string& place) const {
        const auto change = changes_.files.find(path);
        if (change == changes_.files.end()) {
            auto text = ReadText(place);
            if (!text && FileExists(path)) throw Failure(Message::CannotRead, path);
            return text.value_or("");
        }
        std::string content;
        const std::string& digest = change->second.digest;
        if (!digest.empty())
            sources_.Read({{digest, path}}, [&](const auto&, const std::string& text) { content = text; });
        return content;
    }

    // A settings file in which nothing is left goes away.
    void PutText(const std::string& path, const FileText& file, const std::optional<FileAccess>& source) {
        if (TrimBlanks(file.text).empty()) return Put(path, {.digest = "", .isPrivate = true});
        const auto bytes = file.Bytes();
        if (!bytes) throw Failure(Message::LettersMissing, path);
        const std::string digest = DigestOf(*bytes);
        sources_.texts[digest] = *bytes;
        Put(path, {digest, false, source.has_value(), source});
    }

    void PlanValues() {
        // What root's own programs find may be missing for others, or is to be root's alone from now on.
        const bool areAllWritten = IsAdministrator();
        for (const auto& [place, data] : old_.values) {
            const bool goes = !wanted_.values.contains(place) || (areAllWritten && !wanted_.isForAll);
            const auto other = FindOther(&InstalledProduct::values, place);
            const bool isOurs = data && ReadValue(place) == data;
            if (goes && (!other || (*other && isOurs)))
                changes_.values.push_back({place, other ? *other : std::nullopt});
        }
        for (const auto& [place, data] : wanted_.values) {
            if (areAllWritten || ReadValue(place) != data) changes_.values.push_back({place, data});
        }
        product_.values = {wanted_.values.begin(), wanted_.values.end()};
    }

    // The product's entry in the list changes together with the product.
    void PlanRecord() {
        Changes around;  // of links, which are made outside of this
        for (const auto& [link, program] : wanted_.commands) around.folders.push_back(FolderOf(link));
        product_.commands = wanted_.commands;
        product_.folders.merge(MissingFolders(around));
        product_.folders.merge(MissingFolders(changes_));
        for (const InstalledProduct& other : others_)  // who goes last takes the folders along
            for (const std::string& folder : other.folders)
                if (HasFileIn(folder)) product_.folders.insert(folder);
        product_.keys.merge(MissingKeys(changes_));
        for (const std::string& folder : product_.folders) {
            if (!wanted_.folders.contains(folder) && !IsShared(&InstalledProduct::folders, folder))
                changes_.leftFolders.insert(folder);
        }
        changes_.leftKeys = product_.keys;
        ContentFile record{.digest = "", .isPrivate = true};
        if (!isRemoval_) {
            const std::string text = WriteProduct(product_);
            record.digest = DigestOf(text);
            sources_.texts[record.digest] = text;
        }
        changes_.files[ProductFile(product_.code)] = record;
    }

    bool HasFileIn(const std::string& folder) const {
        const std::string start = ToUpper(folder) + "\\";
        return std::ranges::any_of(product_.files,
                                   [&](const auto& file) { return ToUpper(file.first).starts_with(start); });
    }

    const InstalledProduct& old_;
    InstalledProduct& product_;
    const Contents& wanted_;
    ContentSources& sources_;
    const bool isRemoval_;
    std::vector<InstalledProduct> others_;
    Changes changes_;
};

}  // namespace

Changes PlanChanges(const InstalledProduct& old, InstalledProduct& product, const Contents& wanted,
                    ContentSources& sources, bool isRemoval) {
    return Planner(old, product, wanted, sources, isRemoval).Plan();
}

}  // namespace installer
