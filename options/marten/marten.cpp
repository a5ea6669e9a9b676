// The exports, and what they do.
#include <cstdlib>

#include "options/marten/index_library.h"
#include "options/marten/parameters.h"
#include "options/marten/resource.h"
#include "options/shared/dialog.h"
#include "options/shared/languages.h"
#include "options/shared/library_files.h"
#include "platform/system/files.h"
#include "platform/system/memory.h"
#include "platform/system/module.h"
#include "platform/system/paths.h"

namespace {

constexpr char sectionBegin[] = "marten Begin {", sectionEnd[] = "} End marten";

bool IsMode(LONG mode) {
    return mode >= 0 && mode < indexModes;
}

std::string Shown(const void* address) {
    return FillIn("%08X", {reinterpret_cast<INT_PTR>(address)});
}

}  // namespace

// --- Start ---

IndexLibrary::IndexLibrary() {
    ownLog_.Open();
    ownLog_.TellStart();
    ownLog_.TellLibrary();
    FindFolder();
}

IndexLibrary::~IndexLibrary() {
    ownLog_.TellStop();
}

LONG IndexLibrary::Start(const MartenStart& start) {
    log_ = start.log ? start.log : &ownLog_;
    // A start without a log counts as the host's and ends any lending; with a log, the lent blocks
    // and mode stay in use.
    if (!start.log) GiveHostItsOwn();
    log_->Write("Initmarten(  pv=%s )", {Shown(&start)});
    // Done in the constructor too, but the host folder may have changed since, and the lines now
    // go to the log chosen above.
    FindFolder();
    SetLanguage(start.language);
    OptionDialog::SetHelpFile(JoinPath(FolderOf(LibraryPath()), Text(TEXT_HELP_FILE)));
    return 1;
}

void IndexLibrary::FindFolder() {
    constexpr DWORD folderLines = 16;
    log_->Write(folderLines, "Looking for IAD-Subdir", {});
    std::string host = HostFolder();
    log_->Write(folderLines, "WIN.INI -> KvtDrvs=%s", {host});
    // Without the host's folder the current directory takes its place; if C:\Kvt is the host's and
    // exists, folder_ becomes C:\Kvt\IAD and modeFile_ lies inside it.
    if (!FolderExists(host)) {
        log_->Write(folderLines, "%s not exist", {host});
        char current[MAX_PATH] = {};
        GetCurrentDirectory(sizeof(current), current);
        host = current;
        log_->Write(folderLines, "Continue with current dierctory %s", {host});
    }
    folder_ = JoinPath(host, "IAD");
    modeFile_ = JoinPath(folder_, Text(TEXT_MODE_FILE));
    log_->Write(folderLines, "Set nNDX=%s", {folder_});
    if (FolderExists(folder_)) return;
    log_->Write(folderLines, "Warning %s does not exist! Try to create...", {folder_});
    // The function takes what follows the last backslash for a file name, so without the one added
    // here IAD itself would not be created.
    MakeSureDirectoryPathExists((folder_ + '\\').c_str());
}

LONG IndexLibrary::SetBlocks(void* control, void* parameters, void* unused) {
    // First, so that a null or unusable pointer from the host leaves its own former block in place
    // and not the lender's.
    GiveHostItsOwn();
    return TakeBlocks(control, parameters, unused);
}

LONG IndexLibrary::LendBlocks(void* control, void* parameters, void* unused) {
    // Kept at the first loan only: by a second one blocks_ already holds a lender's pointers, and
    // storing those would lose the host's.
    if (!host_) host_ = {blocks_, isFixedTextLocal_, mode_};
    return TakeBlocks(control, parameters, unused);
}

void IndexLibrary::GiveHostItsOwn() {
    if (host_) std::tie(blocks_, isFixedTextLocal_, mode_) = *std::exchange(host_, {});
}

