// The sequence of image files that sparrow delivers as pages, read by the runtime's image reader.
#pragma once

#include <set>
#include <string>
#include <utility>

#include "drivers/sparrow/image_list.h"
#include "drivers/sparrow/tags.h"
#include "runtime/lw1.h"

// Errors of sparrow's own; their texts stand in its resources.
namespace sparrow {
inline constexpr int MixedFormatsError = -4720;
inline constexpr int EmptyListError = -4721;
inline constexpr int NoFolderError = -4723;
inline constexpr int MissingFolderError = -4725;
inline constexpr int ListFileError = -4726;
inline constexpr int ImageFileError = -4727;
}  // namespace sparrow

class PageSequence {
  public:
    PageSequence() = default;
    ~PageSequence();
    PageSequence(const PageSequence&) = delete;
    PageSequence& operator=(const PageSequence&) = delete;

    ResultWord OpenReader();
    const ModuleRecord& Reader() const { return reader_; }

    // Everything below answers 0 or an error number, unless it says otherwise.

    // Whether there is something to deliver with the present settings.
    int CheckConfiguration(const SDKHandleBlock& pipe) const;
    // Opens the next file when its time has come and takes over its format, so that settings can be asked for
    // before the page is scanned. `tag` is the setting that is asked for.
    int ValidateTag(const SDKHandleBlock& pipe, int tag);
    // A NextPageAnswer or an error number: goes on in the open file or to the next one.
    int NextPage(const SDKHandleBlock& pipe);

    int StartPage(const SDKHandleBlock& pipe, int tag);  // when no file is open: 0 without a run
    ResultWord ReadData(void* buffer, UINT size);        // bytes, error::EndOfData ...
    void EndPages();                                     // closes a file that has been read to its end
    void NotePageFile(const char* name);                 // where the application puts a page

    void RestartAtFirstFile();
    // A setting that says which files there are is about to change. One that waits to be scanned isn't wanted any more.
    void ChooseOtherFiles(const SDKHandleBlock& pipe, int tag);
    void SetListEntry(const SDKHandleBlock& pipe, std::size_t index, const char* name);
    bool IsFileOpen() const { return fileOpen_; }
    const std::set<std::string>& UnreadFiles() const { return unreadFiles_; }  // what an error is about

    ImageList images;  // the list that the user made
    bool dialogOpen = false;
    bool settingsBusy = false;

  private:
    int SetCurrentFileTag(const std::string& name);
    void ResetPageTags();
    bool IsFileRead() const;
    int OpenWaitingFile(const SDKHandleBlock& pipe, int tag);
    int GoOn(const SDKHandleBlock& pipe);
    int OpenNextImageFile(const SDKHandleBlock& pipe);
    void ListImages(const SDKHandleBlock& pipe);
    ImageList ListUnseenImages(const SDKHandleBlock& pipe);
    void LookAgain(const SDKHandleBlock& pipe);
    void ReadAhead(const SDKHandleBlock& pipe);
    int OpenFileFromList(const SDKHandleBlock& pipe, const ImageList& list, bool strict);
    bool CheckSameColorFormat(const SDKHandleBlock& pipe);

    struct ColorFormat {
        LONG samples = 1;
        LONG bits = 1;
        LONG photometric = 0;
    };

    ModuleRecord reader_;
    HANDLE run_ = 0;
    ImageList folderFiles_;
    // Since the first file: what was in the folder, with its birth, and what the pages have become.
    std::set<std::pair<std::string, std::int64_t>> seenFiles_;
    std::set<std::string> pageFiles_;
    std::size_t nextIndex_ = 0;
    std::set<std::string> unreadFiles_;  // since the first file
    ColorFormat firstFormat_;
    bool formatKnown_ = false;
    bool fileOpen_ = false;
    bool isOnlyLookedAt_ = false;  // the first file, and no scan has begun
    bool restartPending_ = true;   // the next validation may open a file
    bool awaitingPage_ = true;     // started, and not asked for a next page since
};
