// The options as texts: in a profile, in the host's memory, and in the registry; and what the open pages show.
#include <cstdlib>

#include "options/ferret/provider.h"
#include "options/ferret/resource.h"
#include "options/shared/languages.h"
#include "options/shared/library_files.h"
#include "options/shared/memory_section.h"
#include "options/shared/stored_block.h"
#include "platform/system/debug.h"

namespace {

// WriteParams and ReadParams use the same fixed 2560 bytes as the registry value; the pages' block
// has its own, larger size.
constexpr std::size_t parameterBytes = 2560, dialogBytes = 8192;
// index_ gets these marks too, so that the options and the index lie in the same block under the
// same section name.
constexpr char sectionBegin[] = "ferret Begin {", sectionEnd[] = "} End ferret";
constexpr char pagesBegin[] = "Start ferret Pages {", pagesEnd[] = "} ferret Pages Stop";
constexpr char versionKey[] = "ferret Vers", profileVersionKey[] = "ferret ",
               profileFlagsKey[] = "CProfileFlags";
// Files get 4 | 2 = 6, but reading tests only the 2, which says that the values are escaped.
constexpr LONG escapesValues = 2, profileFlags = 4 | escapesValues;
constexpr DWORD profileLines = 8, memoryLines = 32;  // kinds of lines in the log
constexpr LONG firstBuildWithLevels = 4151;          // before, the page's level was stored

}  // namespace

// Only the very same build text passes without a question. Cancel makes ReadProfile and Load
// return before Take, so options_ and the host's records stay as they are.
bool VelmorProvider::AcceptsVersion(const std::string& build) const {
    if (build == LibraryBuild()) return true;
    const std::string question = Text(TEXT_OTHER_VERSION, {records_.ScannerName()});
    OutputDebugString(question.c_str());
    return MessageBox(parent_, question.c_str(), LibraryName().c_str(), MB_OKCANCEL | MB_ICONQUESTION) ==
           IDOK;
}

// What a store had, into the host's records.
void VelmorProvider::Take(VelmorOptions options, const std::string& build) {
    // atol takes the digits at the front: "4150" is old, "4151" isn't, and a text without digits
    // gives 0 and so counts as old.
    const bool isOld = std::atol(build.c_str()) < firstBuildWithLevels;
    for (SideOptions& side : options.sides) {
        const bool isMethod = side.method >= VelmorFixed && side.method <= records_.ranges.lastMethod;
        // With checksFirstMethod an unknown method is left as it is here, for KeepInRange to deal
        // with.
        if (!isMethod && !settings_.checksFirstMethod) side.method = VelmorFixed;
        // Only these two methods have a range of levels. Without this test the index below,
        // counted from VelmorAuto, could be negative for VelmorFixed.
        if (side.method != VelmorAuto && side.method != VelmorClarix) continue;
        const auto& range = records_.ranges.levels[side.method - VelmorAuto];
        // A level outside the range falls back to the first one, not to the nearer end.
        if (side.level < range.first || side.level > range.last) side.level = range.first;
        if (isOld) ++side.level;
    }
    // The options are brought into range before they reach options_ and the host, so that both get
    // the same corrected values.
    KeepInRange(records_, options, settings_.checksFirstMethod);
    options_ = options;
    WriteOptions(records_, options_);
}

// Reads records_.data without a test, so it has to be there: the methods that lead here return on
// FirstMissing() first. Without index parameters the fixed text is empty.
void VelmorProvider::TellIndex(DWORD kind, const char* line) {
    const IndexParameterBlock* parameters = records_.data->indexParameters;
    log_.Write(kind, line,
               {options_.indexMode, parameters ? ReadParameters(*parameters).fixedText : std::string()});
}

LONG VelmorProvider::WriteProfile(const char* file, const char* section) {
    profile_ = file ? file : "", section_ = section ? section : "";
    if (const LONG missing = records_.FirstMissing()) return missing;
    TellOptions("Get from driver before saving to file");
    // The host may have changed its records since the last call, so they are read anew; options_
    // is brought up to date by this as well.
    ReadOptions(records_, options_);
    CProfile profile(profile_, section_);
    profile.Write(profileVersionKey, LibraryBuild());
    // The version and the flags are written before escaping is turned on, because ReadProfile has
    // to read them before it knows whether values are escaped.
    profile.Write(profileFlagsKey, profileFlags);
    profile.escapesOnWrite = true;
    VisitOptions(records_, options_, OptionStore::Profile,
                 [&](const std::string& key, LONG& value) { profile.Write(key, value); });
    if (HasIndexLibrary()) {
        UseHostIndex();
        TellIndex(profileLines, "Saving current mode=%ld Fix=%s");
        // The index goes into the same CProfile, so it must be there before Flush, whose failure
        // is reported as NoBlock.
        index_.Save(profile);
    } else if (records_.abilities.hasIndex) {
        log_.Write(profileLines, "INDEXCONTROL and INDEXPARAMETER not saved in %s!", {profile_});
    }
    return profile.Flush() ? Done : NoBlock;
}

