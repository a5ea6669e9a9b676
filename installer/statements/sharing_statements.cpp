// Folders that others can reach over the network, and who may use what.
#include <dirent.h>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <memory>

#include "installer/script/files.h"
#include "installer/script/programs.h"
#include "installer/script/statement.h"
#include "platform/system/descriptor.h"
#include "platform/system/errors.h"
#include "platform/system/held_path.h"
#include "platform/system/paths.h"
#include "platform/system/processes.h"

namespace installer {

// Samba lets users share folders of their own. The share can be read by whoever may log on to it.
static bool ControlShares(Call& call, const std::string& command, const std::string& problem) {
    const int exitCode = ShellExecuteWait("net", "usershare " + command, false, true);
    if (exitCode == 0) return true;
    call.Fail(problem + (exitCode == -1
                             ? " This computer has no file server; the package \"samba\" brings one."
                             : " Samba refuses it."));
    return false;
}

static void CreateShare(Call& call) {
    const std::string name = call.Text(1);
    const std::string folder = RemoveBackslash(call.Text(2));
    const std::string remark = call.Text(3);
    if (!FolderExists(folder)) return call.Fail("There is no folder \"" + folder + "\".");
    const std::string command = JoinCommandLine({"add", "--", name, LinuxPath(folder), remark});
    if (ControlShares(call, command, "\"" + name + "\" can't be shared."))
        call.Tell("The folder \"" + folder + "\" is shared as \"" + name + "\".");
}

static void DeleteShare(Call& call) {
    const std::string name = call.Text(1);
    if (ControlShares(call, JoinCommandLine({"delete", "--", name}),
                      "The share \"" + name + "\" can't be deleted."))
        call.Tell("The share \"" + name + "\" is deleted.");
}

struct OthersRights {
    bool canRead, canWrite;

    mode_t For(mode_t own) const {  // the owner's stay
        mode_t rights = own & 0700;
        if (canRead) rights |= 0044;
        if (canRead && own & 0100) rights |= 0011;  // entered, or started
        if (canWrite) rights |= 0022;
        return rights;
    }
};

// What is in a folder, too, as far as it is its owner's or our own. Others may have put something there to have it opened.
static void SetRightsInside(Call& call, const std::string& path, int folder, uid_t owner,
                            const OthersRights& rights) {
    const std::unique_ptr<DIR, int (*)(DIR*)> entries(fdopendir(dup(folder)), closedir);
    while (const dirent* const entry = entries ? readdir(entries.get()) : nullptr) {
        const std::string_view name = entry->d_name;
        const Descriptor file(openat(folder, entry->d_name, O_RDONLY | O_NOFOLLOW | O_NONBLOCK | O_CLOEXEC));
        struct stat status;
        if (name == "." || name == ".." || file < 0 || fstat(file, &status) != 0) continue;
        const bool isFolder = S_ISDIR(status.st_mode);
        const bool isOwn =
            (status.st_uid == owner || status.st_uid == geteuid()) && (isFolder || status.st_nlink == 1);
        const std::string inside = AddBackslash(path) + entry->d_name;
        if (!isOwn || fchmod(file, rights.For(status.st_mode)) != 0) {
            call.Tell("\"" + inside +
                      "\" keeps its rights: it is somebody else's, or has another name, too.");
        } else if (isFolder) {
            SetRightsInside(call, inside, file, owner, rights);
        }
    }
}

static void SetAccessControl(Call& call) {
    const std::string path = call.Text(1);
    const OthersRights rights{call.IsTrue(2), call.IsTrue(3)};
    RefuseLinksTo(path);
    const HeldPath held(LinuxPath(path));
    const Descriptor file(open(held.Place().c_str(), O_RDONLY | O_NONBLOCK | O_CLOEXEC));
    struct stat status;
    const bool isThere = file >= 0 && fstat(file, &status) == 0;
    const bool hasOtherName = isThere && !S_ISDIR(status.st_mode) && status.st_nlink > 1;
    if (hasOtherName) errno = EPERM;  // somebody may have linked another file there
    if (!isThere || hasOtherName || fchmod(file, rights.For(status.st_mode)) != 0)
        return call.Fail(
            WithReason("The rights to \"" + path + "\" can't be changed.", ErrorFromErrno(errno)));
    if (S_ISDIR(status.st_mode)) SetRightsInside(call, path, file, status.st_uid, rights);
    call.Tell("The rights to \"" + path + "\" are changed.");
}

const Statements& SharingStatements() {
    static const Statements rows{
        {.name = "Create Share",
         .does = "Lets others reach a folder over the network; needs Samba.",
         .parameters = {text("name"), path("folder"), text("remark")},
         .run = CreateShare},
        {.name = "Delete Share", .does = "Ends that.", .parameters = {text("name")}, .run = DeleteShare},
        {.name = "Set Access Control",
         .does = "What the computer's other users may do with a file, or with a folder and all that is in it "
                 "by then, but for what others have put there.",
         .parameters = {path("file or folder"), yesNo("may read"), yesNo("may write")},
         .run = SetAccessControl},
    };
    return rows;
}

}  // namespace installer
