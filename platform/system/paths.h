// The one place where the system's paths meet the file system of this machine.
//
//     C:\ORRINLT\SetScan.ini      ROOT/c/orrinlt/setscan.ini      any letter case, either slash
//     \\server\share\x.ini        ROOT/unc/server/share/x.ini
//     Z:\home\anna\page.tif       /home/anna/page.tif             what lies outside the root
//     /home/anna/page.tif         /home/anna/page.tif             as it is
//     .\x.ini, x.ini              in the current folder
//
// ROOT is SCANNING_ROOT or ~/.local/share/scanning, made on first use for its user alone. A path can't climb
// out of its drive with "..". Names that exist are found whatever their letter case; an exact match goes
// first. New names are made as they are written.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "platform/types.h"

std::string RootFolder();
// SCANNING_ROOT names it: such a root folder is a computer of its own. Where it names another user's, programs of root end.
bool HasOwnRoot();
// Of the user, HOME or not, never another user's for root; empty when this machine knows none.
std::string HomeFolder();

// The root itself and all in it.
bool IsBelowRoot(std::string_view linuxPath);

// To the file that is meant, there or not.
std::string LinuxPath(std::string_view path);
// For a file of which that is known already, or that is made under a name of its own: LinuxPath gives the whole path back as
// it is, and doesn't look through its folder for other letter cases.
std::string ExactPath(const std::string& linuxPath);
// Back to the form that callers take apart at backslashes.
std::string SystemPath(std::string_view linuxPath);

// For a person to read, in fields and messages: whole, and as other programs of this machine write it.
// "C:\Temp\" is "/home/anna/.local/share/scanning/c/Temp".
std::string ShownPath(std::string_view path);
// What a person typed, as the file that is meant: in either form, "~/scans" too, or from `folder` on (a Linux
// path; the current one when it's empty). Outer blanks don't count; empty for nothing but blanks.
std::string TypedPath(std::string_view text, std::string_view folder = "");

std::string FolderOf(std::string_view path);  // with its closing backslash: "C:\a\" of "C:\a\b.txt"
std::string FileNameOf(std::string_view path);

// "\\.\Scanner0" is "Scanner0"; empty for files.
std::string DeviceName(std::string_view path);

// "C:\Windows" and so on, without a closing backslash; the folders exist.
std::string WindowsFolder();
std::string SystemFolder();
std::string TempFolder();

// Where programs are that are named without a folder: beside the running one, where the setup has put them, in the system
// and Windows folder and in PATH. Never the current folder, where strangers may have put something of that name.
std::vector<std::string> ProgramFolders();
// The file of that name (a Linux path) in the first folder that has one; empty when there is none.
std::string FindInFolders(const std::vector<std::string>& folders, const std::string& name);

// --- The system's calls. The length without the closing zero, or the size that is needed when that's too
// small ---

DWORD GetTempPath(DWORD size, char* buffer);  // ends in a backslash

// One for the whole process.
DWORD GetCurrentDirectory(DWORD size, char* buffer);
BOOL SetCurrentDirectory(const char* path);

DWORD GetFullPathName(const char* path, DWORD size, char* buffer, char** name);
// Names have no second, short form: both give the path back, 0 when there is no such file.
DWORD GetLongPathName(const char* path, char* buffer, DWORD size);
DWORD GetShortPathName(const char* path, char* buffer, DWORD size);

// Looks through `path` (folders divided by semicolons) or, when that is null, where programs are and in the current
// folder. The extension is added to names without one. Root doesn't look into a current folder that others can write to.
DWORD SearchPath(const char* path, const char* name, const char* extension, DWORD size, char* buffer,
                 char** found);

// For calls that answer with a text in a buffer: copies it and gives its length, or the size that would do.
DWORD CopyResult(std::string_view text, char* buffer, DWORD size);
