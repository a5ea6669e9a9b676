/*
 * Connects listeners to the events of an object and carries each event from sender to handler.
 * EventConnection finds the source's connection point, advises it of a listener and takes that
 * back at its own end. EventPoint keeps the listeners under a lock, and Fire calls a copy of the
 * list, so the lock isn't held while handlers run. Arguments are reversed by Fire and put back in
 * natural order by Listener. Enumerators walk through copies, which later connections don't
 * change.
 */
#include "platform/com/events.h"

#include <algorithm>
#include <cstdio>
#include <exception>

#include "platform/com/server.h"
#include "platform/system/locale.h"

namespace {

struct Connection {
    SharedObject listener;
    DWORD cookie;
};

// Any thread may hold and ask them, so what they hand out is made for the thread that asks.
void Give(const SharedObject& point, IConnectionPoint*& target) {
    // Detach leaves the reference to the caller, who has to release it.
    target = point.Get<IConnectionPoint>().Detach();
}
void Give(const Connection& connection, CONNECTDATA& target) {
    target = {connection.listener.Get().Detach(), connection.cookie};
}

// Serves both kinds of lists: Kept is how an item is stored, Given how it is handed out, and the
// overloads of Give lead from one to the other.
template <typename I, typename Kept, typename Given>
class Enumerator final : public Object<I, IAgileObject> {
  public:
    explicit Enumerator(std::vector<Kept> items, std::size_t next = 0)
        : items_(std::move(items)), next_(next) {}

    // Stops at the count or at the end, whichever is first. With three items and the position at
    // 2, asking for five gives one, sets fetched to 1 and answers S_FALSE.
    HRESULT Next(DWORD count, Given* items, DWORD* fetched) override {
        const std::lock_guard guard(lock_);
        DWORD given = 0;
        while (given < count && next_ < items_.size()) Give(items_[next_++], items[given++]);
        if (fetched) *fetched = given;
        return given == count ? S_OK : S_FALSE;
    }
    HRESULT Skip(DWORD count) override {
        const std::lock_guard guard(lock_);
        // Compared with what is left, so the position can't pass the end, however large the count
        // is.
        const std::size_t left = items_.size() - next_;
        next_ += std::min<std::size_t>(count, left);
        return count <= left ? S_OK : S_FALSE;
    }
    HRESULT Reset() override {
        const std::lock_guard guard(lock_);
        next_ = 0;
        return S_OK;
    }
    // The copy starts at the present position and moves on its own from there.
    HRESULT Clone(I** clone) override {
        const std::lock_guard guard(lock_);
        *clone = MakeObject<Enumerator>(items_, next_).Detach();
        return S_OK;
    }

  private:
    std::mutex lock_;
    // Never changes, so the lock is there for next_.
    const std::vector<Kept> items_;
    std::size_t next_;
};

class Listener final : public Object<IDispatch> {
  public:
    using Hear = std::function<void(DISPID, std::span<const Variant>)>;

    Listener(REFIID events, Hear hear) : events_(events), hear_(std::move(hear)) {}

  private:
    void* FindInterface(REFIID id) override {
        // Whoever asks for the event interface itself gets the IDispatch, since the events arrive
        // through Invoke.
        return Object::FindInterface(id == events_ ? IDispatch::iid : id);
    }

    HRESULT GetTypeInfoCount(UINT* count) override {
        *count = 0;
        return S_OK;
    }
    HRESULT GetTypeInfo(UINT, LCID, ITypeInfo**) override { return E_NOTIMPL; }
    HRESULT GetIDsOfNames(REFIID, WCHAR**, UINT, LCID, DISPID*) override { return E_NOTIMPL; }
    HRESULT Invoke(DISPID event, REFIID, LCID, WORD, DISPPARAMS* given, VARIANT*, EXCEPINFO*,
                   UINT*) override {
        return AnswerErrors(events_, [&] {
            std::vector<Variant> arguments;
            // DISPPARAMS holds the last argument first, so this counts down: for (a, b) it finds
            // b, a and hands on a, b. The test before the decrement also suits an unsigned index
            // and no arguments.
            for (UINT i = given->cArgs; i-- > 0;) arguments.emplace_back(given->rgvarg[i]);
            try {
                hear_(event, arguments);
            } catch (const std::exception& fault) {
                std::fprintf(stderr, "The handler of event %ld has failed: %s\n", static_cast<long>(event), fault.what());
                // Thrown on so that AnswerErrors makes it the result of this call.
                throw;
            }
        });
    }

    const IID events_;
    const Hear hear_;
};

}  // namespace

ComPtr<IDispatch> MakeListener(REFIID events, std::function<void(DISPID, std::span<const Variant>)> hear) {
    return MakeObject<Listener>(events, std::move(hear));
}

// --- Connections ---

