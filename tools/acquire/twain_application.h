// A program that speaks TWAIN, as far as all of them are alike: it opens the source manager and a source, chooses, and
// hears when pages are ready.
#pragma once

#include <cstring>
#include <stdexcept>

#include "platform/system/memory.h"
#include "platform/system/optional_library.h"
#include "platform/window/message.h"
#include "twain/twain.h"

// The constructor opens the source manager, and the destructor closes the source and then the
// manager, also when an exception ends the scan. In between the order is Open, the capabilities,
// Enable, WaitForSource, and EndTransfer after each page. Copies are forbidden, because each would
// close the same source again.
class TwainApplication {
  public:
    explicit TwainApplication(const char* name) : manager_("TWAIN_32.DLL", {"DSM_Entry"}) {
        if (!manager_) throw std::runtime_error("The TWAIN source manager isn't installed.");
        identity_.ProtocolMajor = 1;
        identity_.ProtocolMinor = 9;
        identity_.SupportedGroups = DG_CONTROL | DG_IMAGE;
        // The last byte stays 0 from the initialization of identity_, so a name that is too long
        // is cut and still ends properly.
        std::strncpy(identity_.ProductName, name, sizeof(identity_.ProductName) - 1);
        Ask(DG_CONTROL, DAT_PARENT, MSG_OPENDSM, &window_);
    }
    ~TwainApplication() {
        Close();
        Ask(DG_CONTROL, DAT_PARENT, MSG_CLOSEDSM, &window_);
    }
    TwainApplication(const TwainApplication&) = delete;
    TwainApplication& operator=(const TwainApplication&) = delete;

    // ---- Triplets to the manager and to the source
    TW_UINT16 Ask(TW_UINT32 group, TW_UINT16 dat, TW_UINT16 message, void* data) {
        // Without a destination the triplet is meant for the manager itself.
        return Entry()(&identity_, nullptr, group, dat, message, data);
    }
    TW_UINT16 Call(TW_UINT32 group, TW_UINT16 dat, TW_UINT16 message, void* data) {
        return Entry()(&identity_, &source_, group, dat, message, data);
    }

    bool Open() {  // the usual source
        // An empty identity asks the manager for the default source. The manager fills in source_,
        // which later calls need as their destination.
        source_ = {};
        isOpen_ = Ask(DG_CONTROL, DAT_IDENTITY, MSG_OPENDS, &source_) == TWRC_SUCCESS;
        return isOpen_;
    }
    // Keeps source_ as Open has left it, so that the same source is asked for by its identity.
    bool OpenAgain() { return Ask(DG_CONTROL, DAT_IDENTITY, MSG_OPENDS, &source_) == TWRC_SUCCESS; }
    void Close() {
        if (!isOpen_) return;
        Ask(DG_CONTROL, DAT_IDENTITY, MSG_CLOSEDS, &source_);
        isOpen_ = false;
    }

    TW_UINT16 Condition() {
        TW_STATUS status{};
        // When Open has failed there is no source to ask, and the manager knows the reason.
        isOpen_ ? Call(DG_CONTROL, DAT_STATUS, MSG_GET, &status)
                : Ask(DG_CONTROL, DAT_STATUS, MSG_GET, &status);
        return status.ConditionCode;
    }

    // ---- Capabilities with one value
    template <typename Item>
    bool Set(TW_UINT16 id, TW_UINT16 type, const Item& item) {
        // Lays out a TW_ONEVALUE by hand: two bytes for the type, then the item. An item may be no
        // larger than a TW_STR32.
        std::uint8_t bytes[2 + sizeof(TW_STR32)] = {};
        std::memcpy(bytes, &type, sizeof(type));
        std::memcpy(bytes + 2, &item, sizeof(item));
        TW_CAPABILITY capability{id, TWON_ONEVALUE, GlobalAlloc(GHND, sizeof(bytes))};
        std::memcpy(GlobalLock(capability.hContainer), bytes, sizeof(bytes));
        GlobalUnlock(capability.hContainer);
        const bool isDone = Call(DG_CONTROL, DAT_CAPABILITY, MSG_SET, &capability) == TWRC_SUCCESS;
        // For MSG_SET the container belongs to the application, which frees it whether or not the
        // source has accepted the value.
        GlobalFree(capability.hContainer);
        return isDone;
    }
    bool SetNumber(TW_UINT16 id, int number) { return Set(id, TWTY_UINT16, static_cast<TW_UINT16>(number)); }
    bool SetSwitch(TW_UINT16 id, bool isOn) { return Set(id, TWTY_BOOL, static_cast<TW_BOOL>(isOn)); }
    bool SetMeasure(TW_UINT16 id, double value) { return Set(id, TWTY_FIX32, ToFix(value)); }

    static TW_FIX32 ToFix(double value) {
        // Sixteen bits for the whole part and sixteen for the fraction, rounded to the nearest:
        // 8.5 becomes 557056, thus 8 and 32768. Negative values round down in the whole part:
        // -0.25 becomes -1 and 49152. The value must fit into 16 bits with its sign.
        const auto parts = static_cast<TW_INT32>(value * 65536 + (value < 0 ? -0.5 : 0.5));
        return {static_cast<TW_INT16>(parts >> 16), static_cast<TW_UINT16>(parts)};
    }

    // ---- Scanning
    bool Enable(bool showsWindow) {
        TW_USERINTERFACE userInterface{showsWindow, FALSE, window_};
        return Call(DG_CONTROL, DAT_USERINTERFACE, MSG_ENABLEDS, &userInterface) == TWRC_SUCCESS;
    }
    void Disable() {
        TW_USERINTERFACE userInterface{};
        Call(DG_CONTROL, DAT_USERINTERFACE, MSG_DISABLEDS, &userInterface);
    }
    // What the source has to say: MSG_XFERREADY, MSG_CLOSEDSREQ..., or MSG_NULL.
    TW_UINT16 Hear(MSG& message) {
        TW_EVENT event{&message, MSG_NULL};
        // The source sees each message first. Only what it doesn't claim is dispatched here, or
        // its window would get messages twice.
        if (Call(DG_CONTROL, DAT_EVENT, MSG_PROCESSEVENT, &event) == TWRC_NOTDSEVENT) {
            TranslateMessage(&message);
            DispatchMessage(&message);
        }
        return event.TWMessage;
    }
    // Waits until the user of the source's window has decided.
    TW_UINT16 WaitForSource() {
        MSG message{};
        // An empty message goes first, so that a source that is ready already is heard before
        // GetMessage blocks. If the queue ends, MSG_NULL is returned.
        TW_UINT16 heard = Hear(message);
        while (heard == MSG_NULL && GetMessage(&message, 0, 0, 0) > 0) heard = Hear(message);
        return heard;
    }
    // How many pages are still to come, -1 when nobody knows.
    int EndTransfer() {
        TW_PENDINGXFERS pending{};
        Call(DG_CONTROL, DAT_PENDINGXFERS, MSG_ENDXFER, &pending);
        // The count has no sign in TWAIN: 0xFFFF becomes -1. If the source fills in nothing, the
        // answer is 0 and a loop over the pages ends.
        return static_cast<TW_INT16>(pending.Count);
    }

  private:
    DSMENTRYPROC* Entry() const { return manager_.Find<DSMENTRYPROC>("DSM_Entry"); }

    const OptionalLibrary manager_;
    HWND window_ = 0;
    TW_IDENTITY identity_{}, source_{};
    bool isOpen_ = false;
};
