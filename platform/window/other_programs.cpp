/*
 * Lets programs of one user find, describe and call each other's windows through local sockets. On
 * the serving side OfferWindows starts Listen, which gives each connection a thread that reads one
 * request, passes it to Serve and sends one answer. On the asking side AskAbout turns a local
 * handle into a process and its window, and Ask makes the exchange. KnownWindows maps both ways
 * under its own lock and remembers descriptions, which answer for a program that is silent.
 */
#include "platform/window/other_programs.h"

#include <fcntl.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <sys/un.h>
#include <unistd.h>

#include <algorithm>
#include <charconv>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <map>
#include <thread>

#include "platform/system/errors.h"
#include "platform/system/lasting.h"
#include "platform/system/open_file.h"
#include "platform/system/paths.h"
#include "platform/system/text.h"
#include "platform/window/message_queue.h"

namespace {

constexpr int patience = 2000;  // ms for what a program answers at once
constexpr int glance = 100;     // ms until somebody looks whether it was stopped meanwhile

// Travels as raw bytes, so both programs need the same layout and no field may be a pointer. Some
// fields have a second use: Find takes wParam and lParam as flags for a given class name and
// title, and Show carries its command in `message`.
struct Request {
    enum Kind : std::uint32_t { Find, List, Describe, Send, Post, Show } kind = Find;
    HWND window = 0;
    UINT message = 0;
    DWORD timeout = 0;
    std::uint64_t wParam = 0;
    std::int64_t lParam = 0;
};
struct Answer {
    DWORD error = 0;
    DWORD thread = 0;
    std::int64_t result = 0;
};

// What goes over the socket in one piece: a record and the bytes that belong to it.
template <typename Record>
struct Packet {
    Record record;
    std::string bytes{};
};

template <typename Record>
bool SendPacket(int socket, const Packet<Record>& packet) {
    std::string all(reinterpret_cast<const char*>(&packet.record), sizeof(Record));
    all += packet.bytes;
    // One send makes one packet, as SOCK_SEQPACKET keeps the boundaries. MSG_NOSIGNAL makes a
    // closed connection an error here instead of a signal that would end the program.
    return send(socket, all.data(), all.size(), MSG_NOSIGNAL) == static_cast<ssize_t>(all.size());
}

template <typename Record>
std::optional<Packet<Record>> ReceivePacket(int socket) {
    // With MSG_PEEK and MSG_TRUNC the call returns the packet's full length and leaves it in
    // place, so the buffer can be sized exactly. A closed connection gives 0 and a failure -1; the
    // comparison is signed so that -1 counts as too short.
    const ssize_t size = recv(socket, nullptr, 0, MSG_PEEK | MSG_TRUNC);
    if (size < static_cast<ssize_t>(sizeof(Record))) return std::nullopt;
    std::string all(static_cast<std::size_t>(size), '\0');
    if (recv(socket, all.data(), all.size(), 0) != size) return std::nullopt;
    Packet<Record> packet;
    std::memcpy(&packet.record, all.data(), sizeof(Record));
    packet.bytes = all.substr(sizeof(Record));
    return packet;
}

std::string SocketFolder() {
    const std::string folder = RootFolder() + "/shared/windows";
    // The parent has to come first. A folder that exists already makes mkdir fail, which changes
    // nothing.
    mkdir((RootFolder() + "/shared").c_str(), 0700);
    mkdir(folder.c_str(), 0700);
    return folder;
}

// The folder's path may be longer than an address of a socket can be.
struct SocketAddress {
    explicit SocketAddress(const std::string& name)
        : folder(open(SocketFolder().c_str(), O_PATH | O_DIRECTORY | O_CLOEXEC)) {
        address.sun_family = AF_UNIX;
        // The kernel resolves this short path through the open descriptor, however long the real
        // folder's path is.
        const std::string path = "/proc/self/fd/" + std::to_string(folder) + "/" + name;
        // The last byte is never written and stays zero, so the path is terminated.
        path.copy(address.sun_path, sizeof(address.sun_path) - 1);
    }
    const sockaddr* get() const { return reinterpret_cast<const sockaddr*>(&address); }

