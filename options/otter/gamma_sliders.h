// Gamma values and the black level of a side's tables, each with a bar and a field: one value for red, green and blue, or
// one for each of them; grey images have one table alone.
#pragma once

#include "options/otter/gamma.h"
#include "options/shared/number_box.h"

class GammaSliders {
  public:
    struct Row {
        int label, bar, field;
    };
    enum RowNumber { First, Green, Blue, BlackLevel, rowCount };
    using Rows = std::array<Row, rowCount>;

    GammaSliders(GammaConfiguration::Side& side, GammaImages images, const Rows& rows);

    void Attach(HWND dialog);
    void Show();                                               // what the tables have been made with
    void Arrange(bool isFunction);                             // else there is nothing to set
    bool Receive(UINT message, WPARAM wParam, LPARAM lParam);  // true: the tables have changed
    void Reset();
    void Compute();

  private:
    GammaTable& TableOf(std::size_t row);
    void TellTables();

    GammaConfiguration::Side& side_;
    const GammaImages images_;
    const Rows rows_;
    HWND dialog_ = 0;
    std::array<NumberBox, rowCount> boxes_;
};
