// The options as texts: in a profile, in the host's memory, and in the registry.
#include <algorithm>
#include <charconv>

#include "options/otter/provider.h"
#include "options/otter/resource.h"
#include "options/shared/languages.h"
#include "options/shared/memory_section.h"
#include "options/shared/stored_block.h"
#include "platform/system/debug.h"
#include "platform/system/memory.h"
#include "platform/system/time.h"

namespace {

// Every block that is written has this size, and CopyBlock takes no more than this from the host.
// RegistryForm cuts it into 16 values, so it has to stay a multiple of 16.
constexpr std::size_t blockBytes = 16384;
constexpr char sectionBegin[] = "Options Begin {", sectionEnd[] = "} End Options";
constexpr char pagesBegin[] = "Start Pages {", pagesEnd[] = "} Pages Stop";
constexpr char revisionKey[] = "Opt760";

// Each begins with "opt_D_", and the first ones have "opt_P_" keys, too.
constexpr struct {
    DeviceOption option;
    const char* key;
} deviceKeys[] = {{LengthControl, "SD_LENGTHCONTROL"},
                  {CropOnUnderlength, "SD_FRAME_CROP"},
                  {InputMode, "SD_INPUTMODE"},
                  {DoubleFeed, "SD_ULTRASONIC"},
                  {Thickness, "SD_FEEDERADJUST"},
                  {PaperTimeout, "SD_IGNORE_PAPERSTATUS_TIMEOUT"},
                  {ImageHeader, "SD_IA_ON_OFF"},
                  {IndexMode, "SD_IA_RECALL_MODE"},
                  {InterleavedCommands, "SD_INTERLEAVED_SCAN_COMMANDS"},
                  {TestMode, "SD_TESTMODE"},
                  {ErrorHandling, "SD_ERROR_HANDLING"},
                  {ScannerBuffer, "SD_SCANNERBUFFER"}};
constexpr char indexSwitchKey[] = "opt_D_SetIAMode", imagesKey[] = "opt_D_SD_COLORMODE";
constexpr char gammaNameKey[] = "opt_I_GammaConfig";
constexpr const char* sidePrefixes[] = {"opt_F_", "opt_B_"};

constexpr DWORD readLines = 4, writeLines = 8, missingLines = 0x20, profileLines = 0x200000;

// Takes the decimal number that the text begins with: "12 mm" gives 12. When it begins otherwise,
// as " 12" does, or is too large for a long long, the number keeps its value.
void TakeNumber(const std::string& text, auto& number) {
    long long value = 0;
    if (std::from_chars(text.data(), text.data() + text.size(), value).ec == std::errc())
        number = static_cast<std::remove_reference_t<decltype(number)>>(value);
}

// What the host gives to be read, which it may have where nobody can write; empty when it can't be read.
std::vector<char> CopyBlock(INT_PTR argument) {
    // The record must be readable before its data pointer is looked at. A size of 0 gives an empty
    // copy as well, which the callers answer with BadRecord.
    const auto* record = reinterpret_cast<const OptionBlock*>(argument);
    if (!record || IsBadReadPtr(record, sizeof(*record)) || !record->data ||
        IsBadReadPtr(record->data, record->size))
        return {};
    const auto* data = static_cast<const char*>(record->data);
    return {data, data + std::min<std::size_t>(record->size, blockBytes)};
}

}  // namespace

// --- To texts ---

