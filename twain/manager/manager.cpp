// "TWAIN_32.DLL", the source manager: finds the data sources of this computer, opens them for applications and carries
// messages between both. Each lies in a folder of its own, in C:\Windows\twain_32 or, where the setup has
// put it for all users, in "twain_32" beside the manager.
#include <algorithm>
#include <atomic>
#include <cstring>
#include <deque>
#include <filesystem>
#include <map>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "platform/controls/controls.h"
#include "platform/system/module.h"
#include "platform/system/paths.h"
#include "platform/system/text.h"
#include "platform/system/threads.h"
#include "platform/window/dialog.h"
#include "platform/window/message.h"
#include "twain/twain.h"

namespace {

namespace fs = std::filesystem;

// Sources take their own folder from it.
class InFolder {
  public:
    explicit InFolder(const std::string& folder) {
        GetCurrentDirectory(sizeof(before_), before_);
        SetCurrentDirectory(folder.c_str());
    }
    ~InFolder() { SetCurrentDirectory(before_); }
    InFolder(const InFolder&) = delete;
    InFolder& operator=(const InFolder&) = delete;

  private:
    char before_[MAX_PATH] = "";
};

struct LoadedSource {
    HMODULE module = 0;
    DSENTRYPROC* entry = nullptr;

    explicit LoadedSource(const std::string& path) {
        const InFolder folder(path.substr(0, path.find_last_of('\\')));
        module = LoadLibrary(path.c_str());
        entry = FindExport<DSENTRYPROC>(module, "DS_Entry");
    }
    ~LoadedSource() {
        if (module) FreeLibrary(module);
    }
    LoadedSource(const LoadedSource&) = delete;
    LoadedSource& operator=(const LoadedSource&) = delete;
};

struct Found {
    std::string path;
    TW_IDENTITY identity;
};

// Parts of one program may each have opened the manager.
struct Application {
    HWND window = 0;                   // some have none
    DWORD opener = 0, scanThread = 0;  // either may wait for messages

