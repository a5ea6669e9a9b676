/*
 * Chooses a scanner, loads its driver, and carries settings and errors between that driver and the
 * engine. SelectScanner is the centre: it finds out which scanner is configured, replaces the
 * loaded driver if need be, and reads the user's settings into it. TakeScanner and RunSetup change
 * the selection first and then go through it, with a way to put the old selection back. The tag
 * methods work on the loaded driver, so a scanner has to be selected before them. Failed calls end
 * in Failure, which turns a driver's result into an exception with the engine's number.
 */
#include "scanengine/lynx/session.h"

#include <algorithm>
#include <filesystem>
#include <utility>

#include "platform/scsi/closed_files.h"
#include "platform/scsi/shared_scanners.h"
#include "platform/system/files.h"
#include "platform/system/ini.h"
#include "platform/system/paths.h"
#include "platform/system/text.h"
#include "platform/window/dialog.h"
#include "platform/window/screen.h"
#include "platform/window/wait_cursor.h"
#include "runtime/double_feed.h"
#include "runtime/scanner_choice.h"
#include "scanengine/lynx/paper_source_dialog.h"

namespace {

constexpr int micrReaderTag = 0x69B;
constexpr int micrFormatTag = 0x69C;
constexpr LONG anyFormat = 0, e13bFormat = 0x13;

constexpr struct {
    int error;
    int engineNumber;
} knownErrors[] = {
    {error::NotReady, 6707},     {error::NoPage, 6705},       {error::WrongScanner, 6711},
    {error::BadParameter, 6703}, {error::TimedOut, 6708},     {error::PaperJam, 6710},
    {error::ScannerBusy, 6713},  {error::NoDevice, 6709},     {error::OutOfMemory, 6716},
    {error::NothingThere, 6704}, {error::NotSupported, 6714}, {error::NoConfiguration, 6712},
};

// Drivers that have numbers of their own for what programs tell apart.
constexpr struct {
    const char* scanner;
    int own;
    int common;
} ownErrors[] = {
    {"JACANA", -4760, error::PaperJam},  {"JACANA", -4732, error::CoverOpen},
    {"BITTERN", -4708, error::PaperJam}, {"BITTERN", -4704, error::CoverOpen},
    {"OSPREY", -4704, error::CoverOpen},
};

// Translates by scanner and number together, since one number can mean different things: -4704 is
// an open cover for BITTERN and OSPREY, but stays as it is for JACANA. BITTERN's -4708 becomes
// PaperJam, for which EngineNumber then finds 6710.
int CommonError(const std::string& scanner, int error) {
    const auto known = std::ranges::find_if(
        ownErrors, [&](const auto& row) { return row.scanner == scanner && row.own == error; });
    return known == std::end(ownErrors) ? error : known->common;
}

// 0 for errors that share the number of "Scanner failed.".
int EngineNumber(int error) {
    const auto known = std::ranges::find(knownErrors, error, [](const auto& row) { return row.error; });
    return known == std::end(knownErrors) ? 0 : known->engineNumber;
}

std::string ErrorWords(const ModuleRecord* driver, ResultWord result) {
    // Starts empty, so there is a valid text even if the call writes none. Without a driver the
    // words come from the runtime.
    char words[180] = "";
    LW1_GetErrorText(0, driver, result, words, sizeof(words));
    return Translated(words);  // drivers have done so, the runtime hasn't
}

std::string WithList(std::string words, const std::vector<std::string>& lines) {
    for (const std::string& line : lines) words += "\n  " + line;
    return words;
}

// Where none is found, the user's may be one that he may not use.
void CheckThatScannersAreOpen() {
    if (const std::string command = CommandThatOpensScanner(); !command.empty())
        throw CWkException(EngineCode(TEXT_SCANNER_FAILED),
                           ErrorWords(nullptr, MakeResult(error::ScannerClosed, 0)) + "\n" + command);
}

// Without it no choice would last until the next question.
void NeedFolderForSettings() {
    std::error_code unreachable;
    // With the error code an unreachable folder counts as missing, where the other overload would
    // throw an exception of its own.
    if (!std::filesystem::is_directory(RootFolder(), unreachable))
        throw CWkException(TEXT_NO_HOME, RootFolder());
}

// The converters "cv*.qxn" don't get along with the drivers of this scanner: they are put aside.
void PutConvertersAside() {
    const std::string folder = WindowsFolder() + "\\ORRINLT\\";
    WIN32_FIND_DATA found;
    const HANDLE search = FindFirstFile((folder + "cv*.qxn").c_str(), &found);
    if (search == INVALID_HANDLE_VALUE) return;
    do {
        const std::string name = folder + found.cFileName;
        // "cv1.qxn" becomes "cv1.qxx", which the pattern no longer finds. A file that can't be
        // renamed is passed over.
        MoveFile(name.c_str(), (name.substr(0, name.rfind('.')) + ".qxx").c_str());
    } while (FindNextFile(search, &found));
    FindClose(search);
}

}  // namespace

