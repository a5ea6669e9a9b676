// An image processing from elsewhere, QELIP.QXN in the runtime's folder, that wants to know when pages are processed.
// Nothing happens without it.
#pragma once

// While one lives, the filter driver works, and its settings dialog knows the help file.
class FilterDriverUse {
  public:
    FilterDriverUse();
    ~FilterDriverUse();
    FilterDriverUse(const FilterDriverUse&) = delete;
    FilterDriverUse& operator=(const FilterDriverUse&) = delete;
};
