/*
 * Answers the host's calls by moving scan options between three places: the records that the host
 * hands over, `options_`, and the pages of the set-up sheet. `Begin` has to come first, since most
 * of the later work goes through the records taken there. `FillPages` carries values from the
 * records through `options_` into the pages; `TakePages` goes the other way, brings the values
 * into range and then tells the host. What the records have no room for, such as the mode of the
 * index, lives on in `options_` between calls. The index library is pointed at the host's blocks
 * again whenever these or the chosen mode may have changed.
 */
#include "options/ferret/provider.h"

#include <cstdlib>

#include "options/ferret/resource.h"
#include "options/shared/languages.h"
#include "options/shared/library_files.h"
#include "platform/system/paths.h"

namespace {

// The base class is given the log in its constructor, before a member of this class exists, so the
// log can't be a member here. As a static it is made at the first call and shared by all
// providers.
ebvLog& Log() {
    static ebvLog log;
    return log;
}

}  // namespace

// --- Start ---

VelmorProvider::VelmorProvider()
    : PagedProvider(Log(), {.unknownFunction = "called with an unsupportd function %ld",
                            .unknown = {DPE_FUNC_SET_MEASURE_CB, DPE_FUNC_CHK_COLVECTOR}}),
      settings_(ReadSettings()),
      index_(log_),
      maintenance_(records_, log_) {
    log_.Open();
    if (log_.appends) log_.LeaveSpace();
    log_.TellStart();
    log_.TellLibrary();
    UseHelpFile();
}

VelmorProvider::~VelmorProvider() {
    // The pages refer to `records_`, `index_` and `maintenance_`, which are destroyed before the
    // base class and its list of pages. Clearing the list here lets the pages go while these still
    // exist.
    pages_.clear();
    log_.TellStop();
}

// Runs once, in the initializer list, so a change in the profile counts only for the next
// provider. The forced levels are read in any case but used only with `hasFixedLevels`; without
// entries they are 1 to 8 and 1 to 127.
VelmorProvider::Settings VelmorProvider::ReadSettings() {
    const CProfile settings = OwnSettings();
    return {.checksFirstMethod = settings.Read("m_bFullIP1RangeCheck", 0) != 0,
            .hasFixedLevels = settings.Read("m_bForceFixedRanges", 0) != 0,
            .hasOwnClarixLevel = settings.Read("m_bOverrideOptHanDTPCon", 0) != 0,
            .automatic = {settings.Read<LONG>("m_iForceTMin", 1), settings.Read<LONG>("m_iForceTMax", 8)},
            .clarix = {settings.Read<LONG>("m_iForceDMin", 1), settings.Read<LONG>("m_iForceDMax", 127)}};
}

// Data and host are replaced at each call, while a scanner that can't be read leaves the former
// one in force. The answer speaks of the scanner alone: data or a host may still be missing, which
// `QuerySupport` tells.
LONG VelmorProvider::Begin(const VelmorScanner* scanner, const VelmorData* data, const VelmorHost* host) {
    if (records_.TakeScanner(scanner)) {
        maintenance_.ReadHistories();
        TellScanner();
        if (records_.abilities.hasIndex) {
            index_.Load();
            index_.Start(language_, profile_, section_);
        }
    }
    records_.TakeData(data);
    records_.host = host;
    // Has to follow `TakeData`, because the library is given the pointers of the new data.
    UseHostIndex();
    if (records_.Missing()) pages_.clear();  // else those that are open go on with the new records
    return records_.hasScanner;
}

