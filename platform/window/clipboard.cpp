/*
 * Keeps one clipboard for the process: a table of memory blocks by format, a mutex around it, and
 * the id of the thread that has it open. A thread must open it before it can empty, fill, read or
 * close it. Text is also exchanged with the display: it is handed over when set, and text from
 * elsewhere is fetched on opening. Blocks in the table belong to it and are freed when they are
 * replaced or cleared.
 */
#include "platform/window/clipboard.h"

#include <cstring>
#include <map>
#include <mutex>

#include "platform/system/errors.h"
#include "platform/system/lasting.h"
#include "platform/system/memory.h"
#include "platform/system/threads.h"
#include "platform/window/display.h"

namespace {

constexpr DWORD ERROR_CLIPBOARD_NOT_OPEN = 1418;

struct Clipboard {
    // Held only during a single call. Between calls, openedBy is what keeps other threads out.
    std::mutex lock;
    DWORD openedBy = 0;  // a thread
    std::map<UINT, HGLOBAL> blocks;
};

Clipboard& TheClipboard() {
    static Lasting<Clipboard> clipboard;
    return *clipboard;
}

// The caller holds the lock. On failure the last error is already set, so callers just return.
bool IsOpenHere(const Clipboard& clipboard) {
    if (clipboard.openedBy == GetCurrentThreadId()) return true;
    SetLastError(ERROR_CLIPBOARD_NOT_OPEN);
    return false;
}

// Stops at the first zero or at the end of the block, so text without a terminator isn't read past
// its memory. A block that can't be locked gives an empty string.
std::string TextOf(HGLOBAL block) {
    const auto text = static_cast<const char*>(GlobalLock(block));
    std::string copy(text ? text : "", text ? strnlen(text, GlobalSize(block)) : 0);
    GlobalUnlock(block);
    return copy;
}

HGLOBAL BlockOf(const std::string& text) {
    // One byte more for the closing zero: "abc" takes 4 bytes.
    const HGLOBAL block = GlobalAlloc(GMEM_MOVEABLE, text.size() + 1);
    if (void* memory = GlobalLock(block)) std::memcpy(memory, text.c_str(), text.size() + 1);
    GlobalUnlock(block);
    return block;
}

void Clear(Clipboard& clipboard) {
    for (const auto& [format, block] : clipboard.blocks) GlobalFree(block);
    clipboard.blocks.clear();
}

// Another program may have copied something since.
void TakeFromDisplay(Clipboard& clipboard) {
    Display* display = Display::Get();
    if (!display) return;
    const std::string text = display->clipboard();
    const auto own = clipboard.blocks.find(CF_TEXT);
    // Text equal to the block here is no news. Replacing it would needlessly drop the other
    // formats that were set along with it.
    if (text.empty() || (own != clipboard.blocks.end() && TextOf(own->second) == text)) return;
    // New text from outside ends the earlier copy as a whole, so its blocks in other formats go
    // too.
    Clear(clipboard);
    clipboard.blocks[CF_TEXT] = BlockOf(text);
}

}  // namespace

BOOL OpenClipboard(HWND) {
    Clipboard& clipboard = TheClipboard();
    const std::lock_guard guard(clipboard.lock);
    const DWORD thread = GetCurrentThreadId();
    // The thread that has it open may open it again. Openings aren't counted: one CloseClipboard
    // ends them all.
    if (clipboard.openedBy && clipboard.openedBy != thread) {
        SetLastError(ERROR_ACCESS_DENIED);
        return FALSE;
    }
    clipboard.openedBy = thread;
    TakeFromDisplay(clipboard);
    return TRUE;
}

BOOL CloseClipboard() {
    Clipboard& clipboard = TheClipboard();
    const std::lock_guard guard(clipboard.lock);
    if (!IsOpenHere(clipboard)) return FALSE;
    clipboard.openedBy = 0;
    return TRUE;
}

BOOL EmptyClipboard() {
    Clipboard& clipboard = TheClipboard();
    const std::lock_guard guard(clipboard.lock);
    if (!IsOpenHere(clipboard)) return FALSE;
    Clear(clipboard);
    if (Display* display = Display::Get()) display->setClipboard("");
    return TRUE;
}

HANDLE SetClipboardData(UINT format, HGLOBAL block) {
    Clipboard& clipboard = TheClipboard();
    const std::lock_guard guard(clipboard.lock);
    if (!IsOpenHere(clipboard)) return 0;
    HGLOBAL& place = clipboard.blocks[format];
    // The same block set twice stays in the table and so must not be freed.
    if (place && place != block) GlobalFree(place);
    place = block;
    if (Display* display = format == CF_TEXT ? Display::Get() : nullptr) display->setClipboard(TextOf(block));
    return block;
}

HANDLE GetClipboardData(UINT format) {
    Clipboard& clipboard = TheClipboard();
    const std::lock_guard guard(clipboard.lock);
    if (!IsOpenHere(clipboard)) return 0;
    const auto found = clipboard.blocks.find(format);
    // The block still belongs to the table. Callers must not free it, and the handle ends when the
    // block is replaced or cleared.
    return found == clipboard.blocks.end() ? 0 : found->second;
}

BOOL IsClipboardFormatAvailable(UINT format) {
    Clipboard& clipboard = TheClipboard();
    const std::lock_guard guard(clipboard.lock);
    // Not refreshed while a thread has it open, since that could free blocks which the thread got
    // from GetClipboardData.
    if (format == CF_TEXT && !clipboard.openedBy) TakeFromDisplay(clipboard);
    return clipboard.blocks.contains(format);
}