// Returns Done even when nothing was taken over, be it that the user refused the version or that
// the section is new.
LONG VelmorProvider::ReadProfile(const char* file, const char* section) {
    profile_ = file ? file : "", section_ = section ? section : "";
    if (const LONG missing = records_.FirstMissing()) return missing;
    TellOptions("Driver before loading from file (Load)");
    CProfile profile(profile_, section_);
    // A profile without a version counts as one from this build, and no question is asked.
    const std::string build = profile.ReadText(profileVersionKey, LibraryBuild());
    if (!AcceptsVersion(build)) return Done;
    // Without the flags key this is 0 and the texts are taken as they stand; with 6 the test 6 & 2
    // turns unescaping on. It has to be set before the options are read.
    profile.unescapesOnRead = profile.Read(profileFlagsKey, 0) & escapesValues;

    // The values go into a copy, so that options_ stays untouched if the section turns out to be
    // new.
    VelmorOptions options = options_;
    ReadOptions(records_, options);
    bool hasOptions = false;
    VisitOptions(records_, options, OptionStore::Profile, [&](const std::string& key, LONG& value) {
        const std::string text = profile.ReadText(key);
        hasOptions |= !text.empty();
        // A key that isn't there gives an empty text, and atol makes that 0. One text that isn't
        // empty is enough for the whole set to be taken, including such zeros.
        value = std::atol(text.c_str());
    });
    if (!hasOptions) return Done;  // a new section: nothing is set to 0
    Take(options, build);
    if (HasIndexLibrary()) {
        UseHostIndex();
        index_.Load(profile);
        TellHostOfIndex();
        TellIndex(profileLines, "Loaded current mode=%ld Fix=%s");
    } else if (records_.abilities.hasIndex) {
        log_.Write(profileLines, "INDEXCONTROL and INDEXPARAMETER not loaded, marten not available");
    }
    ShowLoaded();
    TellHost("Driver AFTER loading from file (Load)");
    return Done;
}

// Puts the host's present options into the caller's block, for WriteParams and WriteRegistry
// alike. The block is changed in place; handing it on is left to the caller.
bool VelmorProvider::Save(std::span<char> block) {
    TellOptions("Driver before saving to memory or registry (CopyFromDriver)");
    ReadOptions(records_, options_);
    MemorySection section(block, sectionBegin, sectionEnd);
    section.Write(versionKey, LibraryBuild());
    VisitOptions(records_, options_, OptionStore::Section,
                 [&](const std::string& key, LONG& value) { section.Write(key, value); });
    // The options are stored first, and index_ then works on the raw block under the same marks.
    // If this fails, the index isn't tried.
    if (!section.Store()) return false;
    if (HasIndexLibrary()) {
        UseHostIndex();
        TellIndex(memoryLines, "Saving current mode=%ld as Fix=%s");
        return index_.Save(block.data(), sectionBegin, sectionEnd);
    }
    if (records_.abilities.hasIndex)
        log_.Write(memoryLines, "INDEXCONTROL and INDEXPARAMETER not saved, marten not available");
    return true;
}

// The counterpart of Save. False means that there is no section or that the user refused the
// version; in both cases Take isn't reached and nothing changes.
bool VelmorProvider::Load(std::span<char> block) {
    TellOptions("Driver before reading from memory or registry (CopyToDriver)");
    const MemorySection section(block, sectionBegin, sectionEnd);
    if (!section.IsThere()) {
        log_.Write(memoryLines, "No Section %s found at p=%08X, stop reading",
                   {sectionBegin, reinterpret_cast<INT_PTR>(block.data())});
        return false;
    }
    std::string build;
    section.Read(versionKey, build);
    if (!AcceptsVersion(build)) return false;
    // Starts from what the host has now, and works on a copy that only Take makes valid.
    VelmorOptions options = options_;
    ReadOptions(records_, options);
    VisitOptions(records_, options, OptionStore::Section,
                 [&](const std::string& key, LONG& value) { section.Read(key, value); });
    Take(options, build);
    if (HasIndexLibrary()) {
        UseHostIndex();
        index_.Load(block.data(), sectionBegin, sectionEnd);
        TellHostOfIndex();
        TellIndex(memoryLines, "Loaded current mode=%ld Fix=%s");
    }
    ShowLoaded();
    TellHost("Driver after reading from memory or registry (CopyToDriver)");
    return true;
}

