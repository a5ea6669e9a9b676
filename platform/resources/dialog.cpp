/*
 * Reads a DIALOG or, with `extended`, a DIALOGEX statement from its position onwards into a
 * DialogTemplate. ReadDialog takes the optional lines up to BEGIN in whatever order they come,
 * then has ReadItem read one control after another until END. Controls come in a general form,
 * CONTROL, and in short forms that the CONTROLS table turns into a window class and styles. Errors
 * leave through Complain, which throws.
 */
#include <algorithm>

#include "platform/resources/standard.h"
#include "platform/resources/statements.h"

namespace {

// One short form. Its style is added to the child and visible bits that ReadItem starts with;
// without `hasText` the statement goes straight on to the id.
struct ControlStatement {
    std::string_view name;
    const char* className;
    DWORD style;
    bool hasText = true;
};

constexpr ControlStatement CONTROLS[] = {
    {"LTEXT", "STATIC", SS_LEFT | WS_GROUP},
    {"CTEXT", "STATIC", SS_CENTER | WS_GROUP},
    {"RTEXT", "STATIC", SS_RIGHT | WS_GROUP},
    {"ICON", "STATIC", SS_ICON},
    {"PUSHBUTTON", "BUTTON", BS_PUSHBUTTON | WS_TABSTOP},
    {"DEFPUSHBUTTON", "BUTTON", BS_DEFPUSHBUTTON | WS_TABSTOP},
    {"CHECKBOX", "BUTTON", BS_CHECKBOX | WS_TABSTOP},
    {"AUTOCHECKBOX", "BUTTON", BS_AUTOCHECKBOX | WS_TABSTOP},
    {"STATE3", "BUTTON", BS_3STATE | WS_TABSTOP},
    {"AUTO3STATE", "BUTTON", BS_AUTO3STATE | WS_TABSTOP},
    {"RADIOBUTTON", "BUTTON", BS_RADIOBUTTON | WS_TABSTOP},
    {"AUTORADIOBUTTON", "BUTTON", BS_AUTORADIOBUTTON | WS_TABSTOP},
    {"GROUPBOX", "BUTTON", BS_GROUPBOX},
    {"EDITTEXT", "EDIT", ES_LEFT | WS_BORDER | WS_TABSTOP, false},
    {"LISTBOX", "LISTBOX", LBS_NOTIFY | WS_BORDER, false},
    {"COMBOBOX", "COMBOBOX", CBS_DROPDOWN | WS_TABSTOP, false},
    {"SCROLLBAR", "SCROLLBAR", SBS_HORZ, false},
};

// Serves dialogs and controls alike. No comma is expected before the first number, so the caller
// must have taken it.
template <typename Place>
void ReadPlace(ScriptReader& reader, Place& place) {
    place.x = reader.Int();
    place.y = reader.NumberAfterComma();
    place.width = reader.NumberAfterComma();
    place.height = reader.NumberAfterComma();
}

// A text, or the number of an icon or bitmap.
void ReadContent(ScriptReader& reader, DialogItem& item) {
    // Takes the comma after the content too. Only the low 16 bits of a number are kept.
    if (reader.NextIsNumber()) {
        item.picture = static_cast<WORD>(reader.Number());
    } else {
        item.text = reader.Text();
    }
    reader.Expect(",");
}

// A class in quotes is taken as written; a bare word or number goes through Name, which makes 128
// into "#128".
std::string ReadClass(ScriptReader& reader) {
    return reader.Peek().kind == Token::Text ? reader.Text() : reader.Name();
}

// CONTROL text, id, class, style, x, y, width, height [, exstyle [, help id]]
// LTEXT   text, id, x, y, width, height [, style [, exstyle [, help id]]]
DialogItem ReadItem(ScriptReader& reader) {
    DialogItem item;
    // What the script can take away again: NOT WS_VISIBLE in the style gives a hidden control.
    item.style = WS_CHILD | WS_VISIBLE;
    if (reader.Accept("CONTROL")) {
        ReadContent(reader, item);
        item.id = reader.Int();
        reader.Expect(",");
        item.className = ReadClass(reader);
        reader.Expect(",");
        item.style = reader.Style(item.style);
        reader.Expect(",");
        ReadPlace(reader, item);
    } else {
        // The test itself consumes the word once it fits. A failed Accept moves nothing, so the
        // rows can be tried in turn.
        const auto* statement =
            std::ranges::find_if(CONTROLS, [&](auto& row) { return reader.Accept(row.name); });
        // Complain doesn't return, so `statement` points to a row below.
        if (statement == std::end(CONTROLS)) reader.Complain("unknown control '" + reader.Peek().text + "'");
        item.className = statement->className;
        item.style |= statement->style;
        if (statement->hasText) ReadContent(reader, item);
        item.id = reader.Int();
        reader.Expect(",");
        ReadPlace(reader, item);
        // Starts from the styles of the short form, so NOT WS_TABSTOP takes an edit out of the tab
        // order and keeps the rest.
        if (reader.Accept(",")) item.style = reader.Style(item.style);
    }
    // The extras count by position: a help id can only follow an extended style.
    if (reader.Accept(",")) item.exStyle = reader.Style(0);
    if (reader.Accept(",")) item.helpId = static_cast<DWORD>(reader.Number());
    return item;
}

void ReadFont(ScriptReader& reader, DialogTemplate& dialog) {
    dialog.fontSize = reader.Int();
    reader.Expect(",");
    dialog.fontName = reader.Text();
    if (reader.Accept(",")) dialog.fontWeight = reader.Int();
    if (reader.Accept(",")) dialog.fontItalic = reader.Int() != 0;
    if (reader.Accept(",")) reader.Number();  // the character set: texts are UTF-8
    // Marks that the template has a font; ReadDialog keeps this bit when STYLE comes later.
    dialog.style |= DS_SETFONT;
}

}  // namespace

DialogTemplate ReadDialog(ScriptReader& reader, bool extended) {
    DialogTemplate dialog;
    ReadPlace(reader, dialog);
    if (extended && reader.Accept(",")) dialog.helpId = static_cast<DWORD>(reader.Number());
    bool styled = false;
    while (!reader.AcceptBegin()) {
        if (reader.Accept("STYLE")) {
            // A STYLE line replaces the style so far except for the font bit, so FONT and STYLE
            // may come in either order.
            dialog.style = reader.Style(dialog.style & DS_SETFONT);
            styled = true;
        } else if (reader.Accept("EXSTYLE")) {
            dialog.exStyle = reader.Style(0);
        } else if (reader.Accept("CAPTION")) {
            dialog.caption = reader.Text();
        } else if (reader.Accept("CLASS")) {
            dialog.className = ReadClass(reader);
        } else if (reader.Accept("MENU")) {
            dialog.menu = reader.Name();
        } else if (reader.Accept("FONT")) {
            ReadFont(reader, dialog);
        } else {
            reader.Complain("expected STYLE, EXSTYLE, CAPTION, CLASS, MENU, FONT or BEGIN");
        }
    }
    // The defaults apply only when there was no STYLE line, even if FONT has already set its bit.
    if (!styled) dialog.style |= WS_POPUP | WS_BORDER | WS_SYSMENU;
    // A caption brings its title bar with it, also when STYLE doesn't ask for one.
    if (!dialog.caption.empty()) dialog.style |= WS_CAPTION;
    while (!reader.AcceptEnd()) dialog.items.push_back(ReadItem(reader));
    return dialog;
}
