// Offers a scanner of this computer to others: a shared folder for each scanner, with a file that says how to
// reach it, and a list of them beside the folders.
#include "kit/driver/network_share.h"

#include "kit/driver/driver.h"
#include "platform/scsi/shared_scanners.h"
#include "platform/system/files.h"
#include "platform/system/ini.h"
#include "platform/system/machine.h"
#include "platform/system/net.h"
#include "platform/system/paths.h"
#include "platform/system/text.h"
#include "platform/window/dialog.h"
#include "runtime/scanner_choice.h"

namespace {

constexpr char scanners[] = "Shared Scanners";
constexpr char settings[] = "Settings";
constexpr char nobody[] = "None~Network";  // translators know which "None" it is
constexpr char remark[] = "OSKA Networking Share";

std::string ListFile() {
    return SharedFolder() + "\\qelshare.ini";
}
std::string ShareFolder(const std::string& name) {
    return SharedFolder() + "\\" + name;
}
std::string FileOf(const std::string& name) {
    return ShareFolder(name) + "\\qelnets.ini";
}

void Write(const std::string& file, const char* section, const std::string& key, const std::string& value) {
    if (!WritePrivateProfileString(section, key.c_str(), value.c_str(), file.c_str()))
        throw error::WriteFailed;
}

bool Exists(const std::string& file) {
    return GetFileAttributes(file.c_str()) != INVALID_FILE_ATTRIBUTES;
}

bool CreateShare(const std::string& folder, const std::string& name) {
    const std::string capitalName = ToUpper(name), capitalFolder = ToUpper(folder);
    const SHARE_INFO_2 share{.shi2_netname = capitalName.c_str(),
                             .shi2_type = STYPE_DISKTREE,
                             .shi2_remark = remark,
                             .shi2_permissions = ACCESS_READ,
                             .shi2_max_uses = SHI_USES_UNLIMITED,
                             .shi2_current_uses = 0,
                             .shi2_path = capitalFolder.c_str(),
                             .shi2_passwd = nullptr};
    return NetShareAdd(nullptr, 2, &share, nullptr) == NERR_Success;
}

// Returns the name under which other computers see the folder of all shared scanners.
std::string PrepareRoot() {
    CreateDirectory((WindowsFolder() + "\\orrinlt").c_str(), nullptr);
    CreateDirectory(SharedFolder().c_str(), nullptr);
    if (std::string name = ReadIniText("Options", "Share Name", "", ListFile().c_str()); !name.empty())
        return name;
    for (const char* name : {"QELSHARE", "QELNETSH", "ORRINSHR"}) {
        if (!CreateShare(SharedFolder(), name)) continue;
        Write(ListFile(), "Options", "Share Name", name);
        return name;
    }
    throw error::ShareFailed;
}

// Calls `visit` with each entry of the list and its key, up to the first missing one or until it answers
// true.
template <typename Visit>
std::string FindEntry(Visit visit) {
    constexpr char missing[] = "192837465JLB564738291";  // no share can have this name
    for (int number = 1;; ++number) {
        const std::string key = "Share" + std::to_string(number);
        const std::string name = ReadIniText(scanners, key.c_str(), missing, ListFile().c_str());
        if (name == missing || visit(key, name)) return key;
    }
}

bool IsOwnShare(const std::string& name) {
    return EqualNoCase(ReadIniText(settings, "Driver", "", FileOf(name).c_str()), SDKGetModuleBaseName());
}

SDKChoiceBaseC ListOrNone(std::vector<SDKAsciiChoiceItemC> items) {
    return items.empty() ? choice::OneText(nobody) : choice::TextList(std::move(items));
}

// "TS-20 on SCSI 2". Those that come from other computers stay theirs.
SDKChoiceBaseC LocalScanners(SDKTagBaseC& tag) {
    if (!tag.GetDriver().Device().WorksInNetwork()) return choice::OneText(nobody);
    const TextItems scanners = tag.Other("Config_1").GetChoice().GetTextItems();
    if (!scanners) return choice::AnyText(nobody);
    std::vector<SDKAsciiChoiceItemC> local;
    for (const SDKAsciiChoiceItemC& scanner : *scanners) {
        const auto offered = ScannerChoice::Parse(scanner.text);
        const bool isLocal =
            offered && !EqualNoCase(offered->connection, "None") && !offered->IsOfOtherComputer();
        if (isLocal) local.push_back(scanner);
    }
    return ListOrNone(std::move(local));
}

SDKChoiceBaseC SharedScanners(SDKTagBaseC&) {
    std::vector<SDKAsciiChoiceItemC> shared;
    for (const SharedScanner& scanner : SharedScannersIn(SharedFolder()))
        if (EqualNoCase(scanner.driver, SDKGetModuleBaseName())) shared.push_back({scanner.name});
    return ListOrNone(std::move(shared));
}

SDKChoiceBaseC OtherComputers(SDKTagBaseC&) {
    std::vector<SDKAsciiChoiceItemC> computers;
    for (const std::string& computer : AddedComputers()) computers.push_back({computer});
    return ListOrNone(std::move(computers));
}

std::string WhatOthersNeed(SDKTagBaseC&) {
    if (SharedScannersIn(SharedFolder()).empty()) return "";
    std::string text = Localised("Other computers find it by this name:") + " " + OwnComputerName();
    for (const std::string& command : MissingForSharing())
        text += "\n" + Localised("This command is still missing here:") + " " + command;
    return text;
}

void Explain(HWND owner, const char* text) {
    MessageBox(owner, Localised(text).c_str(), Localised("Network Scanner").c_str(), MB_ICONINFORMATION);
}

}  // namespace

