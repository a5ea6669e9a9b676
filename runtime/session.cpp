// Start and end, notices, and chains of converters.
#include <deque>
#include <map>
#include <mutex>
#include <string>

#include "platform/system/lasting.h"
#include "runtime/lw1.h"

namespace {

// Converters that were opened together, by the context of the first.
struct OpenPipes {
    std::mutex lock;
    std::map<void*, std::deque<ModuleRecord>> all;
};

OpenPipes& Pipes() {
    static Lasting<OpenPipes> pipes;
    return *pipes;
}

void CloseModules(std::deque<ModuleRecord>& modules) {
    for (ModuleRecord& module : modules) LW1_CloseModule(&module);
}

}  // namespace

// Everything is made when it's first needed and ends with its module, so there is nothing to prepare.
ResultWord LW1_Attach() {
    return 0;
}

ResultWord LW1_Detach() {
    return 0;
}

void QeldfltIdentify(const char*) {}

// Hosts with a preview of their own may want to know; this runtime has nothing to do then.
void LW1_BeginImageProcessing() {}
void LW1_EndImageProcessing() {}

ResultWord LW1_SetWindowHook(HINSTANCE, ModuleProcedure, void*) {
    return 0;
}

// Modules are opened from the last to the first, so that each can be linked to the one behind it.
ResultWord LW1_OpenPipe(const char* modules, const ModuleRecord* output, ModuleRecord* pipe) {
    if (!modules || !*modules || !output || !pipe) return MakeResult(error::BadParameter, 0);
    std::deque<ModuleRecord> opened;
    std::string_view rest = modules;
    while (!rest.empty()) {
        const std::size_t bar = rest.rfind('|');
        const std::string name(rest.substr(bar == rest.npos ? 0 : bar + 1));
        rest = rest.substr(0, bar == rest.npos ? 0 : bar);
        ModuleRecord module;
        const ResultWord result = LW1_OpenModule(0, name.c_str(), &module);
        if (result < 0) {
            CloseModules(opened);
            return result;
        }
        module.Send(message::SetOutput, reinterpret_cast<WPARAM>(opened.empty() ? output : &opened.front()));
        opened.push_front(module);
    }
    *pipe = opened.front();
    OpenPipes& pipes = Pipes();
    const std::scoped_lock guard(pipes.lock);
    pipes.all[pipe->context] = std::move(opened);
    return 0;
}

ResultWord LW1_ClosePipe(ModuleRecord* pipe) {
    if (!pipe) return MakeResult(error::BadParameter, 0);
    std::deque<ModuleRecord> modules;
    {
        OpenPipes& pipes = Pipes();
        const std::scoped_lock guard(pipes.lock);
        if (auto node = pipes.all.extract(pipe->context)) modules = std::move(node.mapped());
    }
    CloseModules(modules);
    *pipe = {};
    return 0;
}