bool ParvexProvider::Write(const WriteOption& write) {
    // The scanner is asked before anything is written, so the store gets what the driver has now
    // and not what device_ and images_ held from an earlier call.
    log_.Write(profileLines, "---------- Device Properties -------------");
    ReadDevice(driver_.TellingAs(Told::OfStores), abilities_, GET_VAL, device_);
    log_.Write(profileLines, "---------- Image Properties -------------");
    images_.Update(driver_, log_);
    images_.GiveGammaTables();

    write(revisionKey, std::to_string(optionsRevision));
    write(gammaNameKey, images_.gamma.name);
    for (const auto& [option, key] : deviceKeys)
        if (option < panelOptions)
            write(std::string("opt_P_") + key, std::to_string(device_.panelModes[option]));
    for (const auto& [option, key] : deviceKeys) {
        if (option == IndexMode) write(indexSwitchKey, std::to_string(device_.setsIndexMode));
        write(std::string("opt_D_") + key, std::to_string(device_[option]));
    }
    write(imagesKey, std::to_string(images_.images));
    for (std::size_t side = 0; side < Sides(); ++side) {
        VisitSide(images_.sides[side], nullptr, [&](const char* name, SideValue value) {
            // A SideValue holds a pointer to the option. A text goes out as it stands, everything
            // else as a decimal number.
            const auto* const* text = std::get_if<std::string*>(&value);
            write(std::string(sidePrefixes[side]) + name, text ? **text : std::to_string(GetNumber(value)));
        });
    }
    GammaConfiguration& gamma = images_.gamma;
    log_.Write(writeLines, "(F) Saving GammConfiguration %s ...", {gamma.name});
    const DWORD start = GetTickCount();
    const bool isSaved = WriteGamma(write);
    log_.Write(writeLines, "(F) Saving GammConfiguration %s <%ld>", {gamma.name, GetTickCount() - start});
    return isSaved;
}

// Gamma goes one of two ways: with storesGamma_ into the same store as the other options, else
// into its own file, and only when it was modified. False comes back only when that file can't be
// saved.
bool ParvexProvider::WriteGamma(const WriteOption& write) {
    GammaConfiguration& gamma = images_.gamma;
    if (storesGamma_) {
        // The last side's prefix: "opt_F_" with one side (index 0), "opt_B_" with two (index 1).
        const std::string prefix = sidePrefixes[Sides() - 1];
        write(prefix + "GC_CRC", std::to_string(gamma.Checksum()));
        write(prefix + "GammaConfig", gamma.ToText());
        return true;
    }
    if (!gamma.modified || gamma.Save()) return true;
    log_.Write("%s can't be written.", {gamma.path});
    return false;
}

// --- And back. What is missing is set to the scanner's defaults. ---

void ParvexProvider::Read(const ReadOption& read) {
    // A key that is missing or no number leaves the variable alone, so each variable has to hold
    // its default before this is called.
    const auto readNumber = [&](const std::string& key, auto& number) {
        std::string text;
        if (read(key, text)) TakeNumber(text, number);
    };
    // Starts as the current revision, so that a store without the key counts as current. An older
    // one only brings the debug text; it is read all the same.
    LONG revision = optionsRevision;
    readNumber(revisionKey, revision);
    if (revision < optionsRevision) OutputDebugString(Text(TEXT_OTHER_VERSION, {ScannerName()}).c_str());

    ReadDevice(driver_, abilities_, GET_DEFAULT, device_);
    device_.setsIndexMode = 0;
    readNumber(indexSwitchKey, device_.setsIndexMode);
    for (const auto& [option, key] : deviceKeys) {
        if (option < panelOptions) readNumber(std::string("opt_P_") + key, device_.panelModes[option]);
        readNumber(std::string("opt_D_") + key, device_[option]);
    }
    SetDevice(driver_.TellingAs(Told::OfStores), device_);

    images_.images = usual_.images;
    readNumber(imagesKey, images_.images);
    for (std::size_t side = 0; side < Sides(); ++side) ReadSide(side, read);
    ReadGamma(read);
    // Sends images_ to the driver, so the sides and the gamma tables have to be in it by now.
    images_.Exchange(driver_, SET_VAL, log_);
    if (pages_.empty()) return;
    FillPages();
    for (const auto& page : pages_) page->Show();
}

// Goes over the options twice: first over the defaults, to collect pointers to them, then over the
// side itself, with usualValue moving along. Both visits have to give the same options in the same
// order; a differing type would make std::get throw.
void ParvexProvider::ReadSide(std::size_t number, const ReadOption& read) {
    // The & belongs to side only, so usual is a copy. The pointers in usualValues lead into this
    // copy and are good until the method ends.
    SideOptions &side = images_.sides[number], usual = usual_.sides[number];
    std::vector<SideValue> usualValues;
    VisitSide(usual, &largest_.sides[number],
              [&](const char*, SideValue value) { usualValues.push_back(value); });
    auto usualValue = usualValues.begin();
    VisitSide(side, &largest_.sides[number], [&](const char* name, SideValue value) {
        std::string text;
        const bool isThere = read(std::string(sidePrefixes[number]) + name, text);
        // The default goes in first and the stored text over it, so a text that is no number
        // leaves the default.
        std::visit(
            [&](auto* place) {
                *place = *std::get<decltype(place)>(*usualValue);
                if constexpr (std::is_same_v<decltype(place), std::string*>) {
                    if (isThere) *place = text;
                } else if (isThere) {
                    TakeNumber(text, *place);
                }
            },
            value);
        ++usualValue;
    });
    if (side.usesColourFilter) UseFilter(filterFolder_, side.colourFilterFile, ColourFilter, side, usual);
    if (side.usesGreyFilter) UseFilter(filterFolder_, side.greyFilterFile, GreyFilter, side, usual);
}

