/*
 * Lays out the text of an edit once with Pango, as it is or as dots, and answers questions about
 * carets, lines and selections from that layout. Callers count in bytes of the text, Pango's
 * letter attributes in characters, and its layout in bytes of the string laid out. Positions pass
 * through shown() on the way to the layout, and indices return through meant(). No method changes
 * the text, so new text or a new look needs a new EditLayout.
 */
#include "platform/controls/edit_layout.h"

namespace {

constexpr char dot[] = "\u25CF";
constexpr std::size_t dotLength = sizeof(dot) - 1;

// Every byte that does not continue a UTF-8 character gives one dot, so the three bytes of "aé"
// become two dots. Line breaks turn into dots too.
std::string Hidden(std::string_view text) {
    std::string dots;
    for (char c : text) {
        if ((c & 0xC0) != 0x80) dots += dot;
    }
    return dots;
}

}  // namespace

// layout_ is built with the help of secret_, so secret_ must stay declared before it.
EditLayout::EditLayout(std::string_view text, const Look& look)
    : text_(text),
      secret_(look.secret),
      lineHeight_(FontOf(look.font)->metrics.tmHeight),
      layout_(LayOut(*FontOf(look.font), secret_ ? Hidden(text) : text)) {
    pango_layout_set_auto_dir(layout_.get(), true);
    if (look.wrapWidth <= 0) return;
    pango_layout_set_width(layout_.get(), look.wrapWidth * PANGO_SCALE);
    pango_layout_set_wrap(layout_.get(), PANGO_WRAP_WORD_CHAR);
}

// --- Positions ---

std::size_t EditLayout::lettersBefore(std::size_t position) const {
    return static_cast<std::size_t>(
        g_utf8_pointer_to_offset(text_.c_str(), text_.c_str() + std::min(position, text_.size())));
}

// GLib does not look for the end here, so letter must not exceed the number of characters in the
// text.
std::size_t EditLayout::positionOf(std::size_t letter) const {
    return static_cast<std::size_t>(g_utf8_offset_to_pointer(text_.c_str(), static_cast<glong>(letter)) -
                                    text_.c_str());
}

// In a secret "aéb", position 3 has two characters before it and becomes index 6, as a dot takes
// three bytes; meant(6) finds letter 2 and returns to 3.
int EditLayout::shown(std::size_t position) const {
    return static_cast<int>(secret_ ? lettersBefore(position) * dotLength : std::min(position, text_.size()));
}

std::size_t EditLayout::meant(int index) const {
    return secret_ ? positionOf(static_cast<std::size_t>(index) / dotLength)
                   : static_cast<std::size_t>(index);
}

// Pango holds one entry per character and one for the end of the text. Anything beyond counts as a
// stop, which ends the loop in step().
bool EditLayout::isStop(std::size_t letter) const {
    int count = 0;
    const PangoLogAttr* letters = pango_layout_get_log_attrs_readonly(layout_.get(), &count);
    return letter >= static_cast<std::size_t>(count) || letters[letter].is_cursor_position;
}

// direction must be 1 or -1, as the checks at both ends look just one letter ahead. At an end the
// position stays.
std::size_t EditLayout::step(std::size_t position, int direction) const {
    std::size_t letter = lettersBefore(position), end = lettersBefore(text_.size());
    do {
        if (direction < 0 ? letter == 0 : letter >= end) break;
        letter += direction;
    } while (!isStop(letter));
    return positionOf(letter);
}

// Moves at least one letter, then on to a word start or an end of the text: in "one two", 0 goes
// forward to 4 and 5 goes back to 4.
std::size_t EditLayout::wordStep(std::size_t position, int direction) const {
    int count = 0;
    const PangoLogAttr* letters = pango_layout_get_log_attrs_readonly(layout_.get(), &count);
    int letter = static_cast<int>(lettersBefore(position));
    do {
        letter += direction;
    } while (letter > 0 && letter < count - 1 && !letters[letter].is_word_start);
    return positionOf(static_cast<std::size_t>(std::clamp(letter, 0, std::max(count - 1, 0))));
}

