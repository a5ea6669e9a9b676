#include "runtime/module.h"

#include <algorithm>
#include <atomic>
#include <mutex>
#include <new>
#include <utility>
#include <vector>

#include "platform/system/lasting.h"
#include "platform/system/module.h"
#include "platform/system/text.h"
#include "runtime/lw1.h"

namespace {

struct OpenModules {
    std::mutex lock;
    std::vector<std::shared_ptr<Module>> all;
};

OpenModules& Modules() {
    static Lasting<OpenModules> modules;
    return *modules;
}

// What a module's record calls. It finds the module by its context alone, so that a record which outlives its
// module gets an error for an answer.
ResultWord Door(void* context, UINT message, WPARAM param1, LPARAM param2) {
    const auto module = Module::Of(context);
    return module ? module->Deliver(message, param1, param2) : MakeResult(error::NoModule, 0);
}

}  // namespace

Module::Module(std::string name) : name_(std::move(name)) {
    static std::atomic<WORD> lastId = 0;
    id_ = ++lastId;
    ownBlock_.procedure = Door;
    ownBlock_.context = &ownBlock_;
    ownBlock_.moduleId = id_;
}

Module::~Module() {
    if (library_) FreeLibrary(library_);
}

ResultWord Module::OpenNamed(std::string_view name, ModuleRecord& record) {
    const std::size_t comma = std::min(name.find(','), name.size());
    const std::string_view options = name.substr(std::min(comma + 1, name.size()));
    std::shared_ptr<Module> module(new Module(ToUpper(name.substr(0, comma))));
    module->builtIn_ = CreateBuiltIn(module->name_, options);
    if (!module->builtIn_) return Add(std::move(module), &Module::OpenDriver, record);
    module->builtIn_->block = &module->ownBlock_;
    return Add(std::move(module), &Module::OpenBuiltIn, record);
}

ResultWord Module::OpenProcedure(ModuleProcedure procedure, ModuleRecord& record) {
    std::shared_ptr<Module> module(new Module({}));
    module->procedure_ = procedure;
    return Add(std::move(module), &Module::OpenBuiltIn, record);
}

ResultWord Module::Add(std::shared_ptr<Module> module, ResultWord (Module::*open)(), ModuleRecord& record) {
    record = {};
    {
        const std::scoped_lock guard(Modules().lock);
        Modules().all.push_back(module);
    }
    const ResultWord result = ((*module).*open)();
    if (result < 0) {
        const std::scoped_lock guard(Modules().lock);
        std::erase(Modules().all, module);
        return result;
    }
    record = {.procedure = Door, .context = module->block_};
    return 0;
}

ResultWord Module::OpenDriver() {
    const std::string file = name_.find('.') == name_.npos ? name_ + ".qxn" : name_;
    library_ = LoadLibrary(file.c_str());
    if (!library_) return Failure(error::NoModule);
    procedure_ = FindExport<std::remove_pointer_t<ModuleProcedure>>(library_, "QelMain");
    if (!procedure_) return Failure(error::NoModule);

    procedure_(nullptr, message::Load, 0, 0);
    OpenRecord record{.procedure = Door};
    {
        const std::scoped_lock guard(Modules().lock);
        opener_ = std::this_thread::get_id();
        opening_ = &record;
    }
    const ResultWord result = procedure_(nullptr, message::Open, reinterpret_cast<WPARAM>(&ownBlock_),
                                         reinterpret_cast<LPARAM>(&record));
    {
        const std::scoped_lock guard(Modules().lock);
        opening_ = nullptr;
        if (result >= 0 && record.context) block_ = static_cast<SDKHandleBlock*>(record.context);
    }
    if (result < 0) return Failure(ErrorNumber(result));
    block_->moduleId = id_;
    Deliver(message::SetModuleId, id_, 0);
    return 0;
}

bool Module::IsMeantBy(const void* context) const {
    const bool isOpener = opening_ && opener_ == std::this_thread::get_id();
    return context == block_ || context == &ownBlock_ || (isOpener && context == opening_->context);
}

std::shared_ptr<Module> Module::Of(const void* context) {
    if (!context) return nullptr;
    const std::scoped_lock guard(Modules().lock);
    const auto found =
        std::ranges::find_if(Modules().all, [&](const auto& module) { return module->IsMeantBy(context); });
    return found == Modules().all.end() ? nullptr : *found;
}

void Module::Close() {
    block_->state = RuntimeState::Closing;
    Deliver(message::Close, 0, 0);
    const std::scoped_lock guard(Modules().lock);
    block_ = &ownBlock_;
    std::erase_if(Modules().all, [&](const auto& module) { return module.get() == this; });
}

ResultWord Module::Deliver(UINT message, WPARAM param1, LPARAM param2) {
    if (message == message::Start) tags_ = {};  // the module declares its settings anew
    if (builtIn_) return builtIn_->Handle(message, param1, param2);
    return procedure_(block_, message, param1, param2);
}

ResultWord BuiltInModule::Handle(UINT message, WPARAM param1, LPARAM param2) {
    int error = 0;
    try {
        return Take(message, param1, param2);
    } catch (int thrown) {
        error = thrown;
    } catch (const std::bad_alloc&) {
        error = error::OutOfMemory;
    }
    Discard();
    return IsBareError(error) ? Failure(error) : error;
}

// ---- The services around them

namespace {

template <typename Name>
ResultWord OpenInto(ResultWord (*open)(Name, ModuleRecord&), Name what, ModuleRecord* record) {
    return record ? open(what, *record) : MakeResult(error::BadParameter, 0);
}

}  // namespace

ResultWord LW1_OpenModule(HWND, const char* name, ModuleRecord* module, int) {
    return OpenInto<std::string_view>(Module::OpenNamed, name ? name : "", module);
}

ResultWord LW1_OpenModule(HWND, ModuleProcedure procedure, ModuleRecord* module, int) {
    if (!procedure) return MakeResult(error::BadParameter, 0);
    return OpenInto(Module::OpenProcedure, procedure, module);
}

ResultWord LW1_CloseModule(ModuleRecord* record) {
    if (!record) return MakeResult(error::BadParameter, 0);
    if (const auto module = Module::Of(record->context)) module->Close();
    *record = {};
    return 0;
}

ResultWord LW1_ReleaseModule(ModuleRecord* module) {
    return LW1_CloseModule(module);
}

ResultWord LW1_LinkModule(ModuleRecord* record, WPARAM param1, LPARAM target) {
    const auto module = record ? Module::Of(record->context) : nullptr;
    if (!module) return MakeResult(error::NoModule, 0);
    const ResultWord result = module->Deliver(message::Start, param1, target);
    if (result >= 0) module->Block().state = RuntimeState::Running;
    return result;
}

ResultWord LW1_SendMessage(void* block, UINT message, WPARAM param1, LPARAM param2) {
    const auto module = Module::Of(block);
    return module ? module->HandleByDefault(message, param1, param2) : 0;
}
