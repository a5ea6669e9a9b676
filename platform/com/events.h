// Events: an object that has some offers a connection point for each interface of theirs, where listeners
// connect.
//
//     const EventConnection events(engine.Get(), engineEvents,
//                                  MakeListener(engineEvents, [&](DISPID event, auto arguments) {
//         if (event == PageReady) Show(arguments[0]);
//     }));
//
// The sender's side is EventSource in server.h.
#pragma once

#include <functional>
#include <span>

#include "platform/com/automation.h"

struct IConnectionPoint;
struct IConnectionPointContainer;

struct CONNECTDATA {
    IUnknown* pUnk = nullptr;
    DWORD dwCookie = 0;
};

// S_FALSE when fewer came than were asked for.
struct IEnumConnections : Interface<"B196B287-BAB4-101A-B69C-00AA00341D07"> {
    virtual HRESULT Next(DWORD count, CONNECTDATA* connections, DWORD* fetched) = 0;
    virtual HRESULT Skip(DWORD count) = 0;
    virtual HRESULT Reset() = 0;
    virtual HRESULT Clone(IEnumConnections** clone) = 0;
};

struct IEnumConnectionPoints : Interface<"B196B285-BAB4-101A-B69C-00AA00341D07"> {
    virtual HRESULT Next(DWORD count, IConnectionPoint** points, DWORD* fetched) = 0;
    virtual HRESULT Skip(DWORD count) = 0;
    virtual HRESULT Reset() = 0;
    virtual HRESULT Clone(IEnumConnectionPoints** clone) = 0;
};

struct IConnectionPoint : Interface<"B196B286-BAB4-101A-B69C-00AA00341D07"> {
    virtual HRESULT GetConnectionInterface(IID* id) = 0;
    virtual HRESULT GetConnectionPointContainer(IConnectionPointContainer** container) = 0;
    virtual HRESULT Advise(IUnknown* listener, DWORD* cookie) = 0;
    virtual HRESULT Unadvise(DWORD cookie) = 0;
    virtual HRESULT EnumConnections(IEnumConnections** connections) = 0;
};

struct IConnectionPointContainer : Interface<"B196B284-BAB4-101A-B69C-00AA00341D07"> {
    virtual HRESULT EnumConnectionPoints(IEnumConnectionPoints** points) = 0;
    virtual HRESULT FindConnectionPoint(REFIID id, IConnectionPoint** point) = 0;
};

// An object that passes on the events it is called with, their arguments in natural order. It is called in
// the apartment of whoever connects it. What `hear` throws is told on the error output, and the sender goes on.
ComPtr<IDispatch> MakeListener(REFIID events,
                               std::function<void(DISPID event, std::span<const Variant> arguments)> hear);

// Connected for as long as this lives.
class EventConnection {
  public:
    EventConnection() = default;
    // `source` is the object that has the events. Result() tells how it went.
    EventConnection(IUnknown* source, REFIID events, const ComPtr<IDispatch>& listener);
    EventConnection(EventConnection&& other) noexcept
        : point_(std::move(other.point_)), cookie_(std::exchange(other.cookie_, 0)), result_(other.result_) {}
    EventConnection& operator=(EventConnection other) noexcept;
    ~EventConnection();

    HRESULT Result() const { return result_; }

  private:
    ComPtr<IConnectionPoint> point_;
    DWORD cookie_ = 0;
    HRESULT result_ = CONNECT_E_NOCONNECTION;
};
