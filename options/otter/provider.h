// What the host can ask for: the set-up (provider.cpp), the stores of its options (stores.cpp), and how things stand
// (state_dump.cpp).
#pragma once

#include "options/otter/gamma_page.h"
#include "options/otter/image_page.h"
#include "options/otter/pages.h"

class ParvexProvider final : public PagedProvider<ParvexPage> {
  public:
    ParvexProvider();
    ~ParvexProvider() override;
    void End();  // before the library goes

    void Begin(const ParvexInfo* info, const ParvexFunctions* functions);

    void SetLanguage(LONG language) override;

    LONG QuerySupport() override { return driver_ ? Done : notOffered; }
    LONG DialogShow() override;
    LONG SetParams() override;
    LONG W32AddPages(AddOptionPage* addPage, INT_PTR context) override;
    LONG W32PagesRemoved() override;
    LONG ReadProfile(const char* file, const char* section) override;
    LONG WriteProfile(const char* file, const char* section) override;
    LONG ReadParams(INT_PTR block) override;
    LONG WriteParams(INT_PTR block) override;
    LONG ReadRegistry(const char* place) override;
    LONG WriteRegistry(const char* place) override;
    LONG ReadDialog(INT_PTR block) override;
    LONG WriteDialog(INT_PTR block) override;
    LONG DiagStat(const OptionReport& report) override;
    LONG SetMeasureCb(INT_PTR /*callback*/) override { return Done; }  // nothing here is measured
    LONG ChkColVector(INT_PTR vector) override;

  private:
    enum Result : LONG {
        Done = 0,
        NoDriver = 2,
        NoReport = 4,
        NoBlock = 8,
        NoKey = 16,
        BadRecord = 64,
        NoPages = 128
    };

    void FindWhatScannerCan();
    void TellWhatScannerCan();
    std::size_t Sides() const { return scanner_.hasBack ? 2 : 1; }
    std::string ScannerName() const;

    // --- Pages ---
    void MakePages() override;
    void FillPages();
    void GiveImages();
    bool HasGamma() const;
    void TakePages() override;
    void GiveCamerasBack();

    // --- Stores ---
    void Read(const ReadOption& read);
    void ReadGamma(const ReadOption& read);
    void ReadSide(std::size_t side, const ReadOption& read);
    bool Write(const WriteOption& write);
    bool WriteGamma(const WriteOption& write);  // false when the gamma tables' own file can't be written
    void Load(std::span<char> block);
    bool Save(std::span<char> block);

    const std::string filterFolder_;
    const bool storesGamma_;  // else it has a file of its own
    const bool quitsHelp_;
    Driver driver_;
    const void *infoAddress_ = nullptr, *functionsAddress_ = nullptr;  // for reports
    ParvexInfo info_;
    ParvexDriver driverInfo_;
    ParvexBoard board_;
    ParvexScanner scanner_;
    DeviceAbilities abilities_;
    DeviceOptions device_;
    ImageOptions images_, smallest_, largest_, usual_;  // usual: the scanner's own defaults
    ImageOptions shown_;                                // what the open pages began with, or was applied last
    DevicePage* devicePage_ = nullptr;                  // one of the pages, as the next
    ImagePage* imagePage_ = nullptr;
    bool offersImages_ = true;  // to choose between black and white, grey and colours
    std::vector<char> block_, pagesBlock_;
    LONG language_ = -1;
};

// Texts of the host's, which aren't always ended by a zero.
template <std::size_t size>
std::string ReadLetters(const char (&letters)[size]) {
    return {letters, std::find(letters, letters + size, '\0')};
}
