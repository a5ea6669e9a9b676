// What the driver needs beside the scanner: its folder, the maker's libraries, what the user has added to the choices.
#include "drivers/wendrel/osprey/driver.h"

#include <algorithm>
#include <cstdio>

#include "drivers/wendrel/osprey/settings.h"
#include "imaging/mink.h"
#include "kit/driver/settings_file.h"
#include "platform/system/files.h"
#include "platform/system/ini.h"
#include "platform/system/meanwhile.h"
#include "platform/system/module.h"
#include "platform/system/paths.h"
#include "platform/system/text.h"

// The user's own file goes first, key by key; what it leaves out is as for all users.
static bool IsSwitchedOn(const char* name, const char* section = "SupportFunction") {
    const std::string file = ToUpper(SDKGetModuleBaseName()) + ".ini";
    const std::string forAll = FolderOf(ModulePath(ThisModule())) + file,
                      own = WindowsFolder() + "\\orrinlt\\" + file;
    // The value for all users serves as the default of the second read. With 1 in the shared file
    // and 0 in the user's own, the switch is off; with the key in neither file the result is 0,
    // which is off as well.
    const auto usual = static_cast<INT>(GetPrivateProfileInt(section, name, 0, forAll.c_str()));
    return GetPrivateProfileInt(section, name, usual, own.c_str()) != 0;
}

static FamilyTables Tables() {
    static const auto sense = OwnRowsFirst<WendrelDeviceC>(
        {{5, 0x2C, 0x84, -4780}, {5, 0x2C, 0x85, -4781}, {5, 0x2C, 0x86, -4783}, {5, 0x2C, 0x87, -4784}},
        WendrelSense());
    return {
        .capabilities = OspreyCapabilities,
        .settings = {},
        .device = {.models = OspreyModels(),
                   .sense = sense,
                   .ownErrors = OwnTransportErrors::OverStillImage,
                   .tellsEndOfMedium = true,
                   .stillImage = {.record = StiRecord::Plain, .launchingOnly = true}},
        .windowLength = wendrel::SetWindowData().GetLength(),
        .obeysControlSheets = true,
        .errorWithoutScanner = 0,
    };
}

// The base class takes the tables by reference, so they live in a static inside the lambda: built
// when the first driver is constructed, shared by later ones, and still there after this
// constructor has returned.
OspreyDriverC::OspreyDriverC()
    : WendrelDriverC([]() -> const FamilyTables& {
          static const FamilyTables tables = Tables();
          return tables;
      }()) {
    AddTags(OspreySettings());  // whose rules ask this driver
}

// The order matters. OnScannerFound must have run before, since it sets settings_, folder_ and
// isMonochrome. BindLibraries has to come before the lookup in mink_ and before the curves,
// drop-outs and page sizes are read, because all of these call into the libraries.
void OspreyDriverC::OnStart() {
    WendrelDriverC::OnStart();
    ReadScannerVersions();
    BindLibraries();
    hasAutoColour = IsSwitchedOn("AutoColor") && !isMonochrome;
    tellsImprint = IsSwitchedOn("OutputLastPageEndorser");
    prohibitsCompression = IsSwitchedOn("ProhibitCompression");
    // Not tested for null: BindLibraries asks for this function by name and throws if the library
    // fails its check.
    auto* needsNoBlack = mink_.Find<decltype(ImgFltIsSupportDskwCrpEnhMode)>("ImgFltIsSupportDskwCrpEnhMode");
    constexpr int modelClass = 4;
    const bool goesByRollers = IsSwitchedOn("NoDetectionLevel");
    // NoDetectionLevel wins over the others: when it is on, both hasDetectionLevel and
    // straightensOnWhite are false, whatever the other switch and the library say.
    hasDetectionLevel = IsSwitchedOn("DetectionLevel") && !goesByRollers;
    straightensOnWhite = needsNoBlack(modelClass) != 0 && !goesByRollers;
    ReadOwnCurves();
    // This library may be absent, and EditDropOuts throws without it, hence the test. The null
    // choice makes it a mere read into dropOuts_.
    if (dropOutLibrary_) EditDropOuts(0, nullptr);
    AddOwnSizes();
    RefreshTagIds();
    // Read last, when the user's curves, drop-outs and page sizes are already loaded. A folder
    // without this file is normal and changes nothing.
    const std::string firstSettings = folder_ + "InitTag.ini";
    if (GetFileAttributes(firstSettings.c_str()) != INVALID_FILE_ATTRIBUTES)
        ReadSettingsFile(*this, nullptr, firstSettings.c_str());
}

