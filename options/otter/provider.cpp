#include "options/otter/provider.h"

#include <algorithm>
#include <charconv>
#include <ctime>

#include "options/otter/resource.h"
#include "options/shared/languages.h"
#include "options/shared/library_files.h"
#include "options/shared/memory_section.h"
#include "options/shared/stored_block.h"
#include "platform/system/debug.h"
#include "platform/system/files.h"
#include "platform/system/machine.h"
#include "platform/system/memory.h"
#include "platform/system/version.h"

namespace {

constexpr std::size_t blockBytes = 16384;
constexpr char sectionBegin[] = "Options Begin {", sectionEnd[] = "} End Options";
constexpr char pagesBegin[] = "Start Pages {", pagesEnd[] = "} Pages Stop";
constexpr char revisionKey[] = "Opt760";
constexpr LONG optionsRevision = 6;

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

ebvLog& Log() {
    static ebvLog log;
    return log;
}

WORD BuildOf(const std::string& library) {
    return FindProductVersion(library).value_or(FileVersion{})[3];
}

std::string MakeFolder(const char* name) {
    const std::string folder = JoinPath(HostFolder(), name);
    if (!HostFolder().empty()) MakeSureDirectoryPathExists((folder + '\\').c_str());
    return folder;
}

template <typename Record>
bool IsReadable(const Record* record) {
    return record && !IsBadReadPtr(record, sizeof(*record));
}

template <std::size_t size>
std::string ReadLetters(const char (&letters)[size]) {
    return {letters, std::find(letters, letters + size, '\0')};
}

void TakeNumber(const std::string& text, auto& number) {
    long long value = 0;
    if (std::from_chars(text.data(), text.data() + text.size(), value).ec == std::errc())
        number = static_cast<std::remove_reference_t<decltype(number)>>(value);
}

}  // namespace

// --- Start ---

ParvexProvider::ParvexProvider()
    : OptionProvider(Log(), {.tellsTime = true, .unknownFunction = "called with an unknown function %ld"}),
      filterFolder_(MakeFolder("FIL")),
      gammaFolder_(MakeFolder("GTC")),
      storesGamma_(OwnSettings().Read("m_bHandleGammaOSKA", 1) != 0),
      driver_(log_) {
    log_.Open();
    log_.TellStart();
    gamma_.path = JoinPath(gammaFolder_, "OPT760S.GTC");
    SetLanguage(9);
}

ParvexProvider::~ParvexProvider() {
    pages_.clear();
    log_.TellStop();
}

void ParvexProvider::SetLanguage(LONG language) {
    constexpr LONG known = 254;
    if (language < 0 || language > known) {
        log_.Write(1, "Can't handle language %ld (defaulted to 0)", {language});
        return;
    }
    if (language == language_) return;
    const std::string library = LibraryPath();
    const std::string file = library.substr(0, library.find_last_of('.')) + FillIn("_%02X.LNG", {language});
    if (!UseLanguage({.path = file, .build = BuildOf(library), .isProductBuild = true})) return;
    language_ = language;
    OptionDialog::SetHelpFile(JoinPath(FolderOf(library), Text(TEXT_HELP_FILE)));
}

void ParvexProvider::Begin(const ParvexInfo* info, const ParvexFunctions* functions) {
    if (IsReadable(info) && IsReadable(info->driver) && IsReadable(info->board) &&
        IsReadable(info->scanner)) {
        driverInfo_ = *info->driver;
        board_ = *info->board;
        scanner_ = *info->scanner;
    }
    if (!IsReadable(functions)) return;
    driver_.Use(functions->exchange);
    if (driver_) FindWhatScannerCan();
}

std::string ParvexProvider::ScannerName() const {
    return ReadLetters(scanner_.name);
}

void ParvexProvider::FindWhatScannerCan() {
    constexpr DWORD abilityLines = 0x100000;
    abilities_ = FindAbilities(driver_);
    ReadDevice(driver_, abilities_, GET_VAL, device_);
    smallest_.Exchange(driver_, GET_MIN, log_);
    largest_.Exchange(driver_, GET_MAX, log_);
    usual_.Exchange(driver_, GET_DEFAULT, log_);
    images_.Exchange(driver_, GET_VAL, log_);

    log_.Write(abilityLines, "****** Capabilities ******");
    for (int option = 0; option < deviceOptions; ++option)
        log_.Write(abilityLines, "%-30s %d", {NameOf(ValueOf(DeviceOption(option))), abilities_.Has(option)});
    log_.Write(abilityLines, "ScannerLevel '%c'", {board_.level});
    log_.Write(abilityLines, "ColorMode     0x%08X", {largest_.images});
    log_.Write(abilityLines, "**************************");
}