EventConnection::EventConnection(IUnknown* source, REFIID events, const ComPtr<IDispatch>& listener) {
    const auto container = ComPtr<IUnknown>(source).As<IConnectionPointContainer>();
    // Without a container result_ keeps its first value, CONNECT_E_NOCONNECTION.
    if (!container) return;
    result_ = container->FindConnectionPoint(events, point_.Out());
    if (SUCCEEDED(result_)) result_ = point_->Advise(listener.Get(), &cookie_);
}

// The parameter leaves with the old connection and ends it in its destructor.
EventConnection& EventConnection::operator=(EventConnection other) noexcept {
    std::swap(point_, other.point_);
    std::swap(cookie_, other.cookie_);
    std::swap(result_, other.result_);
    return *this;
}

EventConnection::~EventConnection() {
    // Cookie 0 means not connected, which is also what a moved connection is left with.
    if (cookie_) point_->Unadvise(cookie_);
}

// --- The sender's side ---

ComPtr<IEnumConnectionPoints> EnumeratePoints(std::vector<ComPtr<IConnectionPoint>> points) {
    std::vector<SharedObject> shared;
    for (const auto& point : points) shared.emplace_back(point.Get());
    return MakeObject<Enumerator<IEnumConnectionPoints, SharedObject, IConnectionPoint*>>(std::move(shared));
}

// Answers for the point alone; the owner's interfaces are reached through
// GetConnectionPointContainer.
HRESULT EventPoint::QueryInterface(REFIID id, void** result) {
    *result = id == IUnknown::iid || id == IConnectionPoint::iid ? this : nullptr;
    if (!*result) return E_NOINTERFACE;
    AddRef();
    return S_OK;
}

HRESULT EventPoint::GetConnectionInterface(IID* id) {
    *id = events_;
    return S_OK;
}

HRESULT EventPoint::GetConnectionPointContainer(IConnectionPointContainer** container) {
    *container = ComPtr<IConnectionPointContainer>(&owner_).Detach();
    return S_OK;
}

HRESULT EventPoint::Advise(IUnknown* listener, DWORD* cookie) {
    if (!listener || !cookie) return E_POINTER;
    // Fire speaks to listeners through IDispatch only, so one without it is refused at once.
    if (!ComPtr<IUnknown>(listener).As<IDispatch>()) return CONNECT_E_CANNOTCONNECT;
    const SharedObject object(listener);
    // Taken after the listener has been asked, so that a listener calling back from there doesn't
    // meet a held lock.
    const std::lock_guard guard(lock_);
    *cookie = ++lastCookie_;
    listeners_.push_back({*cookie, object});
    return S_OK;
}

HRESULT EventPoint::Unadvise(DWORD cookie) {
    SharedObject leaving;  // let go outside the lock
    // Must stay below leaving: locals end in reverse order, so the lock is free before the
    // listener's reference goes, and its end may call this point again.
    const std::lock_guard guard(lock_);
    const auto found = std::ranges::find(listeners_, cookie, &Listener::cookie);
    if (found == listeners_.end()) return CONNECT_E_NOCONNECTION;
    leaving = found->object;
    listeners_.erase(found);
    return S_OK;
}

HRESULT EventPoint::EnumConnections(IEnumConnections** connections) {
    std::vector<Connection> present;
    for (const Listener& listener : Listeners()) present.push_back({listener.object, listener.cookie});
    *connections =
        MakeObject<Enumerator<IEnumConnections, Connection, CONNECTDATA>>(std::move(present)).Detach();
    return S_OK;
}

// Hands out a copy, so callers can go through it without the lock while others connect or leave.
std::vector<EventPoint::Listener> EventPoint::Listeners() {
    const std::lock_guard guard(lock_);
    return listeners_;
}

Variant EventPoint::Fire(DISPID event, std::span<const Variant> arguments) {
    // Invoke expects the last argument first. All listeners are given this same array.
    std::vector<Variant> reversed(arguments.rbegin(), arguments.rend());
    DISPPARAMS parameters{.rgvarg = reversed.data(), .cArgs = static_cast<UINT>(reversed.size())};
    Variant answer;
    // Walks through a copy, so handlers may connect or disconnect meanwhile, and Unadvise below
    // doesn't disturb the loop. One that leaves during the round may still be called in it.
    for (const Listener& listener : Listeners()) {
        const auto target = listener.object.Get<IDispatch>();
        const HRESULT result = target ? target->Invoke(event, GUID_NULL, LOCALE_USER_DEFAULT, DISPATCH_METHOD,
                                                       &parameters, answer.Out(), nullptr, nullptr)
                                      : RPC_E_DISCONNECTED;
        // Only a listener that is gone is dropped, including one whose IDispatch can't be had any
        // more. Other failures are passed over, and the next listener gets its turn.
        if (result == RPC_E_DISCONNECTED) Unadvise(listener.cookie);
    }
    // All calls share one answer, so a later one replaces an earlier one.
    return answer;
}
