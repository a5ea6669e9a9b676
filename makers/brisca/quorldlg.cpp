#include "makers/brisca/quorldlg.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <string>
#include <vector>

#include "makers/brisca/quorldlg_items.h"
#include "makers/brisca/tone_curve_view.h"
#include "platform/system/errors.h"
#include "platform/system/module.h"
#include "platform/system/numbers.h"
#include "platform/system/resources.h"

namespace {

struct Channel {
    DrawnCurve drawn, byFactor;
    double factor = 1;
    bool usesCurve = true;
};

constexpr int tenths = 10;  // of a factor, as the slider counts them

class ToneDialog {
  public:
    explicit ToneDialog(const ToneDialogChannels& record) : record_(record) {
        for (int i = 0; i < record.count; ++i) {
            Channel channel;
            channel.drawn.Take(std::span<const BYTE, 256>(record.curves[i], 256));
            constexpr COLORREF white = 0xFFFFFF;  // the paper that curves are drawn on
            channel.drawn.colour = record.colours[i] == white ? 0 : record.colours[i];
            channel.byFactor.colour = channel.drawn.colour;
            channel.byFactor.isDrawn = false;
            channel.factor = std::clamp(record.factors[i], record.lowestFactor, record.highestFactor);
            channel.usesCurve = record.usesCurve[i] != 0;
            channels_.push_back(channel);
        }
    }

    void Open(HWND dialog) {
        dialog_ = dialog;
        const ToneDialogCaller* caller = record_.caller;
        SetWindowText(dialog, caller && caller->caption ? caller->caption : "");
        for (const int item : {TONE_BY_CURVE, TONE_BY_FACTOR, TONE_RESET, IDOK, IDCANCEL}) {
            char text[128];
            GetDlgItemText(dialog, item, text, sizeof(text));
            SetDlgItemText(dialog, item, Translated(text).c_str());
        }
        for (int i = 0; i < record_.count; ++i) {
            TCITEM tab;
            tab.mask = TCIF_TEXT;
            std::string name = record_.names[i];
            tab.pszText = name.data();
            SendDlgItemMessage(dialog, TONE_CHANNELS, TCM_INSERTITEM, static_cast<WPARAM>(i),
                               reinterpret_cast<LPARAM>(&tab));
        }
        const auto inTenths = [](float factor) { return static_cast<int>(std::lround(factor * tenths)); };
        SendDlgItemMessage(dialog, TONE_FACTOR, TBM_SETRANGE, FALSE,
                           MAKELONG(inTenths(record_.lowestFactor), inTenths(record_.highestFactor)));
        if (caller && caller->onStart) caller->onStart(dialog, caller->context);
        ShowChannel();
    }

    void ShowHelp() const {
        const ToneDialogCaller* caller = record_.caller;
        if (caller && caller->onHelp) caller->onHelp(dialog_, caller->context);
    }

    void ShowChannel() {
        Channel& channel = Shown();
        CheckRadioButton(dialog_, TONE_BY_CURVE, TONE_BY_FACTOR,
                         channel.usesCurve ? TONE_BY_CURVE : TONE_BY_FACTOR);
        SendDlgItemMessage(dialog_, TONE_FACTOR, TBM_SETPOS, TRUE, std::lround(channel.factor * tenths));
        ShowCurve();
    }

    void OnButton(int item) {
        switch (item) {
            case TONE_BY_CURVE:
            case TONE_BY_FACTOR: Shown().usesCurve = item == TONE_BY_CURVE; return ShowCurve();
            case TONE_RESET:
                if (Shown().usesCurve)
                    Shown().drawn.FollowFactor(1);
                else
                    Shown().factor = 1;
                return ShowChannel();
            case IDOK: Store(); [[fallthrough]];
            case IDCANCEL: EndDialog(dialog_, item);
        }
    }
    void OnFactor() {
        Shown().factor =
            static_cast<double>(SendDlgItemMessage(dialog_, TONE_FACTOR, TBM_GETPOS, 0, 0)) / tenths;
        ShowCurve();
    }