LONG IndexLibrary::TakeBlocks(void* control, void* parameters, void* unused) {
    log_->Write("New Data Pointers pIC=%s, pIP=%s, unused pID=%s",
                {Shown(control), Shown(parameters), Shown(unused)});
    // Null, or memory that can't be written for the whole block, leaves the former pointer as it
    // was, so a caller can replace one block and keep the other.
    const auto take = [](auto*& block, void* given) {
        if (given && !IsBadWritePtr(given, sizeof(*block)))
            block = static_cast<std::decay_t<decltype(block)>>(given);
    };
    take(blocks_.control, control);
    take(blocks_.parameters, parameters);
    return log_->Write("Data Pointers now pIC=%s, pIP=%s",
                       {Shown(blocks_.control), Shown(blocks_.parameters)});
}

// --- Modes ---

LONG IndexLibrary::SelectMode(LONG mode) {
    if (!IsMode(mode)) {
        log_->Write(3, "Wrong mode selected %ld", {mode});
        return mode_;
    }
    // Choosing the mode in use again reads nothing, so a choice about the local text that isn't
    // saved yet survives.
    if (mode != mode_) {
        const CProfile modes(modeFile_, Text(TEXT_MODE_SECTION, {mode}));
        if (modes.Exists()) isFixedTextLocal_ = HasLocalText(modes);
    }
    return mode_ = mode;
}

LONG IndexLibrary::SwitchMode(LONG mode) {
    // Blocks that are missing or all zero hold nothing to lose, so a failed save then doesn't hold
    // up the change of mode.
    const bool isSetUp = (blocks_.control && *blocks_.control != IndexControlBlock{}) ||
                         (blocks_.parameters && *blocks_.parameters != IndexParameterBlock{});
    // A wrong mode skips the save and is turned down by ReadMode. SaveMode has to come first,
    // since it writes under mode_, which ReadMode replaces: going from 0 to 3 stores the blocks as
    // mode 0 and then fills them from mode 3.
    if (IsMode(mode) && !SaveMode() && isSetUp) return mode_;  // the set-up would be gone
    return ReadMode(mode);
}

LONG IndexLibrary::ReadMode(LONG mode) {
    if (!IsMode(mode)) return mode_;
    mode_ = mode;
    CProfile modes(modeFile_, Text(TEXT_MODE_SECTION, {mode_}));
    if (modes.Exists()) {
        Load(&modes);
    } else {  // nobody has set it up yet
        // Cleared by hand, or the blocks would go on showing the set-up of the mode before.
        isFixedTextLocal_ = false;
        if (blocks_.control) blocks_.control->fill(0);
        if (blocks_.parameters) blocks_.parameters->fill(0);
    }
    return mode_;
}

bool IndexLibrary::SaveMode() {
    CProfile modes(modeFile_, Text(TEXT_MODE_SECTION, {mode_}));
    Save(&modes);
    // Save answers with what the log returns, so only Flush tells whether the file could be
    // written.
    return modes.Flush();
}

std::string IndexLibrary::DefaultFile() const {
    return JoinPath(folder_, "Default.EMD");
}

// --- Stores ---

LONG IndexLibrary::Save(CProfile* profile) {
    // A null profile ends here as well, since IsBadReadPtr reports it as unreadable.
    if (IsBadReadPtr(profile, sizeof(*profile)))
        return log_->Write(64, "Invalid CProfile at %s (no writing)", {Shown(profile)});
    log_->Write(2, "Save IC/IP Mode %02ld to Profile %s, [%s]", {mode_, profile->File(), profile->Section()});
    SaveIndex(*profile, blocks_, isFixedTextLocal_);
    return log_->Write(2, "Save IC/IP Mode %02ld done", {mode_});
}

LONG IndexLibrary::Load(CProfile* profile) {
    if (IsBadReadPtr(profile, sizeof(*profile)))
        return log_->Write(64, "Invalid CProfile at %s (no reading)", {Shown(profile)});
    log_->Write(2, "Load IC/IP Mode %02ld from Profile %s, [%s]",
                {mode_, profile->File(), profile->Section()});
    LoadIndex(*profile, blocks_, isFixedTextLocal_);
    return log_->Write(2, "Load IC/IP Mode %02ld done", {mode_});
}

IndexMemory IndexLibrary::MemoryAt(void* block, const char* begin, const char* end) {
    // Even a load asks for memory that can be written, and for all indexMemoryBytes of it;
    // anything less is passed on with a size of 0.
    const bool isUsable = block && !IsBadWritePtr(block, indexMemoryBytes);
    return {{static_cast<char*>(block), isUsable ? indexMemoryBytes : 0}, begin, end};
}

