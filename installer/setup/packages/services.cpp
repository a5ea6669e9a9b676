#include "installer/setup/packages/services.h"

#include <algorithm>

#include "installer/script/files.h"
#include "installer/script/programs.h"
#include "installer/script/texts.h"
#include "platform/com/units.h"
#include "platform/system/processes.h"

namespace installer {

constexpr std::string_view unitEnd = ".service";

bool IsServiceName(const std::string& name) {
    return !name.empty() && name[0] != '-' && std::ranges::all_of(name, [](const char c) {
        const bool isLetter = (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9');
        return isLetter || std::string_view(":-_.@").find(c) != std::string_view::npos;
    });
}

static bool Control(const std::string& command) {
    return ControlUnits(UnitManagers().front(), command);
}

std::string ServiceFolder() {
    return UnitManagers().front().folder;
}

static std::string WithoutEnd(const std::string& unit) {
    return unit.ends_with(unitEnd) ? unit.substr(0, unit.size() - unitEnd.size()) : unit;
}

std::string ServiceText(const Service& service) {
    std::string text = "[Unit]\nDescription=" + PlainInUnit(service.description) + "\n";
    Texts earlier = SplitDelimitedText(service.earlier, ' ');
    std::erase(earlier, "");
    for (const std::string& name : earlier)
        for (const char* order : {"Wants=", "After="})
            text += order + PlainInUnit(name) + (name.find('.') == name.npos ? ".service\n" : "\n");
    text += "[Service]\n";
    if (!service.account.empty()) text += "User=" + PlainInUnit(service.account) + "\n";
    if (HasOwnRoot()) text += "Environment=" + QuotedInUnit("SCANNING_ROOT=" + RootFolder()) + "\n";
    text += "ExecStart=:" + QuotedInUnit(LinuxPath(service.program));  // ":" leaves every "$" alone
    for (const std::string& word : SplitCommandLine(service.arguments))
        text += " " + QuotedInUnit(WordForPrograms(word));
    return text + "\n[Install]\nWantedBy=" + UnitManagers().front().target + "\n";
}

static Texts UnitsAmong(const InstalledProduct& product, const auto& fits) {
    const std::string folder = SystemPath(ServiceFolder());
    Texts services;
    for (const auto& [path, file] : product.files)
        if (const std::string name = FileNameWithoutExt(path);
            EqualNoCase(FolderOf(path), folder) && path.ends_with(unitEnd) && fits(name, file))
            services.push_back(name);
    return services;
}

static Texts ServicesAmong(const InstalledProduct& product) {
    return UnitsAmong(
        product, [&](const auto&, const ContentFile& file) { return product.texts.contains(file.digest); });
}

// Units that a product brings as files are the administrator's to start, or a timer's, unless its script does so. All go with
// the product.
static Texts ServicesToStop(const InstalledProduct& before, const InstalledProduct& after, bool isRemoval) {
    return UnitsAmong(before, [&](const std::string& name, const ContentFile& file) {
        return isRemoval || before.texts.contains(file.digest) ||
               std::ranges::any_of(after.services,
                                   [&](const auto& known) { return WithoutEnd(known.first) == name; });
    });
}

ServiceChanges::ServiceChanges(const InstalledProduct& before, const InstalledProduct& after,
                               const std::vector<ServiceControl>& controls, bool isRemoval, Tell tell)
    : before_(before),
      old_(ServicesToStop(before, after, isRemoval)),
      new_(isRemoval ? Texts() : ServicesAmong(after)),
      kept_(isRemoval ? Texts() : UnitsAmong(after, [](const auto&...) { return true; })),
      controls_(controls),
      isRemoval_(isRemoval),
      tell_(std::move(tell)) {}

ServiceChanges::~ServiceChanges() {
    if (undo_.empty()) return;
    Control("daemon-reload");
    for (auto command = undo_.rbegin(); command != undo_.rend(); ++command) Control(*command);
}

bool ServiceChanges::Do(const std::string& command, const std::string& service, const std::string& opposite) {
    if (!Control(command + " " + service)) return false;
    undo_.push_back(opposite + " " + service);
    return true;
}

void ServiceChanges::StopOther(const std::string& service) {
    if (IsServiceRunning(service) && !Do("stop", service, "start"))
        tell_("The service \"" + service + "\" can't be stopped.");
}
void ServiceChanges::StartOther(const std::string& service) {
    if (!IsServiceRunning(service) && !Do("start", service, "stop"))
        tell_("The service \"" + service + "\" can't be started.");
}

void ServiceChanges::Stop() {
    for (const std::string& service : old_) {
        const bool stays = std::ranges::find(kept_, service) != kept_.end();
        if (stays && IsServiceRunning(service)) restarted_.push_back(service);
        StopOther(service);
        if (!stays && Control("is-enabled " + service)) Do("disable", service, "enable");
    }
    for (const ServiceControl& control : controls_) {
        if (control.action == "start") continue;
        std::erase(restarted_, WithoutEnd(control.service));
        StopOther(control.service);
        if (control.action == "delete") Do("disable", control.service, "enable");
    }
}

void ServiceChanges::Start() {
    if (!old_.empty() || !new_.empty() || !controls_.empty()) Control("daemon-reload");
    for (const std::string& service : new_) {
        const bool isOld = std::ranges::find(old_, service) != old_.end();
        isOld ? Control("enable " + service) : Do("enable", service, "disable");
        StartOther(service);
    }
    for (const std::string& service : restarted_) StartOther(service);
    for (const ServiceControl& control : controls_)
        if (control.action == "start") StartOther(control.service);
    if (!isRemoval_) return;
    for (const auto& [service, wasRunning] : before_.services)
        if (GetServiceState("", service) >= 0) wasRunning ? StartOther(service) : StopOther(service);
}

}  // namespace installer
