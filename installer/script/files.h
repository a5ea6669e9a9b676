// Paths, and files and folders taken as a whole. Paths are those of platform/system/paths.h.
#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <string_view>

#include "installer/script/script.h"
#include "platform/system/files.h"
#include "platform/system/paths.h"

namespace installer {

// --- Texts of paths ---

std::string AddBackslash(std::string_view path);  // an empty text stays empty
std::string RemoveBackslash(std::string_view path);
std::string FileNameWithoutExt(std::string_view path);
std::string FileExtNoDot(std::string_view path);
bool IsWholePath(std::string_view path);  // else the current folder decides what it means
// As scripts find it, with its closing backslash, what a command line calls "scanning" or "~/scanning"; "" stays "".
std::string FolderNamed(const std::string& typed);
bool IsLegalFileName(std::string_view path);         // of its last part only
std::string PathForPrograms(std::string_view path);  // as others on this machine know it, with its last "/"
bool IsPlainName(std::string_view text);             // one file or folder, whatever stands in front of it
// A word of a command line or of the environment, with the path that it ends with as other programs know it: "--in=C:\x".
std::string WordForPrograms(const std::string& word);

// --- What is there ---

std::int64_t GetFileSize64(const std::string& path);  // 0 when there is none
std::string NearestFolder(
    const std::string& path);                       // the folder itself or the next one around it that exists
std::string NearestThere(const std::string& path);  // the same for whatever has one of these names
// Root takes programs only from where nobody else can change them, and puts them nowhere else. A file or folder, there or
// not.
bool IsSafeForPrograms(const std::string& path);
// An ordinary account may mean a common folder, and hears of it. In one such as /tmp nobody else can change what is made new.
bool SharesFolder(const std::string& path);
// A link on the way to a file or folder that somebody else can have put there, for root: it could lead him to anybody's
// files. Empty: none. It says why; what he changes he holds meanwhile (platform/system/held_path.h).
std::string LinkOfOthers(const std::string& path);
// Who keeps his settings elsewhere, behind a link, finds them there again. Root follows only links that are his.
std::string FileBehind(const std::string& path);
std::int64_t DiskFreeSpaceOfPath(const std::string& path);  // where it lies or will lie; -1 when unknown

// Asked at each file and folder; false ends the walk, which then gives what it has.
using WalkStep = std::function<bool(const std::string& path)>;

// Files that fit "folder\mask", and with `folders` the folders in it. With `recurse` what lies in each folder
// comes before the folder, and both before the files. Links to folders aren't followed.
Texts FindAllFiles(const std::string& mask, bool recurse, bool folders, const WalkStep& step = {});
Texts ListSubfolders(const std::string& folder, bool recurse);

// What an empty variable leaves of "C:\$FOLDER$\*.*".
bool MeansWholeDrive(std::string_view pattern);

// --- Changes ---

// What others may do with new files and folders: as the user's umask says, or more, or less.
struct OthersUse {
    bool canRead = false;  // and start
    bool cantWrite = false;
};
bool ForceFolder(const std::string& folder, OthersUse others = {});  // with all missing parents
void SetOthersUse(int file, OthersUse others);                       // by its number: open
// Read-only files too; what can't be deleted stays.
void DeleteFolderContents(const std::string& folder, bool recurse);
bool RemoveFolderTree(const std::string& folder);
// Files and empty folders that fit "folder\mask", in all subfolders, too, and folders that are empty only by that. Gives the
// files that are left.
Texts DeleteAllFiles(const std::string& mask, const WalkStep& step);
void DeleteFileOnReboot(const std::string& path);
// Copies over it, read-only or not, as long as `goesOn` says so.
bool ReplaceFile(const std::string& source, const std::string& target,
                 const std::function<bool()>& goesOn = {});
// When the sizes differ; makes the folder.
bool CopyFileIfChanged(const std::string& source, const std::string& target,
                       const std::function<bool()>& goesOn = {});
// All files below `source`; the first failure ends it and leaves the rest in place.
bool CopyFolderTree(const std::string& source, const std::string& target, bool move);

// --- The user's folders; with a closing backslash, empty when there is none ---

std::string GetShellFolderPath(int folder);  // CSIDL_...
std::string GetAppDataFolder(bool allUsers);
std::string GetDefaultInstallRoot();

// Those that this machine's desktops show. With a root folder of its own (SCANNING_ROOT) an installation is for
// its user alone, whatever it says.
std::string GetMenuFolder(bool allUsers);
std::string GetDesktopFolder();

}  // namespace installer
