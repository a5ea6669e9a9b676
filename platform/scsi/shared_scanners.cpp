/*
 * Keeps the ini files through which computers share scanners: this computer's own shares and
 * copies of what others share. AddComputer asks another computer for its shares, gives each a name
 * for use here and writes a copy below \\computer\qelshare. ListNetworkScanners and
 * FindNetworkScanners later work from those copies, without asking the other computer again. Lines
 * that come over the link pass SharedScanner::Parse before they are written. How the last attempt
 * ended is kept in one record behind a lock, for LastLinkFailure and HelpWithLink.
 */
#include "platform/scsi/shared_scanners.h"

#include <grp.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <cctype>
#include <filesystem>
#include <mutex>
#include <sstream>

#include "platform/scsi/aspi.h"
#include "platform/scsi/link_to_computer.h"
#include "platform/scsi/network_unit.h"
#include "platform/scsi/sti.h"
#include "platform/system/ini.h"
#include "platform/system/lasting.h"
#include "platform/system/machine.h"
#include "platform/system/paths.h"
#include "platform/system/text.h"

namespace fs = std::filesystem;

namespace {

constexpr char names[] = "Shared Scanners", settings[] = "Settings";
constexpr char listFile[] = "\\qelshare.ini", scannerFile[] = "\\qelnets.ini";

std::string CopyOf(const std::string& computer) {
    return "\\\\" + computer + "\\qelshare";
}

// Texts from elsewhere come into files and windows.
bool IsPlain(std::string_view text, std::size_t most) {
    // A tab or line break inside a field would split it on its way through Line() and Parse. The
    // cast is needed because iscntrl is undefined for most negative values, which a plain char can
    // have.
    return text.size() <= most && std::ranges::none_of(text, [](char letter) {
               return std::iscntrl(static_cast<unsigned char>(letter)) != 0;
           });
}

bool IsMadeOf(std::string_view text, std::string_view others) {
    return std::ranges::all_of(text, [&](char letter) {
        const bool isLetter = (letter >= 'a' && letter <= 'z') || (letter >= 'A' && letter <= 'Z');
        return isLetter || (letter >= '0' && letter <= '9') || others.find(letter) != others.npos;
    });
}

SharedScanner ReadShare(const std::string& folder, const std::string& name) {
    const std::string file = folder + "\\" + name + scannerFile;
    const auto value = [&](const char* key) { return ReadIniText(settings, key, "", file.c_str()); };
    return {.name = name,
            .driver = value("Driver"),
            .model = value("Model"),
            .connection = value("Connection"),
            .inquiry = value("Inquiry"),
            .nameHere = value("Name"),
            .highSpeed = value("HighSpeed") == "1",
            .timeout = static_cast<int>(GetPrivateProfileInt(settings, "Timeout", 60, file.c_str()))};
}

// Replaces the whole folder, so shares that the other computer no longer offers go away.
// Connection and Timeout aren't written, and ReadShare then gives a copy 60 seconds. The list of
// names is written last, after every file it refers to.
bool WriteCopy(const std::string& folder, const std::vector<SharedScanner>& scanners) {
    std::error_code error;
    fs::remove_all(LinuxPath(folder), error);
    IniValues list;
    for (const SharedScanner& scanner : scanners) {
        fs::create_directories(LinuxPath(folder + "\\" + scanner.name), error);
        const std::string file = folder + "\\" + scanner.name + scannerFile;
        // The size is read before the entry is added, so the numbers run Share1, Share2 and on
        // without a gap, which SharedScannersIn depends on.
        list.emplace_back("Share" + std::to_string(list.size() + 1), scanner.name);
        if (!WriteIniValues(settings,
                            {{"Driver", scanner.driver},
                             {"Model", scanner.model},
                             {"Inquiry", scanner.inquiry},
                             {"Name", scanner.nameHere},
                             {"HighSpeed", scanner.highSpeed ? "1" : "0"}},
                            file.c_str()))
            return false;
    }
    return WriteIniValues(names, list, (folder + listFile).c_str());
}

// Reports trouble by throwing a LinkFailure, which AddComputer catches. Lines that Parse refuses
// are left out and don't count towards the limit; if nothing usable remains, that is NotShared.
std::vector<SharedScanner> AskForShares(const std::string& computer) {
    constexpr std::size_t most = 64 * 1024;
    constexpr std::size_t mostShares = 100;  // each is looked at whenever scanners are listed
    LinkToComputer link(computer);
    std::string text(most, '\0');
    const std::span bytes(reinterpret_cast<std::uint8_t*>(text.data()), text.size());
    const auto answer = link.Ask({.ask = scannerlink::Ask::List, .dataLength = most}, {}, bytes);
    if (!answer) throw LinkFailure::NotReached;
    text.resize(answer->result.transferred);
    std::vector<SharedScanner> shares;
    std::istringstream lines(text);
    for (std::string line; shares.size() < mostShares && std::getline(lines, line);)
        if (auto scanner = SharedScanner::Parse(line)) shares.push_back(std::move(*scanner));
    if (shares.empty()) throw LinkFailure::NotShared;
    return shares;
}

// Of simulated ones with the same address, the last: drivers have that one.
std::optional<AttachedScanner> FindByConnection(const std::string& connection) {
    constexpr std::string_view stillImage = "STI - ";
    if (connection.starts_with(stillImage))
        return FindStillImageScanner(std::string_view(connection).substr(stillImage.size()));
    const auto address = ParseScannerAddress(connection);
    if (!address) return {};
    std::optional<AttachedScanner> found;
    for (AttachedScanner& scanner : ListScanners())
        if (scanner.bus == ScannerBus::Scsi && scanner.address == *address) found = std::move(scanner);
    return found;
}

struct Latest {
    std::mutex lock;
    std::string computer;
    LinkFailure failure = LinkFailure::None;
};
Latest& State() {
    static Lasting<Latest> state;
    return *state;
}

}  // namespace

