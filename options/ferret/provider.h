// What the host can ask for: the set-up and care for the scanner (provider.cpp), and the stores of its options (stores.cpp).
#pragma once

#include "options/ferret/pages.h"

// Serves as the one object that the host's calls reach, holding copies of the scanner's records,
// the current options, the index library and the maintenance histories. The pages work on these
// members by reference, so they must not outlive them. `Begin` supplies the records, and the calls
// for dialogs and stores build on them.
class VelmorProvider final : public PagedProvider<VelmorPage> {
  public:
    VelmorProvider();
    ~VelmorProvider() override;

    LONG Begin(const VelmorScanner* scanner, const VelmorData* data, const VelmorHost* host);

    void SetLanguage(LONG language) override;
    void SetDisplaySize(LONG size) override;

    // 0 when scanner, data and host are all there, else a bit for each that is missing.
    LONG QuerySupport() override { return records_.Missing(); }
    LONG DialogShow() override;
    LONG ReadProfile(const char* file, const char* section) override;
    LONG WriteProfile(const char* file, const char* section) override;
    LONG SetParams() override;
    LONG MfcAddPages(const ExtOptRequest& request) override;
    LONG W32AddPages(AddOptionPage* addPage, INT_PTR context) override;
    LONG ReadParams(INT_PTR block) override;
    LONG WriteParams(INT_PTR block) override;
    LONG ReadRegistry(const char* place) override;
    LONG WriteRegistry(const char* place) override;
    LONG ReadDialog(INT_PTR block) override;
    LONG WriteDialog(INT_PTR block) override;
    LONG DiagStat(const OptionReport& report) override;
    LONG PrescanConfig(INT_PTR mode, LONG language) override;
    LONG CleanRoller(INT_PTR mode, LONG language) override;
    LONG WhiteCalibr(INT_PTR mode, LONG language) override;
    LONG W32PagesRemoved() override;

  private:
    enum Result : LONG { Done = 0, NoSection = 1, NoBlock = 8, NoKey = 16, BadRecord = 64, NoPages = 128 };

    // --- Options and pages ---
    void TellScanner();
    void TellOptions(const char* occasion);
    void TellHost(const char* occasion);
    void TellHostOfIndex();
    void UseHelpFile();
    // The scanner's ability isn't enough: the library must have been loaded too.
    bool HasIndexLibrary() const { return records_.abilities.hasIndex && index_; }
    void UseHostIndex();
    void MakePages() override;
    void FillPages();
    void ShowLoaded();
    void TakePages() override;

    // --- Stores ---
    bool AcceptsVersion(const std::string& build) const;
    void Take(VelmorOptions options, const std::string& build);
    void TellIndex(DWORD kind, const char* line);
    bool Save(std::span<char> block);
    bool Load(std::span<char> block);
    LONG Maintain(Service service, INT_PTR mode, LONG language);

    struct Settings {
        bool checksFirstMethod;
        bool hasFixedLevels;
        bool hasOwnClarixLevel;
        ImagePage::Levels automatic, clarix;
    };
    // Static because it runs while the members are still being made.
    static Settings ReadSettings();

    const Settings settings_;
    HostRecords records_;
    // Also keeps what the host's records have no field for, so it can't be rebuilt from them.
    VelmorOptions options_;
    IndexLibrary index_;
    // Refers to `records_`, so it stands after it and is destroyed first.
    Maintenance maintenance_;
    std::vector<char> parameterBlock_, dialogBlock_;
    std::string profile_ = "KVT.INI", section_ = "Wyn";
    // The language in use, not the one asked for: it changes only once a module has been found.
    LONG language_ = 9;
};