// --- Pages ---

template <typename Page, typename... Arguments>
Page* ParvexProvider::AddPage(Arguments&&... arguments) {
    auto page =
        std::make_unique<Page>(std::forward<Arguments>(arguments)..., [this] { TakeWhenAllApplied(); });
    return static_cast<Page*>(pages_.emplace_back(std::move(page)).get());
}

void ParvexProvider::MakePages() {
    W32PagesRemoved();
    driver_.Set(SD_RSOD_ON_OFF, 1);
    if (abilities_.HasAny()) devicePage_ = AddPage<DevicePage>(driver_, abilities_, log_);
    imagePage_ = AddPage<ImagePage>(ImagePage::Scanner{smallest_, largest_, usual_, scanner_.hasBack != 0,
                                                       HasGamma(), filterFolder_, driver_, log_});
    if (HasGamma())
        gammaPage_ = AddPage<GammaPage>(
            scanner_.hasBack != 0, [this] { return imagePage_->UsesGamma(); },
            [this](const GammaPage& page) { imagePage_->TakeGamma(page.gamma, page.uses); });
    FillPages();
}

bool ParvexProvider::HasGamma() const {
    const auto has = [](const SideOptions& side) {
        return side.usesColourGamma > 0 || side.usesGreyGamma > 0;
    };
    return board_.level == 'D' && std::ranges::any_of(largest_.sides, has);
}

// Who has made it and when, until somebody writes more.
void ParvexProvider::DescribeGamma() {
    if (!gamma_.description.empty()) return;
    char user[256] = {}, computer[256] = {}, time[100] = {};
    DWORD userSize = sizeof(user), computerSize = sizeof(computer);
    GetUserName(user, &userSize);
    GetComputerName(computer, &computerSize);
    const std::time_t now = std::time(nullptr);
    std::strftime(time, sizeof(time), Text(TEXT_TIME_FORMAT).c_str(), std::localtime(&now));
    gamma_.description = Text(TEXT_DESCRIPTION, {ScannerName(), time, user, computer});
}

void ParvexProvider::FillPages() {
    ReadDevice(driver_, abilities_, GET_VAL, device_);
    images_.Exchange(driver_, GET_VAL, log_);
    if (devicePage_) devicePage_->options = device_;
    if (imagePage_) imagePage_->options = images_;
    if (!gammaPage_) return;
    images_.GiveGamma(gamma_);
    DescribeGamma();
    gammaPage_->gamma = gamma_;
    gammaPage_->uses = imagePage_->UsesGamma();
}

// The sheet applies its pages one after the other; together they are a set of options.
void ParvexProvider::TakeWhenAllApplied() {
    if (!std::ranges::all_of(pages_, &OptionDialog::IsApplied)) return;
    if (devicePage_) {
        device_ = devicePage_->options;
        SetDevice(driver_, log_, device_);
    }
    images_ = imagePage_->options;
    if (gammaPage_) gamma_ = gammaPage_->gamma;
    images_.Exchange(driver_, SET_VAL, log_);
    for (const auto& page : pages_) page->AwaitApply();
}

LONG ParvexProvider::DialogShow() {
    if (!driver_) return NoDriver;
    if (!abilities_.HasAny()) return Done;
    MakePages();
    std::vector<OptionDialog*> dialogs;
    for (const auto& page : pages_) dialogs.push_back(page.get());
    RunSheet(parent_, ScannerName(), dialogs);
    W32PagesRemoved();
    return Done;
}

LONG ParvexProvider::W32AddPages(AddOptionPage* addPage, INT_PTR context) {
    if (!driver_) return NoDriver;
    MakePages();
    for (const auto& page : pages_) {
        const PROPSHEETPAGE description = page->MakePage();
        if (addPage) addPage(&description, context);
    }
    return Done;
}

LONG ParvexProvider::W32PagesRemoved() {
    if (!pages_.empty()) driver_.Set(SD_RSOD_ON_OFF, 0);
    pages_.clear();
    devicePage_ = nullptr;
    imagePage_ = nullptr;
    gammaPage_ = nullptr;
    return Done;
}

LONG ParvexProvider::SetParams() {
    if (!driver_) return NoDriver;
    FillPages();
    for (const auto& page : pages_) page->Show();
    return Done;
}

