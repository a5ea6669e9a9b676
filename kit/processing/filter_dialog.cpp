/*
 * Lets the user put together a chain of image filters from those installed on the machine. Run
 * shows a modal dialog, whose messages go through Procedure to Answer. ListAvailable creates one
 * object of each installed filter, and ListChain matches the chain's filters to them by name. From
 * then on the user works on copies in `selected_`, and Accept writes these to the chain. After
 * each change ShowSelected fills the list box anew, so that its items and `selected_` have the
 * same indexes.
 */
#include "kit/processing/filter_dialog.h"

#include <algorithm>

#include "kit/dialogs/dialog_engine.h"
#include "kit/driver/driver.h"
#include "kit/driver/errors.h"
#include "kit/processing/manager.h"
#include "platform/com/error_info.h"
#include "platform/com/objects.h"
#include "platform/controls/common_controls.h"
#include "platform/controls/controls.h"
#include "platform/window/dialog.h"
#include "platform/window/input.h"
#include "runtime/lw1.h"

// ---- What there is

enum class FilterKind { Bitonal, Geometry, Code };

// A row's address identifies its kind of filter: entries point to it, and the numbering of names
// goes by it. The catalogue is therefore static and never copied.
struct FilterRow {
    const char* text;
    CLSID id;
    FilterKind kind;
    bool isConfigurable;
};

namespace {

using enum FilterKind;

constexpr FilterRow catalogue[] = {
    {"Border Removal", filter::BorderRemoval, Bitonal, false},
    {"Dilation", filter::Dilation, Bitonal, true},
    {"Erosion", filter::Erosion, Bitonal, true},
    {"Halftone Removal", filter::HalftoneRemoval, Bitonal, false},
    {"Hole Removal", filter::HoleRemoval, Bitonal, false},
    {"Invert Image", filter::InvertImage, Bitonal, false},
    {"Line Removal", filter::LineRemoval, Bitonal, true},
    {"Noise Removal", filter::NoiseRemoval, Bitonal, true},
    {"Skeleton", filter::Skeleton, Bitonal, false},
    {"Smoothing", filter::Smoothing, Bitonal, true},
    {"Barcode Detection", barcodeDetector2, Code, true},
    {"Patchcode Detection", patchcodeDetector, Code, false},
    {"Deskew", deskew, Geometry, true},
    {"Black Overscan Removal", blackOverscanRemoval, Geometry, false},
    {"Crop", filter::Crop, Geometry, true},
};

enum Control : int { AddButton = 208, RemoveButton = 209, MoveArrows = 210, ConfigureButton = 211 };

std::string NameOf(IFilter& filter) {
    BStr name;
    Check(filter.get_Name(name.Out()), IFilter::iid);
    return name.Text();
}

// Copying a ComPtr would only share the object. A clone has settings of its own, so changing them
// touches neither the chain nor the installed filter it came from.
ComPtr<IFilter> Clone(IFilter& filter) {
    ComPtr<IFilter> copy;
    Check(filter.Clone(copy.Out()), IFilter::iid);
    return copy;
}

}  // namespace

// Works directly on `filter`; SDKIPDialog passes the copy that it keeps in `selected_`.
void ShowFilterSettings(IFilter& filter, SDKDriverBaseC& driver) {
    ComPtr<IFilterDialog> dialog;
    Check(CreateObject(filterDialog, dialog), IFilterDialog::iid);
    const bool offersPdf417 = driver.GetCapabilities().barcodes & 2;
    LONG result = 0;
    const SDKContextGuardC context;
    Check(dialog->Show(&filter, offersPdf417, &result), IFilterDialog::iid);
}

// ---- The dialog

SDKIPDialog::SDKIPDialog(SDKDriverBaseC& driver, ComPtr<IFilterChain> chain, HWND parent,
                         const FilterOffer& offer, bool hidesGeometry)
    : driver_(driver),
      chain_(std::move(chain)),
      parent_(parent),
      offer_(offer),
      hidesGeometry_(hidesGeometry) {}