void VelmorProvider::TellScanner() {
    const VelmorAbilities& scanner = records_.abilities;
    const std::pair<const char*, LONG> lines[] = {
        {"m_iScannerSides 0x%X", scanner.sides},
        {"m_iNoDFModes    0x%X", scanner.lastDoubleFeedMode},
        {"m_bCanManual    0x%X", scanner.canFeedByHand != 0},
        {"m_bCanNoLCtrl   0x%X", scanner.canSkipLengthControl != 0},
        {"m_bCanHardware  0x%X", 1},
        {"m_bCanClarix    0x%X", records_.HasClarix()},
        {"m_iFilterCNT    0x%X", scanner.clarixFilters},
        {"m_bCanIndexInfo 0x%X", scanner.hasIndex},
        {"m_iDFSensorType 0x%X", scanner.doubleFeedSensor},
        {"OptionHandlesThreshold      = 0x%X", scanner.handlesThreshold},
        {"OptionHandlesAutoschwelle   = 0x%X", scanner.handlesAutoThreshold},
        {"OptionHandlesClarixContrast = 0x%X", scanner.handlesClarixContrast}};
    for (const auto& [line, value] : lines) log_.Write(line, {value});
}

void VelmorProvider::TellOptions(const char* occasion) {
    constexpr DWORD optionLines = 16;
    // A copy, so that writing to the log never changes `options_`. `ReadOptions` follows the data
    // without a check, so the data must be there.
    VelmorOptions now = options_;
    ReadOptions(records_, now);
    const std::pair<const char*, LONG SideOptions::*> lines[] = {
        {"IP 1    0x%04x 0x%04x", &SideOptions::method},
        {"IP 2    0x%04x 0x%04x", &SideOptions::level},
        {"Thresh. 0x%04x 0x%04x", &SideOptions::threshold},
        {"Clarix  0x%04x 0x%04x", &SideOptions::filter}};
    log_.Write(optionLines, "%s", {occasion});
    for (const auto& [line, option] : lines)
        log_.Write(optionLines, line, {now.sides[0].*option, now.sides[1].*option});
}

// Its records have new options.
void VelmorProvider::TellHost(const char* occasion) {
    // The callback may be absent, but the host record may not. The log comes second and reads the
    // records again, so it shows them as they are after the callback.
    if (records_.host->optionsChanged) records_.host->optionsChanged();
    TellOptions(occasion);
}

void VelmorProvider::TellHostOfIndex() {
    if (records_.host->indexOrCalibration) records_.host->indexOrCalibration(1, 0);
}

// An unknown number is ignored, and the present language is not loaded again. When no module is
// found, `language_` and the help file stay as they were, and the name reported is made from the
// number in hex: 29 gives "L1D".
void VelmorProvider::SetLanguage(LONG language) {
    const bool isKnown = language == 0 || language == 7 || language == 9 || language == 29;
    if (language == language_ || !isKnown) return;
    const auto build = static_cast<WORD>(std::atoi(Text(TEXT_LANGUAGE_BUILD).c_str()));
    const auto fileOf = [&](const std::string& name) {
        return LanguageModuleFile{.path = WithExtension(LibraryPath(), name + ".dll"), .build = build};
    };
    const LONG found =
        UseBestLanguage(language, [&](const std::string& name, LONG) { return UseLanguage(fileOf(name)); });
    if (found < 0) return TellMissingLanguage(fileOf(FillIn("L%02X", {language ? language : language_})));
    language_ = found;
    UseHelpFile();
}

void VelmorProvider::UseHelpFile() {
    OptionDialog::SetHelpFile(JoinPath(FolderOf(LibraryPath()), Text(TEXT_HELP_FILE)));
}

void VelmorProvider::SetDisplaySize(LONG size) {
    if (size == 8 || size == 10 || size == 12) OptionProvider::SetDisplaySize(size);
}

// --- Pages ---

void VelmorProvider::UseHostIndex() {
    // Without data the library keeps the blocks it has.
    if (!records_.data) return;
    index_.UseBlocks(records_.data->indexControl, records_.data->indexParameters);
    index_.SelectMode(options_.indexMode);
}