LONG ParvexProvider::WriteDialog(INT_PTR argument) {
    log_.Write("SavePages");
    if (!devicePage_) return NoPages;
    OptionBlock* record = FindOptionBlock(argument);
    if (!record) return BadRecord;
    *record = {};
    pagesBlock_.assign(blockBytes, 0);
    MemorySection section(pagesBlock_, pagesBegin, pagesEnd, MemorySection::Search::WholeKeys);
    for (const auto& page : pages_) {
        page->Take();
        page->VisitValues([&](const char* key, const LONG& value) { section.Write(key, value); });
    }
    if (!section.Store()) return NoBlock;
    *record = {pagesBlock_.size(), pagesBlock_.data()};
    return Done;
}

LONG ParvexProvider::ReadDialog(INT_PTR argument) {
    const OptionBlock* record = FindOptionBlock(argument);
    const std::span<char> block = record ? DataOf(*record) : std::span<char>();
    if (block.empty()) return BadRecord;
    if (!devicePage_) return NoPages;
    const MemorySection section(block, pagesBegin, pagesEnd, MemorySection::Search::WholeKeys);
    for (const auto& page : pages_) {
        page->VisitValues([&](const char* key, LONG& value) { section.Read(key, value); });
        page->Show();
    }
    return Done;
}

// --- Options as texts ---

void ParvexProvider::Write(const WriteText& write) {
    ReadDevice(driver_, abilities_, GET_VAL, device_);
    images_.Exchange(driver_, GET_VAL, log_);
    images_.GiveGamma(gamma_);

    write(revisionKey, std::to_string(optionsRevision));
    write(gammaNameKey, gamma_.name);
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
            const auto* const* text = std::get_if<std::string*>(&value);
            write(std::string(sidePrefixes[side]) + name, text ? **text : std::to_string(GetNumber(value)));
        });
    }
    if (storesGamma_) {
        const std::string prefix = sidePrefixes[Sides() - 1];
        write(prefix + "GC_CRC", std::to_string(gamma_.Checksum()));
        write(prefix + "GammaConfig", gamma_.ToText());
    } else if (!gamma_.Save()) {
        log_.Write("%s can't be written.", {gamma_.path});
    }
}

// Some profiles have the gamma tables in pieces, the first one with the highest number.
std::string ParvexProvider::ReadGammaPieces(const ReadText& read) {
    constexpr std::string_view open = "«", close = "»";  // they keep blanks at the ends
    std::string all, piece;
    LONG pieces = 0;
    if (read("opt_G_CCLines", piece)) TakeNumber(piece, pieces);
    while (pieces-- > 0 && read(FillIn("opt_G_GC%03ld", {pieces}), piece)) {
        if (piece.starts_with(open)) piece.erase(0, open.size());
        if (piece.ends_with(close)) piece.erase(piece.size() - close.size());
        all += piece;
    }
    return read("opt_G_GCLast", piece) ? all + piece : all;
}

// What is missing is set to the scanner's defaults.
void ParvexProvider::Read(const ReadText& read) {
    const auto readNumber = [&](const std::string& key, auto& number) {
        std::string text;
        if (read(key, text)) TakeNumber(text, number);
    };
    LONG revision = 0;
    readNumber(revisionKey, revision);
    if (revision != optionsRevision) OutputDebugString(Text(TEXT_OTHER_VERSION, {ScannerName()}).c_str());

    ReadDevice(driver_, abilities_, GET_DEFAULT, device_);
    device_.setsIndexMode = 0;
    readNumber(indexSwitchKey, device_.setsIndexMode);
    for (const auto& [option, key] : deviceKeys) {
        if (option < panelOptions) readNumber(std::string("opt_P_") + key, device_.panelModes[option]);
        readNumber(std::string("opt_D_") + key, device_[option]);
    }
    SetDevice(driver_, log_, device_);

    images_.images = usual_.images;
    readNumber(imagesKey, images_.images);
    for (std::size_t side = 0; side < Sides(); ++side) ReadSide(side, read);

    GammaConfiguration gamma = gamma_;
    std::string text;
    const std::string prefix = sidePrefixes[Sides() - 1];
    if (!read(prefix + "GammaConfig", text)) text = ReadGammaPieces(read);
    const bool hasGamma = storesGamma_ ? gamma.FromText(text) : gamma.Load();
    if (hasGamma) {
        read(gammaNameKey, gamma.name);
        gamma_ = std::move(gamma);
        images_.TakeGamma(gamma_);
    }
    images_.Exchange(driver_, SET_VAL, log_);
}