// Scanners in the network: "Network.Connection/001" and so on, up to the first number that isn't there.
std::vector<std::string> OspreyDriverC::GetStoredConnections() const {
    // An empty entry and an absent one mean different things below, so the default can't be the
    // empty string.
    constexpr char missing[] = "\n";  // no setting is that
    std::vector<std::string> connections;
    for (int number = 1;; ++number) {
        // Room enough for any int: a slash, up to ten digits and the closing zero. The number is
        // padded to three digits, so 7 becomes /007.
        char place[16];
        std::snprintf(place, sizeof(place), "/%03d", number);
        std::string connection =
            ReadDriverSetting(("Network.Connection" + std::string(place)).c_str(), missing);
        const std::string user =
            ReadDriverSetting(("Network.UserName" + std::string(place)).c_str(), missing);
        // Either of the two being absent ends the search, while an empty connection only leaves a
        // gap. With A at 001, an empty 002, B at 003 and nothing at 004, the result is A and B.
        if (connection == missing || user == missing) return connections;
        if (!connection.empty()) connections.push_back(std::move(connection));
    }
}

// The folder is the scanner's, and so is the claim: two programs don't drive it at once.
void OspreyDriverC::OnScannerFound() {
    const std::string scanner = GetTag(tag::ScannerId).GetAscii();
    if (!IsSwitchedOn("IgnoreMultiRun")) {
        // The claim is made before any path is set or folder created. It is moved into the driver
        // to last beyond this block; if another program was first, the exception leaves and the
        // local claim goes with it.
        DeviceClaim claim(scanner.c_str());
        if (!claim.IsFirst()) throw error::ScannerInUse;
        KeepClaim(std::move(claim));
    }
    // The closing backslash is needed twice: file names are appended directly, and
    // MakeSureDirectoryPathExists creates only what stands before the last backslash.
    folder_ = WindowsFolder() + "\\orrinlt\\" + scanner + "\\";
    settings_ = folder_ + scanner + ".ini";
    MakeSureDirectoryPathExists(folder_.c_str());
    presets.Open(folder_);
    // Only a simulated scanner can become monochrome here, and the Color switch in the Simulate
    // section prevents even that. OnStart relies on the result for hasAutoColour.
    isMonochrome =
        Device().IsNoDevice() && scanner.ends_with("DT-R4627") && !IsSwitchedOn("Color", "Simulate");
}

void OspreyDriverC::ReadScannerVersions() {
    // These stay as they are when there is no scanner, and they show the form of the real ones:
    // units with 1.02 and 3.04 give 1.02M3.04.
    std::string firmware = "x.xxMx.xx", interface = "I/Fx.xx";
    if (!Device().IsNoDevice()) {
        wendrel::GetVersionData version;
        Device().SendCmdReadBlock(wendrel::GetVersionCDB(), version);
        firmware =
            std::string(version.MainUnitVersion.Text()) + "M" + std::string(version.SecondUnitVersion.Text());
        interface = "I/F" + std::string(version.InterfaceVersion.Text());
    }
    GetTagByName("FirmVersion").SetAscii(firmware);
    GetTagByName("ScsiVersion").SetAscii(interface);
}

