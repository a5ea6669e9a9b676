// marten, which sets up the index. It need not be installed: then everything here does nothing.
#pragma once

#include "options/marten.h"
#include "options/shared/index_blocks.h"
#include "platform/system/optional_library.h"
#include "platform/window/dialog.h"

class IndexLibrary {
  public:
    explicit IndexLibrary(ebvLog& log) : log_(log) {}
    ~IndexLibrary() { LetGo(); }

    void Load();  // again: the library of before goes first
    void Start(LONG language, const std::string& profile, const std::string& section);
    explicit operator bool() const { return static_cast<bool>(library_); }

    // What marten works on from now on.
    void UseBlocks(IndexControlBlock* control, IndexParameterBlock* parameters);

    void SelectMode(LONG mode) { Call<ModeFunction>(selectMode, mode); }  // leaves the blocks alone
    void ReadMode(LONG mode) { Call<ModeFunction>(readMode, mode); }      // fills them
    void Configure() { Call<DlgIndexControlFunction>("DlgIndexControl"); }
    void Save(CProfile& profile) { Call<IndexProfileFunction>("SaveProfile", &profile); }
    void Load(CProfile& profile) { Call<IndexProfileFunction>("LoadProfile", &profile); }
    bool Save(void* block, const char* begin, const char* end) {
        return library_ && library_.Find<IndexSectionFunction>("SaveMemorySection")(block, begin, end);
    }
    void Load(void* block, const char* begin, const char* end) {
        Call<IndexSectionFunction>("LoadMemorySection", block, begin, end);
    }

  private:
    void LetGo();  // others may use marten, too, and this log and these blocks may go before them
    template <typename Function, typename... Arguments>
    void Call(const char* name, Arguments... arguments) {
        if (library_) library_.Find<Function>(name)(arguments...);
    }

    ebvLog& log_;
    OptionalLibrary library_;
};