void VelmorProvider::MakePages() {
    pages_.clear();
    // `levels` begins with the entry for `VelmorAuto`, hence the subtraction; `VelmorFixed` has no
    // entry.
    const auto levelsOf = [&](VelmorMethod method) {
        const auto& range = records_.ranges.levels[method - VelmorAuto];
        return ImagePage::Levels{range.first, range.last - 1};
    };
    // Without `checksFirstMethod` the scanner's first method is passed over and the pages get 0 as
    // the lower end. Fixed levels from the profile take the place of the scanner's own.
    const ImagePage::Ranges ranges = {
        .firstMethod = settings_.checksFirstMethod ? records_.ranges.firstMethod : 0,
        .lastMethod = records_.ranges.lastMethod,
        .automatic = settings_.hasFixedLevels ? settings_.automatic : levelsOf(VelmorAuto),
        .clarix = settings_.hasFixedLevels ? settings_.clarix : levelsOf(VelmorClarix),
        .hasOwnClarixLevel = settings_.hasOwnClarixLevel};
    AddPage<DevicePage>(records_, maintenance_);
    for (int side = 0; side < (records_.HasBack() ? 2 : 1); ++side)
        AddPage<ImagePage>(records_, side, ranges, log_);
    if (records_.abilities.hasIndex) {
        // `Begin` has started the library already, but the language may have changed since. This
        // must come before `IndexPage` is made and filled.
        index_.Start(language_, profile_, section_);
        UseHostIndex();
        AddPage<IndexPage>(records_, index_);
    }
    FillPages();
}

void VelmorProvider::FillPages() {
    TellOptions("Driver before dialog (InitPages)");
    // Overwrites only what the records hold; the rest of `options_` reaches the pages as it was
    // last loaded or set.
    ReadOptions(records_, options_);
    for (const auto& page : pages_) page->Fill(options_);
}

// Pages may be open while the host loads options.
void VelmorProvider::ShowLoaded() {
    if (pages_.empty()) return;
    FillPages();
    // `Fill` hands a page its values, and this second round lets it show them. All pages are
    // filled before the first one shows anything.
    for (const auto& page : pages_) page->ShowNewValues();
}

void VelmorProvider::TakePages() {
    // Starts from what the host has now, so that a page without values of its own leaves the
    // host's latest choice alone instead of bringing back an old one.
    ReadOptions(records_, options_);
    bool hasIndex = false;
    for (const auto& page : pages_) {
        if (!page->HasValues()) continue;
        page->Collect(options_);
        hasIndex |= dynamic_cast<IndexPage*>(page.get()) != nullptr;
    }
    // Must stand between collecting and writing, since `WriteOptions` cuts each value to the bits
    // it has room for. It may also reset the index mode, which is why the library is set again
    // after it.
    KeepInRange(records_, options_, settings_.checksFirstMethod);
    WriteOptions(records_, options_);
    UseHostIndex();
    if (hasIndex) TellHostOfIndex();
    TellHost("Driver after dialog (ExitPages)");
}

LONG VelmorProvider::DialogShow() {
    // Returns one reason at a time; the records' data and host are needed by the steps below.
    if (const LONG missing = records_.FirstMissing()) return missing;
    std::string title =
        Text(TEXT_TITLE) + ReadLetters(records_.inquiry.vendor) + ' ' + records_.ScannerName();
    const std::string revision = ReadLetters(records_.inquiry.revision);
    if (!revision.empty()) title += " (" + revision + ") ";
    const INT_PTR result = ShowPages(title);
    // Puts the library back on the mode in `options_`, however the sheet was closed.
    UseHostIndex();
    // Of the pages only `IndexPage` outlives the sheet. It stays in the list, and so is filled by
    // `ShowLoaded` and counted by `W32PagesRemoved`, until the list is next cleared.
    std::erase_if(pages_, [](const auto& page) { return !dynamic_cast<IndexPage*>(page.get()); });
    return static_cast<LONG>(result);
}

LONG VelmorProvider::SetParams() {
    if (const LONG missing = records_.FirstMissing()) return missing;
    TakeShown();
    return Done;
}

LONG VelmorProvider::MfcAddPages(const ExtOptRequest& request) {
    SetLanguage(request.language);
    SetDisplaySize(request.displaySize);
    return Done;
}

LONG VelmorProvider::W32AddPages(AddOptionPage* addPage, INT_PTR context) {
    // The host gets `Done` even when no page was given.
    if (!records_.FirstMissing() && addPage) GivePages(addPage, context);
    return Done;
}

