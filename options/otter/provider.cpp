/*
 * Answers the host's calls for the scanner's options. Begin copies the host's records, takes its
 * exchange function and reads limits, defaults and current values; until it has a driver, the
 * calls that show or apply pages answer NoDriver. MakePages builds the pages and fills them from
 * the scanner, TakePages sends what they hold, and W32PagesRemoved takes them down. images_ is the
 * provider's view of the scanner's image options, while shown_ keeps what the pages began with or
 * last applied, so that cameras merely tried out can be undone.
 */
#include "options/otter/provider.h"

#include <algorithm>

#include "options/otter/gamma_description.h"
#include "options/otter/resource.h"
#include "options/shared/languages.h"
#include "options/shared/library_files.h"
#include "platform/system/files.h"
#include "platform/system/memory.h"
#include "platform/system/paths.h"
#include "platform/system/version.h"

namespace {

std::string MakeFolder(const char* name) {
    const std::string folder = JoinPath(HostFolder(), name);
    // MakeSureDirectoryPathExists takes whatever follows the last backslash for a file name, so
    // without the one added here the folder itself wouldn't be made.
    if (!HostFolder().empty()) MakeSureDirectoryPathExists((folder + '\\').c_str());
    return folder;
}

template <typename Record>
bool IsReadable(const Record* record) {
    return record && !IsBadReadPtr(record, sizeof(*record));
}

}  // namespace

// --- Start ---

ParvexProvider::ParvexProvider()
    : PagedProvider(LibraryLog(),
                    {.tellsTime = true, .unknownFunction = "called with an unknown function %ld"}),
      filterFolder_(MakeFolder("FIL")),
      storesGamma_(OwnSettings().Read("m_bHandleGammaOSKA", 1) != 0),
      quitsHelp_(OwnSettings().Read("m_bAutoExitHelp", 1) != 0),
      driver_(log_) {
    log_.Open();
    log_.TellStart();
    images_.gamma.path = JoinPath(MakeFolder("GTC"), "OPT760S.GTC");
    SetLanguage(9);
}

ParvexProvider::~ParvexProvider() {
    // pages_ belongs to the base class and would outlive driver_ and the options that the pages
    // were made with.
    pages_.clear();
    log_.TellStop();
}

void ParvexProvider::End() {
    pages_.clear();
    if (quitsHelp_) WinHelp(0, nullptr, HELP_QUIT, 0);
}

void ParvexProvider::SetLanguage(LONG language) {
    constexpr LONG known = 254, neutral = 0, german = 7, english = 9;
    if (language < 0 || language > known) {
        log_.Write(1, "Can't handle language %ld (defaulted to 0)", {language});
        return;
    }
    // language_ starts at -1, so the constructor's call gets past this.
    if (language == language_) return;
    const std::string library = LibraryPath();
    // The language's number goes in as two hexadecimal digits: 9 gives "_09.LNG" and 254 gives
    // "_FE.LNG" after the library's name without its extension.
    const std::string file = library.substr(0, library.find_last_of('.')) + FillIn("_%02X.LNG", {language});
    const bool isOurs = language == neutral || language == german || language == english;
    // For these three the fourth number of the library's product version is passed on, for other
    // languages 0.
    const WORD build = isOurs ? FindProductVersion(library).value_or(FileVersion{})[3] : WORD{0};
    // On failure language_ stays as it was, so the same language can be tried again later.
    if (!UseLanguage({.path = file, .build = build, .isProductBuild = true})) return;
    language_ = language;
    // The help file's name is itself a text of the language, so this must follow UseLanguage.
    OptionDialog::SetHelpFile(JoinPath(FolderOf(library), Text(TEXT_HELP_FILE)));
}

void ParvexProvider::Begin(const ParvexInfo* info, const ParvexFunctions* functions) {
    // The four records are taken together or not at all, so the copies never mix two scanners.
    if (IsReadable(info) && IsReadable(info->driver) && IsReadable(info->board) &&
        IsReadable(info->scanner)) {
        infoAddress_ = info;
        info_ = *info;
        driverInfo_ = *info->driver;
        board_ = *info->board;
        scanner_ = *info->scanner;
    }
    if (!IsReadable(functions)) return;
    functionsAddress_ = functions;
    driver_.Use(functions->exchange);  // the earlier one's module may have gone
    if (!driver_) return;
    // Must come before the scanner is read again. Otherwise a camera that was only being tried
    // would be read into images_ and shown_ as if it had been chosen.
    GiveCamerasBack();
    FindWhatScannerCan();
}

