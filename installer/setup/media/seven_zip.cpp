/*
 * Reads an encrypted 7z archive by running an external program twice: first to list the entries,
 * then to unpack all their contents into one pipe. That stream has no borders, so the sizes from
 * the list cut it into entries and the listed checksums verify them. A caller takes an entry with
 * Next and its bytes with Read until that returns nothing; the order of the list has to be that of
 * the stream.
 */
#include "installer/setup/media/seven_zip.h"

#include <fcntl.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>
#include <zlib.h>

#include <algorithm>
#include <cerrno>
#include <csignal>
#include <filesystem>
#include <fstream>

#include "installer/script/texts.h"
#include "platform/system/paths.h"

namespace installer {

namespace {

// Looked up once and then kept. The name counts before the folder: "/usr/local/bin/7zz" wins over
// "/usr/bin/7z". Empty if neither can be executed.
const std::string& Program() {
    static const std::string found = [] {
        for (const char* name : {"7zz", "7z"}) {
            for (const char* folder : {"/usr/bin/", "/usr/local/bin/"})
                if (access((folder + std::string(name)).c_str(), X_OK) == 0)
                    return folder + std::string(name);
        }
        return std::string();
    }();
    return found;
}

}  // namespace

bool SevenZip::IsNeededFor(const std::string& file) {
    std::string mark(6, '\0');
    // A file that is missing or shorter than six bytes leaves zeros in the mark, so the comparison
    // fails without a check of its own.
    std::ifstream(LinuxPath(file), std::ios::binary).read(mark.data(), 6);
    return mark == "7z\xBC\xAF\x27\x1C" && HoldsEncrypted(file);
}

// --- The program ---

SevenZip::Process::Process(std::vector<std::string> arguments, const std::string& password) {
    if (Program().empty())
        throw ArchiveError(ArchiveFault::ProgramMissing, "There is no program for encrypted 7z archives.");
    arguments.insert(arguments.begin(), Program());
    std::vector<char*> texts;
    // These pointers lead into the strings of arguments, which therefore must not change any more
    // until the program has been started.
    for (std::string& argument : arguments) texts.push_back(argument.data());
    texts.push_back(nullptr);

    int input[2], output[2];
    if (pipe2(input, O_CLOEXEC) != 0 || pipe2(output, O_CLOEXEC) != 0)
        throw ArchiveError(ArchiveFault::Damaged, "There can be no further program.");
    // The program reads one line, so a password ends at its first line break: "ab\ncd" is sent as
    // "ab\n". The pipe holds the line until the program is there to read it.
    const std::string line = password.substr(0, password.find('\n')) + "\n";
    const bool isTold = write(input[1], line.data(), line.size()) == static_cast<ssize_t>(line.size());
    posix_spawn_file_actions_t files;
    posix_spawn_file_actions_init(&files);
    posix_spawn_file_actions_adddup2(&files, input[0], STDIN_FILENO);
    posix_spawn_file_actions_adddup2(&files, output[1], STDOUT_FILENO);
    posix_spawn_file_actions_addopen(&files, STDERR_FILENO, "/dev/null", O_WRONLY, 0);
    posix_spawnattr_t attributes;
    posix_spawnattr_init(&attributes);
    posix_spawnattr_setflags(&attributes, POSIX_SPAWN_SETSID);  // it would ask on a terminal
    const int error =
        isTold ? posix_spawn(&id_, Program().c_str(), &files, &attributes, texts.data(), environ) : EPIPE;
    posix_spawnattr_destroy(&attributes);
    posix_spawn_file_actions_destroy(&files);
    // The program has its own copies by now. If output[1] stayed open here, Read would wait
    // forever instead of seeing the end.
    for (const int end : {input[0], input[1], output[1]}) close(end);
    output_ = output[0];
    if (error == 0) return;
    // The destructor doesn't run for a constructor that throws.
    close(output_);
    throw ArchiveError(ArchiveFault::Damaged, "\"" + Program() + "\" can't be started.");
}

SevenZip::Process::~Process() {
    // Closed first, so that a program blocked in writing can't go on; waitpid then clears away the
    // ended process.
    close(output_);
    kill(id_, SIGTERM);
    while (waitpid(id_, nullptr, 0) < 0 && errno == EINTR) {
    }
}

std::size_t SevenZip::Process::Read(std::byte* buffer, std::size_t size) {
    for (;;) {
        const ssize_t count = read(output_, buffer, size);
        if (count >= 0) return static_cast<std::size_t>(count);
        // A real error looks like the end of the data. SevenZip::Read still notices it, since
        // bytes of the entry are then missing.
        if (errno != EINTR) return 0;
    }
}

// --- Its answers ---

// "Path = pages/a.txt" and so on, with an empty line behind each entry.
std::deque<SevenZip::Packed> SevenZip::List(const std::string& file, const std::string& password) {
    std::string text;
    std::byte block[4096];
    Process list({"l", "-slt", "-sccUTF-8", "--", file}, password);
    while (const std::size_t size = list.Read(block, sizeof block))
        text.append(reinterpret_cast<const char*>(block), size);

    constexpr std::string_view start = "\n----------\n";
    // What stands before this line describes the archive itself, with a "Path" of its own that
    // must not become an entry.
    const std::size_t first = text.find(start);
    if (first == text.npos)
        throw ArchiveError(ArchiveFault::NotReadable, "The archive can't be listed: wrong password?");
    std::deque<Packed> entries;
    for (const std::string& line : SplitLines(std::string_view(text).substr(first + start.size()))) {
        const std::size_t sign = line.find(" = ");
        if (sign == line.npos) continue;
        const std::string name = line.substr(0, sign), value = line.substr(sign + 3);
        // Each "Path" starts an entry, and the lines after it fill in the last one.
        if (name == "Path") entries.push_back({{.name = SafeName(value)}, {}});
        if (entries.empty()) continue;
        auto& [entry, checksum] = entries.back();
        if (name == "Size") entry.size = ParseNumber(value).value_or(0);
        if (name == "Encrypted") entry.isEncrypted = value == "+";
        // Without a value the checksum stays unset and Read doesn't compare.
        if (name == "CRC" && !value.empty()) checksum = std::stoul(value, nullptr, 16);
        if (name != "Attributes") continue;
        // "A -rwxr-xr-x" gives "-rwxr-xr-x", whose character 3 is the owner's "x". Without a
        // blank, npos + 1 is 0 and the whole value is taken.
        const std::string rights = value.substr(std::min(value.find(' ') + 1, value.size()));  // "-rwxr-xr-x"
        entry.isFolder = value.starts_with('D');
        entry.isProgram = rights.size() > 3 && rights[3] == 'x';
        if (rights.starts_with('l'))
            throw ArchiveError(ArchiveFault::NotReadable, "The archive holds links.");
    }
    return entries;
}

SevenZip::SevenZip(const std::string& file, const std::string& password)
    : left_(List(std::filesystem::absolute(LinuxPath(file)), password)),
      contents_({"x", "-so", "--", std::filesystem::absolute(LinuxPath(file))}, password),
      buffer_(1 << 16) {}

std::optional<ArchiveEntry> SevenZip::Next() {
    // The next entry's bytes lie behind these in the pipe. Skipped ones are checked as well, so
    // this can throw.
    while (!Read().empty()) {  // what nobody wanted of the entry before
    }
    if (left_.empty()) return std::nullopt;
    const Packed next = std::move(left_.front());
    left_.pop_front();
    rest_ = static_cast<std::size_t>(next.entry.size);
    checksum_ = next.checksum;
    sum_ = crc32(0, nullptr, 0);
    return next.entry;
}

// The result points into buffer_ and holds until the next call of Read or Next. An entry of 100000
// bytes comes in at least two pieces, as one has at most 65536.
std::span<const std::byte> SevenZip::Read() {
    if (rest_ == 0) return {};
    const std::size_t size = contents_.Read(buffer_.data(), std::min(rest_, buffer_.size()));
    rest_ -= size;
    sum_ = crc32(sum_, reinterpret_cast<const Bytef*>(buffer_.data()), static_cast<uInt>(size));
    // Either the stream ended before the entry did, or its last byte is here and the sum differs.
    if (size == 0 || (rest_ == 0 && checksum_ && sum_ != *checksum_)) {
        rest_ = 0;
        throw ArchiveError(ArchiveFault::Damaged, "The archive is damaged, or the password is wrong.");
    }
    return {buffer_.data(), size};
}

}  // namespace installer