    // The address names this descriptor by number, so it is valid only while the object lives.
    const Descriptor folder;
    sockaddr_un address{};
};

bool IsSameUser(int socket) {
    ucred peer{};
    socklen_t size = sizeof(peer);
    // The kernel supplies these credentials, not the peer's own words.
    return getsockopt(socket, SOL_SOCKET, SO_PEERCRED, &peer, &size) == 0 && peer.uid == geteuid();
}

void LimitPatience(int socket, int milliseconds) {
    // timeval takes seconds and microseconds: 100 ms become {0, 100000} and 2000 ms {2, 0}. A call
    // that runs out of time then fails with EAGAIN, which Ask waits for.
    const timeval limit{milliseconds / 1000, milliseconds % 1000 * 1000};
    for (const int direction : {SO_RCVTIMEO, SO_SNDTIMEO})
        setsockopt(socket, SOL_SOCKET, direction, &limit, sizeof(limit));
}

// Its user or a debugger has stopped it: it keeps its windows, and reads later what it was sent.
bool IsHalted(pid_t process) {
    std::ifstream file("/proc/" + std::to_string(process) + "/stat");
    std::string status;
    std::getline(file, status);
    // The name stands in parentheses and may itself contain ") ", so the last occurrence counts.
    // The letter behind it is T for stopped and t for traced. The file of a process that has gone
    // can't be read, which gives false.
    const std::size_t state = status.rfind(") ");  // behind the program's name
    return state != std::string::npos && (status[state + 2] == 'T' || status[state + 2] == 't');
}

// --- This program's windows, asked for by others ---

bool IsForOthers(UINT message) {
    constexpr UINT plain[] = {WM_NULL, WM_CLOSE, WM_CANCELMODE, WM_COMMAND, WM_SYSCOMMAND, WM_COPYDATA};
    return std::ranges::find(plain, message) != std::end(plain);
}

Packet<Answer> ListWindows() {
    Packet<Answer> answer;
    // The lock keeps the list of children from changing while the handles are copied.
    const std::lock_guard guard(WindowLock());
    for (const auto& window : Desktop()->children)
        answer.bytes.append(reinterpret_cast<const char*>(&window->handle), sizeof(HWND));
    return answer;
}

Packet<Answer> Describe(const Window& window) {
    const std::lock_guard guard(WindowLock());
    // The zero byte separates class name and text; DescribeElsewhere splits at the first one.
    return {{.thread = window.queue->thread()}, window.windowClass->name + '\0' + window.text};
}

Packet<Answer> Deliver(const Packet<Request>& request) {
    const Request& call = request.record;
    // The sender's address means nothing here, so the structure is built anew around the received
    // bytes. For WM_COPYDATA the request's wParam carries dwData, and the window itself gets 0 as
    // wParam.
    const COPYDATASTRUCT data{static_cast<UINT_PTR>(call.wParam), static_cast<DWORD>(request.bytes.size()),
                              const_cast<char*>(request.bytes.data())};
    const bool brings = call.message == WM_COPYDATA;
    DWORD_PTR result = 0;
    if (!SendMessageTimeout(call.window, call.message, brings ? 0 : call.wParam,
                            brings ? reinterpret_cast<LPARAM>(&data) : static_cast<LPARAM>(call.lParam),
                            SMTO_NORMAL, call.timeout, &result))
        return {{.error = ERROR_TIMEOUT}};
    return {{.result = static_cast<std::int64_t>(result)}};
}

Packet<Answer> Serve(const Packet<Request>& request) {
    const Request& call = request.record;
    if (call.kind == Request::Find) {
        // The bytes are the class name, a zero byte and the title. For "Edit", zero, "Notes" the
        // title starts at 5 of 10 bytes. Without a separator, "Edit" alone would put it at 5 of 4,
        // which the next line rejects; an empty title at 5 of 5 still passes.
        const char* const title = request.bytes.c_str() + std::strlen(request.bytes.c_str()) + 1;
        const bool whole = title <= request.bytes.data() + request.bytes.size();
        // The flags tell a missing name, which matches any window, from an empty one.
        return {{.result = whole ? FindWindowEx(0, 0, call.wParam ? request.bytes.c_str() : nullptr,
                                                call.lParam ? title : nullptr)
                                 : 0}};
    }
    if (call.kind == Request::List) return ListWindows();

    const auto window = FindHandle<Window>(call.window);
    // Describe and Show both go through the queue, so a window without one is refused as if it
    // didn't exist.
    if (!window || !window->queue) return {{.error = ERROR_INVALID_WINDOW_HANDLE}};
    if (call.kind == Request::Describe) return Describe(*window);
    if (call.kind == Request::Show) {
        // The caller isn't held up by the window's thread. The lambda copies the whole request
        // record, so it may run after this function has returned.
        window->queue->callWithoutWaiting(
            [=] { return ShowWindow(call.window, static_cast<int>(call.message)); });
        return {};
    }
    if (!IsForOthers(call.message)) return {{.error = ERROR_ACCESS_DENIED}};
    if (call.kind == Request::Send) return Deliver(request);
    // WM_COPYDATA can only be sent: its data lives in the request, which is gone by the time a
    // posted message is read.
    const bool posted = call.message != WM_COPYDATA &&
                        PostMessage(call.window, call.message, call.wParam, static_cast<LPARAM>(call.lParam));
    return {{.error = posted ? 0 : ERROR_ACCESS_DENIED}};
}

void Listen(int socket) {
    for (;;) {
        const int caller = accept4(socket, nullptr, nullptr, SOCK_CLOEXEC);
        if (caller < 0) {
            Sleep(10);  // no descriptor is free
            continue;
        }
        // A thread for each, since a window may take its time.
        std::thread([caller] {
            // Owns the descriptor from here on, so each way out of the thread closes the
            // connection.
            const Descriptor connection(caller);
            // Limits reading the request and writing the answer, but not the time the window takes
            // between them.
            LimitPatience(connection, patience);
            if (!IsSameUser(connection)) return;
            if (const auto request = ReceivePacket<Request>(connection))
                SendPacket(connection, Serve(*request));
        }).detach();
    }
}

// --- Windows of others, asked for by this program ---

struct OtherWindow : HandleObject {
    OtherWindow(pid_t process, HWND window) : process(process), window(window) {}
    const pid_t process;
    const HWND window;                    // as that program knows it
    std::optional<WindowElsewhere> seen;  // as it was described last; under the lock
};

// One handle for each pair of process and window, so finding the same window again gives the same
// handle.
struct OtherWindows {
    std::mutex lock;
    std::map<std::pair<pid_t, HWND>, HWND> handles;
};

OtherWindows& KnownWindows() {
    static Lasting<OtherWindows> windows;
    return *windows;
}

HWND HandleOf(pid_t process, HWND window) {
    const std::lock_guard guard(KnownWindows().lock);
    // A new pair is inserted with 0 and filled at once, all under the lock, so two threads can't
    // make two handles for one window.
    HWND& handle = KnownWindows().handles[{process, window}];
    if (!handle) handle = AddHandle(std::make_shared<OtherWindow>(process, window));
    return handle;
}

void Forget(HWND handle) {
    const std::lock_guard guard(KnownWindows().lock);
    // Only the handle is known here, not the key, hence the search through all entries.
    std::erase_if(KnownWindows().handles, [&](const auto& known) { return known.second == handle; });
    RemoveHandle(handle);
}

// No value when the program has gone; ERROR_TIMEOUT when it's there and doesn't answer.
std::optional<Packet<Answer>> Ask(pid_t process, const Packet<Request>& request) {
    const Request::Kind kind = request.record.kind;
    // Post and Show need no result, so they count as done once the packet lies in the other
    // program's socket.
    const bool leavesWord = kind == Request::Post || kind == Request::Show;
    // Send isn't checked: it runs on a thread of its own, and SendElsewhere limits how long its
    // caller waits.
    const bool halted = kind != Request::Send && IsHalted(process);
    if (halted && !leavesWord) return Packet<Answer>{{.error = ERROR_TIMEOUT}};
    const SocketAddress address(std::to_string(process));
    const Descriptor connection(socket(AF_UNIX, SOCK_SEQPACKET | SOCK_CLOEXEC, 0));
    if (connect(connection, address.get(), sizeof(address.address)) != 0) {
        // The socket's file is there but nobody listens, so its program ended without removing it.
        // Deleting it keeps later searches from trying it again.
        if (errno == ECONNREFUSED)
            unlinkat(address.folder, std::to_string(process).c_str(), 0);  // it has gone
        return std::nullopt;
    }
    // Makes each receive return after 100 ms, so the loop below can look at the program's state. A
    // Send waits without such a limit.
    if (kind != Request::Send) LimitPatience(connection, glance);
    if (!IsSameUser(connection) || !SendPacket(connection, request)) return std::nullopt;
    if (halted) return Packet<Answer>{};
    for (int waited = glance;; waited += glance) {
        // A closed connection makes recv return 0 without touching errno. An EAGAIN left from an
        // earlier round would then look like a time-out, and the loop would go on waiting for a
        // program that has gone.
        errno = 0;
        auto answer = ReceivePacket<Answer>(connection);
        if (answer || errno != EAGAIN) return answer;
        // At most 20 rounds of 100 ms. A program stopped in the meantime ends the wait early.
        if (waited >= patience || IsHalted(process))
            return Packet<Answer>{{.error = leavesWord ? 0 : DWORD{ERROR_TIMEOUT}}};
    }
}

std::optional<Packet<Answer>> AskAbout(HWND handle, Packet<Request> request) {
    const auto other = FindHandle<OtherWindow>(handle);
    if (!other) return Fail(ERROR_INVALID_WINDOW_HANDLE), std::nullopt;
    // The other program knows the window only by its own handle.
    request.record.window = other->window;
    auto answer = Ask(other->process, request);
    // A program that can't be reached counts as a window that no longer exists.
    const DWORD error = answer ? answer->record.error : ERROR_INVALID_WINDOW_HANDLE;
    if (error == 0) return answer;
    // A time-out keeps the handle, since the window may answer later.
    if (error == ERROR_INVALID_WINDOW_HANDLE) Forget(handle);
    return Fail(error), std::nullopt;
}

// What is known of the windows of a program that doesn't answer.
std::vector<HWND> WindowsSeen(pid_t process, const char* className, const char* title) {
    std::vector<HWND> found;
    const std::lock_guard guard(KnownWindows().lock);
    for (const auto& [key, handle] : KnownWindows().handles) {
        const auto other = key.first == process ? FindHandle<OtherWindow>(handle) : nullptr;
        // A null name or title matches everything, but a window that was never described is left
        // out.
        if (other && other->seen && (!className || EqualNoCase(other->seen->className, className)) &&
            (!title || EqualNoCase(other->seen->text, title)))
            found.push_back(handle);
    }
    return found;
}

std::vector<pid_t> OtherPrograms() {
    std::vector<pid_t> programs;
    std::error_code error;
    for (const auto& entry : std::filesystem::directory_iterator(SocketFolder(), error)) {
        const std::string name = entry.path().filename();
        pid_t process = 0;
        // A name that doesn't begin with a digit leaves 0, which skips the sockets that aren't
        // ready yet, as their names begin with a dot.
        std::from_chars(name.data(), name.data() + name.size(), process);
        if (process && process != getpid()) programs.push_back(process);
    }
    // A folder is read in no fixed order; sorting makes repeated searches ask the programs in the
    // same order.
    std::ranges::sort(programs);
    return programs;
}

}  // namespace

