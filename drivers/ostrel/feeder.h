// For drivers whose scanners feed sheet after sheet by themselves and give each picture behind a header. They hear what to
// do through items with names of two letters (item_commands.h).
#pragma once

#include <functional>
#include <optional>

#include "drivers/ostrel/driver.h"
#include "drivers/ostrel/item_commands.h"

namespace error {
inline constexpr int CommandFailed = -4769;
inline constexpr int CalibrationCancelled = -4779;
}  // namespace error

// What these scanners report alike. Each driver puts its own rows before.
std::span<const SenseRow<OstrelDeviceC>> FeederSense();

CapabilityTable FeederAbilities();  // OstrelAbilities() and what larger scanners have beside

struct FeederHabits {
    std::size_t headerLength;         // of the headers before pictures
    std::size_t ordersAnnounce = 0;   // as ScannerItems have it
    std::vector<ColdLamp> warmUps{};  // why the scanner isn't ready yet
    const char* calibrating;          // says so meanwhile
    // Numbers of texts
    int calibrationFailed, calibrationComplete, printQuestion;
};

class OstrelFeederC : public OstrelDriverC {
  public:
    OstrelFeederC(const OstrelTables& tables, const FeederHabits& habits)
        : OstrelDriverC(tables), habits_(habits), items_(device_, habits.ordersAnnounce) {}
    const FeederHabits& GetHabits() const { return habits_; }

    void DevEndBatch() override { EndJob(); }
    void DevCancel() override { EndJob(); }
    void DevStopFeeding() override { EndJob(); }
    void OnStackStart() override { nextSheet_ = 0; }

    // ---- Longer works that dialogs begin. They serve the windows meanwhile (calibration.cpp)

    // Hears again and again what is waited for, as the number of a text, and how many seconds that may take. 0 is the work
    // itself. False: the user has had enough.
    using Progress = std::function<bool(int text, int seconds)>;
    void Calibrate(std::string_view order, const Progress& goesOn);
    bool isCalibrating = false;
    // What the settings have chosen, as an order; null: nothing yet.
    virtual const char* GetCalibration() = 0;
    virtual void PrintTestPage() = 0;

  protected:
    static constexpr int farewellTimeout = 2000;  // milliseconds: nobody waits for a scanner that has gone

    bool IsOn(std::string_view setting) { return GetTagLong(setting) != 0; }
    std::uint32_t Number(std::string_view setting) { return static_cast<std::uint32_t>(GetTagLong(setting)); }

    void Inquire(SDKCmdC& identity, std::size_t length);  // also of a scanner that sleeps
    void WaitUntilReady();                                // for half a minute
    // Of a work without pages. False: it took longer, and was ended.
    bool AwaitCompletion(int seconds, const Progress& goesOn = {});

    // Reads headers until one is wanted. The scanner says that there is no paper until some comes, or until its time-out has
    // passed: then the job is over. No time-out: it waits for ever.
    void AwaitHeader(SDKCmdC& header, std::optional<TagLong> timeout, const std::function<bool()>& isWanted);
    virtual void OnDoubleFeed() = 0;  // the sheet's header comes next
    [[noreturn]] virtual void EndOfJob(int code = error::NoPage);

    void SetClock();                      // which the imprinter reads; switched off, the scanner forgets it
    void ClearScanner();                  // whatever became of the job before
    void BeginJob(bool startsTransport);  // the scanner is ready for it
    void StartTransport();                // once a job that does so: the first sheet sets out
    void EndJob();                        // once a job. Sheets that are on their way still come

    void CountSheet(std::uint32_t number);    // as its header tells
    void CountLostSheet();                    // one that has no header
    void CountPrinted(std::uint32_t number);  // also of sheets that were fed ahead, and nobody wants any more

    // The next bytes of the picture. Answers how many have come: the scanner may give less than there is room for.
    std::size_t Receive(std::span<std::uint8_t> room, const SDKMsgDataC::Buffer& owner);

    const FeederHabits habits_;
    ostrel::ScannerItems items_;
    std::uint32_t clockLength_ = ostrel::usualClock;  // as the scanner tells it
    std::size_t bytesLeft_ = 0;                       // of the picture at hand
    bool isDoubleFeed_ = false;                       // the sheet was one, as its first header has told
    std::uint32_t nextSheet_ = 0;  // as the scanner counts them: what it prints, or from 0 in each stack

  private:
    bool jobHasEnded_ = true, startsTransport_ = false;
};
