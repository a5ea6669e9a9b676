/*
 * Runs ssh as a child process and exchanges questions and answers with serve_scanner behind it.
 * The constructor starts ssh with one end of a socket pair as its input and output, then reads
 * until the greeting; only after that may Ask be used. Ask sends a question with its data and
 * waits for an answer of fixed size, followed by data if the question sent none. What ssh
 * complains of collects in a memory file, from which WhyNot picks the reason when the greeting
 * fails. OpenSharedScanner adds the first question, which opens one scanner by name.
 */
#include "platform/scsi/link_to_computer.h"

#include <poll.h>
#include <signal.h>
#include <spawn.h>
#include <sys/mman.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstdlib>
#include <utility>
#include <vector>

#include "platform/system/sync.h"
#include "platform/system/time.h"

using namespace scannerlink;

namespace {

// Who has installed it for himself alone has it where only his terminals look.
constexpr char farProgram[] = "sh -c 'PATH=$PATH:~/.local/bin; exec serve_scanner'";

// It never asks: windows have no terminal. It gives up when it hears nothing for 15 s.
std::vector<std::string> CommandFor(const std::string& computer) {
    const char* const other = std::getenv("SCANNING_SSH");
    // A variable that is set but empty counts as not set.
    std::vector<std::string> words = {other && *other ? other : "ssh", "-T", "-a", "-x"};
    for (const char* option : {"BatchMode=yes", "ClearAllForwardings=yes", "ConnectTimeout=10",
                               "ServerAliveInterval=5", "ServerAliveCountMax=3"})
        words.insert(words.end(), {"-o", option});
    // After the two dashes, ssh can't take the computer's name for an option.
    words.insert(words.end(), {"--", computer, farProgram});
    return words;
}

constexpr int oneSilence = 60'000;  // milliseconds, where something is on its way

// The scanner's own computer waits until it is free, and then for its answer. The rest is for slow ones.
int PatienceFor(const Question& question) {
    constexpr std::uint32_t most = 600'000;
    const bool isForScanner =
        question.ask == Ask::Command || question.ask == Ask::Read || question.ask == Ask::Write;
    const std::uint32_t timeout = question.timeout ? std::min(question.timeout, most) : most;
    // A command with a timeout of 1000 ms may take 2 x 1000 + 120000, which is 122 s. No timeout
    // counts as the most, 600 s, and gives 1320 s; the limit also keeps the doubled value within
    // an int.
    return (isForScanner ? static_cast<int>(2 * timeout) : 0) + 2 * oneSilence;
}

// The end of the link counts as data, too: poll reports it, and the read that follows finds it.
bool HasData(int file, int milliseconds) {
    pollfd wanted{file, POLLIN, 0};
    int count = 0;
    do count = poll(&wanted, 1, milliseconds);
    while (count < 0 && errno == EINTR);
    return count > 0;
}

}  // namespace

LinkToComputer::LinkToComputer(const std::string& computer) {
    if (!IsComputerName(computer)) throw LinkFailure::NotReached;
    Start(computer);
    AwaitGreeting();
}

LinkToComputer::~LinkToComputer() {
    End();
}

// In a session of its own: Ctrl-C is for the program, which lets sheets that are on their way arrive.
void LinkToComputer::Start(const std::string& computer) {
    int ends[2];
    if (socketpair(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0, ends) != 0) throw LinkFailure::NotReached;
    link_ = Descriptor(ends[0]);
    // Closed here when the function ends, so that ssh alone has this end and its death is seen as
    // the end of the link.
    const Descriptor farEnd(ends[1]);
    // A file in memory takes any amount without a reader, where a full pipe would bring ssh to a
    // halt.
    words_ = Descriptor(memfd_create("ssh", MFD_CLOEXEC));

    posix_spawn_file_actions_t files;
    posix_spawn_file_actions_init(&files);
    // The copies made by dup2 stay open in the new program, while the originals close by
    // themselves.
    posix_spawn_file_actions_adddup2(&files, farEnd, STDIN_FILENO);
    posix_spawn_file_actions_adddup2(&files, farEnd, STDOUT_FILENO);
    posix_spawn_file_actions_adddup2(&files, words_, STDERR_FILENO);
    posix_spawnattr_t attributes;
    posix_spawnattr_init(&attributes);
    posix_spawnattr_setflags(&attributes, POSIX_SPAWN_SETSID);
    std::vector<std::string> words = CommandFor(computer);
    std::vector<char*> arguments;
    // These point into the words, which must not change or go before the process is started.
    for (std::string& word : words) arguments.push_back(word.data());
    arguments.push_back(nullptr);
    pid_t process = -1;
    const int error = posix_spawnp(&process, arguments[0], &files, &attributes, arguments.data(), environ);
    posix_spawnattr_destroy(&attributes);
    posix_spawn_file_actions_destroy(&files);
    if (error != 0) throw LinkFailure::NotAllowed;
    process_ = process;
}

