// Two classes for tests: one called by name and by place, with events; one called by place alone, in the
// first apartment.
#pragma once

#include "platform/com/members.h"
#include "platform/com/proxy.h"

inline constexpr GUID counterEvents{"4C1D2A10-93B1-4E0C-8E55-0A6B1F3D7C01"};
enum CounterEvent : DISPID { Counted = 1, Finished = 2 };

struct ICounter : Interface<"4C1D2A11-93B1-4E0C-8E55-0A6B1F3D7C01", IDispatch> {
    virtual HRESULT Add(LONG amount, LONG* total) = 0;
    virtual HRESULT get_Name(BSTR* name) = 0;
    virtual HRESULT put_Name(BSTR name) = 0;
    virtual HRESULT Refuse(BSTR reason) = 0;
    virtual HRESULT Thread(DWORD* id) = 0;
    virtual HRESULT Ask(IDispatch* other, VARIANT question,
                        VARIANT* answer) = 0;  // the name of the other one
    virtual HRESULT Run(LONG count) = 0;       // counts on a thread of its own, with an event each time

    static const MemberTable members;
};

struct IArchive : Interface<"4C1D2A12-93B1-4E0C-8E55-0A6B1F3D7C01"> {
    virtual HRESULT GetEntries(LONG count, BYTE** entries,
                               DWORD* thread) = 0;  // to be freed with CoTaskMemFree
    virtual HRESULT OpenCounter(ICounter** counter) = 0;
};
