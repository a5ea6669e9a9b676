// For drivers whose scanners feed sheet after sheet by themselves and give each picture behind a header. They hear what to
// do through items with names of two letters (item_commands.h).
#pragma once

#include <atomic>

#include "drivers/ostrel/driver.h"
#include "drivers/ostrel/item_commands.h"

namespace error {
inline constexpr int DoubleFeed = -4765;
inline constexpr int CommandFailed = -4769;
inline constexpr int CalibrationCancelled = -4779;
}  // namespace error

// What these scanners report alike. Each driver puts its own rows before.
std::span<const SenseRow<OstrelDeviceC>> FeederSense();

class OstrelFeederC : public OstrelDriverC {
  public:
    explicit OstrelFeederC(const OstrelTables& tables, std::size_t ordersAnnounce = 0)
        : OstrelDriverC(tables), items_(device_, ordersAnnounce) {}

    void DevEndBatch() override { EndJob(); }
    void DevCancel() override { EndJob(); }
    void DevStopFeeding() override { EndJob(); }
    void ResetWindow() override;  // the imprinter goes on counting in the next batch

  protected:
    bool IsOn(std::string_view setting) { return GetTagLong(setting) != 0; }
    std::uint32_t Number(std::string_view setting) { return static_cast<std::uint32_t>(GetTagLong(setting)); }

    void ClearScanner();                  // whatever became of the job before
    void BeginJob(bool startsTransport);  // the scanner is ready for it
    void EndJob();                        // once a job. Sheets that are on their way still come

    // The next bytes of the picture, behind those that the piece has already. Answers how many have come: the scanner
    // may give less than it is asked for.
    std::size_t Receive(SDKMsgDataC& piece, std::size_t begin);

    ostrel::ScannerItems items_;
    std::size_t bytesLeft_ = 0;         // of the picture at hand
    std::atomic<int> nextNumber_ = -1;  // that the imprinter will print

  private:
    bool jobHasEnded_ = true;
};
