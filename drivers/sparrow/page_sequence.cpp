#include "drivers/sparrow/page_sequence.h"

#include <algorithm>
#include <filesystem>
#include <utility>

#include "drivers/sparrow/capabilities.h"
#include "platform/system/paths.h"

// Of a file that need not be there yet.
static std::string PlaceOf(const std::string& file) {
    return std::filesystem::path(LinuxPath(FolderOf(file))) / FileNameOf(file);
}

ResultWord PageSequence::OpenReader() {
    if (reader_.procedure) return 0;
    const ResultWord opened = LW1_OpenModule(0, "F_QELIF", &reader_);
    if (opened < 0) return opened;
    const ResultWord started = LW1_LinkModule(&reader_, 0, 0);
    if (started < 0) LW1_CloseModule(&reader_);
    return started;
}

PageSequence::~PageSequence() {
    if (run_) QelRunEnd(run_);
    LW1_CloseModule(&reader_);
}

int PageSequence::SetCurrentFileTag(const std::string& name) {
    if (!reader_.procedure) return error::NoModule;
    const bool isList = name.starts_with('@');
    const ResultWord result = isList ? reader_.Send(message::SetText, tag::ReaderListFile, name.c_str() + 1)
                                     : reader_.Send(message::SetText, tag::ReaderFile, name.c_str());
    if (result < 0) return isList ? sparrow::ListFileError : sparrow::ImageFileError;
    fileOpen_ = true;
    return 0;
}

void PageSequence::ResetPageTags() {
    if (!reader_.procedure) return;
    reader_.Send(message::SetText, tag::ReaderFile, "");
    fileOpen_ = false;
}

bool PageSequence::IsFileRead() const {
    LONG flags = 1;
    if (reader_.procedure) reader_.Send(message::NextPage, 0, &flags);
    return flags & 1;
}

int PageSequence::CheckConfiguration(const SDKHandleBlock& pipe) const {
    if (GetLong(pipe, sparrow::ImageSource) == sparrow::FromList) {
        return images.Count() > 0 ? 0 : sparrow::EmptyListError;
    }
    if (nextIndex_ > 0) return 0;
    const std::string folder = GetText(pipe, sparrow::ImageFolder);
    if (folder.empty()) return sparrow::NoFolderError;
    return CanBeListed(folder) ? 0 : sparrow::MissingFolderError;
}

// What comes into the folder later may be the pages of this very scan: it belongs to the next one, unless somebody takes each
// image away once it is scanned and puts in another. Pages of which the application has told are none of those.
int PageSequence::OpenNextImageFile(const SDKHandleBlock& pipe) {
    if (GetLong(pipe, sparrow::ImageSource) == sparrow::FromList) return OpenFileFromList(pipe, images, true);
    const bool isThrough = nextIndex_ > 0 && folderFiles_.At(nextIndex_).empty();
    if (isThrough && GetLong(pipe, sparrow::Loop) == 1) nextIndex_ = 0;
    if (nextIndex_ == 0) {
        unreadFiles_.clear();
        ListImages(pipe);
    } else if (isThrough) {
        const std::string last = folderFiles_.At(nextIndex_ - 1);
        if (!seenFiles_.contains({last, BirthOf(last)})) {
            folderFiles_ = ListUnseenImages(pipe);
            folderFiles_.RemoveIf(
                [&](const std::string& file) { return pageFiles_.contains(PlaceOf(file)); });
            nextIndex_ = 0;
        }
    }
    return OpenFileFromList(pipe, folderFiles_, false);
}

void PageSequence::ListImages(const SDKHandleBlock& pipe) {
    seenFiles_.clear();
    folderFiles_ = ListUnseenImages(pipe);
}

ImageList PageSequence::ListUnseenImages(const SDKHandleBlock& pipe) {
    ImageList files =
        ListFolder(GetText(pipe, sparrow::ImageFolder), GetLong(pipe, sparrow::IncludeSubfolders) == 1);
    files.RemoveIf([&](const std::string& file) { return !seenFiles_.emplace(file, BirthOf(file)).second; });
    return files;
}

