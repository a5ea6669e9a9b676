#include "options/ferret/index_library.h"

#include "options/ferret/resource.h"
#include "options/shared/languages.h"
#include "options/shared/library_files.h"
#include "platform/system/errors.h"
#include "platform/system/paths.h"

void IndexLibrary::LetGo() {
    const MartenStart without;
    Call<InitmartenFunction>("Initmarten", &without);
    library_ = {};
}

void IndexLibrary::Load() {
    LetGo();
    const std::string path = JoinPath(FolderOf(LibraryPath()), Text(TEXT_INDEX_LIBRARY));
    SetLastError(0);
    const HMODULE module = LoadLibrary(path.c_str());
    log_.Write("marten Module %s [0x%08X], Error = 0x%08X", {path, module, GetLastError()});
    for (const char* name : {"Initmarten", "SetDataPointers", "DlgIndexControl", "SaveProfile", "LoadProfile",
                             "SaveMemorySection", "LoadMemorySection"})
        log_.Write(1, "%-22s %08X",
                   {std::string("m_p") + name,
                    module ? reinterpret_cast<INT_PTR>(GetProcAddress(module, name)) : 0});
    library_ = OptionalLibrary(
        module, {"Initmarten", lendDataPointers, "DlgIndexControl", switchMode, selectMode, readMode,
                 "SaveProfile", "LoadProfile", "SaveMemorySection", "LoadMemorySection"});
}

void IndexLibrary::Start(LONG language, const std::string& profile, const std::string& section) {
    MartenStart start{.language = language, .log = &log_};
    profile.copy(start.profile, sizeof(start.profile) - 1);
    section.copy(start.section, sizeof(start.section) - 1);
    Call<InitmartenFunction>("Initmarten", &start);
}

void IndexLibrary::UseBlocks(IndexControlBlock* control, IndexParameterBlock* parameters) {
    Call<SetDataPointersFunction>(lendDataPointers, control, parameters, nullptr);
}