std::string SharedFolder() {
    return WindowsFolder() + "\\orrinlt\\shared";
}

// Drivers call a scanner "TK-38 on NET - Desk at reception" and take that apart again.
bool IsShareName(std::string_view name) {
    constexpr std::size_t longest = 30;
    // The test for an empty name comes first because front() and back() need a letter. Dots alone
    // are refused, as . and .. are folders already. Desk passes; Desk on roof doesn't, because of
    // the " on " in it.
    return !name.empty() && IsPlain(name, longest) && name.find_first_not_of('.') != name.npos &&
           name.find_first_of("\\/:*?\"<>|,;=[]~") == name.npos && name.find(" on ") == name.npos &&
           name.front() != ' ' && name.back() != ' ';
}

std::string SharedScanner::Line() const {
    // Five fields with tabs between them, in the order in which Parse reads them. Connection, name
    // here and timeout stay at home.
    return name + '\t' + driver + '\t' + model + '\t' + inquiry + '\t' + (highSpeed ? '1' : '0') + '\n';
}

std::optional<SharedScanner> SharedScanner::Parse(const std::string& line) {
    constexpr std::size_t longest = 255;
    SharedScanner scanner;
    std::string speed;
    std::istringstream fields(line);
    // A missing field makes the line useless, and so does an empty fifth one at its end, where
    // getline finds nothing to read. Empty fields before that get through this loop. The line must
    // come without its line break, or the speed wouldn't equal "1".
    for (std::string* field : {&scanner.name, &scanner.driver, &scanner.model, &scanner.inquiry, &speed})
        if (!std::getline(fields, *field, '\t')) return {};
    scanner.highSpeed = speed == "1";
    // The digits must look as FindSharedScanner writes them: two for each byte, in lower case, for
    // at most 255 bytes, so up to 510. A driver name can hold no dots or slashes.
    const bool makesSense = IsShareName(scanner.name) && IsMadeOf(scanner.driver, "_-") &&
                            IsPlain(scanner.driver, longest) && IsPlain(scanner.model, longest) &&
                            scanner.inquiry.size() <= 2 * longest && scanner.inquiry.size() % 2 == 0 &&
                            scanner.inquiry.find_first_not_of("0123456789abcdef") == scanner.inquiry.npos;
    return makesSense ? std::optional(scanner) : std::nullopt;
}

std::vector<SharedScanner> SharedScannersIn(const std::string& folder) {
    constexpr char missing[] = "192837465JLB564738291";  // no share can have this name
    std::vector<SharedScanner> shares;
    // Reading ends at the first number without an entry: with Share1 and Share3 alone, only the
    // first is found. So whoever removes a share has to empty its entry or renumber the rest.
    for (int number = 1;; ++number) {
        const std::string key = "Share" + std::to_string(number);
        const std::string name = ReadIniText(names, key.c_str(), missing, (folder + listFile).c_str());
        if (name == missing) return shares;
        if (!IsShareName(name)) continue;  // an emptied entry
        SharedScanner scanner = ReadShare(folder, name);
        if (!scanner.driver.empty()) shares.push_back(std::move(scanner));
    }
}

