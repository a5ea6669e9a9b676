// Where the letters of an edit stand. Positions are bytes of the text, and always lie between two letters as
// the reader sees them: a letter with its accents, or the end of a line, counts as one.
#pragma once

#include <vector>

#include "platform/drawing/text.h"

class EditLayout {
  public:
    struct Look {
        HFONT font = 0;
        int wrapWidth = 0;    // 0: lines end only where the text says so
        bool secret = false;  // a dot for each letter
    };
    EditLayout(std::string_view text, const Look& look);

    RECT caret(std::size_t position) const;
    std::size_t positionAt(POINT point) const;
    std::size_t step(std::size_t position, int direction) const;
    std::size_t wordStep(std::size_t position, int direction) const;
    std::size_t lineStep(std::size_t position, int lines) const;

    int lineCount() const;
    int lineOf(std::size_t position) const;
    std::size_t lineStart(int line) const;
    std::size_t lineEnd(int line) const;  // before what ends the line
    int lineHeight() const { return lineHeight_; }
    SIZE size() const;

    std::vector<RECT> selection(std::size_t from, std::size_t to) const;
    void show(HDC dc, POINT at) const;

  private:
    int shown(std::size_t position) const;  // from the text to what is laid out
    std::size_t meant(int index) const;     // and back
    std::size_t lettersBefore(std::size_t position) const;
    bool isStop(std::size_t letter) const;
    std::size_t positionOf(std::size_t letter) const;

    std::string text_;
    bool secret_;
    int lineHeight_;
    TextLayout layout_;
};