RECT EditLayout::caret(std::size_t position) const {
    PangoRectangle place;
    pango_layout_get_cursor_pos(layout_.get(), shown(position), &place, nullptr);
    int x = PANGO_PIXELS(place.x), y = PANGO_PIXELS(place.y);
    return {x, y, x + 1, y + std::max(PANGO_PIXELS(place.height), lineHeight_)};
}

std::size_t EditLayout::positionAt(POINT point) const {
    int index = 0, trailing = 0;
    pango_layout_xy_to_index(layout_.get(), point.x * PANGO_SCALE, point.y * PANGO_SCALE, &index, &trailing);
    std::size_t position = meant(index);
    for (; trailing > 0; trailing--) position = step(position, 1);
    return position;
}

// Keeps the x of the caret and looks up the middle of the target line, so that rounding at its
// edges cannot hit a neighbour. Beyond the first or last line it goes to the start or end of the
// text.
std::size_t EditLayout::lineStep(std::size_t position, int lines) const {
    RECT from = caret(position);
    int line = lineOf(position) + lines;
    if (line < 0) return 0;
    if (line >= lineCount()) return text_.size();
    RECT first = caret(lineStart(line));
    std::size_t found = positionAt({from.left, (first.top + first.bottom) / 2});
    return std::clamp(found, lineStart(line), lineEnd(line));
}

// --- Lines ---

int EditLayout::lineCount() const {
    return pango_layout_get_line_count(layout_.get());
}

int EditLayout::lineOf(std::size_t position) const {
    int line = 0;
    pango_layout_index_to_line_x(layout_.get(), shown(position), false, &line, nullptr);
    return line;
}

std::size_t EditLayout::lineStart(int line) const {
    const PangoLayoutLine* found = pango_layout_get_line_readonly(layout_.get(), line);
    return found ? meant(found->start_index) : text_.size();
}

std::size_t EditLayout::lineEnd(int line) const {
    const PangoLayoutLine* found = pango_layout_get_line_readonly(layout_.get(), line);
    return found ? meant(found->start_index + found->length) : text_.size();
}

SIZE EditLayout::size() const {
    SIZE size;
    pango_layout_get_pixel_size(layout_.get(), &size.cx, &size.cy);
    return size;
}

// --- Painting ---

std::vector<RECT> EditLayout::selection(std::size_t from, std::size_t to) const {
    std::vector<RECT> parts;
    if (from >= to) return parts;
    PangoLayoutIter* line = pango_layout_get_iter(layout_.get());
    int first = shown(from), last = shown(to);
    do {
        const PangoLayoutLine* shownLine = pango_layout_iter_get_line_readonly(line);
        int end = shownLine->start_index + shownLine->length;
        // In a do loop, continue still runs the condition, so the iterator moves on to the next
        // line.
        if (end < first || shownLine->start_index >= last) continue;
        PangoRectangle place;
        pango_layout_iter_get_line_extents(line, nullptr, &place);
        int* ranges = nullptr;
        int count = 0;
        pango_layout_line_get_x_ranges(const_cast<PangoLayoutLine*>(shownLine),
                                       std::max(first, shownLine->start_index), std::min(last, end), &ranges,
                                       &count);
        int top = PANGO_PIXELS(place.y), height = std::max(PANGO_PIXELS(place.height), lineHeight_);
        for (int i = 0; i < count; i++) {
            parts.push_back(
                {PANGO_PIXELS(ranges[2 * i]), top, PANGO_PIXELS(ranges[2 * i + 1]), top + height});
        }
        g_free(ranges);
    } while (pango_layout_iter_next_line(line));
    pango_layout_iter_free(line);
    return parts;
}

void EditLayout::show(HDC dc, POINT at) const {
    if (auto device = FindDevice(dc)) ShowText(*device, layout_.get(), at);
}