// Fills in highSpeed and inquiry from the scanner itself. If the scanner is found but the command
// fails, it is returned all the same and the earlier inquiry stays.
std::optional<AttachedScanner> FindSharedScanner(SharedScanner& shared) {
    auto scanner = FindByConnection(shared.connection);
    if (!scanner) return {};
    constexpr std::uint8_t most = 255;
    constexpr std::array<std::uint8_t, 6> inquiry{0x12, 0, 0, 0, most, 0};
    std::array<std::uint8_t, most> answer{};
    const ScsiResult result = scanner->device->Execute({.bytes = inquiry,
                                                        .transfer = ScsiTransfer::FromScanner,
                                                        .data = answer,
                                                        .timeout = std::chrono::seconds(1)});
    shared.highSpeed = scanner->bus == ScannerBus::StillImage && scanner->highSpeed;
    if (result.adapterStatus != 0 || result.targetStatus != 0) return scanner;
    shared.inquiry.clear();
    for (const std::uint8_t byte : std::span(answer).first(result.transferred)) {
        constexpr char digits[] = "0123456789abcdef";
        shared.inquiry += {digits[byte >> 4], digits[byte & 15]};
    }
    return scanner;
}

void DescribeSharedScanner(const std::string& name) {
    // If the scanner isn't found, the values just read are written back as they were, so an
    // earlier description survives.
    SharedScanner scanner = ReadShare(SharedFolder(), name);
    FindSharedScanner(scanner);
    WriteIniValues(settings, {{"Inquiry", scanner.inquiry}, {"HighSpeed", scanner.highSpeed ? "1" : "0"}},
                   (SharedFolder() + "\\" + name + scannerFile).c_str());
}

std::string OwnComputerName() {
    char user[257] = "";
    DWORD size = sizeof user;
    GetUserName(user, &size);
    return user + ("@" + ToLower(ComputerName()));
}

// Who comes through ssh doesn't sit at the scanner, and has no right to it from that.
std::vector<std::string> MissingForSharing() {
    std::vector<std::string> commands;
    std::error_code none;
    if (!fs::exists("/usr/sbin/sshd", none)) commands.emplace_back("sudo apt install openssh-server");
    const group* const scanners = getgrnam("scanner");
    if (!scanners || geteuid() == 0) return commands;
    std::array<gid_t, 256> groups{};
    const int count = std::max(getgroups(static_cast<int>(groups.size()), groups.data()), 0);
    const std::string user = OwnComputerName().substr(0, OwnComputerName().find('@'));
    bool isMember =
        std::ranges::count(std::span(groups).first(static_cast<std::size_t>(count)), scanners->gr_gid);
    // The process keeps the groups it started with, so an account added since then shows up only
    // in the group's own list.
    for (char** member = scanners->gr_mem; *member; ++member) isMember = isMember || *member == user;
    if (!isMember) commands.push_back("sudo adduser " + user + " scanner");
    return commands;
}

// ---- Other computers

// It comes into a command line and becomes a folder.
bool IsComputerName(std::string_view text) {
    constexpr std::size_t longest = 255;
    const std::size_t at = text.find('@');
    // Each part begins with a letter, digit or underscore: a leading dash would look like an
    // option on a command line. scan@reception is tested as scan and reception; @reception fails
    // because its account is empty, and a second @ isn't an allowed letter.
    const auto isName = [](std::string_view part) {
        return !part.empty() && IsMadeOf(part, "._-") && IsMadeOf(part.substr(0, 1), "_");
    };
    const bool hasUser = at != text.npos;
    return text.size() <= longest && (!hasUser || isName(text.substr(0, at))) &&
           isName(text.substr(hasUser ? at + 1 : 0));
}

static bool IsTaken(const std::string& name, const std::vector<NetworkScanner>& scanners) {
    return std::ranges::find(scanners, name, &NetworkScanner::name) != scanners.end();
}

// Two accounts of one computer may use the same name.
static std::string NameHere(const std::string& name, const std::string& computer,
                            const std::vector<NetworkScanner>& others) {
    constexpr std::size_t longest = 64 - 6;  // with "NET - " before it
    // Without an account find gives npos, and npos + 1 is 0, so the whole computer name is used.
    std::string whole = name + " at " + computer.substr(computer.find('@') + 1);
    // A name that is too long loses the domain: everything from the first dot behind the share's
    // own name. Dots within that name don't count, and without a later dot nothing is cut here.
    if (whole.size() > longest) whole = whole.substr(0, whole.find('.', name.size()));
    if (IsTaken(whole, others)) whole = name + " at " + computer;
    whole.resize(std::min(whole.size(), longest));
    return whole;
}

