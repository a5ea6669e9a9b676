#include "platform/window/testing.h"

#include <cstdio>
#include <deque>
#include <mutex>

#include "platform/drawing/gdi.h"
#include "platform/drawing/rectangles.h"
#include "platform/window/display.h"
#include "platform/window/keyboard.h"
#include "platform/window/message_queue.h"
#include "platform/window/screen.h"
#include "platform/window/script.h"

struct ModalScript::State {
    std::vector<std::pair<std::string, int>> answers;
    std::function<int(const ShownMessage&)> choose;
    std::deque<std::function<void(HWND)>> dialogs;
    std::function<void(HWND)> everyDialog;
    std::deque<UINT> menuItems;
    std::deque<ChosenFile> files;
    std::deque<COLORREF> colors;
    std::vector<ShownMessage> messages;
    std::vector<HelpCall> helpCalls;
};

namespace {

std::mutex scriptLock;
std::vector<std::shared_ptr<ModalScript::State>> scripts;  // the innermost last

// Under the lock.
std::function<void(HWND)> NextDialogAction() {
    for (auto script = scripts.rbegin(); script != scripts.rend(); ++script) {
        auto& actions = (*script)->dialogs;
        if (!actions.empty()) {
            const auto action = std::move(actions.front());
            actions.pop_front();
            return action;
        }
        if ((*script)->everyDialog) return (*script)->everyDialog;
    }
    return {};
}

template <typename Answer>
std::optional<Answer> NextAnswer(std::deque<Answer> ModalScript::State::*answers, const Answer& cancelled) {
    const std::lock_guard guard(scriptLock);
    if (scripts.empty()) return std::nullopt;
    for (auto script = scripts.rbegin(); script != scripts.rend(); ++script) {
        auto& left = (*script).get()->*answers;
        if (left.empty()) continue;
        const Answer next = left.front();
        left.pop_front();
        return next;
    }
    return cancelled;
}

int AnswerByRule(const ShownMessage& message) {
    for (auto script = scripts.rbegin(); script != scripts.rend(); ++script)
        for (const auto& [part, button] : (*script)->answers)
            if (message.text.find(part) != std::string::npos) return button;
    return 0;
}

}  // namespace

// --- Scripts ---

ModalScript::ModalScript() : state_(std::make_shared<State>()) {
    const std::lock_guard guard(scriptLock);
    scripts.push_back(state_);
}

ModalScript::~ModalScript() {
    const std::lock_guard guard(scriptLock);
    std::erase(scripts, state_);
}

void ModalScript::answer(const std::string& part, int button) {
    const std::lock_guard guard(scriptLock);
    state_->answers.emplace_back(part, button);
}

void ModalScript::onMessage(std::function<int(const ShownMessage&)> choose) {
    const std::lock_guard guard(scriptLock);
    state_->choose = std::move(choose);
}

void ModalScript::onDialog(std::function<void(HWND)> act) {
    const std::lock_guard guard(scriptLock);
    state_->dialogs.push_back(std::move(act));
}

void ModalScript::onEveryDialog(std::function<void(HWND)> act) {
    const std::lock_guard guard(scriptLock);
    state_->everyDialog = std::move(act);
}

void ModalScript::chooseMenuItem(UINT id) {
    const std::lock_guard guard(scriptLock);
    state_->menuItems.push_back(id);
}

void ModalScript::chooseFile(const std::string& path, DWORD filter) {
    const std::lock_guard guard(scriptLock);
    state_->files.push_back({path, filter});
}

void ModalScript::chooseColor(COLORREF color) {
    const std::lock_guard guard(scriptLock);
    state_->colors.push_back(color);
}

std::vector<ShownMessage> ModalScript::messages() const {
    const std::lock_guard guard(scriptLock);
    return state_->messages;
}

std::vector<HelpCall> ModalScript::helpCalls() const {
    const std::lock_guard guard(scriptLock);
    return state_->helpCalls;
}

bool IsScripted() {
    const std::lock_guard guard(scriptLock);
    return !scripts.empty();
}

std::optional<int> ScriptedAnswer(const ShownMessage& message) {
    std::function<int(const ShownMessage&)> choose;
    {
        const std::lock_guard guard(scriptLock);
        if (scripts.empty()) return std::nullopt;
        for (const auto& script : scripts)
            if (script->choose) choose = script->choose;
    }
    int button = choose ? choose(message) : 0;
    const std::lock_guard guard(scriptLock);
    if (!button) button = AnswerByRule(message);
    if (!button) button = message.answer;
    for (const auto& script : scripts) {
        script->messages.push_back(message);
        script->messages.back().answer = button;
    }
    return button;
}

std::optional<UINT> ScriptedMenuChoice() {
    return NextAnswer(&ModalScript::State::menuItems, 0U);
}

std::optional<ChosenFile> ScriptedFile() {
    return NextAnswer(&ModalScript::State::files, ChosenFile());
}

std::optional<COLORREF> ScriptedColor() {
    return NextAnswer(&ModalScript::State::colors, CLR_INVALID);
}