static bool Offer() try {
    // Static, so that the exit handler can use it without a capture. It keeps the number of the
    // process that made the offer.
    static const std::string name = std::to_string(getpid());
    const std::string unready = "." + name;  // nobody may take it for a dead one before it listens
    const SocketAddress address(unready);
    const int listener = socket(AF_UNIX, SOCK_SEQPACKET | SOCK_CLOEXEC, 0);
    // An earlier process with the same number may have left this file, and bind fails on a path
    // that exists.
    unlinkat(address.folder, unready.c_str(), 0);
    // The public name appears only after listen has succeeded. renameat also replaces an old
    // socket of that name in one step.
    if (bind(listener, address.get(), sizeof(address.address)) != 0 || listen(listener, SOMAXCONN) != 0 ||
        renameat(address.folder, unready.c_str(), address.folder, name.c_str()) != 0) {
        close(listener);
        return false;
    }
    std::thread(Listen, listener).detach();
    std::atexit([] {
        // A forked child inherits the exit handler and must not remove its parent's socket.
        const bool isForked = name != std::to_string(getpid());
        if (!isForked) unlink((SocketFolder() + "/" + name).c_str());
    });
    return true;
} catch (const std::exception&) {
    return false;  // no thread is left for others, but the program has its windows
}

void OfferWindows() {
    // Runs once, even when several threads call at the same time; a failed offer isn't tried
    // again.
    static const bool offered = Offer();
    static_cast<void>(offered);
}