CScanSession::CScanSession(bool stopsAtDoubleFeeds)
    : writesRawPages_(GetPrivateProfileInt("Leafcourier", "ManualCompression", 0, "Leafcourier.ini") != 0),
      stopsAtDoubleFeeds_(stopsAtDoubleFeeds) {
    QeldfltIdentify("Tallowmere");
    QeldfltInit();
}

CScanSession::~CScanSession() {
    // The driver's module is closed first, while the runtime it was linked with is still attached.
    UnloadDriver();
    LW1_Detach();
}

void CScanSession::UnloadDriver() {
    const WaitCursor wait;
    usersPaper_.reset();
    LW1_CloseModule(&driver_.record);
}

// --- The scanner ---

void CScanSession::SelectScanner(HWND owner) {
    NeedFolderForSettings();
    char name[MAX_PATH] = "";
    if (QelDrvGetScanName(owner, name) < 0) {
        // A setup may have taken it away. No other scanner takes the place of the chosen one.
        if (*name)
            throw CWkException(ScannerNotReached,
                               EngineText(TEXT_NO_DRIVER, ReadIniText(name, "Model", name, settingsFile)));
        TakeConnectedScanner();
        CheckResult(QelDrvGetScanName(owner, name), "QelDrvGetScanName");
    }
    // Without a connection the driver is to look for another one of its models.
    const auto chosen = [&] { return ReadIniText(name, "Connection", "", settingsFile); };
    // Keeps the driver only if neither the scanner nor its connection has changed. An empty
    // connection leads to a reload each time, even for the same scanner.
    if (HasScanner() && scannerName_ == name && !connection_.empty() && chosen() == connection_) return;
    UnloadDriver();
    // LoadDriver and the error texts use scannerName_, so it has to change between unloading and
    // loading.
    scannerName_ = name;
    const WaitCursor wait;
    LoadDriver();
    // Read from the settings once more after loading, so the next comparison starts from what they
    // say now. A failed load doesn't get here.
    connection_ = chosen();
    ReadMicrTags();
}

// Nobody has chosen one.
void CScanSession::TakeConnectedScanner() {
    std::vector<std::string> scanners;
    const ResultWord result = SelectScannerByName("", &scanners);
    if (result >= 0) return;
    const std::string mark = Translated("(connected)");
    // The list carries the mark in the user's language, so the translated text is what has to be
    // compared.
    std::erase_if(scanners, [&](const std::string& scanner) { return !scanner.ends_with(mark); });
    if (!scanners.empty())
        throw CWkException(NoScannerChosen, WithList(EngineText(TEXT_SEVERAL_SCANNERS), scanners));
    // Explains a closed scanner with the command that opens it, before the general error can hide
    // the reason.
    CheckThatScannersAreOpen();
    CheckResult(result, settingsFile);
}

void CScanSession::NeedScanner() {
    if (HasScanner()) return;
    // While this holds, LoadDriver reports a missing configuration as an error and not as a
    // cancelled choice.
    const NobodyThere quiet;
    SelectScanner(0);
}

void CScanSession::TakeScanner(const std::string& name, Paper& paper) {
    NeedFolderForSettings();
    // Has to be taken before SelectScannerByName changes the selection. If the new scanner then
    // can't be loaded, the old selection is put back and the exception goes on to the caller.
    const auto putBack = SelectionAsItIs();
    std::vector<std::string> offered;
    const ResultWord result = SelectScannerByName(name, &offered);
    if (ErrorNumber(result) == error::NoConfiguration) {
        const bool isComputer = name.find('@') != name.npos && IsComputerName(name);  // that has several
        const TextId text = isComputer ? TEXT_SEVERAL_SCANNERS : TEXT_UNKNOWN_SCANNER;
        throw CWkException(EngineCode(text), WithList(EngineText(text, name), offered));
    }
    CheckResult(result, settingsFile);
    const NobodyThere quiet;
    try {
        SelectScanner(0);
    } catch (const CWkException&) {
        putBack();
        throw;
    }
    // Only now is the new scanner's driver there to be asked, so the paper is adjusted last.
    UseWhatFits(paper);
}

