// F_QELIF: delivers the pages of image files.
//
//     ReaderFile       an image file; "" closes it
//     ReaderListFile   a text file that names an image file a line, seen from its own folder
//
// Between two runs the reader stands on the page that comes next, and its tags describe that page.
#include <algorithm>
#include <utility>

#include "platform/system/files.h"
#include "runtime/lw1.h"
#include "runtime/pipe/image_reader.h"
#include "runtime/pipe/modules.h"

namespace {

using namespace std::string_view_literals;

constexpr std::string_view fileFilter =
    "All images\0*.tif;*.tiff;*.jpg;*.jpeg\0TIFF files (*.tif)\0*.tif;*.tiff\0JPEG files (*.jpg)\0*.jpg;*.jpeg\0"sv;

std::vector<std::string> ReadListFile(const std::string& path) {
    const std::string folder = path.substr(0, path.find_last_of("\\/") + 1);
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
    return files;
}

class FileReader : public BuiltInModule {
    ResultWord Take(UINT message, WPARAM param1, LPARAM param2) override;
    ResultWord SetText(int tag, const std::string& text);
    ResultWord Get(UINT message, int tag, int element, LPARAM out) const;
    ResultWord Read(std::span<BYTE> buffer);
    void OpenNext();
    void Advance();

    std::vector<std::string> files_;
    std::size_t nextFile_ = 0;
    std::unique_ptr<ImageReader> image_;
    PageFormat format_;
    LONG pageNumber_ = 0;
    bool damaged_ = false;  // the next file of a list can't be read: its turn ends with an error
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
        case message::NextPage:
            return Answer<LONG>(param2, image_ || damaged_ ? 0 : 1);  // bit 0: no further page
        case message::StartScan:
            if (std::exchange(damaged_, false)) {
                OpenNext();
                throw error::ReadFailed;
            }
            return image_ ? 0 : Failure(error::NoPage);
        case message::WaitPageData:
            if (block->output.procedure) format_.SendTo(block->output);
            return 0;
        case message::ReadData: return Read({reinterpret_cast<BYTE*>(param2), LOWORD(param1)});
        case message::EndDocument: Advance(); break;
    }
    return LW1_SendMessage(block, message, param1, param2);
}

ResultWord FileReader::SetText(int tag, const std::string& text) {
    if (tag != tag::ReaderFile && tag != tag::ReaderListFile) return 0;
    files_.clear();
    image_.reset();
    nextFile_ = 0;
    damaged_ = false;
    if (text.empty()) return 0;
    files_ = tag == tag::ReaderFile ? std::vector{text} : ReadListFile(text);
    OpenNext();
    return image_ ? 0 : Failure(std::exchange(damaged_, false) ? error::ReadFailed : error::NotFound);
}

void FileReader::OpenNext() {
    image_.reset();
    pageNumber_ = 0;
    if (nextFile_ >= files_.size()) return;
    image_ = ImageReader::Open(files_[nextFile_++]);
    damaged_ = !image_;
    if (image_) format_ = image_->Format();
}

void FileReader::Advance() {
    if (!image_) return;
    ++pageNumber_;
    if (image_->NextPage()) {
        format_ = image_->Format();
    } else {
        OpenNext();
    }
}

ResultWord FileReader::Read(std::span<BYTE> buffer) {
    if (!image_) return Failure(error::NoPage);
    const std::size_t size = image_->Read(buffer);
    if (size == 0) return Failure(error::EndOfData);
    const ResultWord result =
        LW1_SendMessage(block, message::ReadData, size, reinterpret_cast<LPARAM>(buffer.data()));
    return result < 0 ? result : static_cast<ResultWord>(size);
}

ResultWord FileReader::Get(UINT message, int tag, int element, LPARAM out) const {
    if (tag == tag::ReaderFilter) {
        if (message == message::GetCount) return Answer<LONG>(out, fileFilter.size() + 1);
        auto* text = reinterpret_cast<char*>(out);
        text[fileFilter.copy(text, std::max(element, 1) - 1)] = '\0';
        return 0;
    }
    if (!image_ && !damaged_) return Failure(error::NoPage);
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
