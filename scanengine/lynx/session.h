// One control's session with the runtime: the scanner's driver, its settings as applications know them, and
// the way of a page from the scanner into its file. Lives on the control's scan thread.
//
// Failures are thrown as CWkException with the driver's own text. Common ones have a number of their own in
// the code (0x80040000 + 6703 to 6716, see session.cpp); all others share that of "Scanner failed.".
#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "runtime/handles.h"
#include "scanengine/interfaces.h"
#include "scanengine/lynx/exception.h"
#include "scanengine/lynx/micr.h"
#include "scanengine/lynx/page_writer.h"

enum PaperSource : int { Automatic = 1, Flatbed = 2, Feeder = 4, Duplex = 8, DoubleSided = 16 };

struct PaperSourceRow {
    PaperSource bit;
    TextId name;
    LONG scanType;  // the driver's value
};
extern const std::vector<PaperSourceRow> paperSources;

// What an application or its user has chosen to scan from. What nobody has chosen is empty, a source also "0": the scanner's
// own setting holds.
struct Paper {
    std::string source{};
    std::string size{};
    bool operator==(const Paper&) const = default;
};

// The same as the driver has it.
struct DriverPaper {
    std::optional<LONG> source{};
    std::string size{};
    std::optional<LONG> width{}, length{};  // of the area on it, in pixels
    bool operator==(const DriverPaper&) const = default;
};

// A size setting and the resolution that its pixels count in.
struct PaperAxis {
    int size;
    int resolution;
};

// Whether the application still wants a page. Once it doesn't, the scanner isn't started for it, and what is
// on its way isn't waited for.
struct PageWishes {
    std::function<bool()> isWanted;   // asked before any paper moves
    std::function<bool()> isDropped;  // asked all along, also by a driver that waits
};

// The driver has asked the user for his scanner, who has seen what there is and cancelled.
struct ChoiceCancelled {};

class CScanSession {
  public:
    static constexpr char settingsFile[] = "SETSCAN.INI";

    explicit CScanSession(bool stopsAtDoubleFeeds);
    ~CScanSession();

    // --- The scanner (session.cpp) ---

    // Loads the driver of the user's choice, unless it's loaded already. It may ask for its scanner. Without a choice the only
    // scanner that is connected is taken.
    void SelectScanner(HWND owner);
    void NeedScanner();  // the same without a question: who scans unattended gets an error
    bool HasScanner() const { return driver_.record.procedure; }
    std::string ScannerModel() const { return GetTagText(tag::ScannerId, MAX_PATH); }
    // False when the user cancels. What he chooses goes into `paper`, in English; the rest of it stays.
    bool RunSetup(HWND owner, SetupKind kind, Paper& paper);
    void TakeScanner(const std::string& name, Paper& paper);  // the same without a dialog, by the name there
    void StopAtDoubleFeeds(bool isWanted);  // unless the scanner's user has chosen otherwise
    // Other computers can use it by this name, until somebody stops it. Answers how they find it.
    std::string Share(const std::string& name);
    static void StopSharing(const std::string& name);
    std::string WhatOthersNeed() const { return GetTagText(tag::WhatOthersNeed, 1000); }
    bool HasMicrReader() const { return hasMicrReader_; }

    // --- Scanning (scan_job.cpp) ---

    void BeginScan(bool isSinglePage);
    // Fills in the next page. False: there was no paper, or the page isn't wanted any more. `more` tells
    // whether another one may follow.
    bool ScanJob(PageImage& page, const std::string& fileName, bool& more, const PageWishes& wishes);
    CWkException NoPaper() const;
    bool TakesSheets() const;
    LONG Sheet() const { return sheet_; }  // where the scan is, or has broken off
    void StopFeeding();
    void Abandon() { driver_.record.Send(message::Flush); }  // what has been fed is lost
    bool WritesRawPages() const { return writesRawPages_; }
    void CheckResult(ResultWord result, const std::string& context) const {
        if (result < 0) throw Failure(result, context);
    }
    // The driver's words, and for rare failures `context` and the number in a last line.
    CWkException Failure(ResultWord result, const std::string& context) const;
    int PagesAhead() const { return GetTag(tag::ScanAheadPages).value_or(0); }  // fed, but not delivered yet
    MicrLine GetMicrLine() const;

    // --- Paper (paper.cpp). What the application wants lies over the driver's own settings, and is put there before the
    // driver begins something. Names are taken in any language and given in the user's; a source that has none is "" ---

    int GetPaperSourceBits() const;
    std::vector<std::string> GetPaperSources() const;
    std::vector<std::string> GetPaperSizes() const;
    std::string GetPaperSource(const std::string& wanted) const;
    std::string GetPaperSize(const std::string& wanted = {}) const;
    void ReturnPaper(const Paper& next);  // to the user's own settings, unless it stays the same
    void UsePaper(const Paper& paper);    // throws for what this scanner hasn't got
    // For other programs, too, where the user may write his settings. Answers it in English.
    Paper ChoosePaper(Paper paper);
    bool isScanning = false;

  private:
    void TakeConnectedScanner();
    void LoadDriver();
    void UnloadDriver();
    void ReadMicrTags();
    bool IsSupportedFormat() const;
    void PrepareForDoubleFeeds();
    void ReadSettings();
    void SaveSettings();

    const PaperSourceRow* ChosenPaperSource() const;
    bool IsAnySource(const std::string& name) const;
    void UseWhatFits(Paper& paper);  // and forgets the rest
    void SetPaperSource(const std::string& name);
    std::string SetPaperSize(const std::string& name);
    bool CantFindSize(const std::string& wanted) const;
    void SetPaper(const std::function<ResultWord()>& set, const std::string& name);
    Paper ChosenPaper() const;
    DriverPaper PaperOfDriver() const;
    void PutPaperBack();

    bool ShowSourceDialog(HWND owner);
    bool ShowSettingsDialog(HWND owner);

    void SetCompression();
    bool DetectPaper(bool& more);
    ResultWord RunPipe(const std::function<bool()>& isDropped);

    LONG ToPixels(const PaperAxis& axis, LONG millimetres) const;
    LONG ToMillimetres(const PaperAxis& axis, LONG pixels) const;
    LONG Limit(const PaperAxis& axis, LONG pixels) const;
    bool HasRoom(const PaperAxis& axis, LONG millimetres) const;

    std::optional<LONG> GetTag(int tag) const;
    std::string GetTagText(int tag, int size) const;
    ResultWord SetTag(int tag, LONG value) const { return driver_.record.Send(message::SetLong, tag, value); }
    std::vector<LONG> GetChoices(int tag) const;
    std::vector<std::string> GetChoiceTexts(int tag) const;

    const bool writesRawPages_;  // by the user's settings: the engine doesn't compress
    bool stopsAtDoubleFeeds_;
    std::string scannerName_;  // of the loaded driver
    std::string connection_;   // of its scanner
    OpenModule driver_;
    std::optional<DriverPaper> usersPaper_;  // while the driver has this control's instead
    Paper lent_;                             // what this control has wanted last
    std::optional<LONG> scanType_;           // of the last scan, whatever is chosen meanwhile
    LONG sheet_ = 0;
    bool hasStack_ = false;  // it has brought a page, and not come to its end
    bool hasMicrReader_ = false;
    std::optional<bool> isE13b_ = false;  // nothing: the scanner reads either font
};
