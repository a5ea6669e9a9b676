/*
 * Saves and loads the index set-up as pairs of key and text, either in a settings file or in a
 * memory block of the caller. The Put and Get functions choose the keys and values and are handed
 * a function that writes or reads one pair, so both stores share them. Events have one entry each,
 * and so do the fields of the parameters. A fixed text marked as local goes to the user's own
 * settings instead of the store. The memory block also carries the build of the library, and
 * loading refuses any other.
 */
#include "options/marten/stores.h"

#include <functional>
#include <optional>

#include "options/shared/library_files.h"
#include "options/shared/memory_section.h"

namespace {

constexpr char fixedTextKey[] = "ndx_P_Fix", localKey[] = "ndx_P_Fix_Local";
constexpr char versionKey[] = "marten Vers";
constexpr DWORD memoryLines = 32;  // kind of lines in the log

// All of one length, so that none is part of another.
std::string KeyOfEvent(int event) {
    // Indexed by the event, so the names must keep the order of the event numbers.
    static constexpr const char* names[indexEvents] = {
        "PatchT",         "PatchII",        "PatchIII",       "PatchI",        "PatchIV",
        "PatchVI",        "Level0",         "Level1",         "Level2",        "Level3",
        "CountA_trigger", "CountB_trigger", "CountC_trigger", "CountD_trigger"};
    constexpr std::size_t length = 23;
    std::string key = std::string("ndx_C_IA_") + names[event];
    // "ndx_C_IA_" has 9 letters and the longest names 14, which makes 23. "PatchT" gives 15 and
    // gets 8 fillers. Without them, the key of PatchI would be the beginning of those of PatchII,
    // PatchIII and PatchIV. Changing the filler or the length would lose entries already saved.
    key.resize(length, '\xB7');
    return key;
}

// --- The same values for every store ---

using WriteValue = std::function<void(const std::string& key, const std::string& text)>;
using ReadValue = std::function<std::optional<std::string>(const std::string& key)>;

void PutParameters(const IndexParameterBlock& block, bool isFixedTextLocal, const WriteValue& write) {
    CProfile own = OwnSettings();
    IndexParameters parameters = ReadParameters(block);
    for (const IndexField& field : FieldsOf(parameters)) {
        // A local text is left out of the store, so whoever loads it elsewhere uses the text from
        // their own settings.
        if (field.key == fixedTextKey && isFixedTextLocal) {
            own.Write(field.key, field.AsText());
        } else {
            write(field.key, field.AsText());
        }
    }
    // The flag goes to both places: the store needs it for GetParameters, and the own settings
    // keep it beside the text.
    write(localKey, std::to_string(isFixedTextLocal));
    own.Write(localKey, int{isFixedTextLocal});
}

void GetParameters(IndexParameterBlock& block, bool& isFixedTextLocal, const ReadValue& read) {
    // Has to be settled before the fields, because it decides where the fixed text is read. "1"
    // means local, "0" or an empty text does not, and without an entry the caller's value stays.
    if (const auto local = read(localKey)) isFixedTextLocal = !local->empty() && *local != "0";
    IndexParameters parameters = ReadParameters(block);
    for (IndexField& field : FieldsOf(parameters)) {
        const bool isLocal = field.key == fixedTextKey && isFixedTextLocal;
        // A field for which nothing is returned keeps the value it has in the block.
        if (const auto text = isLocal ? OwnSettings().ReadText(field.key) : read(field.key))
            field.SetText(*text);
    }
    // The fields refer to the local parameters, so nothing reaches the block until this call.
    WriteParameters(block, parameters);
}

void PutActions(const IndexControlBlock& block, const WriteValue& write) {
    for (int event = 0; event < indexEvents; ++event)
        write(KeyOfEvent(event), ActionsAsText(ReadActions(block, event)));
}

// Events without an entry keep their actions.
void GetActions(IndexControlBlock& block, const ReadValue& read) {
    for (int event = 0; event < indexEvents; ++event)
        if (const auto text = read(KeyOfEvent(event))) WriteActions(block, event, ActionsFromText(*text));
}

}  // namespace

// --- Settings files ---

void SaveIndex(CProfile& profile, const IndexBlocks& blocks, bool isFixedTextLocal) {
    const auto write = [&](const std::string& key, const std::string& text) { profile.Write(key, text); };
    if (blocks.control) {
        // 23 dashes are as wide as the key of an event, so the names stand above the values.
        profile.Write(std::string(23, '-'), indexActionNames);  // heads the columns
        PutActions(*blocks.control, write);
    }
    if (blocks.parameters) PutParameters(*blocks.parameters, isFixedTextLocal, write);
}

