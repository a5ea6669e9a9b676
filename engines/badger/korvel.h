// All that the library knows of its scanner, one for each process, and what the exports do.
#pragma once

#include <array>
#include <functional>
#include <memory>

#include "engines/badger/acquisition.h"
#include "engines/badger/badger.h"
#include "engines/badger/transport.h"
#include "kit/device/device_claim.h"
#include "platform/system/time.h"

// Where the image of a side goes.
struct Target {
    std::string file;  // empty: into memory
    DvqImage memory;
};
using Targets = std::array<Target, 2>;  // front, back

// What is done with the lines of both sides that come from the scanner.
struct LineShape {
    explicit LineShape(const Acquisition& setup);

    int bits;  // a dot
    bool hasBack;
    std::size_t bytes;         // of one side's line as it comes; with a back the bytes of both alternate
    std::size_t first, end;    // those of them that are kept
    std::uint8_t left, right;  // dots outside the window that share a byte with it: they become white
    int firstLine, endLine;    // of those that come; the others lie outside the window
    bool isDoubled;            // each counts for two

    std::size_t BytesOfBoth() const { return hasBack ? 2 * bytes : bytes; }
    std::size_t KeptBytes() const { return end - first; }
};

class Korvel {
  public:
    Korvel();

    // How every export runs: one at a time, whatever program calls. `work` throws a Failure.
    template <typename Work>
    int Call(Work work) {
        return Guarded([&] {
            const Turn turn(*this);
            if (!claim_ && DeviceClaim::IsTaken((name_ + " scan").c_str())) throw Failure{korvel::NotReady};
            work();
        });
    }
    // The same for who only looks: another program may be scanning.
    template <typename Work>
    int Look(Work work) {
        return Guarded([&] {
            const Turn turn(*this);
            work();
        });
    }

    Transport device;

    // korvel.cpp
    void Connect(const char* profile, const char* calibrationFile, int target, int adapter);
    void Identify();
    void TakeOverSetup();
    korvel::Status CheckStatus();  // throws what the scanner complains of

    // scan.cpp
    void Open();
    void Close();
    void Feed();
    void TakePage(const Targets& targets);
    void CheckTargets(const Targets& targets) const;
    void HandOver(std::span<std::uint8_t> room) const;  // what is known of the document
    void ForgetDocument() { result_ = {}; }
    void SendSetup();
    void SetSecondFile(const char* file, int threshold);

    // device_record.cpp
    struct Counters {
        int minutes, documents;
    };
    Counters ReadCounters();
    void SetCounters(Counters counters);
    std::string ReadSerialNumber();
    void SetSerialNumber(const std::string& text);

    // imprinter.cpp
    void PrepareImprinter();
    void SetImprint(std::optional<std::string> text);

    // calibration.cpp
    void Calibrate(int speed, int steps);

    // firmware.cpp
    void UpdateFirmware(const char* file);

  private:
    template <typename Work>
    static int Guarded(Work work) {
        try {
            work();
            return 0;
        } catch (const Failure& failure) {
            return failure.number;
        } catch (const std::exception&) {
            return korvel::CalledWrongly;
        }
    }
    // Whoever dies lets go of it.
    class Lock {
      public:
        explicit Lock(const char* name) : mutex_(CreateSharedMutex(name)) {}
        ~Lock() { CloseHandle(mutex_); }
        Lock(const Lock&) = delete;
        Lock& operator=(const Lock&) = delete;
        void Take() const;  // or throws
        void Release() const { ReleaseMutex(mutex_); }

      private:
        const HANDLE mutex_;
    };
    class Hold {
      public:
        explicit Hold(std::shared_ptr<const Lock> lock) : lock_(std::move(lock)) { lock_->Take(); }
        ~Hold() { lock_->Release(); }
        Hold(const Hold&) = delete;
        Hold& operator=(const Hold&) = delete;

      private:
        const std::shared_ptr<const Lock> lock_;
    };
    struct Turn {
        explicit Turn(const Korvel& scanner) : here(scanner.threads_), everywhere(scanner.programs_) {}
        const Hold here, everywhere;
    };

    struct Session {
        std::vector<std::uint8_t> block;
        std::array<std::vector<std::uint8_t>, 2> sides;
    };

    void Choose(int target, int adapter);
    DWORD TimeOut() const;  // of a page
    void FinishLastPage();
    void WaitWhileBusy();
    void ReadLines(std::size_t lineBytes, const std::function<void(Bytes)>& take);
    void Keep(const LineShape& shape, Bytes lines, int& seen);
    void Save(const LineShape& shape, const Targets& targets) const;
    void ReadCodeLine();

    class Calibration;

    std::string name_;  // what programs call the scanner among themselves
    const std::shared_ptr<const Lock> threads_ = std::make_shared<const Lock>(nullptr);
    std::shared_ptr<const Lock> programs_;  // that use the same scanner
    DeviceClaim claim_;                     // while a session is open
    std::string profile_, calibrationFile_;
    Acquisition setup_;
    std::optional<Session> session_;
    DvqResult result_;
    bool isFed_ = false;  // a document, whose page is still to be taken
    std::string secondFile_;
    int secondThreshold_ = 0;
    bool hasOwnImprint_ = false;              // in place of the profile's:
    std::optional<std::string> imprintText_;  // none: the profile's bitmap
};

extern Korvel scanner;