HWND FindElsewhere(const char* className, const char* title) {
    const Packet<Request> request{
        {.kind = Request::Find, .wParam = className != nullptr, .lParam = title != nullptr},
        std::string(className ? className : "") + '\0' + (title ? title : "")};
    for (const pid_t process : OtherPrograms()) {
        const auto answer = Ask(process, request);
        if (!answer) continue;
        if (answer->record.error) {
            // The program is there but silent, so a window described earlier may still match.
            const auto seen = WindowsSeen(process, className, title);
            if (!seen.empty()) return seen.front();
        } else if (answer->record.result) {
            const HWND found = HandleOf(process, static_cast<HWND>(answer->record.result));
            // Describes the window now, or again when its remembered name or title no longer fits,
            // so that it can still be found once its program stops answering.
            if (WindowsSeen(process, className, title).empty()) DescribeElsewhere(found);
            return found;
        }
    }
    return 0;
}

std::vector<HWND> WindowsElsewhere() {
    std::vector<HWND> windows;
    for (const pid_t process : OtherPrograms()) {
        const auto answer = Ask(process, {{.kind = Request::List}});
        if (!answer) continue;
        if (answer->record.error)
            std::ranges::copy(WindowsSeen(process, nullptr, nullptr), std::back_inserter(windows));
        // An answer with an error brings no bytes, so the loop adds nothing to the windows copied
        // above. An incomplete handle at the end is ignored.
        for (std::size_t at = 0; at + sizeof(HWND) <= answer->bytes.size(); at += sizeof(HWND)) {
            HWND window = 0;
            std::memcpy(&window, answer->bytes.data() + at, sizeof(HWND));
            windows.push_back(HandleOf(process, window));
        }
    }
    return windows;
}