std::string ParvexProvider::ScannerName() const {
    return ReadLetters(scanner_.name);
}

// All are asked for first: each of the copies tries what the scanner makes of its images, and the last one stays set.
void ParvexProvider::FindWhatScannerCan() {
    abilities_ = FindAbilities(driver_);
    ReadDevice(driver_, abilities_, GET_VAL, device_);
    // images_ has to stay last: the loop with SetImages runs in this order, and any other copy at
    // the end would leave its images set in the scanner.
    const std::pair<ImageOptions*, ParvexOperation> copies[] = {
        {&smallest_, GET_MIN}, {&largest_, GET_MAX}, {&usual_, GET_DEFAULT}, {&images_, GET_VAL}};
    for (const auto& [copy, operation] : copies) copy->Exchange(driver_, operation, log_);
    for (const auto& [copy, operation] : copies) driver_.Exchange(SD_COLORMODE, 0, operation, &copy->images);
    for (const auto& [copy, operation] : copies) copy->SetImages(driver_, copy->images, log_);
    usual_.GiveGammaTables();
    shown_ = images_;
    TellWhatScannerCan();
}

void ParvexProvider::TellWhatScannerCan() {
    constexpr DWORD abilityLines = 0x100000;
    const auto tell = [&](const char* line, std::initializer_list<TextValue> values) {
        log_.Write(abilityLines, line, values);
    };
    const auto tellSides = [&](const char* name, ParvexImages images) {
        tell("%-13s %ld %ld", {name, largest_.Has(images, 0), largest_.Has(images, 1)});
    };
    tell("****** Capabilities ******", {});
    for (const auto& [name, option] : abilityNames) tell("%-13s %ld", {name, abilities_.Has(option)});
    tell("ScannerSides  %ld", {Sides()});
    // Judged by the answer to GET_MIN, not by the camera that is set now.
    tell("CanColCameraF %ld", {smallest_.sides[0].cameraMode == ColourCamera});
    tell("CanColCameraB %ld", {smallest_.sides[1].cameraMode == ColourCamera});
    tell("CanColGamma   %ld", {HasGamma()});
    tell("MaxIAModes    %ld", {abilities_.ranges[IndexMode].largest});
    tell("CanDevice     %ld", {abilities_.HasAny()});
    for (const std::size_t side : {0U, 1U})
        tell("CameraMode[%s] [%ld,%ld] %ld",
             {side ? "Rear " : "Front", smallest_.sides[side].cameraMode, largest_.sides[side].cameraMode,
              images_.sides[side].cameraMode});
    tell("ScannerLevel '%c'", {board_.level});
    tell("ColorMode     0x%08X", {largest_.images});
    tellSides("Color Images", FrontColour);
    tellSides("Gray Images", FrontGrey);
    tellSides("B/W Images", FrontBlackAndWhite);
    tell("**************************", {});
}

// --- Pages ---

void ParvexProvider::MakePages() {
    // Must precede the switch to 1, as it sets the same option to 0 when pages are still there.
    W32PagesRemoved();
    driver_.TellingAs(Told::OfPreview).Set(SD_RSOD_ON_OFF, 1);
    for (ImageOptions* copy : {&images_, &usual_}) Describe(copy->gamma, ScannerName());
    // devicePage_ stays null for a scanner without such abilities, so FillPages and TakePages
    // check it. The image page is made in any case.
    if (abilities_.HasAny()) devicePage_ = AddPage<DevicePage>(driver_, abilities_, log_);
    const ImageScanner scanner{smallest_, largest_, usual_, filterFolder_, driver_, log_};
    imagePage_ = AddPage<ImagePage>(scanner, scanner_.hasBack != 0, offersImages_);
    // The gamma page works on the image page's own options, so one record holds the changes of
    // both and TakePages need only fetch that one.
    if (HasGamma())
        AddPage<GammaPage>(imagePage_->options, scanner_.hasBack != 0, [this] { imagePage_->Follow(); });
    FillPages();
}

// Takes both the board's level and a side whose largest value, as asked with GET_MAX, lets it use
// colour gamma.
bool ParvexProvider::HasGamma() const {
    constexpr BYTE withTables = 'D';
    return board_.level == withTables && std::ranges::any_of(largest_.sides, [](const SideOptions& side) {
               return side.usesColourGamma > 0;
           });
}

