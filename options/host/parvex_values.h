// The values of a Parvex scanner as its driver keeps them, with their limits. It complains about what a scanner would refuse.
#pragma once

#include <algorithm>
#include <functional>
#include <map>
#include <utility>
#include <vector>

#include "options/otter.h"

class ParvexValues {
  public:
    ParvexValues();

    // Without it there are no previews.
    using Preview = std::function<void(ParvexOperation operation, LONG sheet, ParvexPreview& preview)>;
    void OfferPreview(LONG sheets, Preview preview);

    LONG Exchange(LONG value, LONG side, LONG operation, void* data);

    template <typename Data = LONG>
    Data Get(ParvexValue value, LONG side = 0) const {
        Data data;
        const std::vector<BYTE>& bytes = entries_.at({value, side}).current;
        std::copy_n(bytes.begin(), sizeof(data), reinterpret_cast<BYTE*>(&data));
        return data;
    }
    const std::vector<BYTE>& Table(ParvexValue value, LONG side) const {
        return entries_.at({value, side}).current;
    }
    int Complaints() const { return complaints_; }
    LONG PanelMode(ParvexValue value) const { return entries_.at({value, 0}).panelMode; }

  private:
    struct Entry {
        std::vector<BYTE> smallest, largest, usual, current;
        ParvexValue use{};  // must be on
        LONG panelMode = PanelSets;
    };

    void AddNumber(ParvexValue value, LONG side, LONG smallest, LONG largest, LONG usual);
    void AddTable(ParvexValue value, LONG side, std::vector<BYTE> usual, ParvexValue use = {});
    bool Accept(LONG value, LONG side, const Entry& entry, void* data);
    LONG Complain(LONG value, LONG side, const char* reason);

    std::map<std::pair<LONG, LONG>, Entry> entries_;
    Preview preview_;
    int complaints_ = 0;
};
