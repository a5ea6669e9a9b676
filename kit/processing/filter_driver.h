// An image processing from elsewhere, QELIP.QXN in the runtime's folder, that wants to know when pages are processed.
// Nothing happens without it.
#pragma once

// Some drivers work with its successor, QelIP2.QXN, and with the runtime's pages. They say so before they use it.
void ChooseNewerFilterDriver();

// While one lives, the filter driver works, and its settings dialog knows the help file.
class FilterDriverUse {
  public:
    FilterDriverUse();
    ~FilterDriverUse();
    FilterDriverUse(const FilterDriverUse&) = delete;
    FilterDriverUse& operator=(const FilterDriverUse&) = delete;
};
