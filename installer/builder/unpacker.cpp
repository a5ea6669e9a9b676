// The front of a setup that comes as one file: unpacks what hangs behind it into a folder of its own, runs
// "setup" there with the same arguments, and tidies up. It stands alone, for the system's libraries are only
// in what it unpacks.
#include <archive.h>
#include <archive_entry.h>
#include <fcntl.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <memory>
#include <span>
#include <stdexcept>
#include <string>
#include <vector>

namespace fs = std::filesystem;

// The program maps its own file, takes the zip archive from its end, extracts that into a new
// temporary folder and runs "setup" there as a child process. The file ends with the archive and
// then eight bytes that hold the archive's length. The mapping is kept until the process ends, so
// the returned span stays valid while Unpack reads from it. Failures up to the start are thrown,
// and main prints them, removes the folder and returns 1.
static std::span<const unsigned char> AppendedData(const fs::path& program) {
    constexpr std::size_t lengthSize = 8;
    const int file = open(program.c_str(), O_RDONLY | O_CLOEXEC);
    const std::size_t size = file < 0 ? 0 : fs::file_size(program);
    void* const view = size > 0 ? mmap(nullptr, size, PROT_READ, MAP_PRIVATE, file, 0) : MAP_FAILED;
    if (view == MAP_FAILED) throw std::runtime_error("The setup file can't be read.");
    const std::span bytes(static_cast<const unsigned char*>(view), size);
    std::uint64_t length = 0;
    // The length is stored with its lowest byte first, so reading starts at the last byte: 10 02
    // 00 00 00 00 00 00 gives 0x210, which is 528.
    for (std::size_t i = 1; i <= lengthSize; ++i) length = length << 8 | bytes[size - i];
    if (length > size - lengthSize)
        throw std::runtime_error("The setup file is damaged. Please get it again.");
    // In a file of 1000 bytes with a length of 528 the archive starts at 1000 - 8 - 528 = 464.
    return bytes.subspan(size - lengthSize - length, length);
}

static void Unpack(std::span<const unsigned char> data) {
    const std::unique_ptr<archive, decltype(&archive_read_free)> archive(archive_read_new(),
                                                                         &archive_read_free);
    archive_read_support_format_zip(archive.get());
    const auto check = [&](int result) {
        // libarchive's codes fall as things get worse, so mere warnings pass and failures throw.
        if (result < ARCHIVE_WARN)
            throw std::runtime_error(std::string("The setup can't be unpacked: ") +
                                     archive_error_string(archive.get()));
    };
    check(archive_read_open_memory(archive.get(), data.data(), data.size()));
    for (archive_entry* entry = nullptr; archive_read_next_header(archive.get(), &entry) != ARCHIVE_EOF;) {
        // The permissions make "setup" executable. Names are relative to the current folder, which
        // main has to change before this.
        constexpr int flags = ARCHIVE_EXTRACT_PERM | ARCHIVE_EXTRACT_SECURE_NODOTDOT |
                              ARCHIVE_EXTRACT_SECURE_SYMLINKS | ARCHIVE_EXTRACT_SECURE_NOABSOLUTEPATHS;
        check(archive_read_extract(archive.get(), entry, flags));
    }
}

static int Run(const fs::path& program, std::vector<std::string> arguments) {
    std::vector<char*> list;
    for (std::string& argument : arguments) list.push_back(argument.data());
    list.push_back(nullptr);
    const pid_t child = fork();
    if (child == 0) {
        execv(program.c_str(), list.data());
        std::perror("The setup can't be started");
        // The child must not return into main, where it would remove the folder.
        _exit(127);
    }
    // Set after the fork, for ignored signals would be inherited through execv and the setup
    // couldn't be interrupted.
    std::signal(SIGINT, SIG_IGN);  // the setup ends by itself, and then the folder has to go
    std::signal(SIGTERM, SIG_IGN);
    int status = -1;
    while (waitpid(child, &status, 0) < 0 && errno == EINTR) {
    }
    // A child ended by a signal gives 1, and so does the initial -1 if waitpid fails.
    return WIFEXITED(status) ? WEXITSTATUS(status) : 1;
}

int main(int count, char** given) {
    std::string folder = (fs::temp_directory_path() / "setup.XXXXXX").string();
    int exitCode = 1;
    std::error_code ignored;
    try {
        const fs::path self = fs::read_symlink("/proc/self/exe");
        const std::span<const unsigned char> data = AppendedData(self);
        if (!mkdtemp(folder.data())) throw std::runtime_error("There is no place to unpack the setup.");
        const fs::path start = fs::current_path();
        fs::current_path(folder);
        Unpack(data);
        // Back before the start, so that relative paths among the arguments mean what the user
        // meant.
        fs::current_path(start);

        std::vector<std::string> arguments{folder + "/setup"};
        arguments.insert(arguments.end(), given + 1, given + count);
        arguments.push_back("/m=" + self.string());
        exitCode = Run(arguments[0], arguments);
    } catch (const std::exception& error) {
        std::fprintf(stderr, "%s\n", error.what());
    }
    fs::remove_all(folder, ignored);
    return exitCode;
}
