// The drawn test pages. Each painter works in points on white paper; `text` is what the stack says behind the
// name.
#pragma once

#include <cairo.h>

#include <string>

namespace sim {

inline constexpr char chequeLine[] = "<004711< :12345678: 0815997<";

void DrawNothing(cairo_t* page, const std::string& text);
void DrawLetter(cairo_t* page, const std::string& text);
void DrawNotes(cairo_t* page, const std::string& text);
void DrawPencil(cairo_t* page, const std::string& text);
void DrawPens(cairo_t* page, const std::string& text);  // red and blue
void DrawForm(cairo_t* page, const std::string& text);
void DrawCheque(cairo_t* page, const std::string& text);
void DrawEndorsement(cairo_t* page, const std::string& text);
void DrawPhoto(cairo_t* page, const std::string& text);
void DrawBorderedLetter(cairo_t* page, const std::string& text);  // a dark frame of half an inch
void DrawBarcodePage(cairo_t* page, const std::string& text);
void DrawNumberedFront(cairo_t* page, const std::string& text);
void DrawNumberedBack(cairo_t* page, const std::string& text);
void DrawPatchPage(cairo_t* page, const std::string& text);
void DrawNewsprint(cairo_t* page, const std::string& text);  // a grey area of small dots
void DrawSwatches(cairo_t* page, const std::string& text);  // from top to bottom: red, green, blue, black

}  // namespace sim
