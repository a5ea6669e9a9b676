// The driver starts: who is the scanner, what can it do, and is it free?
#include <algorithm>
#include <cstdio>

#include "drivers/ruvudaz/driver.h"
#include "kit/module/catch_error.h"
#include "platform/system/ini.h"
#include "platform/system/registry.h"
#include "platform/system/runtime_file.h"

using namespace ruvudaz;

namespace {

// Others of the maker's programs use these names too. Over SCSI there is one for all scanners.
constexpr char commonClaim[] = "HvtwainMutexObeject";
constexpr const char* claimPatterns[] = {"HvtwainMutex%02u%02u", "HvtwStiMutex%02u%02u"};

constexpr char rureZevPath[] = "SOFTWARE\\Microsoft\\Windows\\CurrentVersion\\App Paths\\RUREZEV";

std::string ClaimName(const char* pattern, int scanner) {
    char name[40];
    std::snprintf(name, sizeof(name), pattern, static_cast<unsigned>(scanner), 0u);
    return name;
}

OptionalLibrary LoadTarvick(const std::string& folder, const char* file) {
    for (const std::string& path : {folder.empty() ? "" : folder + "\\" + file, FindRuntimeFile(file)}) {
        OptionalLibrary library;
        if (!path.empty()) library = OptionalLibrary(path.c_str(), {"Tarvick"});
        if (library) return library;
    }
    return {};
}

}  // namespace

void RuvudazDriverC::OnOpen() {
    SDKDriverBaseC::OnOpen();
    dialogs = {};
    State().openDialogs = 0;
}

void RuvudazDriverC::OnStart() {
    features_ = {.product = tables_.simulatedProduct};
    ink_.reset();
    firstReadDate_ = 0;

    LookForOthers();
    const auto uses = [&](ImageLibrary library) { return (tables_.libraries & library) != 0; };
    libraries_ = {};
    if (uses(Processing))
        libraries_.imageProcessing =
            LoadTarvick(ReadRegistryText(HKEY_LOCAL_MACHINE, rureZevPath, "Path").value_or(""), "TARVK.DLL");
    if (uses(AdvancedThreshold)) libraries_.advancedThreshold = LoadTarvick("", "TARVKS.dll");
    hasImageProcessing_ = true;  // so that the settings are there when saved values come
    SDKDriverBaseC::OnStart();
    hasImageProcessing_ = device_.IsNoDevice() || libraries_.imageProcessing;
    hasAdvancedThreshold_ = uses(AdvancedThreshold) && (device_.IsNoDevice() || libraries_.advancedThreshold);
    IdentifyScanner();
    ReadFeatures();
    device_.WaitUntilReady(false);  // the lamp has time until the first scan
    if (!device_.IsNoDevice()) ReadSerialNumber();
    ClaimScanner();
    needsFirstDate_ = firstReadDate_ == 0 && !device_.IsNoDevice();
    RefreshTagIds();
    if (SDKTagBaseC* mode = FindTagByName("DTCSelection")) mode->SetLong(0, mode->GetLong());
    CheckRollers();
    if (uses(Skew)) libraries_.skew = OptionalLibrary("leveret.dll", {"CalcDetectSkew"});
    if (uses(Dropout))
        libraries_.dropout =
            OptionalLibrary("Marlpitdcbw.dll", {"Marlpit_DropoutColor", "_Marlpit_Binarization@16"});
}

void RuvudazDriverC::OnClose() {
    SDKDriverBaseC::OnClose();
    libraries_ = {};
}

bool RuvudazDriverC::CheckModel() {
    scsi::InquiryStandardData inquiry;
    device_.Inquire(inquiry);
    constexpr std::size_t letters = 5;  // makes of one model differ behind them
    return State().model == Model().number &&
           inquiry.Product.Text().starts_with(Model().name.substr(0, letters));
}

void RuvudazDriverC::LookForOthers() const {
    const auto check = [](const std::string& name) {
        if (DeviceClaim::IsTaken(name.c_str())) throw error::InUse;
    };
    check(commonClaim);
    std::vector<int> claims(tables_.otherClaims.begin(), tables_.otherClaims.end());
    for (const ScannerModel& model : tables_.device.models)
        for (const bool isA : {false, true}) claims.push_back(model.GetClaim(isA));
    for (const int claim : claims)
        for (const char* pattern : claimPatterns) check(ClaimName(pattern, claim));
}

void RuvudazDriverC::IdentifyScanner() {
    ruvudaz::InquiryStandardData inquiry;
    device_.Inquire(inquiry);
    if (device_.IsNoDevice()) {
        features_.product.resize(inquiry.Product.size(), ' ');
        features_.firmware = tables_.simulatedFirmware;
        for (const std::string& name : {SDKGetModuleBaseName(), ReadDriverSetting("Model")}) {
            const std::string key = name + ".Firmware";
            features_.firmware = ReadIniText("Simulate", key.c_str(), features_.firmware, settingsFile);
        }
        features_.firmware.resize(std::min<std::size_t>(features_.firmware.size(), 16));
    } else {
        features_.product = inquiry.Product.Text();
        features_.firmware = inquiry.Revision.Text();
    }
    features_.hasFontChoice = true;
    device_.SetProduct(features_.product);
    if (SDKTagBaseC* firmware = FindTagByName("ScannerFirmware")) firmware->SetAscii(features_.firmware);
}

void RuvudazDriverC::ReadFeatures() {
    const bool isSimulated = device_.IsNoDevice();
    VendorUniqueData data;
    const int length = std::min(Model().inquiryLength, static_cast<int>(data.GetLength()));
    if (!isSimulated) {
        device_.Understands([&] {  // who has no such page has nothing of it, and scans all the same
            device_.SendCmdReadBlock(InquiryCDB(length, VendorUniqueData::page), data,
                                     static_cast<std::size_t>(length));
        });
    }
    features_.readsInSmallPieces = data.ConnectionType == 0;
    features_.takesDither = data.Dithers & 0x0F;
    features_.hasJpeg = isSimulated || data.HasJPeg;
    features_.hasEndorser = data.Endorser;
    const int resolution = data.BasicXRes ? data.BasicXRes : 600;
    features_.overscan = data.HorizontalOverscanLength * 1200 / resolution * 2;
    NoteFeatures(data);
    device_.hasImprinter = features_.hasEndorser;
}

// A scanner that doesn't tell has none of it, and works all the same.
void RuvudazDriverC::ReadSerialNumber() {
    DeviceIDBlock id;
    CatchError([&] {
        device_.Understands([&] {
            device_.Reserve();
            ReadFirstDate();
            device_.Diagnose("GET DEVICE ID   ", id);
        });
    });
    if (SDKTagBaseC* number = FindTagByName("SerialNumber")) {
        number->SetLong(0, static_cast<LONG>(id.SerialNumber));
    }
    CatchError([&] { device_.Release(); });
}

void RuvudazDriverC::ClaimScanner() {
    constexpr std::size_t letters = 6;  // "TK-72a"
    const int number = Model().GetClaim(features_.product.substr(0, letters).ends_with('a'));
    DeviceClaim claim(device_.IsStillImage() ? ClaimName(claimPatterns[1], number).c_str() : commonClaim);
    if (claim && !claim.IsHeldWithin(1000)) throw error::InUse;  // on a full disk nobody has any
    KeepClaim(std::move(claim));
}
