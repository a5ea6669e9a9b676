// Choices in a list that is always open.
#include "kit/dialogs/choice_list.h"
#include "kit/dialogs/control_classes.h"

namespace {

class SDKListBoxC final : public ChoiceListControl {
  public:
    explicit SDKListBoxC(const ControlOrigin& origin) : ChoiceListControl(origin, messages) {}

  private:
    static constexpr Messages messages{LB_RESETCONTENT, LB_ADDSTRING, LB_FINDSTRINGEXACT, LB_GETCURSEL,
                                       LB_SETCURSEL,    LB_GETTEXT,   LB_GETTEXTLEN};

    HWND CreateInner() override {
        return MakeInner("LISTBOX", LBS_NOTIFY | LBS_NOINTEGRALHEIGHT | WS_VSCROLL, WS_EX_CLIENTEDGE);
    }
    void ShowValue() override { Refresh(); }
    void OnNotification(UINT code) override {
        if (code == LBN_SELCHANGE) StoreChosen();
    }
};

}  // namespace

const ControlFactory MakeListBox = MakeControl<SDKListBoxC>;
