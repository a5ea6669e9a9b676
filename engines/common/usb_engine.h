// An engine for scanners on USB. There is one in a process: one scanner, one page at a time.
#pragma once

#include <climits>
#include <optional>

#include "engines/common/ability.h"
#include "engines/common/page_assembler.h"
#include "engines/common/usb_link.h"
#include "kit/device/device_claim.h"

class UsbEngine {
  public:
    EngineCalls calls;
    UsbLink link;

    // Refused while a page is being scanned, here or by another program.
    template <typename Work>
    BOOL Locked(Work work) {
        return calls.Locked([&] {
            if (IsScanning()) throw EngineError{busy};
            return work();
        });
    }
    bool IsScanning() const { return DeviceClaim::IsTaken(scanClaim); }

    bool ScansBits() const { return plan_.format.bits == 1; }  // black and white may also be made of grey

    int TakeStatus();  // the last error, once

    struct Accessories {
        bool hasFeeder, hasFilmUnit;
    };
    Accessories FindAccessories();
    // The command has so many bytes, and the way from the last place begins there.
    void MoveOptics(int place, std::size_t length, std::size_t at);
    int opticsAt = 0;
    std::atomic<bool> isCancelled = false;  // the page
    bool HasPaper();
    void FeedPaper();
    void StopScan();
    // What the scanner keeps, by the type of the data. Throws when it refuses that.
    void Store(int type, std::span<const std::uint8_t> data, int qualifier = 0);

  protected:
    UsbEngine(const EngineCalls::Habits& habits, const char* scanClaim, std::vector<UsbProduct> products,
              const UsbLink::Habits& linkHabits)
        : calls(habits), link(std::move(products), linkHabits, calls.lastError), scanClaim(scanClaim) {}

    void GetToKnow();  // what it can do, unless somebody has asked before
    // The scanner's highest resolutions. Who tells none isn't limited.
    int HighestX() const { return HighestOf(scanner_.MaxXResColor); }
    int HighestY() const { return HighestOf(scanner_.MaxYResColor); }
    static int HighestOf(int told) { return told ? told : INT_MAX; }
    bool IsTooFine(const EngineScanParam& page) const {
        return page.XResolution > HighestX() || page.YResolution > HighestY();
    }

    bool IsOnePass() const {
        constexpr WORD onePass = engine::ext::IsExtended | engine::ext::KeepsCalibration;
        return (page_.ExtScanParam & onePass) == onePass;
    }

    void ExpectDone(int refused) const;                                  // the last command; the error if not
    static void ExpectPage(const EngineScanParam& page);                 // that these scanners can scan
    void SendWindow(std::span<const std::uint8_t> window, int refused);  // the error then

    // Sends the scanner to the planned page. It is this program's for as long as the claim is kept.
    DeviceClaim BeginScan(bool isFast);

    static constexpr int busy = 150;
    const char* const scanClaim;             // its name, for all programs
    engine::InquiryData scanner_;            // as GetToKnow has found it
    std::optional<DeviceClaim> claim_;       // while a page is scanned
    EngineScanParam page_;                   // as it's wanted
    int xResolution_ = 0, yResolution_ = 0;  // of the scanner
    PagePlan plan_;
    PageAssembler side_;
};