std::span<const Setting> NetworkSettings() {
    // clang-format off
    static const Setting settings[] = {
        {.id = tag::LocalScanner, .name = "NetworkLocalConfig", .isOfConnection = true, .type = TypeAscii, .choice = LocalScanners, .saved = false},
        {.id = tag::ShareName, .name = "NetworkAddShareName", .isOfConnection = true, .type = TypeAscii, .choice = choice::AnyText(""), .saved = false},
        {.id = tag::WhatOthersNeed, .name = "NetworkConnectionInfo", .isOfConnection = true, .type = TypeAscii, .choice = choice::AnyText(""), .saved = false,
         .fetch = WhatOthersNeed},
        {.id = tag::ShareTimeout, .name = "NetworkAddTimeout", .isOfConnection = true, .choice = choice::Range(0, 600, 1, 60), .saved = false},
        {.name = "NetworkSharedConfig", .isOfConnection = true, .type = TypeAscii, .choice = SharedScanners},
        {.name = "NetworkAddServerName", .isOfConnection = true, .type = TypeAscii, .choice = choice::AnyText("")},
        {.name = "NetworkNetworkConfig", .isOfConnection = true, .type = TypeAscii, .choice = OtherComputers},
    };
    // clang-format on
    return settings;
}

void SDKDriverBaseC::OnConnectionSettings() {
    const std::string name = GetTagByName("NetworkAddShareName").GetAscii();
    const std::string scanner = GetTagByName("NetworkLocalConfig").GetAscii();
    if (scanner == nobody || EqualNoCase(scanner, "None")) throw error::NothingThere;
    const std::string root = PrepareRoot();
    if (IsShareName(name) && Exists(FileOf(name))) {
        Explain(dialogWindow,
                "There appears to already be a scanner shared by that name.  Please choose another name.");
        throw error::NothingThere;
    }
    const std::string folder = ShareFolder(name);
    const bool isNewFolder = IsShareName(name) && CreateDirectory(folder.c_str(), nullptr);
    if (!IsShareName(name) || !Exists(folder) || !CreateShare(folder, name)) {
        if (isNewFolder) RemoveDirectory(folder.c_str());
        Explain(dialogWindow,
                "The scanner can't be shared with that name.  There may already be a shared resource with "
                "that name.  Please choose another name.");
        return;
    }

    const ScannerChoice chosen = ScannerChoice::Parse(scanner).value_or(ScannerChoice{scanner, ""});
    const std::string file = FileOf(name);
    Write(file, settings, "Driver", SDKGetModuleBaseName());
    Write(file, settings, "Model", chosen.model);
    Write(file, settings, "Connection", chosen.connection);
    Write(file, settings, "Timeout", std::to_string(GetTagLong("NetworkAddTimeout")));
    Write(file, settings, "QelNetINILoc", "\\\\" + ComputerName() + "\\" + root + "\\qelshare.ini");

    const std::string place =
        FindEntry([](const std::string&, const std::string& entry) { return entry.empty(); });
    Write(ListFile(), scanners, place, name);
    DescribeSharedScanner(name);
}

void SDKDriverBaseC::OnNetworkShare(const std::string& givenName) {
    const std::string name = ToUpper(givenName);
    if (!IsShareName(name) || !IsOwnShare(name)) return;
    DeleteFile(FileOf(name).c_str());
    NetShareDel(nullptr, name.c_str(), 0);
    RemoveDirectory(ShareFolder(name).c_str());
    FindEntry([&](const std::string& key, const std::string& entry) {
        if (EqualNoCase(entry, name)) Write(ListFile(), scanners, key, "");
        return false;
    });
}
