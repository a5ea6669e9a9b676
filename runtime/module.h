// Open modules: drivers, the runtime's own converters and writers, and procedures that callers lend as
// modules.
#pragma once

#include <algorithm>
#include <memory>
#include <span>
#include <string>
#include <thread>

#include "platform/types.h"
#include "runtime/protocol.h"
#include "runtime/tag_store.h"

// A module that is part of the runtime (runtime/pipe).
class BuiltInModule {
  public:
    virtual ~BuiltInModule() = default;
    ResultWord Handle(UINT message, WPARAM param1, LPARAM param2);

    // The module's own block, set before the first message: its `output` is where pages go on to.
    SDKHandleBlock* block = nullptr;

  protected:
    // Errors are thrown: an own one as its number, another module's as the result word that came.
    virtual ResultWord Take(UINT message, WPARAM param1, LPARAM param2) = 0;
    virtual void Discard() {}  // forgets an unfinished page

    // Of message::ReadData. Its result has room for so many bytes; who wants more hears how many they are.
    static std::span<BYTE> WantedBytes(WPARAM count, LPARAM buffer) {
        constexpr WPARAM most = 0xFFFF;
        return {reinterpret_cast<BYTE*>(buffer), std::min(count, most)};
    }

    ResultWord Failure(int error) const { return MakeResult(error, block->moduleId); }
};

// `options` is what stands behind the comma in "QELROT,1". Null when there is no such module.
std::unique_ptr<BuiltInModule> CreateBuiltIn(std::string_view name, std::string_view options);

class Module {
  public:
    // Each makes the module and fills the caller's record; a failure leaves the record empty.
    static ResultWord OpenNamed(std::string_view name, ModuleRecord& record);
    static ResultWord OpenProcedure(ModuleProcedure procedure, ModuleRecord& record);

    // The module that a record's or message's context stands for; null when it isn't open (any more).
    static std::shared_ptr<Module> Of(const void* context);

    ~Module();
    void Close();

    ResultWord Deliver(UINT message, WPARAM param1, LPARAM param2);
    // What happens to messages that the module itself doesn't handle (default_messages.cpp).
    ResultWord HandleByDefault(UINT message, WPARAM param1, LPARAM param2);

    SDKHandleBlock& Block() const { return *block_; }
    HMODULE Library() const { return library_; }
    const std::string& Name() const { return name_; }  // "KESTREL"

    // What went wrong after a page was complete: it belongs to the next one.
    ResultWord errorForNextRun = 0;

  private:
    explicit Module(std::string name);
    static ResultWord Add(std::shared_ptr<Module> module, ResultWord (Module::*open)(), ModuleRecord& record);
    ResultWord OpenBuiltIn() { return 0; }
    ResultWord OpenDriver();
    ResultWord Failure(int error) const { return MakeResult(error, id_); }

    bool IsMeantBy(const void* context) const;

    ResultWord HandleTagMessage(UINT message, WPARAM param1, LPARAM param2);
    ResultWord HandleChoiceMessage(UINT message, WPARAM param1, LPARAM param2);
    ResultWord PassOn(UINT message, WPARAM param1, LPARAM param2);
    ResultWord PassTagOn(UINT message, WPARAM param1, LPARAM param2, bool stored);
    ResultWord CopyErrorText(ResultWord code, LPARAM buffer) const;

    std::string name_;
    WORD id_ = 0;
    HMODULE library_ = 0;
    ModuleProcedure procedure_ = nullptr;
    std::unique_ptr<BuiltInModule> builtIn_;
    SDKHandleBlock ownBlock_;
    SDKHandleBlock* block_ = &ownBlock_;  // a driver may bring its own ...
    OpenRecord* opening_ = nullptr;       // ... and uses it before its open message has returned,
    std::thread::id opener_;              // on this thread alone
    TagStore tags_;
};