// The other side's shell may have something to say before.
void LinkToComputer::AwaitGreeting() {
    constexpr int patience = 30'000;  // milliseconds
    constexpr std::size_t mostWords = 10'000;
    std::string line;
    std::size_t words = 0;
    for (const Deadline limit(patience); words < mostWords; ++words) {
        char letter = 0;
        // Read letter by letter, so that nothing behind the greeting is swallowed that belongs to
        // the first answer. The 30 s are for all of it together.
        if (!HasData(link_, static_cast<int>(limit.Left())) || read(link_, &letter, 1) != 1) throw WhyNot();
        line += letter;
        if (line == greeting) return;
        if (letter != '\n') continue;
        // The same greeting up to its last word, but another last word: waiting for more is
        // useless.
        if (line.starts_with(greeting.substr(0, greeting.rfind(' ')))) break;
        line.clear();
    }
    // No destructor runs when the constructor throws, so the process has to be ended here.
    End();
    throw LinkFailure::NoProgram;
}

LinkFailure LinkToComputer::WhyNot() {
    constexpr int ofSsh = 255;
    // First the end, then the words: by then ssh has written what it had to say, and its status is
    // known.
    const int status = End();
    std::string words(10'000, '\0');
    words.resize(
        static_cast<std::size_t>(std::max<ssize_t>(pread(words_, words.data(), words.size(), 0), 0)));
    const auto says = [&](const char* text) { return words.find(text) != words.npos; };
    // ssh keeps 255 for its own failures; anything else comes from the other side, such as 127
    // from a shell that doesn't find the program.
    if (WIFEXITED(status) && WEXITSTATUS(status) != ofSsh) return LinkFailure::NoProgram;
    if (says("Permission denied") || says("Host key verification failed") || says("authentication failures"))
        return LinkFailure::NotAllowed;
    return LinkFailure::NotReached;
}

// It ends by itself when nobody speaks to it any more.
int LinkToComputer::End() {
    constexpr int patience = 500, pause = 5;  // milliseconds
    // Closing the link is what tells ssh to end. It gets 500 ms for it and is then killed; either
    // way it is waited for, so no zombie stays.
    link_ = Descriptor();
    // A second call finds -1 and does nothing, as when the destructor follows.
    const pid_t process = std::exchange(process_, -1);
    int status = 0;
    if (process < 0) return status;
    for (const Deadline limit(patience); waitpid(process, &status, WNOHANG) == 0; Sleep(pause)) {
        if (!limit.Passed()) continue;
        kill(process, SIGKILL);
        while (waitpid(process, &status, 0) < 0 && errno == EINTR) {
        }
        break;
    }
    return status;
}

bool LinkToComputer::IsAlive() const {
    return !HasData(link_, 0);  // nobody speaks unasked: it would be the end
}

bool LinkToComputer::Send(std::span<const std::uint8_t> data) const {
    while (!data.empty()) {
        // Without the flag, a link that has ended would kill the whole program with SIGPIPE.
        const ssize_t count = send(link_, data.data(), data.size(), MSG_NOSIGNAL);
        if (count < 0 && errno == EINTR) continue;
        if (count < 0) return false;
        data = data.subspan(static_cast<std::size_t>(count));
    }
    return true;
}

// ssh tells when the line is dead, but not when serve_scanner hangs.
bool LinkToComputer::Receive(std::span<std::uint8_t> data, int patience) const {
    // The long patience is for the first piece only; once an answer is coming, 60 s of silence are
    // its end.
    for (; !data.empty(); patience = oneSilence) {
        if (!HasData(link_, patience)) return false;
        const ssize_t count = read(link_, data.data(), data.size());
        if (count < 0 && errno == EINTR) continue;
        if (count <= 0) return false;
        data = data.subspan(static_cast<std::size_t>(count));
    }
    return true;
}

std::optional<Answer> LinkToComputer::Ask(const Question& question, std::span<const std::uint8_t> sent,
                                          std::span<std::uint8_t> received, const std::stop_token& stop) {
    if (!Send(Pack(question)) || !Send(sent)) return {};
    // Set up only after the question and its data are sent, so that Stop can't land in the middle
    // of them. It runs in the thread that asks for the stop, while this one waits.
    const std::stop_callback onStop(stop, [this] { Tell(Ask::Stop); });
    AnswerBytes bytes;
    if (!Receive(bytes, PatienceFor(question))) return {};
    const auto answer = Unpack(bytes);
    if (!answer || question.SendsData()) return answer;
    const std::size_t length = answer->result.transferred;
    // A length beyond the buffer can't be taken in, and unread bytes would pass for the next
    // answer, so the link counts as broken.
    if (length > received.size() || !Receive(received.first(length), oneSilence)) return {};
    return answer;
}

std::unique_ptr<LinkToComputer> OpenSharedScanner(const std::string& computer, const std::string& name) {
    auto link = std::make_unique<LinkToComputer>(computer);
    const std::span bytes(reinterpret_cast<const std::uint8_t*>(name.data()), name.size());
    const Question question{.ask = Ask::Open, .dataLength = static_cast<std::uint32_t>(name.size())};
    const auto answer = link->Ask(question, bytes, {});
    if (!answer) throw LinkFailure::NotReached;
    if (answer->verdict == Verdict::Taken) throw LinkFailure::Taken;
    if (answer->verdict != Verdict::Good) throw LinkFailure::NotShared;
    return link;
}
