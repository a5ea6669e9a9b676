/*
 * Provides small COM classes with which tests exercise creation, calls across apartments, errors
 * and events. comServer ties them together: it maps identifiers and names to the functions that
 * create the objects, and lists the proxies that carry calls on their interfaces. A call through a
 * proxy goes to Call with the matching member of the interface and the unchanged arguments, and
 * ends in the method of the real object. Counter also works in the other direction, as Run fires
 * events from a thread of its own.
 */
#include "platform/com/testing/counter.h"

#include <thread>

#include "platform/com/server.h"
#include "platform/system/threads.h"

// Reading and writing Name share number 2, as a dispatch property has one identifier for both.
// Thread has no setter and can only be read.
const MemberTable ICounter::members = {
    Method(1, "Add", &ICounter::Add),       Property(2, "Name", &ICounter::get_Name, &ICounter::put_Name),
    Method(3, "Refuse", &ICounter::Refuse), Property(4, "Thread", &ICounter::Thread),
    Method(5, "Ask", &ICounter::Ask),       Method(6, "Run", &ICounter::Run),
};

namespace {

class Counter final : public Object<Automation<ICounter>, TellsErrors<ICounter>, EventSource<counterEvents>> {
  public:
    // A std::thread that is still joinable when destroyed ends the process. Waiting here also
    // keeps the members alive until the run has fired its last event.
    ~Counter() override {
        if (runner_.joinable()) runner_.join();
    }

  private:
    // Answers the running total, not the amount: after Add(2), Add(3) gives 5.
    HRESULT Add(LONG amount, LONG* total) override {
        *total = total_ += amount;
        return S_OK;
    }
    HRESULT get_Name(BSTR* name) override {
        *name = BStr(name_).Detach();
        return S_OK;
    }
    HRESULT put_Name(BSTR name) override {
        // View measures by the stored length and turns null into an empty text, so a null name
        // clears name_. The text is copied; the caller keeps the BSTR.
        name_ = View(name);
        return S_OK;
    }
    HRESULT Refuse(BSTR reason) override {
        // The error is thrown inside the function given to AnswerErrors, since the caller of an
        // interface has to get an HRESULT and no exception.
        return AnswerErrors(ICounter::iid, [&] { throw ComError(Result(0x80040FA2), Utf8(reason)); });
    }
    // Tells on which thread the body runs. A caller that compares it with its own thread sees
    // whether the call was carried into another apartment.
    HRESULT Thread(DWORD* id) override {
        *id = GetCurrentThreadId();
        return S_OK;
    }
    HRESULT Ask(IDispatch* other, VARIANT question, VARIANT* answer) override {
        const auto counter = ComPtr<IDispatch>(other).As<ICounter>();
        BStr name;
        if (!counter) return E_NOINTERFACE;
        const HRESULT result = counter->get_Name(name.Out());
        // An optional argument that was left out arrives as VT_ERROR. With the name "Scans", the
        // question "?" gives "Scans?", and no question gives "Scans".
        const bool asked = question.vt != VT_ERROR;
        *answer = Variant(name.Text() + (asked ? Variant(question).Text() : "")).Detach();
        return result;
    }
    HRESULT Run(LONG count) override {
        runner_ = std::thread([this, count] {
            // The new thread belongs to no apartment yet and needs one before it fires events. The
            // scope stands first, so it lasts until after Finished.
            const ApartmentScope apartment(COINIT_MULTITHREADED);
            // A count of 2 fires Counted with 1, Counted with 2, then Finished. Zero or less fires
            // Finished alone.
            for (LONG i = 1; i <= count; ++i) Fire(Counted, {"page", i});
            Fire(Finished);
        });
        return S_OK;
    }