// The result points into the given list and is valid only as long as that list. Names are compared
// without regard to case.
static const SharedScanner* FindShare(const std::vector<SharedScanner>& shares, const std::string& name) {
    const auto found = std::ranges::find_if(
        shares, [&](const SharedScanner& scanner) { return EqualNoCase(scanner.name, name); });
    return found == shares.end() ? nullptr : &*found;
}

std::string CScanSession::Share(const std::string& name) {
    const NobodyThere quiet;
    // Shares the scanner of the driver that is already loaded; none is loaded here. An empty text,
    // when the driver doesn't know the tag, is turned down further below.
    const std::string scanner = GetTagText(tag::Configuration, MAX_PATH);
    const auto shared = [&]() -> std::string {
        const std::vector<SharedScanner> shares = SharedScannersIn(SharedFolder());
        const SharedScanner* const share = FindShare(shares, name);
        return share ? ScannerChoice{share->model, share->connection}.Text() : "";
    };
    // What the shared folder has under this name decides: the same scanner needs no more work,
    // another one is refused and not replaced.
    const std::string before = shared();
    if (!before.empty() && before == scanner) return WhatOthersNeed();  // asked once more
    if (!before.empty() || !IsShareName(name)) throw CWkException(TEXT_CANT_SHARE, name);
    driver_.record.Send(message::SetText, tag::LocalScanner, scanner.c_str());
    // It may be another computer's, one that can't be used from others, or a folder of images.
    if (scanner.empty() || GetTagText(tag::LocalScanner, MAX_PATH) != scanner)
        CheckResult(MakeResult(error::NothingThere, 0), name);
    driver_.record.Send(message::SetText, tag::ShareName, name.c_str());
    CheckResult(driver_.record.Send(message::ConnectionSettings), name);
    // The folder is read again, as only an entry there shows that the scanner can be found under
    // its name.
    if (shared().empty()) throw CWkException(TEXT_CANT_SHARE, name);
    return WhatOthersNeed();
}

void CScanSession::StopSharing(const std::string& name) {
    const std::vector<SharedScanner> shares = SharedScannersIn(SharedFolder());
    const SharedScanner* const share = FindShare(shares, name);
    // A module of its own, from the driver named in the share: the session's scanner may be
    // another one and stays loaded. For the same reason the error text is asked from this module
    // and not through Failure.
    OpenModule driver;
    if (!share || driver.Open(share->driver) < 0) throw CWkException(TEXT_NOT_SHARED, name);
    const ResultWord result =
        driver.record.Send(message::NetworkShare, reinterpret_cast<WPARAM>(share->name.c_str()));
    if (result < 0) throw CWkException(EngineCode(TEXT_SCANNER_FAILED), ErrorWords(&driver.record, result));
}

void CScanSession::LoadDriver() {
    if (scannerName_.find("KF655") != scannerName_.npos) PutConvertersAside();
    // What keeps a driver from starting means, as far as it is known, that there is no scanner.
    const auto check = [&](ResultWord result, const std::string& context) {
        if (result >= 0) return;
        // Made before the module is closed, because the words may have to come from this very
        // driver.
        const CWkException failure = Failure(result, context);
        LW1_CloseModule(&driver_.record);
        if (ErrorNumber(result) == error::NoConfiguration) {
            // With a user present, a missing configuration means that he has left the choice open;
            // RunSetup answers this by putting the old selection back.
            if (!NobodyThere::Holds()) throw ChoiceCancelled{};
            CheckThatScannersAreOpen();  // others may answer in the place of a closed one
        }
        // An error without an engine number goes on as it is; the others keep their text but are
        // reported as a scanner that can't be reached.
        if (EngineNumber(ErrorNumber(result)) == 0) throw failure;
        throw CWkException(ScannerNotReached, failure.Message());
    };
    check(driver_.Open(scannerName_), "QelDrvLoad(\"" + scannerName_ + "\") failed");
    check(LW1_LinkModule(&driver_.record, 0, LPARAM{0}),
          "Error Initializing \"" + scannerName_ + "\" Scanner Driver");
    if (stopsAtDoubleFeeds_) PrepareForDoubleFeeds();
    ReadSettings();
}

