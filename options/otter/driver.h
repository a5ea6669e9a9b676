// The host's values, one by one. What is set is told in the log.
#pragma once

#include <array>

#include "options/otter.h"
#include "options/shared/log.h"

ebvLog& LibraryLog();

// Support people know values by other names and in other forms from each place.
enum class Told { Not, OfStores, OfPages, OfButtons, OfPreview };

class Driver {
  public:
    explicit Driver(ebvLog& log, ParvexExchange* exchange = nullptr, Told told = Told::Not)
        : log_(log), exchange_(exchange), told_(told) {}

    void Use(ParvexExchange* exchange) { exchange_ = exchange; }
    Driver TellingAs(Told told) const { return Driver(log_, exchange_, told); }
    explicit operator bool() const { return exchange_ != nullptr; }
    const void* Address() const { return reinterpret_cast<const void*>(exchange_); }

    // Of the whole scanner. The frame's number is whether it crops.
    LONG Get(ParvexValue value, ParvexOperation operation = GET_VAL) const;
    void Set(ParvexValue value, LONG number, ParvexOperation operation = SET_VAL) const;
    void TellUnchanged(ParvexValue value, LONG number) const;
    // What the host answers.
    LONG Exchange(ParvexValue value, LONG side, ParvexOperation operation, void* data) const;

  private:
    void Tell(ParvexValue value, ParvexOperation operation, LONG number, LONG result) const;

    ebvLog& log_;
    ParvexExchange* exchange_;
    Told told_;
};

const char* NameOf(ParvexValue value);
const char* NameOf(ParvexOperation operation);

// --- Options of the whole scanner ---

enum DeviceOption {
    InputMode,
    DoubleFeed,
    Thickness,
    PaperTimeout,
    LengthControl,
    CropOnUnderlength,
    ErrorHandling,
    IndexMode,
    ScannerBuffer,
    ImageHeader,
    InterleavedCommands,
    TestMode,
    deviceOptions
};
inline constexpr LONG optionsRevision = 6;         // of their stores
inline constexpr int panelOptions = PaperTimeout;  // the first ones can be set at the scanner, too

struct AbilityName {
    const char* name;
    DeviceOption option;
};
inline constexpr AbilityName abilityNames[] = {  // in reports
    {"CanInpuMode", InputMode},      {"CanFeederAdj", Thickness},      {"CanPSTimeout", PaperTimeout},
    {"CanUltrasonic", DoubleFeed},   {"CanWarnOnOL", LengthControl},   {"CanCropOnUL", CropOnUnderlength},
    {"CanScnBuffer", ScannerBuffer}, {"bCanErrorHnd.", ErrorHandling}, {"CanTestFlags", TestMode}};

struct DeviceOptions {
    std::array<LONG, deviceOptions> values{};
    std::array<LONG, panelOptions> panelModes{};
    LONG setsIndexMode = 0;

    LONG& operator[](DeviceOption option) { return values[option]; }
    LONG operator[](DeviceOption option) const { return values[option]; }
};

// What the scanner can do: there is something to choose.
struct DeviceAbilities {
    struct Range {
        LONG smallest = 0, largest = 0;
    };
    std::array<Range, deviceOptions> ranges{};

    bool Has(int option) const;
    bool HasAny() const;
    bool IsIndexMode(LONG mode) const { return mode >= 0 && mode <= ranges[IndexMode].largest; }
};

DeviceAbilities FindAbilities(const Driver& driver);
// GET_VAL or GET_DEFAULT. An index mode that the scanner doesn't have leaves the old one.
void ReadDevice(const Driver& driver, const DeviceAbilities& abilities, ParvexOperation operation,
                DeviceOptions& options);
void SetDevice(const Driver& driver, const DeviceOptions& options);
void SetWithPanelMode(const Driver& driver, const DeviceOptions& options, DeviceOption option);
ParvexValue ValueOf(DeviceOption option);
