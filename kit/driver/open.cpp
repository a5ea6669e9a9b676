// From the first message to the last: what the driver can do without a scanner, finding the scanner, letting
// it go.
#include <algorithm>
#include <utility>

#include "kit/driver/driver.h"
#include "kit/driver/network_share.h"
#include "kit/driver/page_reader.h"
#include "kit/module/catch_error.h"
#include "kit/settings/capability_reader.h"
#include "kit/settings/standard_settings.h"
#include "platform/system/text.h"
#include "platform/window/input.h"
#include "platform/window/window.h"
#include "runtime/lw1.h"

namespace {

constexpr int firstModel = 150;  // has the values that count for all models

HWND FindApplicationWindow() {
    if (const HWND active = GetActiveWindow()) return active;
    if (const HWND capture = FindWindow("CaptureMain", nullptr)) return capture;
    return FindWindow(nullptr, "Acrobat Exchange");
}

}  // namespace

// ---- Open

void SDKDriverBaseC::OnOpen() {
    const SDKContextGuardC context;
    if (!FindTagByName("NetworkLocalConfig")) AddTags(NetworkSettings());
    SetUpHelp(firstModel);
    LW1_LoadLocalization((SDKGetModuleBaseName() + ".loc").c_str());
    for (SDKTagBaseC& tag : Tags()) {
        if (!tag.IsOfConnection()) continue;
        tag.Init();
        tag.ResetAllCells();
    }
    RefreshTagIds();
    State().started = false;
}

// Where it can't be kept, scans go on without it.
void SDKDriverBaseC::KeepFirstPageSize(const char* name) {
    if (ReadDriverSetting("DefaultPageSize").empty())
        CatchError([&] { WriteDriverSetting("DefaultPageSize", name); });
}

void SDKDriverBaseC::SetUpHelp(int model) {
    const SDKKeyTableC table(GetCapabilityTable(), model);
    help_ = {};
    help_.SetEnabled(table.GetLong(Capability::HelpEnabled, 0) != 0);
    help_.SetHelpFile(SDKGetModuleBaseName(), table.GetString(Capability::HelpFileName, ""));
    OnHelpReady();
}

// ---- Start

void SDKDriverBaseC::OnStart() {
    FindScanner();
    const int model = State().model;
    const SDKKeyTableC common(GetCapabilityTable(), firstModel);
    Device().SetTimeout(common.GetLong(Capability::DeviceTimeout, 25000));
    OnConnected();
    State().capabilities = ReadCapabilities(SDKKeyTableC(GetCapabilityTable(), model),
                                            [this](unsigned feederWord) { return HasFeeder(feederWord); });
    PreferChosenPageSize(State().capabilities);
    RefreshTagIds();
    {
        const UnrestrictedSettings all(*this);
        for (SDKTagBaseC& tag : Tags()) {
            if (!tag.IsOfConnection()) tag.Init();
        }
    }
    ResetAllTags([](SDKTagBaseC& tag) { return tag.IsOfConnection(); });
    SetUpHelp(model);
    State().started = true;
    Device().LockedCall();
    holdsDevice_ = true;
}

// Takes the scanner that the settings name, else the only one there is, else the one that the user chooses.
void SDKDriverBaseC::FindScanner() {
    int lastError = error::NoConfiguration;
    const auto succeeds = [&](bool (SDKDriverBaseC::*step)()) {
        try {
            return (this->*step)();
        } catch (int code) {
            constexpr int final[] = {error::SetupIncomplete, error::SetupRefused, error::DriverBusy,
                                     error::CoverOpen,       error::PaperJam,     error::Cancelled};
            if (std::ranges::find(final, code) != std::end(final) || error::IsOfLink(code)) throw;
            lastError = code == error::NothingThere ? error::NoDevice : code;  // at the connection
            return false;
        }
    };
    bool hasAsked = false;
    onlyScanner_.reset();
    while (!succeeds(&SDKDriverBaseC::ConnectScanner)) {
        if (succeeds(&SDKDriverBaseC::ChooseOnlyScanner)) continue;
        if (std::exchange(hasAsked, true)) throw lastError;
        startClaim_ = {};  // while the user thinks, others may scan
        pages_->Flush();
        onlyScanner_.reset();
        const int end = ShowConfigureDialog(FindApplicationWindow());
        // From here on the user's choice counts, whatever scanner the application had asked for.
        if (end == 0) GetTag(tag::ScannerId).SetAscii(ReadDriverSetting("Model"));
    }
}