// Reads the scanner again, so the pages begin with its present values and not with those found by
// Begin.
void ParvexProvider::FillPages() {
    ReadDevice(driver_, abilities_, GET_VAL, device_);
    images_.Update(driver_, log_);
    images_.GiveGammaTables();
    if (devicePage_) devicePage_->options = device_;
    GiveImages();
}

void ParvexProvider::GiveImages() {
    imagePage_->options = shown_ = images_;
}

void ParvexProvider::TakePages() {
    constexpr DWORD exchangeLines = 0x80000;
    log_.Write(exchangeLines, "----------- Start ExitPages ------------");
    if (devicePage_) {
        const LONG indexMode = device_[IndexMode];
        device_ = devicePage_->options;
        // An index mode that the scanner doesn't have is replaced by the one in force before.
        if (!abilities_.IsIndexMode(device_[IndexMode])) device_[IndexMode] = indexMode;
        SetDevice(driver_.TellingAs(Told::OfPages), device_);
    }
    // GiveImages also moves shown_ on to the applied values, so that leaving the pages later goes
    // back to these and not to those at the start.
    images_ = imagePage_->options;
    images_.Exchange(driver_, SET_VAL, log_);
    GiveImages();  // as the scanner has taken them
    imagePage_->Follow();
    log_.Write(exchangeLines, "----------- Stop ExitPages -------------");
}

LONG ParvexProvider::DialogShow() {
    if (!driver_) return NoDriver;
    // Having nothing to show isn't an error for the host.
    if (!abilities_.HasAny()) return Done;
    ShowPages(ScannerName());
    W32PagesRemoved();
    return Done;
}

LONG ParvexProvider::W32AddPages(AddOptionPage* addPage, INT_PTR context) {
    if (!driver_) return NoDriver;
    GivePages(addPage, context);
    return Done;
}

// Cameras are tried out on the scanner while the page is open, and the host may have asked for its values since. Who
// cancels it gets his own back.
void ParvexProvider::GiveCamerasBack() {
    // After TakePages the page and shown_ agree, so applied cameras stay. If they differ, images_
    // is reset as a whole, since a reading in between may have put the tried cameras into it.
    if (!imagePage_ || imagePage_->options.HasSameCameras(shown_)) return;
    images_ = shown_;
    images_.SendCameras(driver_, log_);
}

LONG ParvexProvider::W32PagesRemoved() {
    if (!pages_.empty()) driver_.TellingAs(Told::OfPreview).Set(SD_RSOD_ON_OFF, 0);
    // Needs imagePage_, so it comes before the pages are cleared. The two pointers lead into
    // pages_ and are reset with it.
    GiveCamerasBack();
    pages_.clear();
    devicePage_ = nullptr;
    imagePage_ = nullptr;
    return Done;
}

LONG ParvexProvider::SetParams() {
    if (!driver_) return NoDriver;
    TakeShown();
    return Done;
}

LONG ParvexProvider::ChkColVector(INT_PTR argument) {
    constexpr auto noDriver = static_cast<LONG>(0xC0000069), badRecord = static_cast<LONG>(0xC0000082);
    auto* vector = reinterpret_cast<ParvexColourVector*>(argument);
    if (!driver_) return noDriver;
    if (!vector || IsBadWritePtr(vector, sizeof(*vector)) || vector->size != sizeof(*vector))
        return badRecord;
    if (vector->task == ParvexColourVector::UseNone) return offersImages_ = false, Done;
    if (vector->task != ParvexColourVector::TestCurrent && vector->task != ParvexColourVector::TestThese)
        return badRecord;
    // A mask of zero stands for the images chosen now and is filled in for the host.
    if (vector->task == ParvexColourVector::TestCurrent && !vector->images) vector->images = images_.images;
    DWORD images = vector->images;
    // The scanner may change the mask to what it can do. That goes back to the host only if the
    // test succeeds; after a failure the mask asked for is used as it is.
    if (!driver_.Exchange(SD_COLORMODE, 0, TEST_VAL, &images)) vector->images = images;
    images_.SetImages(driver_, vector->images, log_);
    if (imagePage_) {
        // Just the choice of images is passed on, so other changes the user has made on the open
        // page aren't lost.
        imagePage_->options.images = images_.images;
        imagePage_->Follow();
    }
    return Done;
}