    LONG total_ = 0;
    std::u16string name_;
    std::thread runner_;
};

class Archive final : public Object<IArchive> {
    HRESULT GetEntries(LONG count, BYTE** entries, DWORD* thread) override {
        *entries = static_cast<BYTE*>(CoTaskMemAlloc(static_cast<std::size_t>(count)));
        // Entries hold their own index, cut to a byte: number 299 holds 43.
        for (LONG i = 0; i < count; ++i) (*entries)[i] = static_cast<BYTE>(i);
        *thread = GetCurrentThreadId();
        return S_OK;
    }
    // The counter is made directly and not through the class table, so its threading model plays
    // no part. Its one reference passes to the caller.
    HRESULT OpenCounter(ICounter** counter) override {
        *counter = MakeObject<Counter>().Detach();
        return S_OK;
    }
};

class Broken final : public Object<IArchive> {
  public:
    // No object of this class ever comes to exist, so creating one shows how an error from a
    // constructor reaches the caller. The methods below merely make the class complete.
    Broken() { throw ComError(Result(0x80040305)); }

  private:
    HRESULT GetEntries(LONG, BYTE**, DWORD*) override { return E_NOTIMPL; }
    HRESULT OpenCounter(ICounter**) override { return E_NOTIMPL; }
};

// An operation added to IArchive needs its override here too, or the proxy stays abstract and
// can't be created.
struct ArchiveProxy final : Proxy<IArchive> {
    using Proxy::Proxy;
    HRESULT GetEntries(LONG count, BYTE** entries, DWORD* thread) override {
        return Call(&IArchive::GetEntries, count, entries, thread);
    }
    HRESULT OpenCounter(ICounter** counter) override { return Call(&IArchive::OpenCounter, counter); }
};

// The operations of ICounter itself stand here; those inherited from IDispatch are left to
// DispatchProxy.
struct CounterProxy final : DispatchProxy<ICounter> {
    using DispatchProxy::DispatchProxy;
    HRESULT Add(LONG amount, LONG* total) override { return Call(&ICounter::Add, amount, total); }
    HRESULT get_Name(BSTR* name) override { return Call(&ICounter::get_Name, name); }
    HRESULT put_Name(BSTR name) override { return Call(&ICounter::put_Name, name); }
    HRESULT Refuse(BSTR reason) override { return Call(&ICounter::Refuse, reason); }
    HRESULT Thread(DWORD* id) override { return Call(&ICounter::Thread, id); }
    HRESULT Ask(IDispatch* other, VARIANT question, VARIANT* answer) override {
        return Call(&ICounter::Ask, other, question, answer);
    }
    HRESULT Run(LONG count) override { return Call(&ICounter::Run, count); }
};

}  // namespace

// Counter is listed twice, so that tests can have the same code in a single-threaded apartment and
// in the multithreaded one. Archive names no threading model, which in COM means the first
// single-threaded apartment of the process.
const ComServer comServer{
    .classes = {{.id = "4C1D2A13-93B1-4E0C-8E55-0A6B1F3D7C01",
                 .description = "Counter Class",
                 .progId = "sample.Counter",
                 .threadingModel = "Apartment",
                 .create = CreateInstance<Counter>,
                 .insertable = true,
                 .more = {{"Control", ""}, {"ToolboxBitmap32", "%MODULE%, 101"}}},
                {.id = "4C1D2A18-93B1-4E0C-8E55-0A6B1F3D7C01",
                 .progId = "sample.FreeCounter",
                 .threadingModel = "Free",
                 .create = CreateInstance<Counter>},
                {.id = "4C1D2A14-93B1-4E0C-8E55-0A6B1F3D7C01",
                 .description = "Archive Class",
                 .progId = "sample.Archive",
                 .create = CreateInstance<Archive>},
                {.id = "4C1D2A15-93B1-4E0C-8E55-0A6B1F3D7C01",
                 .progId = "sample.Broken",
                 .threadingModel = "Both",
                 .create = CreateInstance<Broken>}},
    .library = {.id = "4C1D2A16-93B1-4E0C-8E55-0A6B1F3D7C01", .help = "sample 1.0 Type Library"},
    .proxies = {ProxyFor<ArchiveProxy>("IArchive"), ProxyFor<CounterProxy>("ICounter")},
};
