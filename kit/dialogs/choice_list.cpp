/*
 * Keeps a list window and a setting in line. Refresh fills the list anew only when the choice
 * differs from the one in listed_ or the value can't be marked; StoreChosen goes the other way and
 * then refreshes. Items are matched by their text, prefix included, because their places in a
 * sorted or thinned-out list aren't the item numbers of the choice.
 */
#include "kit/dialogs/choice_list.h"

void ChoiceListControl::OnCreated() {
    if (!tag_) return;
    // Has to be set before the first Fill, since it is part of each item's text. It gives
    // "[tag#257] " or "[tag<Mode>] ".
    if (const auto name = DebugName("[tag#", "[tag<", ">")) before_ = *name + "] ";
    SetWindowText(window_, GetValueText().c_str());
}

void ChoiceListControl::Refresh() {
    // Before the first Fill listed_ is empty, so it is tested before it is read.
    if (!listed_ || !OffersSame(*listed_, tag_->GetChoice()) || !MarkValue()) Fill();
}

void ChoiceListControl::Fill() {
    listed_ = tag_->GetChoice();
    const std::vector<int> items = ListedItems(*listed_, tag_->GetType(), text_);
    count_ = static_cast<int>(items.size());
    Ask(messages_.reset);
    for (const int item : items) {
        const std::string text = before_ + tag_->GetChoiceText(*listed_, item, text_.mask);
        Ask(messages_.add, 0, reinterpret_cast<LPARAM>(text.c_str()));
    }
    if (!MarkValue()) ShowUnlisted(before_ + GetValueText());
}

// Lists find texts whatever their capitals: "Invoices" may stand behind "invoices".
bool ChoiceListControl::MarkValue() {
    const std::string value = before_ + GetValueText();
    if (TextOf(Ask(messages_.getChosen)) == value) return true;
    const auto findBehind = [&](LRESULT item) {
        return Ask(messages_.find, static_cast<WPARAM>(item), reinterpret_cast<LPARAM>(value.c_str()));
    };
    const LRESULT first = findBehind(-1);
    LRESULT item = first;
    while (item >= 0 && TextOf(item) != value) {
        const LRESULT next = findBehind(item);
        // The search starts again at the top after the last item. An index that doesn't grow means
        // that all matches were seen; without this test the loop wouldn't end.
        item = next <= item ? -1 : next;
    }
    // No item has the same capitals, so the first that differs only in them is taken.
    if (item < 0) item = first;
    if (item >= 0) Ask(messages_.choose, static_cast<WPARAM>(item));
    return item >= 0;
}

std::string ChoiceListControl::TextOf(LRESULT item) const {
    if (item < 0) return {};
    // One more character for the closing null that the window writes; it is removed again below.
    std::string text(static_cast<std::size_t>(Ask(messages_.getTextLength, static_cast<WPARAM>(item))) + 1,
                     '\0');
    Ask(messages_.getText, static_cast<WPARAM>(item), reinterpret_cast<LPARAM>(text.data()));
    text.pop_back();
    return text;
}

void ChoiceListControl::StoreChosen() {
    const std::string text = TextOf(Ask(messages_.getChosen));
    if (!tag_ || text.size() < before_.size() || Ask(messages_.getChosen) < 0) return;
    const std::string value = text.substr(before_.size());
    if (value != GetValueText()) Change([&] { SetValueText(value); });
    Refresh();
}