void SDKDriverBaseC::OpenDevice() {
    if (deviceIsOpen_) return;
    Device().Open(0);
    Device().pause = [this] { WaitAMoment(); };
    Device().isCancelled = [this] { return IsScanning() && Scan().IsCancelled(); };
    Device().SetTimeout(
        SDKKeyTableC(GetCapabilityTable(), firstModel).GetLong(Capability::IdentifyTimeout, 1000));
    deviceIsOpen_ = true;
}

bool SDKDriverBaseC::ConnectScanner() {
    const auto [chosenModel, connection] = onlyScanner_.value_or(ChosenScanner());
    std::string name = GetTag(tag::ScannerId).GetAscii();
    if (name.empty()) name = chosenModel;
    const std::vector<ModelName> models = ModelNames();
    const auto model =
        std::ranges::find_if(models, [&](const ModelName& model) { return EqualNoCase(model.name, name); });
    if (name.empty() || connection.empty() || model == models.end()) return false;

    State().model = model->number;
    OpenDevice();
    Device().SetConnection(connection);
    connection_ = connection;
    startClaim_ = {};
    pages_->ClaimScanner();  // before anybody speaks to it: it may be scanning
    startClaim_ = ClaimPlace(Device());
    if (!IsModelConnected(model->number) || !(Device().IsNoDevice() || CheckModel())) {
        Device().ReleaseConnection();
        return false;
    }
    GetTag(tag::ScannerId).SetAscii(name);
    return true;
}

// Looks for scanners. The only one of the wanted model needs no question, also when it is connected elsewhere now; unless
// nobody knows whether it is there, or the user has chosen another one, which may be switched off.
bool SDKDriverBaseC::ChooseOnlyScanner() {
    SDKTagBaseC* configuration = FindTag(tag::Configuration);
    SDKTagBaseC& scannerId = GetTag(tag::ScannerId);
    const ScannerChoice chosen = onlyScanner_.value_or(ChosenScanner());
    const std::string wanted = scannerId.GetAscii().empty() ? chosen.model : scannerId.GetAscii();
    const std::vector<ModelName> models = ModelNames();
    const auto isWanted = [&](const ModelName& model) { return EqualNoCase(model.name, wanted); };
    const auto model = std::ranges::find_if(models, isWanted);
    const bool isChosen =
        model != models.end() && EqualNoCase(wanted, chosen.model) && !chosen.connection.empty();
    if (!configuration || (isChosen && Device().MayBeSwitchedOff())) return false;

    ScannerList& list = GetScannerList();
    const bool acceptedAnything = std::exchange(list.acceptsAnything, false);
    const TextItems found = configuration->GetChoice().GetTextItems();
    std::vector<SDKAsciiChoiceItemC> scanners = found ? *found : std::vector<SDKAsciiChoiceItemC>();
    const auto isOther = [&](const auto& scanner) {
        return model != models.end() && scanner.value != model->number;
    };
    std::erase_if(scanners, isOther);
    // Those of other computers are never taken unasked: the chosen one may be switched off.
    std::erase_if(scanners, [](const auto& scanner) {
        const auto offered = ScannerChoice::Parse(scanner.text);
        return offered && offered->IsOfOtherComputer();
    });
    const bool isOnlyOne = scanners.size() == 1 && !scanners.front().flag;
    const auto only = isOnlyOne ? ScannerChoice::Parse(scanners.front().text) : std::nullopt;
    const bool wasTried =
        only && EqualNoCase(only->model, wanted) && EqualNoCase(only->connection, chosen.connection);
    if (!only || wasTried) {
        list.isListed = false;
        return false;
    }
    const int failure = CatchError([&] { configuration->SetAscii(only->Text()); });
    if (failure && failure != error::WriteFailed) throw failure;
    if (failure) onlyScanner_ = only;
    scannerId.SetAscii(only->model);
    list.acceptsAnything = acceptedAnything;
    return true;
}

void SDKDriverBaseC::ReconnectScanner() {
    Device().ReleaseConnection();
    try {
        Device().SetConnection(connection_);
    } catch (int code) {
        if (code != error::NothingThere) throw;
    }
}

// ---- Close

void SDKDriverBaseC::OnClose() {
    SetCallback(nullptr, 0);
    CloseModelessDialog();
    pages_->Flush();
    if (std::exchange(deviceIsOpen_, false)) Device().Close();
    Device().ReleaseConnection();
    State().started = false;
}