// Drivers remember a scanner by its name here, so it keeps that whatever else is added.
static std::vector<SharedScanner> WithNamesHere(std::vector<SharedScanner> scanners,
                                                const std::string& computer) {
    // Also holds the scanners of other computers, because a new name is compared with theirs. Each
    // new one is added below, so shares of the same batch are compared with each other too.
    std::vector<NetworkScanner> known = ListNetworkScanners();
    for (SharedScanner& scanner : scanners) {
        const auto before = std::ranges::find_if(known, [&](const NetworkScanner& one) {
            return EqualNoCase(one.computer, computer) && one.shared.name == scanner.name;
        });
        scanner.nameHere = before != known.end() ? before->name : NameHere(scanner.name, computer, known);
        if (before == known.end()) known.push_back({computer, scanner.nameHere, scanner});
    }
    return scanners;
}

LinkFailure AddComputer(const std::string& computer) {
    LinkFailure failure = LinkFailure::None;
    try {
        // The arguments are worked out before WriteCopy deletes anything. So a link that fails
        // leaves the old copy as it was, and WithNamesHere can still read the old names from it.
        if (!WriteCopy(CopyOf(computer), WithNamesHere(AskForShares(computer), computer)))
            failure = LinkFailure::NotKept;
    } catch (LinkFailure why) {
        failure = why;
    }
    NoteLink(computer, failure);
    return failure;
}

void ForgetComputer(const std::string& computer) {
    std::error_code error;
    if (!IsComputerName(computer)) return;
    fs::remove_all(LinuxPath(CopyOf(computer)), error);
    fs::remove(LinuxPath("\\\\" + computer), error);  // unless the user keeps pages there
}

std::vector<std::string> AddedComputers() {
    std::vector<std::string> computers;
    std::error_code error;
    for (const auto& entry : fs::directory_iterator(RootFolder() + "/unc", error)) {
        const std::string name = entry.path().filename().string();
        if (IsComputerName(name) && !SharedScannersIn(CopyOf(name)).empty()) computers.push_back(name);
    }
    // A directory comes in no fixed order, but the names that NameHere makes depend on who was
    // named before.
    std::ranges::sort(computers);
    return computers;
}

std::vector<NetworkScanner> ListNetworkScanners() {
    std::vector<NetworkScanner> scanners;
    const std::vector<std::string> computers = AddedComputers();
    // Names on record are given out first, and those made up afterwards have to avoid them. The
    // first round skips copies without a name, the second those with one.
    for (const bool isNamed : {true, false}) {  // copies that somebody else has put there have no name yet
        for (const std::string& computer : computers) {
            for (SharedScanner& shared : SharedScannersIn(CopyOf(computer))) {
                if (shared.nameHere.empty() == isNamed) continue;
                const std::string name =
                    isNamed ? shared.nameHere : NameHere(shared.name, computer, scanners);
                if (!IsTaken(name, scanners)) scanners.push_back({computer, name, std::move(shared)});
            }
        }
    }
    return scanners;
}

std::vector<AttachedScanner> FindNetworkScanners() {
    std::vector<AttachedScanner> found;
    // Here name is what the scanner is called on this computer and shared.name what its own
    // computer calls it; the link and the folder need the second.
    for (const auto& [computer, name, shared] : ListNetworkScanners())
        found.push_back({.name = name,
                         .bus = ScannerBus::Network,
                         .device = MakeNetworkUnit(computer, shared.name),
                         .highSpeed = shared.highSpeed,
                         .file = CopyOf(computer) + "\\" + shared.name,
                         .driver = shared.driver});
    return found;
}

std::string InquiryOfCopy(const std::string& computer, const std::string& name) {
    return ReadShare(CopyOf(computer), name).inquiry;
}

void NoteLink(const std::string& computer, LinkFailure failure) {
    const std::lock_guard lock(State().lock);
    State().computer = computer;
    State().failure = failure;
}

LinkFailure LastLinkFailure() {
    const std::lock_guard lock(State().lock);
    return State().failure;
}

static bool HasKey() {
    std::error_code none;
    for (const auto& entry : fs::directory_iterator(HomeFolder() + "/.ssh", none))
        if (entry.path().extension() == ".pub") return true;
    return false;
}

std::string HelpWithLink() {
    const std::lock_guard lock(State().lock);
    if (State().failure != LinkFailure::NotAllowed) return State().computer;
    const bool hasSsh = !FindInFolders(ProgramFolders(), "ssh").empty();
    if (!hasSsh) return "sudo apt install openssh-client";
    // Without a key this gives ssh-keygen && ssh-copy-id scan@reception, with one just the second
    // half. ssh-copy-id has nothing to copy until a key exists.
    return (HasKey() ? "" : "ssh-keygen && ") + std::string("ssh-copy-id ") + State().computer;
}
