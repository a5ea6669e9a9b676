// What marten knows between two calls: the host's blocks, the mode in use, and where things are kept.
#pragma once

#include <optional>
#include <tuple>

#include "options/marten.h"
#include "options/marten/stores.h"

class IndexLibrary {
  public:
    IndexLibrary();
    ~IndexLibrary();

    LONG Start(const MartenStart& start);
    LONG SetBlocks(void* control, void* parameters, void* unused);
    LONG LendBlocks(void* control, void* parameters, void* unused);
    LONG SwitchMode(LONG mode);
    LONG ReadMode(LONG mode);
    LONG SelectMode(LONG mode);
    LONG Save(CProfile* profile);
    LONG Load(CProfile* profile);
    bool SaveMemory(void* block, const char* begin, const char* end);
    bool LoadMemory(void* block, const char* begin, const char* end);
    LONG SetLanguage(LONG language);
    LONG Language() const { return language_; }

    // --- For the dialogs ---

    LONG Mode() const { return mode_; }
    const IndexBlocks& Blocks() const { return blocks_; }
    bool IsFixedTextLocal() const { return isFixedTextLocal_; }
    void SetFixedTextLocal(bool isLocal) { isFixedTextLocal_ = isLocal; }
    bool SaveMode();  // the blocks, as the set-up of the mode in use; false when its file can't be written
    const std::string& ModeFile() const { return modeFile_; }
    std::string DefaultFile() const;

  private:
    void FindFolder();
    LONG TakeBlocks(void* control, void* parameters, void* unused);
    void GiveHostItsOwn();
    bool TryLanguage(const std::string& extension, LONG language, bool isAsked);
    IndexMemory MemoryAt(void* block, const char* begin, const char* end);

    ebvLog ownLog_;
    ebvLog* log_ = &ownLog_;
    IndexBlocks blocks_;
    bool isFixedTextLocal_ = false;
    LONG mode_ = 0;
    std::optional<std::tuple<IndexBlocks, bool, LONG>> host_;  // these three, while others lend theirs
    std::string folder_;                                       // for index files
    std::string modeFile_;                                     // with a section for each mode
    LONG language_ = 9;
};