void OspreyDriverC::BindLibraries() {
    // Two failures are told apart: a file that can't be loaded throws the error its caller names,
    // and one that lacks what is asked of it throws LibraryTooOld.
    const auto load = [](const char* file, int missing, std::initializer_list<const char*> functions) {
        const HMODULE module = LoadLibrary(file);
        if (!module) throw missing;
        OptionalLibrary library(module, functions);
        if (!library) throw error::LibraryTooOld;
        return library;
    };
    commUI_ = load("TarqScnCommUI.dll", error::UserInterfaceMissing,
                   {"CommUICustomSize", "CommUICustomGamma", "CommUIGetGammaTable"});
    // Doesn't go through load, so its absence throws nothing here. It shows only when
    // dropOutLibrary_ is tested or EditDropOuts finds no function.
    dropOutLibrary_ = OptionalLibrary("MCDControl.dll", {"MCDEditConditions"});
    mink_ = MinkLibrary(load("mink.dll", error::FilterMissing,
                             {"ZELK_ImgFlt_Execute", "ZELK_ImgFlt_AdjustRGB", "ImgFlt_Distin_Blank",
                              "ImgFlt_Distin_CLBW", "ImgFlt_ComposeImg", "ImgFltRecognizeControlSheet",
                              "ZELK_ImgFlt_Execute_With_Distin_CLBW", "ImgFltIsSupportDskwCrpEnhMode"}));
}

void OspreyDriverC::OnClose() {
    WendrelDriverC::OnClose();
    // The wait has to come before the reset, which would otherwise take the result away while it
    // is still being read.
    if (result_) result_->AwaitReader();
    result_.reset();
}

// ---- Page sizes and curves of the user's own

void OspreyDriverC::ReadOwnCurves() {
    auto* read = commUI_.Find<decltype(CommUICustomGamma)>("CommUICustomGamma");
    // The kind is also the index into ownCurves_, which other methods index with a bool for
    // colour. So CommUIGrey must stay 0 and CommUIColour 1.
    for (const BYTE kind : {CommUIGrey, CommUIColour})
        if (read(0, settings_.c_str(), kind, &ownCurves_[kind], nullptr) != 0)
            throw error::CommonFunctionFailed;
}

std::string OspreyDriverC::GetOwnCurveName(bool isColour, TagLong curve) const {
    const CommUICurves& curves = ownCurves_[isColour];
    // Own curves are numbered from firstOwnCurve. With three of them, firstOwnCurve + 2 is the
    // last that has a name; lower and higher numbers outside the range give an empty one.
    const TagLong place = curve - firstOwnCurve;
    return 0 <= place && place < curves.count ? curves.items[place].name : "";
}

void OspreyDriverC::ReloadPageSizes() {
    WendrelDriverC::ReloadPageSizes();
    // This can be called before BindLibraries has run; the sizes are then left to OnStart, which
    // adds them itself.
    if (commUI_) AddOwnSizes();
}

CommUISizeLimits OspreyDriverC::GetSizeLimits() const {
    // In tenths of a millimetre, as AddOwnSizes divides by 254 for inches: 480 is 48 mm, and 25400
    // is exactly 100 inches.
    return {.minimumWidth = 480, .maximumWidth = 3020, .minimumLength = 700, .maximumLength = 25400};
}

void OspreyDriverC::AddOwnSizes() {
    CommUISizes own;
    const CommUISizeLimits limits = GetSizeLimits();
    auto* read = commUI_.Find<decltype(CommUICustomSize)>("CommUICustomSize");
    if (read(0, settings_.c_str(), &limits, &own, nullptr) != 0) throw error::CommonFunctionFailed;
    std::vector<PageSizeItem>& sizes = State().capabilities.pageSizes;
    for (const CommUISize& size : std::span(own.items).first(static_cast<std::size_t>(own.count))) {
        // A name that is already in the list keeps its first size, so a user's size can't replace
        // a standard one.
        if (std::ranges::find(sizes, size.name, &PageSizeItem::name) != sizes.end()) continue;
        constexpr int perInch = 254;
        // Goes in before the last entry, which therefore stays last, and the user's sizes keep
        // their order. The list must not be empty here.
        sizes.insert(sizes.end() - 1,
                     {size.name, SDKRatC(size.width, perInch), SDKRatC(size.length, perInch)});
    }
}

