// Indexing by patch sheets: what the scanner does with its counters at each event, and how it prints the index on the
// paper. The host keeps all of it as blocks of bytes, the scanner's own (numbers have the highest byte first).
#pragma once

#include <array>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "platform/types.h"

using IndexControlBlock = std::array<BYTE, 88>;
using IndexParameterBlock = std::array<BYTE, 144>;
using IndexValueBlock = std::array<BYTE, 24>;

// --- Events and their actions ---

enum IndexEvent {
    PatchT,
    PatchII,
    PatchIII,
    PatchI,
    PatchIV,
    PatchVI,
    LevelSet,
    CounterTriggered = LevelSet + 4
};
inline constexpr int indexEvents = 14, indexCounters = 4, indexModes = 16;

// In the order in which settings files have them.
enum IndexAction {
    HasActions,
    IncrementCounter,  // A; then the reset of A, the increment of B and so on
    ResetCounter,
    NextLevel = IncrementCounter + 2 * indexCounters,
    NextMode,
    SetLevel,
    SetMode,
    SetMomentaryFlag,
    SetLatchedFlag,
    ResetLatchedFlag,
    StopScanning,
    DiscardSheet,
    KeepCounters,  // counter A and the sequential identifier
    EndorserOn,
    EndorserOff,
    indexActions
};

struct IndexActions {
    std::array<LONG, indexActions> values{};
    LONG& operator[](int action) { return values[static_cast<std::size_t>(action)]; }
    LONG operator[](int action) const { return values[static_cast<std::size_t>(action)]; }
    bool operator==(const IndexActions&) const = default;
};

IndexActions ReadActions(const IndexControlBlock& block, int event);
void WriteActions(IndexControlBlock& block, int event, const IndexActions& actions);

extern const std::string_view indexActionNames;          // "Act,InA,RsA ..."
std::string ActionsAsText(const IndexActions& actions);  // "001,000,000 ..."
IndexActions ActionsFromText(const std::string& text);

// --- Parameters ---

enum PrintFormat : LONG { NotPrinted, Unformatted, RightAligned, LeftAligned, ZeroPadded };

struct IndexParameters {
    struct Counter {
        LONG reset = 0;
        LONG trigger = 0;
        LONG increment = 0;
        LONG digits = 0;  // 0: not in use
        LONG format = NotPrinted;
        std::string delimiter;  // in front of it
    };

    LONG patchLeft = 0, patchWidth = 0, patchLength = 0;  // where patch codes are looked for
    LONG searchesFront = 0, searchesBack = 0;
    LONG patchMode = 0;  // reduces interference 1, detects thicker 2 and thinner codes 4, stops on errors 8
    std::array<Counter, indexCounters> counters;  // A to D: pages, chapters, volumes, rolls
    LONG sequenceFormat = NotPrinted, levelFormat = NotPrinted, modeFormat = NotPrinted;
    LONG momentaryFormat = NotPrinted, latchedFormat = NotPrinted;  // of flags: see PrintIndex
    std::string flagDelimiter;                                      // one letter, behind each of these
    std::string fixedText;
    std::string fixedDelimiter;  // in front of it
    LONG fixedLetters = 0;       // of the fixed text that are printed
};

// A value's place in the block and its name in settings files.
struct IndexField {
    enum Kind { Number, Letter, Text };
    std::string key;
    std::size_t place;
    std::size_t bytes;
    std::variant<LONG*, std::string*> value;
    Kind kind = Number;

    std::string AsText() const;  // as settings files have it
    void SetText(const std::string& text);
};
std::vector<IndexField> FieldsOf(IndexParameters& parameters);

IndexParameters ReadParameters(const IndexParameterBlock& block);
// Bytes that belong to nobody here stay.
void WriteParameters(IndexParameterBlock& block, const IndexParameters& parameters);

// --- The printed index ---

struct IndexValues {
    LONG sequence = 0;
    LONG level = 0;
    LONG mode = 0;
    bool isMomentary = false;
    bool isLatched = false;
    std::array<LONG, indexCounters> counters{};
};

// The mode isn't in the block.
IndexValues ReadValues(const IndexValueBlock& block);
void WriteValues(IndexValueBlock& block, const IndexValues& values);

// Without its fixed text, which comes behind it. Without values it shows where they will stand, and a "?" for those that
// can have any length.
std::string PrintIndex(const IndexParameters& parameters, const std::optional<IndexValues>& values);
bool HasVariableLength(const IndexParameters& parameters);
std::string PrintedFixedText(const IndexParameters& parameters);