void ParvexProvider::ReadSide(std::size_t number, const ReadText& read) {
    SideOptions &side = images_.sides[number], usual = usual_.sides[number];
    std::vector<SideValue> usualValues;
    VisitSide(usual, &largest_.sides[number],
              [&](const char*, SideValue value) { usualValues.push_back(value); });
    auto usualValue = usualValues.begin();
    VisitSide(side, &largest_.sides[number], [&](const char* name, SideValue value) {
        std::string text;
        const bool isThere = read(std::string(sidePrefixes[number]) + name, text);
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
    if (side.usesColourFilter && !ReadFilter(filterFolder_, side.colourFilterFile, ColourFilter, side))
        side.colourFilter = usual.colourFilter;
    if (side.usesGreyFilter && !ReadFilter(filterFolder_, side.greyFilterFile, GreyFilter, side))
        side.greyFilter = usual.greyFilter;
}

// --- Stores ---

LONG ParvexProvider::WriteProfile(const char* file, const char* section) {
    if (!driver_) return NoDriver;
    CProfile profile(file ? file : "", section ? section : "");
    Write([&](const std::string& key, const std::string& text) { profile.Write(key, text); });
    return Done;
}

LONG ParvexProvider::ReadProfile(const char* file, const char* section) {
    if (!driver_) return NoDriver;
    const CProfile profile(file ? file : "", section ? section : "");
    Read([&](const std::string& key, std::string& text) {
        text = profile.ReadText(key);
        return !text.empty();
    });
    return Done;
}

bool ParvexProvider::Save(std::span<char> block) {
    MemorySection section(block, sectionBegin, sectionEnd, MemorySection::Search::WholeKeys);
    Write([&](const std::string& key, const std::string& text) { section.Write(key, text); });
    return section.Store();
}

bool ParvexProvider::Load(std::span<char> block) {
    constexpr DWORD missingLines = 32;
    const MemorySection section(block.first(std::min(block.size(), blockBytes)), sectionBegin, sectionEnd,
                                MemorySection::Search::WholeKeys);
    if (!section.IsThere()) {
        log_.Write(missingLines, "No Section %s found at p=%p, stop reading",
                   {sectionBegin, reinterpret_cast<INT_PTR>(block.data())});
        return false;
    }
    Read([&](const std::string& key, std::string& text) { return section.Read(key, text); });
    return true;
}

LONG ParvexProvider::WriteParams(INT_PTR argument) {
    if (!driver_) return NoDriver;
    OptionBlock* record = FindOptionBlock(argument);
    if (!record) return BadRecord;
    *record = {};
    block_.assign(blockBytes, 0);
    if (!Save(block_)) return NoBlock;
    *record = {block_.size(), block_.data()};
    return Done;
}

LONG ParvexProvider::ReadParams(INT_PTR argument) {
    if (!driver_) return NoDriver;
    const OptionBlock* record = FindOptionBlock(argument);
    const std::span<char> block = record ? DataOf(*record) : std::span<char>();
    if (block.empty()) return BadRecord;
    Load(block);
    return Done;
}

namespace {

RegistryBlock::Form RegistryForm() {
    constexpr int values = 16;
    RegistryBlock::Form form{.values = {}, .valueBytes = blockBytes / values};
    for (int i = 0; i < values; ++i) form.values.push_back(FillIn("OptValues%02d", {i}));
    return form;
}

}  // namespace

LONG ParvexProvider::WriteRegistry(const char* place) {
    if (!driver_) return NoDriver;
    RegistryBlock registry(place && *place ? place + ScannerName() : "", ScannerName(), RegistryForm());
    log_.Write("Save to Registry");
    if (!registry.OpenOrCreate()) return NoKey;
    std::vector<char> block(blockBytes);
    if (!Save(block)) return NoBlock;
    return registry.Write(block) ? Done : NoKey;
}

LONG ParvexProvider::ReadRegistry(const char* place) {
    if (!driver_) return NoDriver;
    RegistryBlock registry(place && *place ? place + ScannerName() : "", ScannerName(), RegistryForm());
    log_.Write("Load from Registry");
    if (!registry.Open()) return NoKey;
    if (auto block = registry.Read()) Load(*block);
    return Done;
}

// --- The scanner ---

LONG ParvexProvider::ChkColVector(INT_PTR argument) {
    constexpr auto noDriver = static_cast<LONG>(0xC0000069), badRecord = static_cast<LONG>(0xC0000082);
    auto* vector = reinterpret_cast<ParvexColourVector*>(argument);
    if (!driver_) return noDriver;
    if (!vector || IsBadWritePtr(vector, sizeof(*vector)) || vector->size != sizeof(*vector))
        return badRecord;
    if (vector->task == ParvexColourVector::UseNone) return Done;
    if (vector->task != ParvexColourVector::TestCurrent && vector->task != ParvexColourVector::TestThese)
        return badRecord;
    if (vector->task == ParvexColourVector::TestCurrent && !vector->images) vector->images = images_.images;
    DWORD images = vector->images;
    if (!driver_.Exchange(SD_COLORMODE, 0, TEST_VAL, &images)) vector->images = images;
    images_.images = vector->images;
    driver_.Exchange(SD_COLORMODE, 0, SET_VAL, &images_.images);
    if (imagePage_) {
        imagePage_->options.images = images_.images;
        imagePage_->Show();
    }
    return Done;
}

LONG ParvexProvider::DiagStat(const OptionReport& report) {
    if (!report.line) return NoReport;
    if (!driver_) return NoDriver;
    const auto tell = [&](LONG depth, std::string_view text, std::initializer_list<TextValue> values = {}) {
        report.line(report.context, report.level + depth, FillIn(text, values).c_str());
    };
    const auto tellNumbers = [&](LONG depth, std::initializer_list<std::pair<const char*, LONG>> lines) {
        for (const auto& [name, number] : lines) tell(depth, "%-29s %ld", {name, number});
    };
    tell(0, "%s %i", {LibraryName(), 0});
    tell(1, "Internal Data");
    tellNumbers(2, {{"Revision(Spc)", optionsRevision},
                    {"Ressources", BuildOf(LibraryPath())},
                    {"LanguageID", language_}});
    tell(2, "Location      %s", {LibraryPath()});

    tell(1, "Driver Info");
    tell(2, "Capabilities");
    tell(3, "Name                  %s", {ScannerName()});
    tell(3, "DriverInfo");
    tell(4, "Revision              %d", {driverInfo_.revision});
    tell(3, "BoardInfo");
    tell(4, "FirmwareVersion       %s", {ReadLetters(board_.firmware)});
    tell(4, "BootloaderVersion     %s", {ReadLetters(board_.bootloader)});
    tell(4, "BoardVersion          %ld", {board_.version});
    tell(4, "DilSwitch             0x%02X", {board_.switches});
    tell(4, "SerialNumber          0x%08X (%ld)", {board_.serialNumber, board_.serialNumber});
    tell(4, "InstalledACDPBoards   0x%02X", {board_.installedBoards});
    tell(4, "Level                 '%c'", {board_.level});
    tell(3, "Scanner Info");
    tell(4, "FirmwareVersion       %s", {ReadLetters(scanner_.firmware)});
    tell(4, "FirmwareDate          %s", {ReadLetters(scanner_.firmwareDate)});
    tellNumbers(4, {{"Sides", static_cast<LONG>(Sides())},
                    {"DuplexAvailable", scanner_.hasBack},
                    {"ColorAvailable", scanner_.hasColour},
                    {"GrayAvailable", scanner_.hasGrey},
                    {"BitonalAvailable", scanner_.hasBlackAndWhite},
                    {"EndorserAvailable", scanner_.hasEndorser}});
    tell(3, "Scanner Capabilities (found per Min/Max)");
    for (int option = 0; option < deviceOptions; ++option)
        tell(4, "%-29s %d", {NameOf(ValueOf(DeviceOption(option))), abilities_.Has(option)});

    const auto tellImages = [&](LONG depth, const ImageOptions& images) {
        const auto tellSides = [&](const char* name, LONG SideOptions::*value) {
            tell(depth, "%-29s %ld %ld", {name, images.sides[0].*value, images.sides[1].*value});
        };
        tell(depth, "ColorMode                     0x%08X", {images.images});
        tellSides("UseKFactor", &SideOptions::usesKFactors);
        tellSides("UseGammaColor", &SideOptions::usesColourGamma);
        tellSides("UseFilterColor", &SideOptions::usesColourFilter);
        tellSides("UseGammaGray", &SideOptions::usesGreyGamma);
        tellSides("UseFilterGray", &SideOptions::usesGreyFilter);
    };
    tellImages(4, largest_);
    ReadDevice(driver_, abilities_, GET_VAL, device_);
    images_.Exchange(driver_, GET_VAL, log_);
    tell(2, "Current Settings");
    tell(3, "Device Settings");
    for (std::size_t i = 0; i < deviceOptions; ++i) {
        const char* name = NameOf(ValueOf(DeviceOption(i)));
        if (i < panelOptions) tell(4, "%s (PanelMode) %ld", {name, device_.panelModes[i]});
        tell(4, "%-29s %ld", {name, device_.values[i]});
    }
    tell(3, "Image Settings");
    tellImages(4, images_);
    return Done;
}
