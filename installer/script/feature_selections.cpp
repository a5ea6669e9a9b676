/*
 * Writes the user's choices to a text file and reads them back, purely by position. First come six
 * lists, each closed by a "$" line, then four single lines for paths, then pairs of a name and a
 * value, the last pair being the platform. Saving builds these lines from the engine or takes the
 * first part from the old file; loading walks through them once with a LineReader. Both sides must
 * keep the same order, as nothing in the first part is labelled.
 */
#include "installer/script/feature_selections.h"

#include <algorithm>

#include "installer/script/files.h"
#include "installer/script/texts.h"
#include "platform/system/files.h"

namespace installer {

namespace {

constexpr const char* listEnd = "$";
// Stands where a variable's name would, so loading can tell the platform from the script's
// variables.
constexpr const char* platformName = "VEXO64WOW";
// Must match the lists that ListsAndPaths writes and LoadComponents reads, or an update cuts the
// old file at the wrong line.
constexpr int listCount = 6;
constexpr int pathCount = 4;  // TARGETDIR, ALLUSERS, STARTMENU, data folder

void AddList(Texts& lines, const Texts& list) {
    lines.insert(lines.end(), list.begin(), list.end());
    lines.push_back(listEnd);
}

Texts ListsAndPaths(const Engine& engine, bool withoutPath) {
    const Components::Lists& lists = engine.components.GetLists();
    // Names and states become two lists in step: the state at index 2 belongs to the name at index
    // 2.
    Texts names, states, lines;
    for (const Component& component : lists.components) {
        names.push_back(component.name);
        states.push_back(component.state);
    }
    for (const Texts& list : {names, states, lists.deleted, lists.hidden, lists.fixed, lists.sizes}) {
        AddList(lines, list);
    }
    for (const char* name : {"TARGETDIR", "ALLUSERS", "STARTMENU"}) {
        lines.push_back(EncodeNewlines(engine.variables.GetVariable(name)));
    }
    // An empty line still holds the place, so the variables start where the reader expects them.
    lines.push_back(withoutPath ? "" : engine.dataFolder);
    return lines;
}

// How many lines there are up to the variables; all when the file ends early.
std::size_t StartOfVariables(const Texts& lines) {
    std::size_t at = 0;
    for (int list = 0; list < listCount && at < lines.size(); ++list) {
        // Steps past the closing "$". Six empty lists take six lines, so `at` ends as 6 and the
        // variables start at index 10. Without a "$" it becomes one more than the size, which ends
        // the loop and is cut back below.
        at = std::find(lines.begin() + at, lines.end(), listEnd) - lines.begin() + 1;
    }
    return std::min(at + pathCount, lines.size());
}

// Takes a file's content line by line.
class LineReader {
  public:
    explicit LineReader(Texts lines) : lines_(std::move(lines)) {}

    std::optional<std::string> Line() {
        if (next_ >= lines_.size()) return std::nullopt;
        return lines_[next_++];
    }
    // Nothing when its end is missing.
    std::optional<Texts> List() {
        const auto start = lines_.begin() + std::min(next_, lines_.size());
        const auto end = std::find(start, lines_.end(), listEnd);
        if (end == lines_.end()) {
            // Uses up all the rest, so later reads find nothing instead of taking list entries for
            // paths or variables.
            next_ = lines_.size();
            return std::nullopt;
        }
        next_ = end - lines_.begin() + 1;
        return Texts(start, end);
    }

  private:
    const Texts lines_;
    std::size_t next_ = 0;
};

void LoadComponents(Components& components, LineReader& reader, bool merge, bool discardSizes) {
    const std::optional<Texts> names = reader.List();
    const std::optional<Texts> states = reader.List();
    // Changes go into a copy that is set at the end. Until then `components` is unchanged, so the
    // indexes it gives fit the copy.
    Components::Lists lists = components.GetLists();
    if (names && states) {
        if (!merge) lists.components.clear();
        // Stops at the shorter list: three names with two states give two components.
        for (std::size_t i = 0; i < std::min(names->size(), states->size()); ++i) {
            const int known = merge ? components.IndexOfComponent((*names)[i]) : -1;
            if (known >= 0) lists.components[known].state = (*states)[i];
            if (!merge) lists.components.push_back({(*names)[i], "", (*states)[i], (*names)[i]});
        }
    }
    for (Texts* list : {&lists.deleted, &lists.hidden, &lists.fixed}) {
        if (std::optional<Texts> stored = reader.List()) *list = std::move(*stored);
    }
    // Read even when it isn't wanted, because the reader has to get past it to the paths.
    std::optional<Texts> sizes = reader.List();
    if (sizes && !merge && !discardSizes) lists.sizes = std::move(*sizes);
    components.SetLists(std::move(lists));
}

}  // namespace

bool SaveFeatureSelections(const Engine& engine, const std::string& file, bool updateOnly, bool withoutPath) {
    Texts lines = ListsAndPaths(engine, withoutPath);
    std::string platform = engine.platform;
    // A file that is missing or empty can't be updated, so the lines made from the engine stay in
    // use.
    if (const std::optional<Texts> old = updateOnly ? ReadLines(file) : std::nullopt; old && !old->empty()) {
        lines.assign(old->begin(), old->begin() + StartOfVariables(*old));
        // Relies on the platform being the very last line, as the end of this function writes it.
        platform = old->back();
    }
    for (const std::string& name : engine.variables.PersistedNames()) {
        if (!engine.variables.VariableExists(name)) continue;
        lines.push_back(name);
        // Each value has to fit on one line, or the pairs after it would shift.
        lines.push_back(EncodeNewlines(engine.variables.GetVariableRaw(name)));
    }
    lines.push_back(platformName);
    lines.push_back(platform);
    return WriteWholeFile(file, JoinLines(lines));
}

void LoadFeatureSelections(Engine& engine, const std::string& file, bool merge, bool discardSizes) {
    const std::optional<Texts> lines = ReadLines(file);
    if (!lines) return;
    constexpr const char* caller = "LoadComponents";
    LineReader reader(*lines);
    LoadComponents(engine.components, reader, merge, discardSizes);
    for (const char* name : {"TARGETDIR", "ALLUSERS", "STARTMENU"}) {
        if (const auto value = reader.Line()) engine.variables.SetVariable(name, *value, caller);
    }
    const std::optional<std::string> dataFolder = reader.Line();
    // Goes to storedDataFolder, not dataFolder, so this run's own folder isn't overwritten. The
    // line is read in a merge, too, to keep the position.
    if (dataFolder && !merge) engine.storedDataFolder = *dataFolder;
    while (const std::optional<std::string> name = reader.Line()) {
        const std::optional<std::string> value = reader.Line();
        // A name without its value ends the loading; the pairs before it stay in force.
        if (!value) break;
        if (*name == platformName) {
            engine.platform = *value;
        } else {
            // Marks the variable as kept, so that the next save writes it again.
            engine.variables.Persist(*name);
            engine.variables.SetVariable(*name, *value, caller);
        }
    }
}

}  // namespace installer