// Others may have been put into the folder since somebody asked for the first one's settings.
void PageSequence::LookAgain(const SDKHandleBlock& pipe) {
    const bool isOutdated = std::exchange(isOnlyLookedAt_, false) && fileOpen_ &&
                            GetLong(pipe, sparrow::ImageSource) == sparrow::FromFolder;
    if (!isOutdated) return;
    const std::string first = folderFiles_.At(nextIndex_ - 1);
    ListImages(pipe);
    if (folderFiles_.At(nextIndex_ - 1) != first) RestartAtFirstFile();
}

// Their turn comes unless the list changes meanwhile.
void PageSequence::ReadAhead(const SDKHandleBlock& pipe) {
    constexpr std::size_t files = 6;
    const ImageList& list = GetLong(pipe, sparrow::ImageSource) == sparrow::FromList ? images : folderFiles_;
    for (std::size_t index = nextIndex_; index < nextIndex_ + files && !list.At(index).empty(); ++index)
        reader_.Send(message::SetText, tag::ReaderNextFile, list.At(index).c_str());
}

// A strict list ends at the first file that can't be read. Otherwise such files are left out, and the end of
// the list is an error that names them, unless they are only notes beside the images.
int PageSequence::OpenFileFromList(const SDKHandleBlock& pipe, const ImageList& list, bool strict) {
    const bool loops = GetLong(pipe, sparrow::Loop) == 1;
    if (strict) unreadFiles_.clear();
    for (std::size_t refused = 0;;) {
        if (loops && list.At(nextIndex_).empty()) nextIndex_ = 0;
        const std::string name = list.At(nextIndex_);
        if (name.empty()) break;
        const int result = SetCurrentFileTag(name);
        ++nextIndex_;
        if (result == 0) {
            if (CheckSameColorFormat(pipe)) return PageWaiting;
            ResetPageTags();
            return sparrow::MixedFormatsError;
        }
        unreadFiles_.insert(name);
        if (strict || ++refused > list.Count()) return result;  // a whole round without an image
    }
    restartPending_ = true;
    nextIndex_ = 0;
    pageFiles_.clear();
    const bool hadImages = std::exchange(formatKnown_, false);
    const bool isComplete = hadImages ? std::ranges::none_of(unreadFiles_, CanBePage) : unreadFiles_.empty();
    return isComplete ? NoPageNow : sparrow::ImageFileError;
}

// Black-and-white pages may differ in what 0 stands for.
bool PageSequence::CheckSameColorFormat(const SDKHandleBlock& pipe) {
    ColorFormat format;
    const ResultWord known = reader_.Send(message::GetLong, tag::SamplesPerPixel, &format.samples);
    if (known < 0) return true;  // a damaged file, which the scan reports
    reader_.Send(message::GetLong, tag::BitsPerSample, &format.bits);
    reader_.Send(message::GetLong, tag::PhotometricInterpretation, &format.photometric);
    if (!std::exchange(formatKnown_, true)) {
        firstFormat_ = format;
        return true;
    }
    if (GetLong(pipe, sparrow::MixedFormats) != 0) return true;
    if (format.samples != firstFormat_.samples || format.bits != firstFormat_.bits) return false;
    const bool bitonal = format.samples == 1 && format.bits == 1;
    return format.photometric == firstFormat_.photometric || (bitonal && format.photometric <= 1);
}

// A file that is refused while settings are asked for is met again by the scan, which reports it.
int PageSequence::ValidateTag(const SDKHandleBlock& pipe, int tag) {
    const std::size_t place = nextIndex_;
    const int answer = OpenWaitingFile(pipe, tag);
    if (answer < 0) nextIndex_ = place;
    if (place == 0 && nextIndex_ > 0) isOnlyLookedAt_ = true;
    return answer;
}