int SDKIPDialog::Run() {
    constexpr char name[] = "QELIPDIALOG";
    // A missing template is reported as an error of its own, before DialogBoxParam could fail on
    // it.
    if (!FindDialog(ThisModule(), name)) throw error::NothingThere;
    const DialogAround around(driver_);
    // Returns what EndDialog was given: 0 after OK, error::Cancelled after Cancel or an error.
    return static_cast<int>(
        DialogBoxParam(ThisModule(), name, parent_, Procedure, reinterpret_cast<LPARAM>(this)));
}

// What goes wrong ends the dialog, and the chain stays as it was.
INT_PTR SDKIPDialog::Procedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    // The object travels in the creation parameter and is kept with the window from here on.
    // Messages that come before this one find no object and are left to Windows.
    if (message == WM_INITDIALOG) {
        SetWindowLongPtr(window, DWLP_USER, lParam);
        reinterpret_cast<SDKIPDialog*>(lParam)->window_ = window;
    }
    auto* dialog = reinterpret_cast<SDKIPDialog*>(GetWindowLongPtr(window, DWLP_USER));
    if (!dialog) return FALSE;
    // Exceptions must not pass through Windows, which called this procedure, so they end here. A
    // thrown int is the error's own code; a standard exception is reported as FilterFailed.
    int code = error::FilterFailed;
    try {
        return dialog->Answer(message, wParam, lParam);
    } catch (int thrown) {
        code = thrown;
    } catch (const std::exception&) {
    }
    SDKShowError(&dialog->driver_, code);
    EndDialog(window, error::Cancelled);
    return TRUE;
}

INT_PTR SDKIPDialog::Answer(UINT message, WPARAM wParam, LPARAM lParam) {
    // Windows defines these answers to WM_VKEYTOITEM: -2 means that the key has been dealt with,
    // -1 that the list box should do what it usually does.
    constexpr INT_PTR done = -2, notMine = -1;  // for keys in a list box
    switch (message) {
        case WM_INITDIALOG:
            driver_.dialogWindow = window_;
            LW1_LocalizeWindow(window_);
            // Has to come before ListChain, which looks up the chain's filters in `installed_`.
            ListAvailable();
            ListChain();
            UpdateButtons();
            return TRUE;
        case WM_COMMAND: OnCommand(LOWORD(wParam), HIWORD(wParam)); return TRUE;
        case WM_VKEYTOITEM:
            if (LOWORD(wParam) != VK_DELETE) return notMine;
            Remove();
            return done;
        case WM_NOTIFY: {
            const auto& step = *reinterpret_cast<const NMUPDOWN*>(lParam);
            // Other controls send WM_NOTIFY as well, and `iDelta` has a meaning only for this
            // notification, so the header is checked first.
            if (step.hdr.idFrom != MoveArrows || step.hdr.code != UDN_DELTAPOS) return FALSE;
            Move(step.iDelta < 0);
            SetWindowLongPtr(window_, DWLP_MSGRESULT, TRUE);  // the arrows themselves count nothing
            return TRUE;
        }
    }
    return FALSE;
}

void SDKIPDialog::OnCommand(int control, UINT notification) {
    switch (control) {
        case IDOK: return Accept();
        case IDCANCEL: EndDialog(window_, error::Cancelled); return;
        case AddButton: return Add();
        case RemoveButton: return Remove();
        case ConfigureButton: return Configure();
        case Available:
            if (notification == LBN_DBLCLK) return Add();
            break;
        case Selected:
            if (notification == LBN_DBLCLK) return Configure();
            break;
        default: return;
    }
    // Reached for the two lists only; the buttons return above.
    if (notification == LBN_SELCHANGE) UpdateButtons();
}

// ---- Filling it