LONG VelmorProvider::W32PagesRemoved() {
    // Counted before the list is emptied, as this is the answer.
    const auto count = static_cast<LONG>(pages_.size());
    UseHostIndex();
    pages_.clear();
    return count;
}

// --- The scanner ---

LONG VelmorProvider::PrescanConfig(INT_PTR mode, LONG language) {
    SetLanguage(language);
    if (!records_.data || !records_.data->indexParameters) return HostRecords::NoData;
    if (!records_.host) return HostRecords::NoHost;
    // With `ConfirmOnError` a mode of 1 returns `Done` without a dialog, and 2 opens it.
    const bool isWanted =
        options_.confirm == ConfirmAlways || (options_.confirm == ConfirmOnError && mode >= 2);
    if (!isWanted) return Done;
    // The host hears 0 before the counters are edited and 1 afterwards. Both calls are made even
    // if there is no block of values, so they stay paired.
    const auto tell = [&](LONG isOver) {
        if (records_.host->aroundCounters) records_.host->aroundCounters(0, isOver);
    };
    tell(false);
    if (IndexValueBlock* block = records_.data->indexValues) {
        // The dialog works on a copy, and the host's block is written only on `IDOK`.
        IndexValues values = ReadValues(*block);
        const IndexParameters parameters = ReadParameters(*records_.data->indexParameters);
        if (EditCounters(parent_, values, parameters, options_.indexMode) == IDOK)
            WriteValues(*block, values);
    }
    tell(true);
    return Done;
}

// Mode -1 only asks whether the service is offered, and 1 carries it out. Any other mode gets the
// same answer as a service that the scanner lacks.
LONG VelmorProvider::Maintain(Service service, INT_PTR mode, LONG language) {
    constexpr INT_PTR ask = -1, show = 1;
    SetLanguage(language);
    if (!records_.host) return HostRecords::NoHost;
    if (!maintenance_.Has(service) || (mode != ask && mode != show)) return notOffered;
    if (mode == show) maintenance_.Run(service, parent_);
    return Done;
}

LONG VelmorProvider::CleanRoller(INT_PTR mode, LONG language) {
    return Maintain(Service::Cleaning, mode, language);
}

LONG VelmorProvider::WhiteCalibr(INT_PTR mode, LONG language) {
    return Maintain(Service::Calibration, mode, language);
}

LONG VelmorProvider::DiagStat(const OptionReport& report) {
    if (!report.line) return HostRecords::NoHost;
    // Depth is added to the host's own level, so the report nests wherever the host puts it.
    const auto tell = [&](LONG depth, std::string_view text, std::initializer_list<TextValue> values = {}) {
        report.line(report.context, report.level + depth, FillIn(text, values).c_str());
    };
    tell(0, "ferret, Build = %s", {LibraryBuild()});
    // Comes after the build line, so a report without scanner, data or host still names the build.
    if (const LONG missing = records_.FirstMissing()) return missing;

    tell(0, "Options");
    ReadOptions(records_, options_);
    VisitOptions(records_, options_, OptionStore::Section, [&](const std::string& key, LONG& value) {
        tell(1, "%-12s %ld", {key, value});
    });

    tell(0, "Device Statistics");
    const auto tellHistory = [&](Service service, const char* last, const char* times, const char* all) {
        const ServiceHistory& history = maintenance_.History(service);
        tell(1, last, {maintenance_.TellLastTime(service)});
        tell(1, times, {history.times});
        // Hours, minutes and seconds: 3725 seconds give 1, 62 % 60 = 2 and 5, shown as 01:02:05.
        tell(1, all, {history.allSeconds / 3600, history.allSeconds / 60 % 60, history.allSeconds % 60});
    };
    tellHistory(Service::Cleaning, "Last RollerCleaning   %s ", "RC's total            %ld",
                "RC's total time       %02ld:%02ld:%02ld");
    tellHistory(Service::Calibration, "Last WhiteCalibration %s ", "WC's total            %ld",
                "WC's total time       %02ld:%02ld:%02ld");
    return Done;
}