// Before the user's settings are read: what he has chosen, also "off", takes the place of this. Sheets of one stack may have
// several lengths.
void CScanSession::PrepareForDoubleFeeds() {
    using namespace double_feed;
    // Switching off resets the tags to the driver's own values instead of writing 0. Results
    // aren't checked, so a driver without one of these tags still loads.
    for (const auto& [tag, value] : {std::pair{Detects, 1}, {ByThickness, 1}, {ByLength, 0}, {Stops, 1}}) {
        if (stopsAtDoubleFeeds_)
            SetTag(tag, value);
        else
            driver_.record.Send(message::ResetTags, tag);
    }
}

void CScanSession::StopAtDoubleFeeds(bool isWanted) {
    // The wish is noted even without a scanner; LoadDriver applies it later. If nothing changes,
    // the driver is left alone.
    if (std::exchange(stopsAtDoubleFeeds_, isWanted) == isWanted || !HasScanner()) return;
    PrepareForDoubleFeeds();
    // Preparing has overwritten these tags, so the user's own choices have to be laid over them
    // again.
    ReadSettings();
}

void CScanSession::ReadSettings() {
    PutPaperBack();
    driver_.record.Send(message::ReadSettings, 0, settingsFile);
    // Each page gets a file of its own: the images of a folder may be of any kind.
    constexpr int mixedFormats = 1815;
    // Comes after the stored settings, which could otherwise replace it.
    if (scannerName_ == "SPARROW") SetTag(mixedFormats, 1);
}

void CScanSession::ReadMicrTags() {
    hasMicrReader_ = GetTag(micrReaderTag).value_or(0) != 0;
    const std::optional<LONG> format = GetTag(micrFormatTag);
    // Leaves three states: true for format 0x13, false for another format or no reader, and no
    // value for format 0. In the last case GetMicrLine decides by the first character of each
    // line.
    isE13b_ = hasMicrReader_ && format == e13bFormat;
    if (hasMicrReader_ && format == anyFormat) isE13b_.reset();
}

bool CScanSession::RunSetup(HWND owner, SetupKind kind, Paper& paper) {
    NeedFolderForSettings();
    const WorksFor application(owner);  // the driver may ask for its scanner
    if (kind == ChooseScanner) {
        // Taken before the driver's dialog can change the selection. Only a cancelled choice puts
        // it back here; other exceptions leave the new scanner selected.
        const auto putBack = SelectionAsItIs();
        const ResultWord result = QelDrvSelectScanner(owner);
        if (ErrorNumber(result) == error::Cancelled) return false;
        CheckResult(result, settingsFile);
        try {
            SelectScanner(owner);
        } catch (const ChoiceCancelled&) {
            putBack();
            throw;
        }
        UseWhatFits(paper);
        return true;
    }
    if (!HasScanner()) SelectScanner(owner);
    UseWhatFits(paper);
    // Noted after the paper has been fitted to the scanner, so that the comparison below shows
    // only what the dialog changed.
    const Paper before = ChosenPaper();
    const bool isSource = kind == ChoosePaperSource;
    if (!(isSource ? ShowSourceDialog(owner) : ShowSettingsDialog(owner))) return false;
    SaveSettings();
    const Paper chosen = ChosenPaper();
    // Only changes go back to the caller: a new size in the settings dialog leaves his source
    // alone. In the source dialog the pick counts even when it equals the old one.
    if (isSource || chosen.source != before.source) paper.source = chosen.source;
    if (chosen.size != before.size) paper.size = chosen.size;
    return true;
}

bool CScanSession::ShowSourceDialog(HWND owner) {
    const PaperSourceRow* row = ChosenPaperSource();
    PaperSource source = row ? row->bit : Automatic;
    // DoubleSided is taken out of the offered bits, so it doesn't become a line of the list.
    // Without a known source the dialog starts at Automatic, or at the first line if that isn't
    // offered.
    if (!ShowPaperSourceDialog(owner, GetPaperSourceBits() & ~DoubleSided, source)) return false;
    SetPaperSource(std::to_string(source));
    return true;
}