int PageSequence::OpenWaitingFile(const SDKHandleBlock& pipe, int tag) {
    if (fileOpen_ || dialogOpen || !restartPending_ || settingsBusy) return 0;
    if (tag == tag::YieldProcedure || tag == tag::ScanType) return 0;
    ResetPageTags();
    const int answer = OpenNextImageFile(pipe);
    if (answer == PageWaiting) restartPending_ = false;
    if (fileOpen_) CopyImageTags(reader_, pipe);
    return answer < 0 ? answer : 0;
}

int PageSequence::StartPage(const SDKHandleBlock& pipe, int tag) {
    LookAgain(pipe);
    if (const int fault = CheckConfiguration(pipe)) return fault;
    if (std::exchange(awaitingPage_, true)) restartPending_ = true;
    int answer = OpenWaitingFile(pipe, tag);
    std::set<std::string> begun;
    while (fileOpen_ && answer >= 0) {
        const std::string file = GetText(reader_, tag::ReaderFile);
        const bool isFirstPage = GetLong(reader_, tag::ReaderPage) == 0;
        ReadAhead(pipe);
        if (QelRunStart(&reader_, &run_) >= 0) return 0;
        unreadFiles_.insert(file);
        if (isFirstPage && !begun.insert(file).second) return sparrow::ImageFileError;  // a whole round
        answer = GoOn(pipe);
        if (GetLong(pipe, sparrow::ImageSource) != sparrow::FromList) continue;
        unreadFiles_ = {file};
        return sparrow::ImageFileError;
    }
    return std::min(answer, 0);
}

int PageSequence::NextPage(const SDKHandleBlock& pipe) {
    LookAgain(pipe);
    awaitingPage_ = false;
    if (const int fault = fileOpen_ ? 0 : CheckConfiguration(pipe)) return fault;
    return GoOn(pipe);
}

int PageSequence::GoOn(const SDKHandleBlock& pipe) {
    if (!IsFileRead()) return CheckSameColorFormat(pipe) ? PageWaiting : sparrow::MixedFormatsError;
    ResetPageTags();
    const int answer = OpenNextImageFile(pipe);
    if (answer == PageWaiting) restartPending_ = false;
    return answer;
}

ResultWord PageSequence::ReadData(void* buffer, UINT size) {
    if (!fileOpen_) return error::NoPage;
    const ResultWord result = QelRunRound(run_, buffer, size);
    if (result >= 0) return LOWORD(static_cast<DWORD>(result));
    const bool atEnd = ErrorNumber(result) == error::EndOfData;
    if (atEnd) QelRunEnd(std::exchange(run_, 0));
    return atEnd ? error::EndOfData : error::PaperJam;
}

// A run that was broken off ends here, so that the reader stands on the next page.
void PageSequence::EndPages() {
    if (run_) QelRunEnd(std::exchange(run_, 0));
    if (IsFileRead()) ResetPageTags();
}

void PageSequence::NotePageFile(const char* name) {
    pageFiles_.insert(PlaceOf(name));
}

void PageSequence::RestartAtFirstFile() {
    ResetPageTags();
    nextIndex_ = 0;
    formatKnown_ = false;
    restartPending_ = true;
}

void PageSequence::ChooseOtherFiles(const SDKHandleBlock& pipe, int tag) {
    if (tag == sparrow::ImageSource || GetLong(pipe, sparrow::ImageSource) == sparrow::FromFolder)
        RestartAtFirstFile();
}

void PageSequence::SetListEntry(const SDKHandleBlock& pipe, std::size_t index, const char* name) {
    const std::string entry = name ? name : "";
    const bool isOpen = fileOpen_ && index + 1 == nextIndex_ && entry != images.At(index);
    if (isOpen && GetLong(pipe, sparrow::ImageSource) == sparrow::FromList) RestartAtFirstFile();
    images.Set(index, entry);
}