// The record is emptied before anything can fail, so that after an error the host finds no pointer
// from an earlier call in it.
LONG VelmorProvider::WriteParams(INT_PTR argument) {
    OptionBlock* record = FindOptionBlock(argument);
    if (!record) return BadRecord;
    *record = {};
    if (const LONG missing = records_.FirstMissing()) return missing;
    // The host gets a pointer into this member, not a copy. The next call overwrites the bytes, so
    // the host has to be done with them by then.
    parameterBlock_.assign(parameterBytes, 0);
    if (!Save(parameterBlock_)) return NoBlock;
    *record = {parameterBytes, parameterBlock_.data()};
    return Done;
}

LONG VelmorProvider::ReadParams(INT_PTR argument) {
    const OptionBlock* record = FindOptionBlock(argument);
    if (!record) return BadRecord;
    if (const LONG missing = records_.FirstMissing()) return missing;
    std::vector<char> block = CopyOf({parameterBytes, record->data});
    if (block.empty()) return NoBlock;
    return Load(block) ? Done : NoSection;
}

LONG VelmorProvider::WriteRegistry(const char* place) {
    section_ = place ? place : "";
    if (const LONG missing = records_.FirstMissing()) return missing;
    RegistryBlock registry(section_, records_.RegistryName(), {{"OptValues"}, parameterBytes});
    log_.Write("Save to Registry");
    if (!registry.OpenOrCreate()) return NoKey;
    // Save begins with the block that is already in the registry, and only without one with 2560
    // zero bytes.
    std::vector<char> block = registry.Read().value_or(std::vector<char>(parameterBytes));
    if (!Save(block)) return NoBlock;
    return registry.Write(block) ? Done : NoKey;
}

LONG VelmorProvider::ReadRegistry(const char* place) {
    section_ = place ? place : "";
    if (const LONG missing = records_.FirstMissing()) return missing;
    RegistryBlock registry(section_, records_.RegistryName(), {{"OptValues"}, parameterBytes});
    log_.Write("Load from Registry");
    // Reading doesn't create the key, unlike WriteRegistry. A key without the value still gives
    // Done, and so does a block that Load turns down.
    if (!registry.Open()) return NoKey;
    if (auto block = registry.Read()) Load(*block);
    return Done;
}

LONG VelmorProvider::WriteDialog(INT_PTR argument) {
    OptionBlock* record = FindOptionBlock(argument);
    if (!record) return BadRecord;
    *record = {};
    if (pages_.empty()) return NoPages;
    log_.Write("SavePages");
    // Zeroed each time, so that nothing of earlier pages remains. Like parameterBlock_ it is a
    // member because the host gets a pointer into it.
    dialogBlock_.assign(dialogBytes, 0);
    MemorySection section(dialogBlock_, pagesBegin, pagesEnd);
    for (const auto& page : pages_) {
        // Fetches what the controls show before the values are visited; otherwise the block would
        // have what the page held earlier.
        page->Take();
        page->VisitValues([&](const std::string& key, const auto& place) {
            // `place` has a pointer to one of several types, and visit chooses the matching Write.
            std::visit([&](const auto* value) { section.Write(key, *value); }, place);
        });
    }
    if (!section.Store()) return NoBlock;
    *record = {dialogBytes, dialogBlock_.data()};
    return Done;
}

// Fills only the open pages: neither options_ nor the host's records are written here.
LONG VelmorProvider::ReadDialog(INT_PTR argument) {
    const OptionBlock* record = FindOptionBlock(argument);
    if (!record) return BadRecord;
    if (pages_.empty()) return NoPages;
    log_.Write("LoadPages");
    std::vector<char> block = CopyOf({dialogBytes, record->data});
    const MemorySection section(block, pagesBegin, pagesEnd);
    if (!section.IsThere()) return NoBlock;
    for (const auto& page : pages_) {
        page->VisitValues([&](const std::string& key, const auto& place) {
            std::visit([&](auto* value) { section.Read(key, *value); }, place);
        });
        // Comes after all values of the page are read, so that the controls show the whole new set
        // at once.
        page->ShowGivenValues();
    }
    return Done;
}