bool SDKIPDialog::IsOffered(const FilterRow& row) const {
    if (row.kind == Bitonal) return offer_.bitonal;
    if (row.kind == Code) return row.id == patchcodeDetector ? offer_.patchcodes : offer_.barcodes;
    if (hidesGeometry_) return false;
    return offer_.bitonal || (row.id == deskew && offer_.deskew) ||
           (row.id == blackOverscanRemoval && offer_.borders);
}

// Filters that aren't installed aren't offered. The chain may have some that are, but don't suit these pages.
void SDKIPDialog::ListAvailable() {
    for (const FilterRow& row : catalogue) {
        // The row for barcodes stands for either engine: without the second one, the first is
        // created in its place under the same text.
        const bool isFirstEngine =
            row.id == barcodeDetector2 && !HasSecondBarcodeEngine(driver_.GetCapabilities());
        ComPtr<IFilter> filter;
        const HRESULT result = CreateObject(isFirstEngine ? barcodeDetector : row.id, filter);
        if (result == REGDB_E_CLASSNOTREG) continue;
        Check(result, IFilter::iid);
        // Kept even if it isn't offered, so that ListChain can still recognise it in a chain.
        installed_.push_back({Localised(row.text), filter, &row});
    }
    for (std::size_t i = 0; i < installed_.size(); ++i) {
        if (!IsOffered(*installed_[i].row)) continue;
        const LRESULT item = SendDlgItemMessage(window_, Available, LB_ADDSTRING, 0,
                                                reinterpret_cast<LPARAM>(installed_[i].text.c_str()));
        // Rows that aren't offered leave gaps, so an item's position in the list differs from its
        // index in `installed_`. The index is stored with the item, and Add reads it from there.
        SendDlgItemMessage(window_, Available, LB_SETITEMDATA, static_cast<WPARAM>(item),
                           static_cast<LPARAM>(i));
    }
}

void SDKIPDialog::ListChain() {
    LONG count = 0;
    Check(chain_->get_Count(&count), IFilterChain::iid);
    // The chain counts its items from 1.
    for (LONG index = 1; index <= count; ++index) {
        ComPtr<IFilter> filter;
        Check(chain_->get_Item(index, filter.Out()), IFilterChain::iid);
        const std::string name = NameOf(*filter);
        const auto known =
            std::ranges::find_if(installed_, [&](Entry& entry) { return NameOf(*entry.filter) == name; });
        // A filter in the chain that isn't installed or isn't in the catalogue ends the dialog;
        // leaving it out would lose it when the chain is written.
        if (known == installed_.end()) throw error::General;
        // Takes the text and row from the installed filter but the object from the chain, so its
        // settings are carried over.
        Append({known->text, filter, known->row});
    }
    ShowSelected(std::vector<bool>(selected_.size()));
}

// Numbers the filters of each kind as they come: "Dilation 1", "Dilation 2". Removing one doesn't
// lower the count, so after "Dilation 2" has gone the next is "Dilation 3", and no name is given
// twice while the dialog is open.
void SDKIPDialog::Append(const Entry& entry) {
    auto number = std::ranges::find(numbers_, entry.row, [](const auto& pair) { return pair.first; });
    if (number == numbers_.end()) number = numbers_.insert(number, {entry.row, 0});
    selected_.push_back(
        {entry.text + " " + std::to_string(++number->second), Clone(*entry.filter), entry.row});
}

// ---- What the user does

void SDKIPDialog::Add() {
    const std::vector<bool> added = GetMarked(Available);
    std::vector<bool> marked = GetMarked(Selected);
    for (std::size_t item = 0; item < added.size(); ++item) {
        if (added[item]) Append(installed_[SendDlgItemMessage(window_, Available, LB_GETITEMDATA, item, 0)]);
    }
    // ShowSelected needs a mark for each entry. The new ones were appended, so the old marks still
    // fit, and the added places are unmarked.
    marked.resize(selected_.size());
    ShowSelected(marked);
}