// They stand behind the last side's options; a scanner with one side and one with two can have each other's.
void ParvexProvider::ReadGamma(const ReadOption& read) {
    // Everything is loaded into a copy. When loading fails, the method returns and images_.gamma
    // stays as it was.
    GammaConfiguration gamma = images_.gamma;
    const auto readRecord = [&] {
        std::string text;
        // The own key is tried first: with one side "opt_F_" and then "opt_B_" (2 - 1 = 1), with
        // two "opt_B_" and then "opt_F_" (2 - 2 = 0).
        const bool isThere = read(std::string(sidePrefixes[Sides() - 1]) + "GammaConfig", text) ||
                             read(std::string(sidePrefixes[2 - Sides()]) + "GammaConfig", text);
        return isThere ? gamma.FromText(text) : gamma.ReadOptions(read);
    };
    if (!(storesGamma_ ? readRecord() : gamma.Load())) return;
    read(gammaNameKey, gamma.name);
    // Whatever path the loading put in the copy, the one in use is kept.
    gamma.path = images_.gamma.path;
    images_.gamma = std::move(gamma);
    images_.TakeGammaTables();
}

// --- Profiles ---

LONG ParvexProvider::WriteProfile(const char* file, const char* section) {
    if (!driver_) return NoDriver;
    log_.Write(profileLines, "--------- Start WriteProfile  -------------");
    CProfile profile(file ? file : "", section ? section : "");
    const bool isWhole =
        Write([&](const std::string& key, const std::string& text) { profile.Write(key, text); });
    // Flush stands on the left so that it runs even when Write failed: the options are saved
    // though the gamma file isn't, and the result is still NoBlock.
    const bool isSaved = profile.Flush() && isWhole;
    log_.Write(profileLines, "--------- Stop WriteProfile  --------------");
    return isSaved ? Done : NoBlock;
}

LONG ParvexProvider::ReadProfile(const char* file, const char* section) {
    if (!driver_) return NoDriver;
    log_.Write(profileLines, "--------- Start ReadProfile  --------------");
    const CProfile profile(file ? file : "", section ? section : "");
    Read([&](const std::string& key, std::string& text) {
        const std::string found = profile.ReadText(key);
        // An empty text counts as missing, so the option gets its default.
        if (found.empty()) return false;
        text = found;
        return true;
    });
    log_.Write(profileLines, "--------- Stop ReadProfile  ----------------");
    return Done;
}

// --- Blocks: in memory, and cut into values of the registry ---

bool ParvexProvider::Save(std::span<char> block) {
    log_.Write(writeLines, "---- Start CopyFromDriver Mem/Reg --------");
    MemorySection section(block, sectionBegin, sectionEnd, MemorySection::Search::WholeKeys);
    const bool isWhole =
        Write([&](const std::string& key, const std::string& text) { section.Write(key, text); });
    log_.Write(writeLines, "---- Stop CopyFromDriver Mem/Reg ---------");
    // When the gamma file couldn't be saved, Store isn't called; WriteProfile differs in this.
    return isWhole && section.Store();
}

void ParvexProvider::Load(std::span<char> block) {
    log_.Write(readLines, "------ Start CopyToDriver Mem/Reg ---------");
    const MemorySection section(block, sectionBegin, sectionEnd, MemorySection::Search::WholeKeys);
    // Without the section nothing is changed, not even to defaults, and the callers still return
    // Done.
    if (!section.IsThere()) {
        log_.Write(missingLines, "No Section %s found at p=%p, stop reading",
                   {sectionBegin, reinterpret_cast<INT_PTR>(block.data())});
        return;
    }
    Read([&](const std::string& key, std::string& text) { return section.Read(key, text); });
    log_.Write(readLines, "------ Stop CopyToDriver Mem/Reg ----------");
}

