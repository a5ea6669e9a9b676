// The columns of a list view, side by side from 0.
#pragma once

#include <algorithm>
#include <cstdlib>
#include <string>
#include <vector>

#include "platform/controls/common_controls.h"

struct ListColumn {
    std::string title;
    int width = 0;
    int format = LVCFMT_LEFT;
};

class ListColumns : public std::vector<ListColumn> {
  public:
    int count() const { return static_cast<int>(size()); }
    bool knows(int column) const { return column >= 0 && column < count(); }

    // Where a column begins; count() is the end of the last one.
    int leftOf(int column) const {
        int left = 0;
        for (int i = 0; i < std::min(column, count()); i++) left += (*this)[i].width;
        return left;
    }
    // The column under `x`; count() behind the last one.
    int columnAt(int x) const {
        int column = 0;
        while (column < count() && x >= leftOf(column + 1)) column++;
        return column;
    }
    // The column whose right edge can be gripped at `x`, -1 for none.
    int edgeAt(int x) const {
        constexpr int gripWidth = 4;  // on both sides
        for (int i = 0; i < count(); i++) {
            if (std::abs(x - leftOf(i + 1)) <= gripWidth) return i;
        }
        return -1;
    }
};