void KeepHelpCall(const HelpCall& call) {
    const std::lock_guard guard(scriptLock);
    for (const auto& script : scripts) script->helpCalls.push_back(call);
}

// What a dialog says in whole sentences; its other texts name controls.
static std::string SentencesIn(HWND dialog) {
    std::string sentences;
    for (HWND child = GetWindow(dialog, GW_CHILD); child; child = GetWindow(child, GW_HWNDNEXT))
        if (const std::string text = WindowText(child); text.ends_with('.') && !text.ends_with("..."))
            sentences += IsWindowVisible(child) ? text + "\n" : "";
    return sentences;
}

// A dialog with a timer may end by itself: it is given some time.
bool ScriptedTurn::cancelUnanswerable() {
    if (acted_ || Display::Get()) return false;
    if (MessageQueue::Current().untilNextTimer() != INFINITE && !longest_.Passed()) return false;
    acted_ = true;
    if (!NobodyThere::Holds())  // else the caller tells what came of it
        std::fprintf(stderr, "%sNobody can answer the dialog \"%s\" without a display; it is cancelled.\n",
                     SentencesIn(dialog_).c_str(), WindowText(dialog_).c_str());
    PostMessage(dialog_, WM_COMMAND, IDCANCEL, 0);
    return true;
}

bool ScriptedTurn::act() {
    if (NobodyThere::Holds() || !IsScripted()) return cancelUnanswerable();
    if (acted_) {
        if (!longest_.Passed()) return false;
        std::fprintf(stderr, "The script left the dialog \"%s\" open; it is ended.\n",
                     WindowText(dialog_).c_str());
        EndDialog(dialog_, -1);
        return true;
    }
    acted_ = true;
    std::function<void(HWND)> action;
    {
        const std::lock_guard guard(scriptLock);
        action = NextDialogAction();
    }
    if (action)
        action(dialog_);
    else
        PostMessage(dialog_, WM_COMMAND, IDCANCEL, 0);
    return true;
}

DWORD ScriptedTurn::patience() const {
    const bool isWatched = IsScripted() || (!acted_ && !Display::Get());
    return isWatched ? longest_.Left() : INFINITE;
}

// --- Hands ---

namespace {

HWND DialogAround(HWND window) {
    const HWND top = GetAncestor(window, GA_ROOT);
    char name[32];
    GetClassName(top, name, sizeof name);
    return std::string_view(name) == DIALOG_CLASS ? top : 0;
}

// Until the window's thread has fetched what was posted before.
void WaitForWindow(HWND handle) {
    const auto window = FindHandle<Window>(handle);
    if (!window || !window->queue) return;
    if (window->queue.get() == &MessageQueue::Current()) return RunWaitingMessages();
    while (IsWindow(handle) && !window->queue->isIdle()) Sleep(1);
    SendMessage(handle, WM_NULL, 0, 0);  // answered after the last of them
}

void PostClick(HWND window, POINT point) {
    PostMessage(window, WM_LBUTTONDOWN, MK_LBUTTON, Packed(point));
    PostMessage(window, WM_LBUTTONUP, 0, Packed(point));
    WaitForWindow(window);
}

}  // namespace

void RunWaitingMessages() {
    MSG message;
    while (PeekMessage(&message, 0, 0, 0, PM_REMOVE)) {
        if (message.message == WM_QUIT) return PostQuitMessage(static_cast<int>(message.wParam));
        const HWND dialog = message.hwnd ? DialogAround(message.hwnd) : 0;
        if (dialog && IsDialogMessage(dialog, &message)) continue;
        TranslateMessage(&message);
        DispatchMessage(&message);
    }
}

void ClickControl(HWND control) {
    RECT client;
    if (!IsWindowVisible(control) || !IsWindowEnabled(control) || !GetClientRect(control, &client)) return;
    PostClick(control, {Width(client) / 2, Height(client) / 2});
}

void ClickAt(HWND window, int x, int y) {
    PostClick(window, {x, y});
}

void PressKey(HWND window, int key) {
    const LPARAM alt = GetKeyState(VK_MENU) < 0 ? altHeld : 0;
    PostMessage(window, alt ? WM_SYSKEYDOWN : WM_KEYDOWN, static_cast<WPARAM>(key), 1 | alt);
    PostMessage(window, alt ? WM_SYSKEYUP : WM_KEYUP, static_cast<WPARAM>(key), 1 | alt | LPARAM{3} << 30);
    WaitForWindow(window);
}

void TypeText(HWND control, const char* text) {
    const auto window = FindHandle<Window>(control);
    if (!window || !window->queue) return;
    window->queue->call([=]() -> LRESULT { return SetFocus(control); });
    for (const char32_t character : Characters(text)) PostMessage(control, WM_CHAR, character, 1);
    WaitForWindow(control);
}

HoldKey::HoldKey(int key) : key_(key) {
    SetKeyDown(key_, true);
}

HoldKey::~HoldKey() {
    SetKeyDown(key_, false);
}
