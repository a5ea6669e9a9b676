#include "platform/window/keyboard.h"

#include <array>
#include <atomic>

#include "platform/system/text.h"
#include "platform/window/input.h"
#include "platform/window/message_queue.h"

namespace {

struct Key {
    std::atomic<bool> down = false;
    std::atomic<bool> toggled = false;
    std::atomic<bool> pressed = false;  // since GetAsyncKeyState looked last
};

std::array<Key, 256> keys;

constexpr std::int16_t downBit = -0x8000;

thread_local std::optional<HeldKeys> heldThen;

bool IsDown(int number) {
    const auto key = static_cast<std::size_t>(number & 0xFF);
    return heldThen ? heldThen->test(key) : keys[key].down.load();
}

// For keys that no display translates: control characters, and a plain keyboard's letters and digits.
WPARAM CharacterOf(int key, bool textComes) {
    switch (key) {
        case VK_RETURN:
        case VK_BACK:
        case VK_TAB:
        case VK_ESCAPE: return static_cast<WPARAM>(key);
    }
    const bool letter = key >= 'A' && key <= 'Z';
    if (letter && IsDown(VK_CONTROL)) return static_cast<WPARAM>(key - 'A' + 1);
    if (textComes) return 0;
    if (letter) return static_cast<WPARAM>(IsDown(VK_SHIFT) ? key : key - 'A' + 'a');
    if (key >= VK_NUMPAD0 && key < VK_NUMPAD0 + 10) return static_cast<WPARAM>(key - VK_NUMPAD0 + '0');
    return key == VK_SPACE || (key >= '0' && key <= '9') ? static_cast<WPARAM>(key) : 0;
}

}  // namespace

void SetKeyDown(int number, bool down) {
    Key& key = keys[static_cast<std::size_t>(number & 0xFF)];
    if (key.down.exchange(down) || !down) return;
    key.pressed = true;
    key.toggled = !key.toggled;
}

HeldKeys KeysHeldNow() {
    HeldKeys held;
    for (std::size_t key = 0; key < keys.size(); ++key) held[key] = keys[key].down;
    return held;
}

void SeeKeysAsOf(const std::optional<HeldKeys>& moment) {
    heldThen = moment;
}

std::u32string Characters(std::string_view text) {
    std::u32string characters;
    for (const char16_t unit : Widen(text)) {
        if (unit >= 0xDC00 && unit < 0xE000 && !characters.empty())  // the second half of a pair
            characters.back() = 0x10000 + ((characters.back() & 0x3FF) << 10) + (unit & 0x3FF);
        else
            characters.push_back(unit);
    }
    return characters;
}

std::int16_t GetKeyState(int number) {
    const Key& key = keys[static_cast<std::size_t>(number & 0xFF)];
    return static_cast<std::int16_t>((IsDown(number) ? downBit : 0) | (key.toggled ? 1 : 0));
}

std::int16_t GetAsyncKeyState(int number) {
    Key& key = keys[static_cast<std::size_t>(number & 0xFF)];
    return static_cast<std::int16_t>((key.down ? downBit : 0) | (key.pressed.exchange(false) ? 1 : 0));
}

BOOL TranslateMessage(const MSG* message) {
    if (message->message != WM_KEYDOWN && message->message != WM_SYSKEYDOWN) return FALSE;
    const bool system = message->message == WM_SYSKEYDOWN;
    const WPARAM character =
        CharacterOf(static_cast<int>(message->wParam), !system && message->lParam & textFollows);
    if (!character) return FALSE;
    PostMessage(message->hwnd, system ? WM_SYSCHAR : WM_CHAR, character, message->lParam & ~textFollows);
    return TRUE;
}
