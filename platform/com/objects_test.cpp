// Objects of a server module, used from several apartments.
#include <gmock/gmock.h>

#include <thread>

#include "platform/com/control.h"
#include "platform/com/error_info.h"
#include "platform/com/events.h"
#include "platform/com/server.h"
#include "platform/com/testing/counter.h"
#include "platform/com/testing/late_bound.h"
#include "platform/system/files.h"
#include "platform/system/module.h"
#include "platform/system/registry.h"
#include "platform/system/sync.h"
#include "platform/system/threads.h"
#include "platform/system/waitable.h"
#include "platform/window/message.h"

namespace {

using testing::ElementsAre;

constexpr CLSID counterClass{"4C1D2A13-93B1-4E0C-8E55-0A6B1F3D7C01"};

class Objects : public testing::Test {
  protected:
    // The export must take no arguments and answer an HRESULT, since it is called through exactly
    // that type.
    static HRESULT CallModule(const char* function) {
        return FindExport<HRESULT()>(LoadLibrary("counter_server"), function)();
    }
    // Registers once for the whole suite, so a test that takes the registration away has to put it
    // back before it ends.
    static void SetUpTestSuite() { ASSERT_EQ(CallModule("DllRegisterServer"), S_OK); }
    // Runs when the test body has returned, so its local pointers and apartments are gone already.
    // An object that is still counted then was kept by something else.
    void TearDown() override {
        EXPECT_EQ(CallModule("DllCanUnloadNow"), S_OK) << "an object was left behind";
    }