bool CScanSession::ShowSettingsDialog(HWND owner) {
    constexpr LPARAM reportsCancel = 4;
    for (bool isSecond = false;; isSecond = true) {
        if (driver_.record.Send(message::ShowSetupDialog, owner, 2 | reportsCancel) < 0) {
            // What he had accepted before, and didn't want when he was asked, doesn't hold either.
            if (isSecond) ReadSettings();
            return false;
        }
        // A format that isn't supported may still be kept by answering yes; any other answer shows
        // the driver's dialog again.
        if (IsSupportedFormat() || MessageBox(owner, EngineText(TEXT_COLOR_MODE).c_str(),
                                              EngineText(TEXT_ERROR_CAPTION).c_str(), MB_YESNO) == IDYES)
            break;
    }
    // The dialog may have changed the reader's settings, from which hasMicrReader_ and isE13b_
    // were derived.
    ReadMicrTags();
    return true;
}

bool CScanSession::IsSupportedFormat() const {
    const auto samples = GetTag(tag::SamplesPerPixel), bits = GetTag(tag::BitsPerSample);
    constexpr LONG palette = 3;
    if (GetTag(tag::PhotometricInterpretation) == palette) return false;
    // The condition before the question mark is the whole "4 or 8 bits". So 8 bits with 3 samples
    // pass, 1 bit passes only with a single sample, and 16 bits fail. A tag that the driver
    // doesn't have equals no number and fails as well.
    return bits == 4 || bits == 8 ? samples == 1 || samples == 3 : bits == 1 && samples == 1;
}

void CScanSession::SaveSettings() {
    usersPaper_.reset();
    CheckResult(driver_.record.Send(message::WriteSettings, 0, settingsFile), settingsFile);
}

// --- The driver's settings ---

std::optional<LONG> CScanSession::GetTag(int tag) const {
    LONG value = 0;
    // No value means that the driver refused the question, which is not the same as an answer of
    // 0.
    if (driver_.record.Send(message::GetLong, tag, &value) < 0) return std::nullopt;
    return value;
}

std::string CScanSession::GetTagText(int tag, int size) const {
    std::string text(size, '\0');
    if (driver_.record.Send(message::GetText, TagParameter(tag, size), text.data()) < 0) return {};
    // Through c_str() the text ends at its first zero, without the unused rest of the buffer; size
    // therefore has to include room for that zero.
    return text.c_str();
}

std::vector<LONG> CScanSession::GetChoices(int tag) const {
    WORD count = 0;
    std::vector<LONG> choices;
    if (driver_.record.Send(message::GetChoiceCount, tag, &count) < 0) return choices;
    for (int item = 0; item < count; ++item) {
        LONG value = 0;
        // A choice that can't be read is left out, so a position in the result needn't be the
        // driver's item number.
        if (driver_.record.Send(message::GetChoiceLong, TagParameter(tag, item), &value) >= 0)
            choices.push_back(value);
    }
    return choices;
}

std::vector<std::string> CScanSession::GetChoiceTexts(int tag) const {
    WORD count = 0;
    std::vector<std::string> choices;
    if (driver_.record.Send(message::GetChoiceCount, tag, &count) < 0) return choices;
    for (int item = 0; item < count; ++item) {
        char text[256] = "";
        if (driver_.record.Send(message::GetChoiceText, TagParameter(tag, item), text) >= 0)
            choices.push_back(text);
    }
    return choices;
}

// --- Errors ---

CWkException CScanSession::Failure(ResultWord result, const std::string& context) const {
    // The common number decides how the error is classed, while the words are asked with the
    // original result, which the driver knows.
    const int number = CommonError(scannerName_, ErrorNumber(result));
    if (number == error::NoAspi) return CWkException(TEXT_NO_ASPI);
    const bool isOfLink = error::IsOfLink(number);  // a driver's text may have no room for the whole command
    // Errors of the link get the runtime's words, and so do all errors while no driver is loaded.
    std::string text = ErrorWords(HasScanner() && !isOfLink ? &driver_.record : nullptr, result);
    if (isOfLink) text += "\n" + HelpWithLink();
    if (const int known = EngineNumber(number)) return {EngineCode(known), text};
    // Errors without an engine number share one code, so the context and the number are added to
    // tell them apart. As a WORD, -4704 would appear as 60832.
    return {EngineCode(TEXT_SCANNER_FAILED),
            text + "\n" + context + " [" + std::to_string(static_cast<WORD>(number)) + "]"};
}

CWkException CScanSession::NoPaper() const {
    // Built like a real failure, so callers get the same number, 6705, as from a scan. The context
    // can be empty, since it is added only to errors without an engine number.
    return Failure(MakeResult(error::NoPage, 0), {});
}