void OspreyDriverC::EditOwnSizes(HWND owner) {
    CommUISizes own;
    const CommUISizeLimits limits = GetSizeLimits();
    LONG chosen = -1;
    SDKTagBaseC& size = GetTag(tag::PageSize);
    // Taken before the reload, which may change the current size if the user has deleted it.
    const std::string before = size.GetAscii();
    auto* edit = commUI_.Find<decltype(CommUICustomSize)>("CommUICustomSize");
    if (edit(owner, settings_.c_str(), &limits, &own, &chosen) != 0) throw error::CommonFunctionFailed;
    ReloadPageSizes();
    // The name is set only after the reload, when the list holds it. A choice of -1, or one past
    // the count, selects nothing.
    if (0 <= chosen && chosen < own.count)
        size.SetAscii(own.items[chosen].name);
    else if (size.GetAscii() != before)  // it is gone, and the area goes with it
        size.SetAscii(size.GetAscii());
}

void OspreyDriverC::EditOwnCurves(HWND owner) {
    const bool isColour = IsImageType(ColourImage);
    SDKTagBaseC& curve = GetTagByName("Gamma");
    // The library counts own curves from 0 and takes -1 for none: firstOwnCurve + 2 becomes 2, and
    // each built-in curve below firstOwnCurve becomes -1.
    auto chosen = static_cast<LONG>(std::max<TagLong>(curve.GetLong() - firstOwnCurve, -1));
    auto* edit = commUI_.Find<decltype(CommUICustomGamma)>("CommUICustomGamma");
    if (edit(owner, settings_.c_str(), isColour ? CommUIColour : CommUIGrey, &ownCurves_[isColour],
             &chosen) != 0)
        throw error::CommonFunctionFailed;
    FindOwnCurves();
    if (chosen >= 0) curve.SetLong(0, firstOwnCurve + chosen);
}

// Without a choice they are only read.
void OspreyDriverC::EditDropOuts(HWND owner, LONG* chosen) {
    auto* edit = dropOutLibrary_.Find<decltype(MCDEditConditions)>("MCDEditConditions");
    if (!edit) throw error::DropOutMissing;
    if (edit(owner, settings_.c_str(), &dropOuts_, chosen) != 0) throw error::CommonFunctionFailed;
}

void OspreyDriverC::EditDropOuts(HWND owner) {
    SDKTagBaseC& condition = GetTagByName("MCDList");
    // Goes in as the current condition and comes back as the chosen one. A negative answer leaves
    // both settings untouched.
    auto chosen = static_cast<LONG>(condition.GetLong());
    EditDropOuts(owner, &chosen);
    if (chosen < 0) return;
    GetTagByName("MCDCheckBox").SetLong(0, 1);
    condition.SetLong(0, chosen);
}

// ---- Presets

void OspreyDriverC::UsePreset(int number) {
    if (number == 0 || isUsingPreset || !State().dialogRunning) return;
    // Loading changes many settings, and ForgetPreset would clear the preset's number at each of
    // them. The flag holds that off until this method ends, and it also stops a nested call at the
    // test above.
    const Meanwhile own(isUsingPreset, true);
    GetTagByName("UiSetting").SetCellLong(0, presets.Load(*this, number));
    FindOwnCurves();
    UpdateControls(true);
}

void OspreyDriverC::ShowPreset(int number) {
    // With the flag up, UsePreset returns at once, so the number is shown without its preset being
    // loaded.
    const Meanwhile own(isUsingPreset, true);
    GetTagByName("UiSetting").SetLong(0, number);
}

void osprey::rules::ForgetPreset(SDKTagBaseC& tag) {
    // A setting changed by hand in a dialog no longer matches the preset, so the number falls back
    // to 0, which UsePreset ignores.
    if (InDialog(tag) && !Osprey(tag).isUsingPreset) tag.Other("UiSetting").SetCellLong(0, 0);
}
