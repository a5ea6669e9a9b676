// What a module carries besides its code: dialogs, texts, pictures, its version and data of its own.
//
// A resource is found by type, name and language. Names and types are texts without regard to letter case or
// numbers (MAKEINTRESOURCE). Language 0 means the reader's own, then neutral, then whichever there is.
#pragma once

#include <optional>
#include <span>
#include <string>
#include <vector>

#include "platform/types.h"

inline const char* MAKEINTRESOURCE(std::uintptr_t number) {
    return reinterpret_cast<const char*>(number & 0xFFFF);
}
inline bool IS_INTRESOURCE(const char* name) {
    return reinterpret_cast<std::uintptr_t>(name) < 0x10000;
}

inline const char* const RT_CURSOR = MAKEINTRESOURCE(1);
inline const char* const RT_BITMAP = MAKEINTRESOURCE(2);
inline const char* const RT_ICON = MAKEINTRESOURCE(3);
inline const char* const RT_DIALOG = MAKEINTRESOURCE(5);
inline const char* const RT_STRING = MAKEINTRESOURCE(6);
inline const char* const RT_RCDATA = MAKEINTRESOURCE(10);
inline const char* const RT_VERSION = MAKEINTRESOURCE(16);

// --- Friendly views ---

inline constexpr int IDC_STATIC = -1;  // for controls that nobody asks for

// One control of a dialog. Places and sizes are dialog units.
struct DialogItem {
    std::string className;  // "BUTTON", "EDIT", "SDKCheckBox" ...
    std::string text;
    WORD picture = 0;  // the icon or bitmap that a static control shows, when it is named by number
    DWORD style = 0;
    DWORD exStyle = 0;
    DWORD helpId = 0;
    int id = 0;
    int x = 0;
    int y = 0;
    int width = 0;
    int height = 0;
};

struct DialogTemplate {
    std::string caption;
    std::string className;  // empty: the dialog manager's own
    std::string menu;       // name or "#number"; empty: none
    DWORD style = 0;
    DWORD exStyle = 0;
    DWORD helpId = 0;
    int x = 0;
    int y = 0;
    int width = 0;
    int height = 0;
    std::string fontName;  // empty with fontSize 0: the system font
    int fontSize = 0;      // points
    int fontWeight = 0;
    bool fontItalic = false;
    std::vector<DialogItem> items;  // in tab order
};

// Pixels lie in the module itself: 0xAARRGGBB, not premultiplied, top row first, without gaps.
struct Picture {
    int width = 0;
    int height = 0;
    std::span<const std::uint32_t> pixels;
};

std::optional<DialogTemplate> FindDialog(HMODULE module, const char* name);
std::vector<std::string> DialogNames(HMODULE module);  // in the order of the module's script
std::optional<Picture> FindPicture(HMODULE module, const char* type,
                                   const char* name);  // RT_BITMAP or RT_ICON

// Tells a number without text from an empty text.
std::optional<std::string> FindString(HMODULE module, UINT id);

// The resource as its bytes; no value when there is none.
std::optional<std::span<const std::byte>> FindResourceData(HMODULE module, const char* type, const char* name,
                                                           WORD language = 0);

// The length copied; 0 when there is no such text. A longer text is cut to the buffer, never inside a
// character.
int LoadString(HMODULE module, UINT id, char* buffer, int size);