std::optional<WindowElsewhere> DescribeElsewhere(HWND window) {
    const auto other = FindHandle<OtherWindow>(window);
    if (!other) return std::nullopt;
    const auto answer = AskAbout(window, {{.kind = Request::Describe}});
    // The error has to be read before another call can change it. Only a time-out falls back on
    // what was seen.
    const bool silent = !answer && GetLastError() == ERROR_TIMEOUT;
    if (!answer && !silent) return std::nullopt;
    const std::lock_guard guard(KnownWindows().lock);
    const DWORD process = static_cast<DWORD>(other->process);
    // For a window that was never described just the process is known, so the rest stays empty.
    if (silent) return other->seen.value_or(WindowElsewhere{process, 0, "", ""});
    const std::size_t end = answer->bytes.find('\0');
    // Without a zero byte the whole answer is the class name and the text is empty.
    other->seen = {process, answer->record.thread, answer->bytes.substr(0, end),
                   end == std::string::npos ? "" : answer->bytes.substr(end + 1)};
    return other->seen;
}

std::optional<LRESULT> SendElsewhere(HWND window, UINT message, WPARAM wParam, LPARAM lParam, DWORD timeout) {
    Packet<Request> request{
        {.kind = Request::Send, .message = message, .timeout = timeout, .wParam = wParam, .lParam = lParam}};
    if (message == WM_COPYDATA) {
        // lParam points into this program's memory, so the data itself is copied into the packet,
        // before any thread starts.
        const auto& data = *reinterpret_cast<const COPYDATASTRUCT*>(lParam);
        request.record.wParam = data.dwData;
        request.bytes.assign(static_cast<const char*>(data.lpData), data.cbData);
    }
    if (!FindHandle<OtherWindow>(window)) return Fail(ERROR_INVALID_WINDOW_HANDLE), std::nullopt;

    // Shared by the caller and the thread, so when the caller gives up first, the thread can still
    // write its answer.
    struct Exchange {
        std::optional<Packet<Answer>> answer;
        DWORD error = 0;
        Event done{Event::Manual};
    };
    const auto exchange = std::make_shared<Exchange>();
    // Ask blocks, while the calling thread has to go on serving messages; two programs that send
    // to each other would otherwise wait for one another.
    std::thread([=] {
        exchange->answer = AskAbout(window, request);
        // The last error belongs to a thread, so it is carried over to the caller by hand. `done`
        // is set last, because the caller reads the other fields as soon as it sees it.
        exchange->error = GetLastError();
        exchange->done.Set();
    }).detach();
    if (!MessageQueue::Current().waitServing(exchange->done, timeout))
        return Fail(ERROR_TIMEOUT), std::nullopt;
    if (!exchange->answer) return Fail(exchange->error), std::nullopt;
    return static_cast<LRESULT>(exchange->answer->record.result);
}

bool PostElsewhere(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    // Succeeds as well when the message merely waits in the socket of a program that is stopped or
    // busy.
    return AskAbout(window, {{.kind = Request::Post, .message = message, .wParam = wParam, .lParam = lParam}})
        .has_value();
}

bool ShowElsewhere(HWND window, int command) {
    return AskAbout(window, {{.kind = Request::Show, .message = static_cast<UINT>(command)}}).has_value();
}