void SDKIPDialog::Remove() {
    const std::vector<bool> marked = GetMarked(Selected);
    // Goes from the back, so that erasing one entry doesn't shift those still to be looked at.
    for (std::size_t item = marked.size(); item-- > 0;)
        if (marked[item]) selected_.erase(selected_.begin() + static_cast<std::ptrdiff_t>(item));
    ShowSelected(std::vector<bool>(selected_.size()));
    // With nothing marked any more the Remove button is disabled, and the keyboard focus would be
    // stuck on it.
    SetFocus(GetDlgItem(window_, Selected));
}

void SDKIPDialog::Configure() {
    const std::vector<bool> marked = GetMarked(Selected);
    // Needed for a double click as well, which gets here without the button and its state.
    if (std::ranges::count(marked, true) != 1) return;
    const Entry& entry = selected_[std::ranges::find(marked, true) - marked.begin()];
    if (entry.row->isConfigurable) ShowFilterSettings(*entry.filter, driver_);
}

// The marked ones become one block, a step beyond the foremost of them.
void SDKIPDialog::Move(bool up) {
    const std::vector<bool> marked = GetMarked(Selected);
    const auto first = std::ranges::find(marked, true) - marked.begin();
    const auto behind = std::find(marked.rbegin(), marked.rend(), true) - marked.rbegin();
    std::vector<Entry> moved, others;
    for (std::size_t i = 0; i < marked.size(); ++i) (marked[i] ? moved : others).push_back(selected_[i]);
    // Without a mark, `first` and `behind` are both the full length and give no usable place.
    if (moved.empty()) return;
    const auto place = up ? std::max<std::ptrdiff_t>(first - 1, 0)
                          : std::ssize(others) - std::max<std::ptrdiff_t>(behind - 1, 0);
    others.insert(others.begin() + place, moved.begin(), moved.end());
    selected_ = std::move(others);

    std::vector<bool> nowMarked(selected_.size());
    std::fill_n(nowMarked.begin() + place, moved.size(), true);
    ShowSelected(nowMarked);
}

// The one place that writes to the chain. It is emptied and filled again in the order of the list,
// with positions from 1, and takes over the dialog's own copies.
void SDKIPDialog::Accept() {
    Check(chain_->Clear(), IFilterChain::iid);
    LONG position = 0;
    for (const Entry& entry : selected_)
        Check(chain_->Add(entry.filter.Get(), ++position), IFilterChain::iid);
    EndDialog(window_, 0);
}

// ---- What it shows

void SDKIPDialog::ShowSelected(const std::vector<bool>& marked) {
    SendDlgItemMessage(window_, Selected, LB_RESETCONTENT, 0, 0);
    for (std::size_t i = 0; i < selected_.size(); ++i) {
        SendDlgItemMessage(window_, Selected, LB_ADDSTRING, 0,
                           reinterpret_cast<LPARAM>(selected_[i].text.c_str()));
        if (marked[i]) SendDlgItemMessage(window_, Selected, LB_SETSEL, TRUE, static_cast<LPARAM>(i));
    }
    UpdateButtons();
}

std::vector<bool> SDKIPDialog::GetMarked(List list) const {
    std::vector<bool> marked(SendDlgItemMessage(window_, list, LB_GETCOUNT, 0, 0));
    for (std::size_t i = 0; i < marked.size(); ++i)
        marked[i] = SendDlgItemMessage(window_, list, LB_GETSEL, i, 0) > 0;
    return marked;
}

void SDKIPDialog::UpdateButtons() const {
    const std::vector<bool> marked = GetMarked(Selected);
    const auto count = std::ranges::count(marked, true);
    const auto only = std::ranges::find(marked, true) - marked.begin();
    EnableWindow(GetDlgItem(window_, AddButton), std::ranges::count(GetMarked(Available), true) > 0);
    EnableWindow(GetDlgItem(window_, RemoveButton), count > 0);
    // With no mark `only` is one past the end, so the count has to be tested before the entry is
    // looked at.
    EnableWindow(GetDlgItem(window_, ConfigureButton), count == 1 && selected_[only].row->isConfigurable);
}