bool IndexLibrary::SaveMemory(void* block, const char* begin, const char* end) {
    return SaveIndex(MemoryAt(block, begin, end), blocks_, isFixedTextLocal_, *log_);
}

bool IndexLibrary::LoadMemory(void* block, const char* begin, const char* end) {
    return LoadIndex(MemoryAt(block, begin, end), blocks_, isFixedTextLocal_, *log_);
}

// --- Languages ---

bool IndexLibrary::TryLanguage(const std::string& extension, LONG language, bool isAsked) {
    const auto build = static_cast<WORD>(std::atoi(Text(TEXT_LANGUAGE_BUILD).c_str()));
    const LanguageModuleFile file = {.path = WithExtension(LibraryPath(), "." + extension), .build = build};
    const bool isUsed = UseLanguage(file);
    if (isUsed) language_ = language;
    if (!isUsed && isAsked) TellMissingLanguage(file);
    return isUsed;
}

LONG IndexLibrary::SetLanguage(LONG language) {
    // Only a language the caller named is reported as missing. With 7 asked for, a failure of 7 is
    // told, one of another number is not; with 0 nothing is.
    UseBestLanguage(language, [&](const std::string& extension, LONG number) {
        return TryLanguage(extension, number, number != 0 && number == language);
    });
    return language_;
}

// --- Exports ---

namespace {

// Built by the first export that needs it, not when the module is loaded, so the constructor's log
// and folder search wait until then.
IndexLibrary& Library() {
    static IndexLibrary library;
    return library;
}

LONG Initmarten(const MartenStart* start) {
    return start && !IsBadReadPtr(start, sizeof(*start)) ? Library().Start(*start) : 0;
}
LONG SetDataPointers(void* control, void* parameters, void* unused) {
    return Library().SetBlocks(control, parameters, unused);
}
LONG LendDataPointers(void* control, void* parameters, void* unused) {
    return Library().LendBlocks(control, parameters, unused);
}
LONG SwitchMode(LONG mode) {
    return Library().SwitchMode(mode);
}
LONG ReadMode(LONG mode) {
    return Library().ReadMode(mode);
}
LONG SelectMode(LONG mode) {
    return Library().SelectMode(mode);
}
LONG DlgIndexControl() {
    return RunParameterDialog(Library());
}
LONG SaveProfile(CProfile* profile) {
    return Library().Save(profile);
}
LONG LoadProfile(CProfile* profile) {
    return Library().Load(profile);
}
LONG SaveMemorySection(void* block, const char* begin, const char* end) {
    // A null marker answers 0 before the library is asked; otherwise the bool becomes 1 or 0.
    return begin && end && Library().SaveMemory(block, begin, end);
}
LONG LoadMemorySection(void* block, const char* begin, const char* end) {
    return begin && end && Library().LoadMemory(block, begin, end);
}
LONG SaveMemory(void* block) {
    return SaveMemorySection(block, sectionBegin, sectionEnd);
}
LONG LoadMemory(void* block) {
    return LoadMemorySection(block, sectionBegin, sectionEnd);
}
LONG SetLang(LONG language) {
    return Library().SetLanguage(language);
}
LONG GetLang() {
    return Library().Language();
}

}  // namespace

ExportTable ModuleExports() {
    return {
        {"Initmarten", Initmarten},
        {"SetDataPointers", SetDataPointers},
        {lendDataPointers, LendDataPointers},
        {"SwitchMode", SwitchMode},
        {"ReadMode", ReadMode},
        {"SelectMode", SelectMode},
        {"DlgIndexControl", DlgIndexControl},
        {"SaveProfile", SaveProfile},
        {"LoadProfile", LoadProfile},
        {"SaveMemory", SaveMemory},
        {"LoadMemory", LoadMemory},
        {"SaveMemorySection", SaveMemorySection},
        {"LoadMemorySection", LoadMemorySection},
        {"SetLang", SetLang},
        {"GetLang", GetLang},
    };
}