    // A missing value becomes a visible text, so a failed comparison shows what was absent and
    // doesn't throw.
    static std::string Registered(const char* key, const char* name = "") {
        return ReadRegistryText(HKEY_CLASSES_ROOT, key, name).value_or("(none)");
    }
    // Serves this thread's messages until the condition holds. Calls from other threads into this
    // apartment are answered here, so a test that waits for such a thread must pump and not just
    // join it. There is no time limit: a condition that never comes true hangs the test.
    template <typename Condition>
    static void Pump(const Condition& isDone) {
        MSG message;
        while (!isDone()) {
            while (PeekMessage(&message, 0, 0, 0, PM_REMOVE)) DispatchMessage(&message);
            // Wakes for a new message or after 20 ms. The time matters because a condition such as
            // an atomic flag can change without any message being sent.
            MsgWaitForMultipleObjects(0, nullptr, FALSE, 20, QS_ALLINPUT);
        }
    }
};

TEST_F(Objects, RegisterAndUnregister) {
    const std::string key = "CLSID\\" + GuidText(counterClass);
    // The general name leads to the versioned one: "sample.Counter" plus ".1".
    EXPECT_EQ(Registered("sample.Counter\\CurVer"), "sample.Counter.1");
    EXPECT_EQ(Registered("sample.Counter.1\\CLSID"), GuidText(counterClass));
    EXPECT_EQ(Registered((key + "\\InprocServer32").c_str(), "ThreadingModel"), "Apartment");
    // Only the end is compared, because the folder in front of it depends on where the module was
    // loaded from.
    EXPECT_THAT(Registered((key + "\\ToolboxBitmap32").c_str()),
                testing::EndsWith("counter_server.dll, 101"));
    EXPECT_EQ(Registered("TypeLib\\{4C1D2A16-93B1-4E0C-8E55-0A6B1F3D7C01}\\1.0"), "sample 1.0 Type Library");

    EXPECT_EQ(CallModule("DllUnregisterServer"), S_OK);
    HKEY left = 0;
    // The class's own key must be gone, while the CLSID key above it, opened next, must have
    // survived the deletion.
    EXPECT_NE(RegOpenKeyEx(HKEY_CLASSES_ROOT, key.c_str(), 0, KEY_READ, &left), 0);
    ASSERT_EQ(RegOpenKeyEx(HKEY_CLASSES_ROOT, "CLSID", 0, KEY_READ, &left), 0);
    RegCloseKey(left);
    ComPtr<ICounter> counter;
    // Without an apartment the call fails for that reason, even though the class is missing too.
    // Once there is one, the missing class shows: by id it isn't registered, and by name there is
    // no id to be found.
    EXPECT_EQ(CreateObject(counterClass, counter), CO_E_NOTINITIALIZED);
    const ApartmentScope apartment;
    EXPECT_EQ(CreateObject(counterClass, counter), REGDB_E_CLASSNOTREG);
    EXPECT_EQ(CreateObject("sample.Counter", counter), CO_E_CLASSSTRING);
    // The other tests of the suite create their objects through this registration.
    EXPECT_EQ(CallModule("DllRegisterServer"), S_OK);
}

TEST_F(Objects, ComeFromWhereTheirModuleIsNow) {
    const ApartmentScope apartment;
    const std::string server = "CLSID\\" + GuidText(counterClass) + "\\InprocServer32";
    // Replaces the registered path with one in another folder. The object must be created all the
    // same, so the path alone can't decide where the module is looked for.
    ASSERT_TRUE(WriteRegistryText(HKEY_CLASSES_ROOT, server.c_str(), "", "C:\\Earlier\\counter_server.dll"));
    ComPtr<ICounter> counter;
    EXPECT_EQ(CreateObject("sample.Counter", counter), S_OK);
}

TEST_F(Objects, AnswerByPlaceAndByName) {
    const ApartmentScope apartment;
    ComPtr<ICounter> counter;
    ASSERT_EQ(CreateObject("sample.Counter", counter), S_OK);
    LONG total = 0;
    // The total grows through the whole test: 5 by this call, 7 after adding 2 by name, 8 after
    // adding 1 with a variable for the result.
    EXPECT_EQ(counter->Add(5, &total), S_OK);

    const LateBound named(counter.Get());
    // The lower-case name finds Add as well, since names are matched without regard to case.
    EXPECT_EQ(named.Call("add", {"2"}).Number(), 7);
    named.Put("Name", "Größe");
    EXPECT_EQ(named.Get("Name").Text(), "Größe");
    // Ask answers with the name of the given counter followed by the question: "Größe" and "?"
    // give "Größe?".
    EXPECT_EQ(named.Call("Ask", {counter, "?"}).Text(), "Größe?");
    EXPECT_EQ(named.Call("Ask", {counter}).Text(), "Größe") << "the question may be left out";

    // Passes the result parameter as a second argument, by reference. The sum must then arrive in
    // the variable that it points to, which has to outlive the call.
    Variant variable;  // in place of the result
    VARIANT pointer;
    pointer.vt = VT_BYREF | VT_VARIANT;
    pointer.pvarVal = &variable;
    named.Call("Add", {1, Variant(pointer)});
    EXPECT_EQ(variable.Number(), 8);

    // Turns the exception of a call into its code. A call that doesn't throw gives S_OK, so an
    // unexpected success fails the comparison too.
    const auto failure = [&](auto call) {
        try {
            call();
        } catch (const ComError& error) {
            return error.Code();
        }
        return S_OK;
    };
    EXPECT_EQ(failure([&] { named.Call("Subtract", {1}); }), DISP_E_UNKNOWNNAME);
    EXPECT_EQ(failure([&] { named.Call("Add", {"one"}); }), DISP_E_TYPEMISMATCH);
    // Add takes one argument, or two when the second is for the result, so none and three are both
    // refused.
    EXPECT_EQ(failure([&] { named.Call("Add"); }), DISP_E_BADPARAMCOUNT);
    EXPECT_EQ(failure([&] { named.Call("Add", {1, 2, 3}); }), DISP_E_BADPARAMCOUNT);
    // Thread can be read by name but not set, which is reported differently from a name that is
    // unknown.
    EXPECT_EQ(failure([&] { named.Put("Thread", 1); }), DISP_E_MEMBERNOTFOUND);
}

TEST_F(Objects, TellWhatWentWrong) {
    // Tries the same refusal by place and by name. The HRESULT holds only the code, so the text
    // must reach the caller separately, on both ways. The failure after each call catches the case
    // that nothing is thrown.
    const auto check = [](const ComPtr<ICounter>& counter) {
        try {
            Check(counter->Refuse(BStr("No paper.")));
            ADD_FAILURE();
        } catch (const ComError& error) {
            EXPECT_EQ(error.Code(), Result(0x80040FA2));
            EXPECT_EQ(error.Message(), "No paper.");
        }
        try {
            LateBound(counter.Get()).Call("Refuse", {"No paper."});
            ADD_FAILURE();
        } catch (const ComError& error) {
            EXPECT_EQ(error.Code(), Result(0x80040FA2));
            EXPECT_EQ(error.Message(), "No paper.");
        }
    };
    // The class is registered as "Apartment", so the first kind holds the object itself, while the
    // second has to reach it in another apartment. Each round has its own apartment, declared
    // before the counter so that the counter is let go first.
    for (const DWORD kind :
         {COINIT_APARTMENTTHREADED, COINIT_MULTITHREADED}) {  // in the same one, and from another
        const ApartmentScope apartment(kind);
        ComPtr<ICounter> counter;
        ASSERT_EQ(CreateObject("sample.Counter", counter), S_OK);
        check(counter);
    }
    const ApartmentScope apartment;
    ComPtr<IArchive> broken;
    // The caller must get this very code from a failed creation, not a general one.
    EXPECT_EQ(CreateObject("sample.Broken", broken), Result(0x80040305));
}

TEST_F(Objects, FireEventsIntoTheListenersApartment) {
    const ApartmentScope apartment;
    const DWORD thread = GetCurrentThreadId();
    ComPtr<ICounter> counter;
    ASSERT_EQ(CreateObject("sample.Counter", counter), S_OK);
    std::vector<std::string> heard;
    // Runs on the listener's thread, as its first line checks, so the list needs no lock. A page
    // event adds its two arguments joined, such as "page1".
    const auto hear = [&](DISPID event, std::span<const Variant> arguments) {
        EXPECT_EQ(GetCurrentThreadId(), thread);
        heard.push_back(event == Finished ? "finished" : arguments[0].Text() + arguments[1].Text());
    };
    // Declared after the list and the lambda, which refers to that list, so the connection is
    // destroyed before them.
    const EventConnection events(counter.Get(), counterEvents, MakeListener(counterEvents, hear));
    ASSERT_EQ(events.Result(), S_OK);
    EXPECT_EQ(counter->Run(3), S_OK);
    // Events from another thread come in only while this one pumps. The last one, "finished",
    // tells that no more pages are to be waited for.
    Pump([&] { return !heard.empty() && heard.back() == "finished"; });
    EXPECT_THAT(heard, ElementsAre("page1", "page2", "page3", "finished"));
}

// The way of a capture application's sink to the thread that sends events.
TEST_F(Objects, AreCalledFromOtherThreadsOnTheirOwn) {
    const ApartmentScope apartment;
    const DWORD thread = GetCurrentThreadId();
    ComPtr<ICounter> counter;
    ASSERT_EQ(CreateObject("sample.Counter", counter), S_OK);
    counter->put_Name(BStr("first"));
    // Made in the counter's own apartment. The other thread takes its pointer from this and must
    // not use the counter's pointer directly.
    const SharedObject shared(counter.Get());

    std::atomic<bool> done = false;
    std::thread other([&] {
        const ApartmentScope otherApartment;
        const auto sink = shared.Get<IDispatch>();
        EXPECT_NE(sink, ComPtr<IDispatch>(counter));
        EXPECT_EQ(LateBound(sink.Get()).Get("Thread").As(VT_UI4).ulVal, thread);

        // An object of this thread goes along and is called back from there.
        ComPtr<ICounter> own;
        EXPECT_EQ(CreateObject("sample.Counter", own), S_OK);
        own->put_Name(BStr("second"));
        // The call goes to the first thread, which has to call back for the name of an object
        // living here, while this thread waits for the answer. The next line goes the opposite
        // way, with the object here asking the first thread.
        EXPECT_EQ(LateBound(sink.Get()).Call("Ask", {own}).Text(), "second");
        EXPECT_EQ(LateBound(own.Get()).Call("Ask", {sink}).Text(), "first");
        done = true;
    });
    // Joining at once would block both threads: the other one waits for answers that only this one
    // can give.
    Pump([&] { return done.load(); });
    other.join();
}

// A free object may call back while this thread waits for its answer.
TEST_F(Objects, CallBackWhileTheyAreCalled) {
    const ApartmentScope apartment;
    ComPtr<ICounter> own;
    ComPtr<ICounter> free;
    ASSERT_EQ(CreateObject("sample.Counter", own), S_OK);
    ASSERT_EQ(CreateObject("sample.FreeCounter", free), S_OK);
    own->put_Name(BStr("mine"));
    DWORD thread = 0;
    // The free object must run on a different thread, or the call below would be a plain one and
    // prove nothing about calling back.
    EXPECT_EQ(free->Thread(&thread), S_OK);
    EXPECT_NE(thread, GetCurrentThreadId());
    Variant answer;
    // To answer, the free object needs the name of a counter that lives on this waiting thread.
    // Nothing pumps here, so the wait inside the call must itself serve the incoming one.
    EXPECT_EQ(free->Ask(own.Get(), Variant(), answer.Out()), S_OK);
    EXPECT_EQ(answer.Text(), "mine");
}

// Covers a call that is already waiting when the apartment ends, and one made afterwards. The
// events fix the order: the object is shared, fetched by the other side, and then its thread stops
// answering. Both calls must fail and not wait forever.
TEST_F(Objects, FailWhenTheirApartmentHasEnded) {
    SharedObject shared;
    Event created{Event::Manual};
    Event fetched{Event::Manual};
    Event deaf{Event::Manual};
    std::thread home([&] {
        const ApartmentScope apartment;
        ComPtr<ICounter> counter;
        EXPECT_EQ(CreateObject("sample.Counter", counter), S_OK);
        shared = SharedObject(counter.Get());
        created.Set();
        // Keeps the apartment answering until the other side has its pointer. After that the
        // thread only sleeps and leaves, so the call to Add finds nobody to serve it.
        WaitForAnswer(fetched);
        deaf.Set();
        Sleep(20);  // the next call waits by now
    });
    // The shared object is written by the other thread, so it may be read only after this event.
    WaitForAny({&created}, INFINITE);
    const ApartmentScope apartment(COINIT_MULTITHREADED);
    const auto counter = shared.Get<ICounter>();
    ASSERT_TRUE(counter);
    fetched.Set();
    WaitForAny({&deaf}, INFINITE);
    LONG total = 0;
    EXPECT_EQ(counter->Add(1, &total), RPC_E_DISCONNECTED);
    home.join();
    EXPECT_EQ(counter->Add(1, &total), RPC_E_DISCONNECTED);
}

// The first apartment belongs to this thread, and the archive must live there whichever kind of
// apartment asks for it. Two threads use it at the same time, and each call must report this
// thread as its home.
TEST_F(Objects, WithoutAThreadingModelLiveInTheFirstApartment) {
    const ApartmentScope apartment;
    const DWORD thread = GetCurrentThreadId();
    std::atomic<int> done = 0;
    std::vector<std::thread> others;
    for (const DWORD kind : {COINIT_APARTMENTTHREADED, COINIT_MULTITHREADED}) {
        others.emplace_back([&, kind] {
            const ApartmentScope otherApartment(kind);
            ComPtr<IArchive> archive;
            EXPECT_EQ(CreateObject("sample.Archive", archive), S_OK);
            // Repeats the call so that both threads compete for the one apartment. The buffer is
            // allocated on the object's thread and freed by the caller; its last entry, 99, shows
            // that it arrived whole.
            for (int i = 0; archive && i < 50; ++i) {
                BYTE* entries = nullptr;
                DWORD home = 0;
                EXPECT_EQ(archive->GetEntries(100, &entries, &home), S_OK);
                EXPECT_EQ(entries[99], 99);
                EXPECT_EQ(home, thread);
                CoTaskMemFree(entries);
            }
            ComPtr<ICounter> counter;
            // An object handed out by the archive must live where the archive does, although it is
            // first used from another thread.
            EXPECT_EQ(archive->OpenCounter(counter.Out()), S_OK);
            DWORD home = 0;
            EXPECT_EQ(counter->Thread(&home), S_OK);
            EXPECT_EQ(home, thread);
            // The threads use EXPECT and not ASSERT, which would return early, leave this count
            // short and keep Pump waiting forever.
            ++done;
        });
    }
    Pump([&] { return done == 2; });
    for (std::thread& other : others) other.join();
}

// What the parent's threads had is lost in a forked child, which the search for leaks needn't tell.
static bool isForked = false;
// The leak sanitizer asks this at the end of the process, and an answer other than 0 turns its
// search off. The flag is set only in the children, so the parent is still searched.
extern "C" [[gnu::visibility("default")]] int __lsan_is_turned_off() {
    return isForked;
}

// They go when its threads' own objects have gone. A forked child has none of its parent's threads.
TEST_F(Objects, MayStayInGlobalVariablesOfAForkedChild) {
#ifdef __SANITIZE_THREAD__
    GTEST_SKIP() << "The thread sanitizer follows no new threads behind a fork.";
#endif
    const ApartmentScope apartment(COINIT_MULTITHREADED);
    ComPtr<ICounter> parents;
    // Gives the parent a living object before the fork, so the child begins with a copy of state
    // whose threads it doesn't have.
    ASSERT_EQ(CreateObject("sample.Counter", parents), S_OK);
    const auto count = [] {
        isForked = true;
        // Static, so that it is released during exit, which must not wait for threads that don't
        // exist.
        static ComPtr<ICounter> counter;
        LONG total = 0;
        if (SUCCEEDED(CreateObject("sample.Counter", counter))) counter->Add(3, &total);
        // The exit code carries the result: 0 + 3 = 3. A failed creation would leave 0, so the
        // expected 3 proves both the creation and the call.
        std::exit(total);
    };
    EXPECT_EXIT(count(), testing::ExitedWithCode(3), "");
    // A child that never touches an object must get through its exit as well.
    const auto end = [] {
        isForked = true;
        std::exit(0);
    };
    EXPECT_EXIT(end(), testing::ExitedWithCode(0), "") << "it may have other things to do";
}

TEST_F(Objects, CanBePartOfAnother) {
    class Outer final : public Object<IAgileObject> {
      public:
        ComPtr<IUnknown> inner;

      private:
        // The outer object's own interfaces come first. For another id the inner object's IArchive
        // is answered; the temporary reference taken here is dropped at once, and the pointer
        // stays valid because `inner` keeps the object alive.
        void* FindInterface(REFIID id) override {
            void* const own = Object::FindInterface(id);
            return own || !inner ? own : inner.As<IArchive>().Get();
        }
    };
    const ApartmentScope apartment;
    CLSID classId;
    ASSERT_EQ(CLSIDFromProgID(u"sample.Archive", &classId), S_OK);
    const auto outer = MakeObject<Outer>();
    // A part may be asked only for IUnknown when it is created. This gives the outer object the
    // inner one's own identity, whose references are counted apart from the outer's.
    ASSERT_EQ(CoCreateInstance(classId, outer->Self(), CLSCTX_ALL, IUnknown::iid,
                               reinterpret_cast<void**>(outer->inner.Out())),
              S_OK);
    const auto archive = outer.As<IArchive>();
    ASSERT_TRUE(archive);
    // Both ways must lead to the same IUnknown, since that is how callers tell whether two
    // interfaces belong to one object.
    EXPECT_EQ(archive.As<IUnknown>(), outer.As<IUnknown>());
}

TEST(Controls, AnswerToWhatContainersAsk) {
    static constexpr CLSID classId{"4C1D2A19-93B1-4E0C-8E55-0A6B1F3D7C01"};
    class Control final
        : public Object<ControlView, ControlPlace, ControlFrame, ControlKeys, ControlObject<classId, 1>> {};
    const auto control = MakeObject<Control>();
    // Includes the base interfaces, which must be answered under their own ids: IViewObjectEx, for
    // example, extends IViewObject2, which extends IViewObject.
    for (const IID& id : {IViewObjectEx::iid, IViewObject2::iid, IViewObject::iid,
                          IOleInPlaceObjectWindowless::iid, IOleInPlaceObject::iid, IOleWindow::iid,
                          IOleInPlaceActiveObject::iid, IOleControl::iid, IOleObject::iid}) {
        ComPtr<IUnknown> found;
        EXPECT_EQ(control->QueryInterface(id, reinterpret_cast<void**>(found.Out())), S_OK) << GuidText(id);
    }
    CLSID found;
    EXPECT_EQ(control.As<IOleObject>()->GetUserClassID(&found), S_OK);
    EXPECT_EQ(found, classId);

    // The control takes its user type from the class's description in the registry, so this must
    // be written before it is asked. The caller owns the returned text.
    WriteRegistryText(HKEY_CLASSES_ROOT, ("CLSID\\" + GuidText(classId)).c_str(), "", "Sample Class");
    WCHAR* name = nullptr;
    ASSERT_EQ(control.As<IOleObject>()->GetUserType(1, &name), S_OK);
    EXPECT_EQ(Narrow(name), "Sample Class");
    CoTaskMemFree(name);
}

TEST(TypeLibraries, AreRegisteredByTheirFile) {
    // The content is no real type library: an existing file is enough for loading, while a missing
    // one is refused.
    ASSERT_TRUE(WriteWholeFile("C:\\Tools\\pages.tlb", "some library"));
    ComPtr<ITypeLib> library;
    EXPECT_EQ(LoadTypeLib(u"C:\\Tools\\none.tlb", library.Out()), TYPE_E_CANTLOADLIBRARY);
    ASSERT_EQ(LoadTypeLib(u"C:\\Tools\\pages.tlb", library.Out()), S_OK);
    TLIBATTR* attributes = nullptr;
    ASSERT_EQ(library->GetLibAttr(&attributes), S_OK);
    // Copied before the attributes are given back, because they belong to the library.
    const GUID id = attributes->guid;
    library->ReleaseTLibAttr(attributes);
    // Built from version 1.0, locale 0 and the platform, the same values that are passed to
    // UnRegisterTypeLib below.
    const std::string key = "TypeLib\\" + GuidText(id) + "\\1.0\\0\\win32";
    EXPECT_EQ(RegisterTypeLib(library.Get(), u"C:\\Tools\\pages.tlb", u"C:\\Tools"), S_OK);
    EXPECT_EQ(ReadRegistryText(HKEY_CLASSES_ROOT, key.c_str(), ""), "C:\\Tools\\pages.tlb");
    EXPECT_EQ(UnRegisterTypeLib(id, 1, 0, 0, SYS_WIN32), S_OK);
    EXPECT_FALSE(ReadRegistryText(HKEY_CLASSES_ROOT, key.c_str(), ""));
}

}  // namespace