LONG ParvexProvider::WriteParams(INT_PTR argument) {
    if (!driver_) return NoDriver;
    OptionBlock* record = FindOptionBlock(argument);
    if (!record) return BadRecord;
    *record = {};
    // The record was emptied above, so that after a failure the host finds no old pointer in it.
    // block_ is a member because the host reads the bytes after the return; the next call
    // overwrites them.
    block_.assign(blockBytes, 0);
    if (!Save(block_)) return NoBlock;
    *record = {block_.size(), block_.data()};
    return Done;
}

LONG ParvexProvider::ReadParams(INT_PTR argument) {
    if (!driver_) return NoDriver;
    std::vector<char> block = CopyBlock(argument);
    if (block.empty()) return BadRecord;
    Load(block);
    return Done;
}

namespace {

// Gives "OptValues00" to "OptValues15", of 16384 / 16 = 1024 bytes each. Writing and reading both
// take the form from here, so that the pieces fit together again.
RegistryBlock::Form RegistryForm() {
    constexpr int values = 16;
    RegistryBlock::Form form{.values = {}, .valueBytes = blockBytes / values};
    for (int i = 0; i < values; ++i) form.values.push_back(FillIn("OptValues%02d", {i}));
    return form;
}

}  // namespace

LONG ParvexProvider::WriteRegistry(const char* place) {
    constexpr DWORD registryLines = 0x80;
    if (!driver_) return NoDriver;
    // The scanner's name is put straight behind place, so a separator has to be at the end of
    // place already. A null or empty place gives an empty path.
    RegistryBlock registry(place && *place ? place + ScannerName() : "", ScannerName(), RegistryForm());
    log_.Write(registryLines, "Save to Registry");
    // The key is opened before Save, so that without it neither the scanner is asked nor a gamma
    // file written.
    if (!registry.OpenOrCreate()) return NoKey;
    std::vector<char> block(blockBytes);
    if (!Save(block)) return NoBlock;
    return registry.Write(block) ? Done : NoKey;
}

LONG ParvexProvider::ReadRegistry(const char* place) {
    constexpr DWORD registryLines = 0x40;
    if (!driver_) return NoDriver;
    RegistryBlock registry(place && *place ? place + ScannerName() : "", ScannerName(), RegistryForm());
    log_.Write(registryLines, "Load from Registry");
    if (!registry.Open()) return NoKey;
    // With the key there but no block in it, the options stay as they are.
    if (auto block = registry.Read()) Load(*block);
    return Done;
}

// --- What the open pages show ---

LONG ParvexProvider::WriteDialog(INT_PTR argument) {
    constexpr DWORD pageLines = 0x40;
    log_.Write(pageLines, "SavePages");
    if (!devicePage_) return NoPages;
    OptionBlock* record = FindOptionBlock(argument);
    if (!record) return BadRecord;
    *record = {};
    // The pages have their own block, so that the one handed out by WriteParams stays valid.
    pagesBlock_.assign(blockBytes, 0);
    MemorySection section(pagesBlock_, pagesBegin, pagesEnd, MemorySection::Search::WholeKeys);
    for (const auto& page : pages_) {
        // Fetches what the controls hold before the values are visited; a page without a window
        // keeps the values it has.
        page->Take();
        page->VisitValues([&](const char* key, const LONG& value) { section.Write(key, value); });
    }
    if (!section.Store()) return NoBlock;
    *record = {pagesBlock_.size(), pagesBlock_.data()};
    return Done;
}

LONG ParvexProvider::ReadDialog(INT_PTR argument) {
    // The block is tested before the pages here: with both wrong the answer is BadRecord, while
    // WriteDialog gives NoPages.
    std::vector<char> block = CopyBlock(argument);
    if (block.empty()) return BadRecord;
    if (!devicePage_) return NoPages;
    const MemorySection section(block, pagesBegin, pagesEnd, MemorySection::Search::WholeKeys);
    if (!section.IsThere()) {
        log_.Write(missingLines, "No Section %s found at p=%p, stop reading", {pagesBegin, argument});
        return Done;
    }
    for (const auto& page : pages_) {
        page->VisitValues([&](const char* key, LONG& value) { section.Read(key, value); });
        // Puts the values in the controls; the driver isn't told.
        page->Show();
    }
    return Done;
}
