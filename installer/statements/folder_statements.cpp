// Where this computer and its user keep what: folders by their numbers in scripts.
#include <mntent.h>

#include <memory>

#include "installer/script/files.h"
#include "installer/script/machine.h"
#include "installer/script/statement.h"
#include "platform/system/files.h"
#include "platform/system/paths.h"
#include "platform/system/registry.h"
#include "platform/system/shell.h"

namespace installer {

namespace {

// The folder that holds the Windows folder: "C:\" for "C:\Windows".
std::string StartFolder(const Engine&, bool) {
    return FolderOf(WindowsFolder());
}

// Takes the first mount in the system's list whose file system is one of discs. The list is closed
// on each way out, and a list that can't be opened gives an empty text. The fields of mount point
// into texts, so the path is made into a string before that goes.
std::string FirstDiscDrive(const Engine&, bool) {
    const std::unique_ptr<std::FILE, int (*)(std::FILE*)> mounts(setmntent("/proc/self/mounts", "r"),
                                                                 endmntent);
    mntent mount;
    char texts[4096];
    while (mounts && getmntent_r(mounts.get(), &mount, texts, sizeof(texts))) {
        const std::string_view kind = mount.mnt_type;
        if (kind == "iso9660" || kind == "udf") return SystemPath(mount.mnt_dir);
    }
    return "";
}

// SystemFolder and WindowsFolder take no arguments, but the table wants functions of one form.
// This one and the next pass the call on.
std::string SystemFolderFor(const Engine&, bool) {
    return SystemFolder();
}

std::string WindowsFolderFor(const Engine&, bool) {
    return WindowsFolder();
}

std::string QuickLaunchFolder(const Engine&, bool) {
    constexpr const char* key = "SOFTWARE\\Microsoft\\Windows\\CurrentVersion\\Explorer\\Shell Folders";
    // Without a value for AppData the answer must be empty; the rest of the path alone would lead
    // to some place below the current folder.
    const std::string data = ReadRegistryText(HKEY_CURRENT_USER, key, "AppData").value_or("");
    return data.empty() ? "" : AddBackslash(data) + "Microsoft\\Internet Explorer\\Quick Launch\\";
}

std::string WebRootFolder(const Engine&, bool) {
    constexpr const char* server = "SOFTWARE\\Microsoft\\InetStp";
    constexpr const char* roots = "SYSTEM\\CurrentControlSet\\Services\\W3SVC\\Parameters\\Virtual Roots";
    const auto read = [](const char* key, const char* name) {
        return ReadRegistryText(HKEY_LOCAL_MACHINE, key, name).value_or("");
    };
    // Three places are asked in turn, each only when those before it gave nothing.
    std::string folder = read(server, "PathWWWRoot");
    if (folder.empty()) folder = read(roots, "/");
    if (folder.empty()) folder = read(roots, "/,");
    // Data of a virtual root can have more behind the path: of "D:\web,,5" only "D:\web" stays.
    // Without a comma find returns npos, and substr takes it all.
    return folder.substr(0, folder.find(','));
}

// Folders that this machine's desktops know. What is of all users lies in nobody's home, and they all see it.
std::string SharedFolder(const std::string& name) {
    // An empty name gives the shared folder itself, as DataFolder wants it.
    return AddBackslash(SystemPath("/usr/local/share/" + name));
}

std::string MenuFolder(const Engine&, bool isCommon) {
    return GetMenuFolder(isCommon);
}
std::string DesktopFolder(const Engine&, bool isCommon) {
    return isCommon ? GetMenuFolder(true) : GetDesktopFolder();
}
std::string StartupFolder(const Engine&, bool isCommon) {
    // With a root folder of its own a run must not touch what belongs to the whole machine, so
    // even the common folder lies in the home then. FontsFolder keeps the same rule.
    const bool isShared = isCommon && !HasOwnRoot();
    return SystemPath(isShared ? "/etc/xdg/autostart" : HomeFolder() + "/.config/autostart");
}
std::string FontsFolder(const Engine& engine, bool isCommon) {
    // A product that is registered in HKEY_LOCAL_MACHINE is for all users, so its fonts are shared
    // even when the script doesn't ask for the common folder.
    const bool isShared = (isCommon || engine.ProductRoot() == HKEY_LOCAL_MACHINE) && !HasOwnRoot();
    return isShared ? SharedFolder("fonts") : SystemPath(HomeFolder() + "/.local/share/fonts");
}
std::string TemplatesFolder(const Engine&, bool) {
    // There is no common folder for templates; the question is passed over.
    return SystemPath(UsersFolder("TEMPLATES", "Templates"));
}
std::string ProgramsFolder(const Engine&, bool isCommon) {
    // The root has to end with a backslash for "Common Files" to become a folder in it.
    return GetDefaultInstallRoot() + (isCommon ? "Common Files" : "");  // what several products share
}
std::string DataFolder(const Engine&, bool isCommon) {
    if (!isCommon) return GetShellFolderPath(CSIDL_APPDATA);
    return HasOwnRoot() ? GetShellFolderPath(CSIDL_COMMON_APPDATA) : SharedFolder("");
}

// A row is filled in one of three ways, and Find looks at them in this order: a function of its
// own, the kind and name of a folder of the user, or two numbers for GetShellFolderPath. What a
// row leaves out stays 0 or null and must not be needed on its way.
struct Folder {
    int own = 0;  // CSIDL_...
    int common = 0;
    std::string (*find)(const Engine&, bool isCommon) = nullptr;
    const char* kind = nullptr;  // as in UsersFolder
    const char* name = nullptr;
};

constexpr int commonProfile = 0x3E;  // not known everywhere

// The place in this list is the number that scripts use, from 0 to 27. Rows can't be moved or
// taken out without changing what scripts get; a new one belongs at the end. Three rows have
// MenuFolder, because numbers 11, 12 and 14 all mean the menu. Where both numbers of a row are
// equal, own and common don't differ.
constexpr Folder folders[] = {
    {CSIDL_INTERNET_CACHE, CSIDL_INTERNET_CACHE},
    {CSIDL_COOKIES, CSIDL_COOKIES},
    {.common = CSIDL_COMMON_DOCUMENTS, .kind = "DOCUMENTS", .name = "Documents"},
    {CSIDL_FAVORITES, CSIDL_COMMON_FAVORITES},
    {.common = CSIDL_COMMON_MUSIC, .kind = "MUSIC", .name = "Music"},
    {.common = CSIDL_COMMON_PICTURES, .kind = "PICTURES", .name = "Pictures"},
    {.common = CSIDL_COMMON_VIDEO, .kind = "VIDEOS", .name = "Videos"},
    {CSIDL_NETHOOD, CSIDL_NETHOOD},
    {CSIDL_PRINTHOOD, CSIDL_PRINTHOOD},
    {.find = StartFolder},
    {.find = FirstDiscDrive},
    {.find = MenuFolder},
    {.find = MenuFolder},
    {.find = StartupFolder},
    {.find = MenuFolder},
    {.find = DataFolder},
    {CSIDL_CDBURN_AREA, CSIDL_CDBURN_AREA},
    {.find = DesktopFolder},
    {.find = FontsFolder},
    {CSIDL_PROFILE, commonProfile},
    {.find = ProgramsFolder},
    {CSIDL_RECENT, CSIDL_RECENT},
    {CSIDL_SENDTO, CSIDL_SENDTO},
    {.find = SystemFolderFor},
    {.find = TemplatesFolder},
    {.find = WindowsFolderFor},
    {.find = QuickLaunchFolder},
    {.find = WebRootFolder},
};

}  // namespace

// Number 2 with FALSE is the user's documents by kind and name. With TRUE it is a shared folder,
// or, under a root of its own, the one for CSIDL_COMMON_DOCUMENTS. That is why such rows need no
// own number: the last line reaches them only for the common folder.
static std::string Find(const Folder& folder, const Engine& engine, bool isCommon) {
    if (folder.find) return folder.find(engine, isCommon);
    if (folder.kind && !isCommon) return SystemPath(UsersFolder(folder.kind, folder.name));
    if (folder.kind && !HasOwnRoot()) return SharedFolder(folder.name);
    return GetShellFolderPath(isCommon ? folder.common : folder.own);
}

static void GetFolderLocation(Call& call) {
    const std::int64_t number = call.Number(2);
    // A number that isn't in the list is a mistake in the script and throws. A folder that this
    // computer lacks is only told by Fail, after the variable has been set.
    if (number < 0 || number >= std::ssize(folders)) {
        throw StatementError("There is no folder number " + std::to_string(number) + ".");
    }
    const Folder& folder = folders[number];
    const std::string found = Find(folder, call.engine, call.IsTrue(3));
    call.Store(1, AddBackslash(found));
    // Looks at what was found, not at the text with its backslash.
    if (found.empty()) call.Fail("This computer has no such folder.");
}

const Statements& FolderStatements() {
    // The third parameter goes to Find as isCommon. The number's meaning is its place in the list
    // above, so its description has to change with that list.
    static const Statements rows{
        {.name = "Get Folder Location",
         .does =
             "Numbers: 2 documents, 4 music, 5 pictures, 6 videos, 13 what starts at log-on, 14 the "
             "desktop's menu, 15 application data, 17 desktop, 18 fonts, 20 programs, 23 system, 25 Windows; "
             "folder_statements.cpp has them all. What is of all users lies outside of their homes; the "
             "menu stands for the desktop there.",
         .parameters = {result("FOLDER"), number("number"), yesNo("of all users")},
         .run = GetFolderLocation},
    };
    return rows;
}

}  // namespace installer