    void Wake() const {
        const DWORD owner = window ? GetWindowThreadProcessId(window, nullptr) : opener;
        window ? PostMessage(window, WM_NULL, 0, 0) : PostThreadMessage(opener, WM_NULL, 0, 0);
        if (scanThread != owner) PostThreadMessage(scanThread, WM_NULL, 0, 0);
    }
};

struct Manager {
    std::map<TW_UINT32, Application> applications;
    TW_UINT32 lastId = 0;
    TW_UINT16 condition = TWCC_SUCCESS;
    std::map<TW_UINT32, std::shared_ptr<LoadedSource>> open;  // calls hold theirs until they are back
    std::atomic<int> callsUnderWay = 0;
    std::map<TW_UINT32, TW_UINT32> owners;                // the applications that have opened them
    std::map<TW_UINT32, std::deque<TW_UINT16>> messages;  // from sources, until the application looks
    std::vector<Found> found;
    std::size_t listed = 0;
    std::string chosen;  // the file that the user has selected last
};
Manager manager;

// Some give a record without their number: it is the latest one's. There is at least one.
auto FindApplication(const TW_IDENTITY& identity) {
    const auto found = manager.applications.find(identity.Id);
    return found != manager.applications.end() ? found : std::prev(found);
}
// An application that has lost its record of a source means the one that it has open.
auto FindOpen(const TW_IDENTITY& application, const TW_IDENTITY& source) {
    const auto found = manager.open.find(source.Id);
    if (found != manager.open.end() || source.Id != 0 || manager.applications.empty()) return found;
    const auto own = std::ranges::find(manager.owners, FindApplication(application)->first,
                                       &decltype(manager.owners)::value_type::second);
    return own == manager.owners.end() ? found : manager.open.find(own->first);
}

TW_UINT16 Call(std::shared_ptr<LoadedSource> source, TW_IDENTITY& origin, TW_UINT32 group, TW_UINT16 dat,
               TW_UINT16 message, void* data) {
    ++manager.callsUnderWay;
    const TW_UINT16 answer = source->entry(&origin, group, dat, message, data);
    --manager.callsUnderWay;
    return answer;
}

TW_UINT16 Refuse(TW_UINT16 condition) {
    manager.condition = condition;
    return TWRC_FAILURE;
}

// ---- Which sources there are

// One that is open doesn't answer strangers: it is known from before.
void FindSources(const std::string& folder, const std::vector<Found>& before) {
    std::error_code unreadable;
    for (const auto& file : fs::recursive_directory_iterator(
             LinuxPath(folder + "\\twain_32"), fs::directory_options::skip_permission_denied, unreadable)) {
        if (!EqualNoCase(file.path().extension().string(), ".ds")) continue;
        const std::string path = SystemPath(file.path().string());
        const std::string name = path.substr(folder.size());
        const auto isNamed = [&](const Found& found) { return found.path.ends_with(name); };
        if (std::ranges::any_of(manager.found, isNamed)) continue;  // the user's own one goes first
        const auto known = std::ranges::find(before, path, &Found::path);
        if (known != before.end()) {
            manager.found.push_back(*known);
            continue;
        }
        Found found{path, {}};
        const LoadedSource source(path);
        TW_IDENTITY nobody{};
        if (source.entry &&
            source.entry(&nobody, DG_CONTROL, DAT_IDENTITY, MSG_GET, &found.identity) == TWRC_SUCCESS) {
            found.identity.Id = ++manager.lastId;
            manager.found.push_back(found);
        }
    }
}

void FindSources() {
    const std::vector<Found> before = std::exchange(manager.found, {});
    std::string own = FolderOf(ModulePath(ModuleFromAddress(&manager)));
    own.pop_back();
    FindSources(WindowsFolder(), before);
    FindSources(own, before);
    std::ranges::sort(manager.found, {}, &Found::path);
}

// Two may have the same name. Applications that remember one from another day know its name only.
const Found* FindWanted(const TW_IDENTITY& wanted) {
    const Found* found = nullptr;
    for (const Found& source : manager.found) {
        if (std::strcmp(source.identity.ProductName, wanted.ProductName) != 0) continue;
        if (source.identity.Id == wanted.Id) return &source;
        if (!found) found = &source;
    }
    return found;
}

const Found* UsualSource() {
    const auto chosen = std::ranges::find(manager.found, manager.chosen, &Found::path);
    if (chosen != manager.found.end()) return &*chosen;
    return manager.found.empty() ? nullptr : &manager.found.front();
}

TW_UINT16 GiveListed(TW_IDENTITY& identity) {
    if (manager.listed >= manager.found.size()) return TWRC_ENDOFLIST;
    identity = manager.found[manager.listed++].identity;
    return TWRC_SUCCESS;
}

constexpr int list = 1001;

INT_PTR OnSelect(HWND dialog, UINT message, WPARAM wParam, LPARAM) {
    const auto ask = [&](UINT what, WPARAM number = 0, LPARAM text = 0) {
        return SendDlgItemMessage(dialog, list, what, number, text);
    };
    if (message == WM_INITDIALOG) {
        for (const Found& source : manager.found)
            ask(LB_ADDSTRING, 0, reinterpret_cast<LPARAM>(source.identity.ProductName));
        ask(LB_SETCURSEL, static_cast<WPARAM>(UsualSource() - manager.found.data()));
        return TRUE;
    }
    if (message != WM_COMMAND) return FALSE;
    const int control = LOWORD(wParam);
    const bool isChosen = control == IDOK || (control == list && HIWORD(wParam) == LBN_DBLCLK);
    if (isChosen) EndDialog(dialog, ask(LB_GETCURSEL));
    if (control == IDCANCEL) EndDialog(dialog, -1);
    return TRUE;
}

// One source needs no question.
TW_UINT16 Select(const TW_IDENTITY& application, TW_IDENTITY& identity) {
    FindSources();
    if (manager.found.empty()) return Refuse(TWCC_NODS);
    INT_PTR number = 0;
    if (manager.found.size() > 1)
        number = DialogBox(ModuleFromAddress(&manager), "SELECT", FindApplication(application)->second.window,
                           OnSelect);
    if (number < 0) return TWRC_CANCEL;
    const Found& chosen = manager.found[static_cast<std::size_t>(number)];
    identity = chosen.identity;
    manager.chosen = chosen.path;
    return TWRC_SUCCESS;
}

// ---- Opening

TW_UINT16 Open(TW_IDENTITY& application, TW_IDENTITY& identity) {
    FindSources();
    TW_IDENTITY named = identity;
    named.ProductName[sizeof(named.ProductName) - 1] = '\0';
    const Found* const wanted = named.ProductName[0] ? FindWanted(named) : UsualSource();
    if (!wanted) return Refuse(TWCC_NODS);
    const auto source = std::make_shared<LoadedSource>(wanted->path);
    if (!source->entry) return Refuse(TWCC_OPERATIONERROR);
    // The caller's record may be that of a source that is open already: it stays until this one has agreed.
    TW_IDENTITY opened = wanted->identity;
    opened.Id = ++manager.lastId;
    const TW_UINT16 answer = Call(source, application, DG_CONTROL, DAT_IDENTITY, MSG_OPENDS, &opened);
    if (answer != TWRC_SUCCESS) {
        TW_STATUS status{TWCC_MAXCONNECTIONS, 0};  // one that serves somebody else doesn't answer
        Call(source, application, DG_CONTROL, DAT_STATUS, MSG_GET, &status);
        manager.condition = status.ConditionCode;
        return answer;
    }
    identity = opened;
    manager.open[identity.Id] = source;
    manager.owners[identity.Id] = FindApplication(application)->first;
    return TWRC_SUCCESS;
}

TW_UINT16 Close(TW_IDENTITY& application, TW_IDENTITY& identity) {
    const auto found = FindOpen(application, identity);
    if (found == manager.open.end()) return Refuse(TWCC_SEQERROR);
    const TW_UINT32 id = found->first;
    const TW_UINT16 answer =
        Call(found->second, application, DG_CONTROL, DAT_IDENTITY, MSG_CLOSEDS, &identity);
    if (answer == TWRC_SUCCESS) {
        manager.open.erase(id);
        manager.messages.erase(id);
        manager.owners.erase(id);
    } else {
        manager.condition = TWCC_SEQERROR;
    }
    return answer;
}

TW_UINT16 OnIdentity(TW_IDENTITY& application, TW_UINT16 message, TW_IDENTITY* identity) {
    if (!identity) return Refuse(TWCC_BADVALUE);
    switch (message) {
        case MSG_OPENDS: return Open(application, *identity);
        case MSG_CLOSEDS: return Close(application, *identity);
        case MSG_USERSELECT: return Select(application, *identity);
        case MSG_GETDEFAULT: {
            FindSources();
            const Found* const usual = UsualSource();
            if (!usual) return Refuse(TWCC_NODS);
            *identity = usual->identity;
            return TWRC_SUCCESS;
        }
        case MSG_GETFIRST:
            FindSources();
            manager.listed = 0;
            if (manager.found.empty()) return Refuse(TWCC_NODS);
            return GiveListed(*identity);
        case MSG_GETNEXT: return GiveListed(*identity);
        default: return Refuse(TWCC_BADPROTOCOL);
    }
}

TW_UINT16 OnParent(TW_IDENTITY& application, TW_UINT16 message, const HWND* window) {
    if (message == MSG_OPENDSM) {  // some programs say so before each scan
        if (!manager.applications.contains(application.Id)) application.Id = ++manager.lastId;
        const DWORD thread = GetCurrentThreadId();
        manager.applications[application.Id] = {window ? *window : 0, thread, thread};
        return TWRC_SUCCESS;
    }
    if (message != MSG_CLOSEDSM) return Refuse(TWCC_BADPROTOCOL);
    if (manager.applications.empty() || manager.callsUnderWay != 0) return Refuse(TWCC_SEQERROR);
    const TW_UINT32 own = application.Id ? application.Id : FindApplication(application)->first;
    const auto isOwn = [&](const auto& source) { return source.second == own; };
    if (std::ranges::any_of(manager.owners, isOwn)) return Refuse(TWCC_SEQERROR);
    manager.applications.erase(own);
    return TWRC_SUCCESS;
}

// ---- Messages

// The application hears of it when it next asks, never inside the source's own call.
TW_UINT16 Queue(const TW_IDENTITY& source, TW_UINT16 message) {
    manager.messages[source.Id].push_back(message);
    const auto owner = manager.applications.find(manager.owners[source.Id]);
    if (owner != manager.applications.end()) owner->second.Wake();
    return TWRC_SUCCESS;
}

// An application doesn't dispatch a message that brings such news, so they wait for one that isn't its own.
TW_UINT16 ProcessEvent(TW_IDENTITY& application, TW_UINT32 id, std::shared_ptr<LoadedSource> source,
                       TW_EVENT& event) {
    event.TWMessage = MSG_NULL;
    const auto* const message = static_cast<const MSG*>(event.pEvent);
    const bool isOwn = message && message->message != WM_NULL;
    const TW_UINT16 answer =
        Call(std::move(source), application, DG_CONTROL, DAT_EVENT, MSG_PROCESSEVENT, &event);
    auto& waiting = manager.messages[id];
    if (waiting.empty()) return answer;
    if (isOwn && answer != TWRC_DSEVENT) {
        FindApplication(application)->second.Wake();
        return answer;
    }
    event.TWMessage = waiting.front();
    waiting.pop_front();
    return TWRC_DSEVENT;
}

// Enables or disables the source. What waits was of the last batch, unless the source refuses to begin or end one. The thread
// that scans hears of pages, which may be another one than that which has opened the manager.
TW_UINT16 ChangeUse(TW_IDENTITY& application, TW_UINT32 id, std::shared_ptr<LoadedSource> source,
                    TW_UINT32 group, TW_UINT16 message, void* data) {
    auto waiting = std::exchange(manager.messages[id], {});
    const auto owner = manager.applications.find(manager.owners[id]);
    if (message != MSG_DISABLEDS && owner != manager.applications.end())
        owner->second.scanThread = GetCurrentThreadId();
    const TW_UINT16 answer = Call(std::move(source), application, group, DAT_USERINTERFACE, message, data);
    if (answer != TWRC_SUCCESS && !waiting.empty()) manager.messages[id] = std::move(waiting);
    return answer;
}

TW_UINT16 DSM_Entry(TW_IDENTITY* origin, TW_IDENTITY* destination, TW_UINT32 group, TW_UINT16 dat,
                    TW_UINT16 message, void* data) {
    if (!origin) return Refuse(TWCC_BADVALUE);
    if (dat == DAT_NULL) return Queue(*origin, message);
    if (destination) {
        const auto found = FindOpen(*origin, *destination);
        if (found == manager.open.end()) return Refuse(TWCC_BADDEST);
        const auto& [id, source] = *found;
        if (message == MSG_PROCESSEVENT && data)
            return ProcessEvent(*origin, id, source, *static_cast<TW_EVENT*>(data));
        if (dat == DAT_USERINTERFACE) return ChangeUse(*origin, id, source, group, message, data);
        return Call(source, *origin, group, dat, message, data);
    }
    if (group == DG_CONTROL && dat == DAT_PARENT) return OnParent(*origin, message, static_cast<HWND*>(data));
    if (manager.applications.empty()) return Refuse(TWCC_SEQERROR);
    if (group == DG_CONTROL && dat == DAT_IDENTITY)
        return OnIdentity(*origin, message, static_cast<TW_IDENTITY*>(data));
    if (group == DG_CONTROL && dat == DAT_STATUS && message == MSG_GET && data) {
        *static_cast<TW_STATUS*>(data) = {std::exchange(manager.condition, TW_UINT16{TWCC_SUCCESS}), 0};
        return TWRC_SUCCESS;
    }
    return Refuse(TWCC_BADPROTOCOL);
}

}  // namespace

ExportTable ModuleExports() {
    return {{"DSM_Entry", DSM_Entry, 1}};
}