  private:
    Channel& Shown() {
        const LRESULT tab = SendDlgItemMessage(dialog_, TONE_CHANNELS, TCM_GETCURSEL, 0, 0);
        return channels_[static_cast<std::size_t>(std::max(tab, LRESULT{0}))];
    }
    void ShowCurve() {
        Channel& channel = Shown();
        channel.byFactor.FollowFactor(channel.factor);
        DrawnCurve& curve = channel.usesCurve ? channel.drawn : channel.byFactor;
        SendDlgItemMessage(dialog_, TONE_CURVE, ToneCurveView::show, 0, reinterpret_cast<LPARAM>(&curve));
        SetDlgItemText(dialog_, TONE_FACTOR_TEXT, WriteNumber("%3.1f", channel.factor).c_str());
        for (const int item : {TONE_FACTOR, TONE_FACTOR_TEXT})
            EnableWindow(GetDlgItem(dialog_, item), !channel.usesCurve);
    }
    void Store() const {
        for (std::size_t i = 0; i < channels_.size(); ++i) {
            std::ranges::copy(channels_[i].drawn.levels, record_.curves[i]);
            record_.factors[i] = static_cast<float>(channels_[i].factor);
            record_.usesCurve[i] = channels_[i].usesCurve;
        }
    }
    std::string Translated(const char* text) const {
        const ToneDialogCaller* caller = record_.caller;
        if (!caller || !caller->translate) return text;
        char translation[256] = "";
        caller->translate(text, translation, sizeof(translation), caller->context);
        return translation;
    }

    const ToneDialogChannels& record_;
    std::vector<Channel> channels_;
    HWND dialog_ = 0;
};

INT_PTR ToneProcedure(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_INITDIALOG) {
        SetWindowLongPtr(dialog, DWLP_USER, lParam);
        reinterpret_cast<ToneDialog*>(lParam)->Open(dialog);
        return TRUE;
    }
    auto* tones = reinterpret_cast<ToneDialog*>(GetWindowLongPtr(dialog, DWLP_USER));
    if (!tones) return FALSE;
    switch (message) {
        case WM_COMMAND: tones->OnButton(LOWORD(wParam)); return TRUE;
        case WM_HSCROLL: tones->OnFactor(); return TRUE;
        case WM_HELP: tones->ShowHelp(); return TRUE;
        case WM_NOTIFY:
            if (reinterpret_cast<const NMHDR*>(lParam)->code != TCN_SELCHANGE) return FALSE;
            tones->ShowChannel();
            return TRUE;
        default: return FALSE;
    }
}

bool IsSound(const ToneDialogChannels* channels) {
    constexpr int levels = 256, highest = 255;
    return channels && channels->size == sizeof(ToneDialogChannels) && channels->count > 0 &&
           channels->levels == levels && channels->highestLevel == highest && channels->names &&
           channels->curves && channels->factors && channels->usesCurve && channels->colours &&
           channels->lowestFactor > 0 && channels->lowestFactor <= channels->highestFactor;
}

}  // namespace

int ShowGammaDialogA(HWND parent, ToneDialogChannels* channels, const char* font, int points) {
    if (!IsSound(channels)) return ERROR_INVALID_PARAMETER;
    const HMODULE module = ModuleFromAddress(reinterpret_cast<const void*>(&ShowGammaDialogA));
    const ControlClass controls[] = {DescribeControl<ToneCurveView>(ToneCurveView::name)};
    const ModuleControls own(module, controls);
    DialogTemplate layout = FindDialog(module, MAKEINTRESOURCE(TONE_DIALOG)).value();
    if (font) {
        layout.fontName = font;
        layout.fontSize = points;
    }
    ToneDialog dialog(*channels);
    const INT_PTR answer =
        DialogBoxIndirectParam(module, layout, parent, ToneProcedure, reinterpret_cast<LPARAM>(&dialog));
    return answer == IDOK ? 0 : ERROR_CANCELLED;
}

ExportTable ModuleExports() {
    return {{"ShowGammaDialogA", ShowGammaDialogA}};
}
