// F_QELIF: delivers the pages of image files.
//
//     ReaderFile       an image file; "" closes it. Reading it tells the file whose turn it is
//     ReaderListFile   a text file that names an image file a line, seen from its own folder
//     ReaderNextFile   an image file that will be read soon
//
// Between two runs the reader stands on the page that comes next, and its tags describe that page. A page is
// read whole before any of it goes out. When that fails, its run doesn't start, and the reader goes on to the
// next page.
#include <algorithm>

#include "platform/system/files.h"
#include "platform/system/paths.h"
#include "platform/system/text.h"
#include "runtime/lw1.h"
#include "runtime/pipe/image_reader.h"
#include "runtime/pipe/modules.h"
#include "runtime/pipe/read_ahead.h"

namespace {

using namespace std::string_view_literals;

constexpr std::string_view fileFilter =
    "All images\0*.tif;*.tiff;*.jpg;*.jpeg\0TIFF files (*.tif)\0*.tif;*.tiff\0JPEG files (*.jpg)\0*.jpg;*.jpeg\0"sv;

// Nothing when the text names no file that exists: it's no list then.
std::vector<std::string> ReadListFile(const std::string& path) {
    const std::string folder = FolderOf(path);
    if (GetFileAttributes(path.c_str()) & FILE_ATTRIBUTE_DEVICE) return {};  // there also when it's missing
    std::string text = ReadWholeFile(path).value_or("");
    std::vector<std::string> files;
    while (!text.empty()) {
        const std::size_t end = std::min(text.find_first_of("\r\n"), text.size());
        const std::string name = text.substr(0, end);
        text.erase(0, end + 1);
        if (name.empty()) continue;
        const bool absolute = name[0] == '/' || name[0] == '\\' || (name.size() > 1 && name[1] == ':');
        files.push_back(absolute ? name : folder + name);
    }
    const auto exists = [](const std::string& file) {
        return GetFileAttributes(file.c_str()) != INVALID_FILE_ATTRIBUTES;
    };
    return std::ranges::any_of(files, exists) ? files : std::vector<std::string>{};
}

class FileReader : public BuiltInModule {
    ResultWord Take(UINT message, WPARAM param1, LPARAM param2) override;
    ResultWord SetText(int tag, const std::string& text);
    ResultWord Get(UINT message, int tag, int element, LPARAM out) const;
    bool HasPage() const { return image_ || isDamaged_; }
    void ReadPage();
    ResultWord Read(std::span<BYTE> buffer);
    void OpenNext();
    void Advance();

    std::vector<std::string> files_;
    std::size_t nextFile_ = 0;
    std::unique_ptr<ImageReader> image_;
    PageFormat format_;
    LONG pageNumber_ = 0;
    bool isDamaged_ = false;  // the file whose turn it is can't be opened
    ReadAhead ahead_;
    PageBytes rows_;
    std::exception_ptr damage_;  // of a page that was read ahead
    std::size_t position_ = 0;
};

template <typename T>
ResultWord Answer(LPARAM out, T value) {
    if (out) *reinterpret_cast<T*>(out) = value;
    return 0;
}

ResultWord FileReader::Take(UINT message, WPARAM param1, LPARAM param2) {
    switch (message) {
        case message::SetText: return SetText(LOWORD(param1), reinterpret_cast<const char*>(param2));
        case message::GetLong:
        case message::GetRational:
        case message::GetText:
        case message::GetCount: return Get(message, LOWORD(param1), HIWORD(param1), param2);
        case message::NextPage: return Answer<LONG>(param2, HasPage() ? 0 : 1);  // bit 0: no further page
        case message::StartScan: ReadPage(); return 0;
        case message::WaitPageData:
            if (block->output.procedure) format_.SendTo(block->output);
            return 0;
        case message::ReadData: return Read(WantedBytes(param1, param2));
        case message::EndDocument: Advance(); break;
    }
    return LW1_SendMessage(block, message, param1, param2);
}

ResultWord FileReader::SetText(int tag, const std::string& text) {
    if (tag == tag::ReaderNextFile) ahead_.Begin(text);
    if (tag != tag::ReaderFile && tag != tag::ReaderListFile) return 0;
    files_.clear();
    if (!text.empty()) files_ = tag == tag::ReaderFile ? std::vector{text} : ReadListFile(text);
    nextFile_ = 0;
    OpenNext();
    if (image_ || text.empty()) return 0;
    if (isDamaged_ && tag == tag::ReaderListFile) return 0;  // told by its run; the others follow
    isDamaged_ = false;
    return Failure(files_.empty() ? error::NotFound : error::ReadFailed);
}

void FileReader::OpenNext() {
    image_.reset();
    isDamaged_ = false;
    pageNumber_ = 0;
    if (nextFile_ >= files_.size()) return;
    ReadAhead::File file = ahead_.Take(files_[nextFile_++]);
    image_ = std::move(file.image);
    rows_ = std::move(file.rows);
    damage_ = file.damage;
    isDamaged_ = !image_;
    if (image_) format_ = image_->Format();
}

void FileReader::Advance() {
    rows_.clear();
    damage_ = nullptr;
    position_ = 0;
    if (!image_ || !image_->NextPage()) return OpenNext();
    ++pageNumber_;
    format_ = image_->Format();
}

void FileReader::ReadPage() {
    if (!HasPage()) throw error::NoPage;
    try {
        if (isDamaged_) throw error::ReadFailed;
        if (damage_) std::rethrow_exception(damage_);
        if (rows_.empty()) image_->ReadPage(rows_);
        position_ = 0;
    } catch (...) {
        Advance();
        throw;
    }
}

ResultWord FileReader::Read(std::span<BYTE> buffer) {
    const std::size_t size = std::min(buffer.size(), rows_.size() - position_);
    if (size == 0) return Failure(error::EndOfData);
    std::copy_n(&rows_[position_], size, buffer.begin());
    position_ += size;
    const ResultWord result =
        LW1_SendMessage(block, message::ReadData, size, reinterpret_cast<LPARAM>(buffer.data()));
    return result < 0 ? result : static_cast<ResultWord>(size);
}

ResultWord FileReader::Get(UINT message, int tag, int element, LPARAM out) const {
    if (tag == tag::ReaderFilter || (tag == tag::ReaderFile && HasPage())) {
        const std::string_view text = tag == tag::ReaderFilter ? fileFilter : files_[nextFile_ - 1];
        if (message == message::GetCount) return Answer<LONG>(out, static_cast<LONG>(text.size()) + 1);
        CopyText(text, reinterpret_cast<char*>(out), element);
        return 0;
    }
    if (!image_) return Failure(error::NoPage);
    if (message == message::GetRational) {
        if (tag != tag::XResolution && tag != tag::YResolution) return Failure(error::NoTag);
        return Answer(out, tag == tag::XResolution ? format_.xResolution : format_.yResolution);
    }
    if (tag == tag::ColorMap) {
        if (message == message::GetCount) return Answer<LONG>(out, format_.colorMap.size());
        if (element >= static_cast<int>(format_.colorMap.size())) return Failure(error::NothingThere);
        return Answer<LONG>(out, format_.colorMap[element]);
    }
    if (tag == tag::ReaderPage) return Answer(out, pageNumber_);
    const auto value = format_.Get(tag);
    if (!value) return Failure(error::NoTag);
    return Answer<LONG>(out, message == message::GetCount ? 1 : *value);
}

}  // namespace

std::unique_ptr<BuiltInModule> MakeQelIf(std::string_view) {
    return std::make_unique<FileReader>();
}
