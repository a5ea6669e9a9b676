// The dialog in which the user puts filters into order: what there is on the left, what pages run through on
// the right. It changes the chain on OK alone.
//
// A driver's resource script brings the template:
//
//     #include "kit/processing/filter_dialog.rc"
#pragma once

#include <string>
#include <vector>

#include "kit/settings/processing.h"
#include "makers/processing/engines.h"

class SDKDriverBaseC;
struct FilterRow;

class SDKIPDialog {
  public:
    // `hidesGeometry`: the driver has controls of its own for it.
    SDKIPDialog(SDKDriverBaseC& driver, ComPtr<IFilterChain> chain, HWND parent, const FilterOffer& offer,
                bool hidesGeometry);
    int Run();  // 0, or error::Cancelled

  private:
    struct Entry {
        std::string text;
        ComPtr<IFilter> filter;
        const FilterRow* row;
    };
    enum List : int { Available = 204, Selected = 207 };

    static INT_PTR Procedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam);
    INT_PTR Answer(UINT message, WPARAM wParam, LPARAM lParam);
    void OnCommand(int control, UINT notification);

    bool IsOffered(const FilterRow& row) const;
    void ListAvailable();
    void ListChain();
    void Append(const Entry& entry);  // to the selected ones, with a number of its own

    void Add();
    void Remove();
    void Configure();
    void Move(bool up);
    void Accept();

    void ShowSelected(const std::vector<bool>& marked);
    std::vector<bool> GetMarked(List list) const;
    void UpdateButtons() const;

    SDKDriverBaseC& driver_;
    const ComPtr<IFilterChain> chain_;
    const HWND parent_;
    const FilterOffer offer_;
    const bool hidesGeometry_;
    HWND window_ = 0;
    std::vector<Entry> installed_;
    std::vector<Entry> selected_;
    std::vector<std::pair<const FilterRow*, int>> numbers_;  // how many entries each filter has had
};

// The engine's own dialog for one filter, which keeps what the user changes.
void ShowFilterSettings(IFilter& filter, SDKDriverBaseC& driver);
