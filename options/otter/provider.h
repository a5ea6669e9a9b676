// What the host can ask for: the set-up, and the stores of its options.
#pragma once

#include <memory>

#include "options/otter/gamma_page.h"
#include "options/otter/image_page.h"
#include "options/otter/pages.h"
#include "options/shared/ext_opt.h"

class ParvexProvider final : public OptionProvider {
  public:
    ParvexProvider();
    ~ParvexProvider() override;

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
    using ReadText = std::function<bool(const std::string& key, std::string& text)>;
    using WriteText = std::function<void(const std::string& key, const std::string& text)>;

    void FindWhatScannerCan();
    std::size_t Sides() const { return scanner_.hasBack ? 2 : 1; }
    std::string ScannerName() const;

    // --- Pages ---
    template <typename Page, typename... Arguments>
    Page* AddPage(Arguments&&... arguments);
    void MakePages();
    void FillPages();
    bool HasGamma() const;
    void DescribeGamma();
    void TakeWhenAllApplied();

    // --- Stores ---
    void Read(const ReadText& read);
    static std::string ReadGammaPieces(const ReadText& read);
    void ReadSide(std::size_t side, const ReadText& read);
    void Write(const WriteText& write);
    bool Load(std::span<char> block);
    bool Save(std::span<char> block);

    const std::string filterFolder_, gammaFolder_;
    const bool storesGamma_;  // else it has a file of its own
    Driver driver_;
    ParvexDriver driverInfo_;
    ParvexBoard board_;
    ParvexScanner scanner_;
    DeviceAbilities abilities_;
    DeviceOptions device_;
    ImageOptions images_, smallest_, largest_, usual_;  // usual: the scanner's own defaults
    GammaConfiguration gamma_;
    std::vector<std::unique_ptr<ParvexPage>> pages_;
    DevicePage* devicePage_ = nullptr;  // one of them, as the next
    ImagePage* imagePage_ = nullptr;
    GammaPage* gammaPage_ = nullptr;
    std::vector<char> block_, pagesBlock_;
    LONG language_ = -1;
};
