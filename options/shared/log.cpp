#include "options/shared/log.h"

#include <cstdio>

#include "options/shared/library_files.h"
#include "options/shared/profile.h"
#include "platform/system/debug.h"
#include "platform/system/files.h"
#include "platform/system/locale.h"
#include "platform/system/paths.h"
#include "platform/system/version.h"
#include "platform/window/dialog.h"

namespace {

constexpr std::size_t longestMessage = 518;

std::string CurrentTime(std::string format) {
    SYSTEMTIME now;
    GetLocalTime(&now);
    const std::string milliseconds = FillIn("%03ld", {now.wMilliseconds});
    for (std::size_t at = 0; (at = format.find("%@", at)) != std::string::npos; at += milliseconds.size())
        format.replace(at, 2, milliseconds);
    return FormatTime(LOCALE_USER_DEFAULT, format.c_str(), now);
}

// The second name is the newer one.
template <typename Value>
Value ReadEither(const CProfile& settings, const char* first, const char* second, Value fallback) {
    return settings.Read(second, settings.Read(first, fallback));
}

}  // namespace

void ebvLog::Open() {
    const CProfile settings = OwnSettings();
    goesToFile = ReadEither(settings, "FileOut", "LogEnabled", 0);
    goesToDebugger = ReadEither(settings, "DebugOut", "LogDbgOut", 0);
    appends = ReadEither(settings, "Append", "LogFileAppend", 1);
    kinds = ReadEither<DWORD>(settings, "Flags", "LogListMode", 0);
    largestKilobytes = ReadEither<LONG>(settings, "MaxKB", "LogFileMaxKB", 1000);
    file =
        settings.ReadText("LogFileName", settings.ReadText("LogFile", WithExtension(LibraryPath(), ".LOG")));
    prefix = settings.ReadText("Prefix", FillIn("[%8s] ", {LibraryName()}));
    timeFormat = settings.ReadText("TimeFormat", "%H:%M:%S,%@ ");
    if (!goesToFile) return;
    if (!appends) {
        DeleteFile(file.c_str());
    } else if (IsFull()) {
        MoveFileEx(file.c_str(), BackupFile().c_str(), MOVEFILE_REPLACE_EXISTING);
    }
}

void ebvLog::LeaveSpace() {
    for (int line = 0; line < 2; ++line) Send("");
}

void ebvLog::TellStart() {
    Write("++++++++++++++++ Logging started at %s ++++++++++++++++ ", {CurrentTime("%c")});
}

void ebvLog::TellLibrary() {
    const std::string path = LibraryPath();
    Write("DLL: %s, Build = %ld", {path, FindFileVersion(path).value_or(FileVersion{})[3]});
}

void ebvLog::TellStop() {
    Write("++++++++++++++++ Logging stopped at %s ++++++++++++++++ ", {CurrentTime("%c")});
}

LONG ebvLog::Write(DWORD wanted, std::string_view format, std::initializer_list<TextValue> values) {
    return wanted & kinds ? Write(format, values) : 0;
}

LONG ebvLog::Write(std::string_view format, std::initializer_list<TextValue> values) {
    if (!goesToDebugger && !goesToFile) return 0;
    const std::string line = (timeFormat.empty() ? "" : CurrentTime(timeFormat)) + prefix +
                             FillIn(format, values).substr(0, longestMessage);
    Send(line);
    return static_cast<LONG>(line.size());
}

void ebvLog::Send(const std::string& line) {
    if (goesToDebugger) OutputDebugString((line + "\r\n").c_str());
    if (goesToFile) WriteToFile(line);
}

// --- The file ---

bool ebvLog::IsFull() const {
    const Stream stream = largestKilobytes > 0 ? OpenStream(file, "rb") : nullptr;
    return stream && !std::fseek(stream.get(), 0, SEEK_END) &&
           std::ftell(stream.get()) > largestKilobytes * 1024L;
}

std::string ebvLog::BackupFile() const {
    return file.empty() ? file : file.substr(0, file.size() - 1) + '$';
}

bool ebvLog::AppendToFile(const std::string& line) {
    const Stream stream = OpenStream(file, "ab");
    return stream && std::fprintf(stream.get(), "%s\r\n", line.c_str()) >= 0;
}

void ebvLog::BeginNewFile() {
    AppendToFile("Will be continued with " + file);
    MoveFileEx(file.c_str(), BackupFile().c_str(), MOVEFILE_REPLACE_EXISTING);
    AppendToFile("Continuation of " + BackupFile());
}

void ebvLog::WriteToFile(const std::string& line) {
    if (IsFull()) BeginNewFile();
    if (AppendToFile(line)) return;
    // Users may not write beside a library that is installed for all of them.
    if (FolderOf(file) == FolderOf(LibraryPath()) && FolderExists(HostFolder())) {
        file = JoinPath(HostFolder(), file.substr(FolderOf(file).size()));
        if (AppendToFile(line)) return;
    }
    goesToFile = false;
    MessageBox(0, ("The log file \"" + file + "\" can't be written.").c_str(), LibraryName().c_str(),
               MB_OK | MB_ICONEXCLAMATION);
}