bool LoadIndex(const CProfile& profile, const IndexBlocks& blocks, bool& isFixedTextLocal) {
    // Without the first event and the flag this is no index file. The test comes first, so that a
    // refusal leaves the blocks and the flag untouched.
    if (profile.ReadText(KeyOfEvent(PatchT)).empty() && profile.ReadText(localKey).empty()) return false;
    // Always holds a value, so the rule that missing entries keep the old value does not apply to
    // files; the Get functions work with whatever ReadText returns.
    const auto read = [&](const std::string& key) { return std::optional(profile.ReadText(key)); };
    if (blocks.control) GetActions(*blocks.control, read);
    if (blocks.parameters) GetParameters(*blocks.parameters, isFixedTextLocal, read);
    return true;
}

bool HasLocalText(const CProfile& profile) {
    return profile.Read(localKey, 0) != 0;
}

// --- Memory ---

namespace {

// Asked before a MemorySection is made, both for saving and for loading.
bool HasRoom(const IndexMemory& memory, ebvLog& log) {
    if (memory.block.size() >= indexMemoryBytes) return true;
    log.Write(memoryLines, "Can' use memory block at %p need=%ld, available ~%ld only",
              {FillIn("%08X", {reinterpret_cast<INT_PTR>(memory.block.data())}), indexMemoryBytes,
               memory.block.size()});
    return false;
}

void TellActions(const char* format, const IndexBlocks& blocks, ebvLog& log) {
    // Without a control block the loop ends at once and nothing is logged. Only the events before
    // LevelSet are listed.
    for (int event = PatchT; blocks.control && event < LevelSet; ++event)
        log.Write(memoryLines, format, {event, ActionsAsText(ReadActions(*blocks.control, event))});
}

// Beside what its caller has in the block there may be no room for the zeros at the end of each event's actions. Reading
// adds them again.
bool Store(const IndexMemory& memory, const IndexBlocks& blocks, bool isFixedTextLocal, bool hasAllColumns) {
    MemorySection section(memory.block, memory.begin, memory.end);
    const auto write = [&](const std::string& key, const std::string& text) { section.Write(key, text); };
    write(versionKey, LibraryBuild());
    if (blocks.parameters) PutParameters(*blocks.parameters, isFixedTextLocal, write);
    if (blocks.control) {
        // Takes the text by value in order to shorten it. "001,000,000" becomes "001", but zeros
        // before another value stay, as in "000,001". The first column has no comma before it and
        // so always remains.
        PutActions(*blocks.control, [&](const std::string& key, std::string text) {
            while (!hasAllColumns && text.ends_with(",000")) text.resize(text.size() - 4);
            write(key, text);
        });
    }
    return section.Store();
}

}  // namespace

bool SaveIndex(const IndexMemory& memory, const IndexBlocks& blocks, bool isFixedTextLocal, ebvLog& log) {
    if (!HasRoom(memory, log)) return false;
    TellActions("Write IndexAction %2ld %s", blocks, log);
    // The full form is tried first, and the shortened one only if that does not fit. The
    // parameters are written again on the second attempt, with the same values.
    if (Store(memory, blocks, isFixedTextLocal, true) || Store(memory, blocks, isFixedTextLocal, false))
        return true;
    log.Write(memoryLines, "The index set-up doesn't fit into the block", {});
    return false;
}

bool LoadIndex(const IndexMemory& memory, const IndexBlocks& blocks, bool& isFixedTextLocal, ebvLog& log) {
    if (!HasRoom(memory, log)) return false;
    const MemorySection section(memory.block, memory.begin, memory.end);
    std::string version;
    section.Read(versionKey, version);
    // Checked before anything is read into the blocks, so a refusal leaves them as they were.
    if (version != LibraryBuild()) {
        log.Write(memoryLines, "Illegal marten Version %s Can't read", {version});
        return false;
    }
    // Unlike the reader for files, this one reports a missing entry, and the block then keeps its
    // value.
    const auto read = [&](const std::string& key) {
        std::string text;
        return section.Read(key, text) ? std::optional(text) : std::nullopt;
    };
    if (blocks.parameters) GetParameters(*blocks.parameters, isFixedTextLocal, read);
    if (blocks.control) GetActions(*blocks.control, read);
    // Logged after loading, so that the log shows what the block now holds, including events that
    // had no entry.
    TellActions("Read IndexAction  %2ld %s", blocks, log);
    return true;
}
