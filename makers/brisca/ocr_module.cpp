#include "makers/brisca/ocr_module.h"

#include <omp.h>
#include <tesseract/baseapi.h>

#include <filesystem>
#include <memory>
#include <mutex>
#include <string>

#include "makers/brisca/library.h"
#include "platform/system/module.h"
#include "platform/system/paths.h"

namespace {

thread_local DWORD lastError = BriscaFine;
thread_local std::string result;

// What letters look like stands in a file beside this one.
std::string OwnFolder() {
    char path[MAX_PATH] = "";
    GetModuleFileName(ModuleFromAddress(moduleExports), path, sizeof(path));
    return std::filesystem::path(LinuxPath(path)).parent_path();
}

// It takes a while to learn letters, so one reader stays and serves everybody in turn.
struct Reader {
    Reader() { isReady = engine.Init(OwnFolder().c_str(), "eng", tesseract::OEM_LSTM_ONLY) == 0; }
    tesseract::TessBaseAPI engine;
    bool isReady = false;
    std::mutex lock;
};

const char* LettersOf(int font) {
    switch (font) {
        case OcrPlace::E13b: return "0123456789";
        case OcrPlace::ChequeWriter: return "0123456789*$.,-";
        case OcrPlace::OcrA:
        case OcrPlace::OcrB: return "0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZ+-.<>/";
        default: return "";  // all
    }
}

// The place as a picture that counts light.
struct Light {
    Light(const BriscaImage& image, const OcrPlace& place)
        : left(std::clamp<int>(place.left, 0, static_cast<int>(image.width) - 1)),
          top(std::clamp<int>(place.top, 0, static_cast<int>(image.lines) - 1)),
          width(std::clamp<int>(place.width, 1, static_cast<int>(image.width) - left)),
          lines(std::clamp<int>(place.lines, 1, static_cast<int>(image.lines) - top)),
          levels(static_cast<std::size_t>(width) * static_cast<std::size_t>(lines)) {
        const PixelRows page = image.Rows();
        for (std::size_t i = 0; i < levels.size(); ++i) {
            const std::size_t x = static_cast<std::size_t>(left) + i % static_cast<std::size_t>(width);
            const BYTE* row = page.Row(top + static_cast<int>(i / static_cast<std::size_t>(width)));
            switch (page.bits) {
                case 1: levels[i] = row[x / 8] >> (7 - x % 8) & 1 ? 0 : 255; break;
                case 8: levels[i] = static_cast<BYTE>(~row[x]); break;
                default: levels[i] = row[x * 3 + 1];  // green tells enough
            }
        }
    }
    int left, top, width, lines;
    std::vector<BYTE> levels;
};

bool Read(const BriscaImage& image, const OcrPlace& place, std::string& text) {
    static Reader reader;
    const std::lock_guard lock(reader.lock);
    if (!reader.isReady) return false;
    omp_set_max_active_levels(0);  // a few letters: threads would mostly wait for each other
    const Light light(image, place);
    reader.engine.SetVariable("tessedit_char_whitelist", LettersOf(place.font));
    reader.engine.SetPageSegMode(tesseract::PSM_SINGLE_BLOCK);
    reader.engine.SetImage(light.levels.data(), light.width, light.lines, 1, light.width);
    reader.engine.SetSourceResolution(static_cast<int>(image.xResolution));
    const std::unique_ptr<char[]> found(reader.engine.GetUTF8Text());
    text = found ? found.get() : "";
    while (!text.empty() && (text.back() == '\n' || text.back() == ' ')) text.pop_back();
    if (!place.keepsBlanks) std::erase(text, ' ');
    return true;
}

}  // namespace

BOOL SetOcrFunc(const BriscaImage* image, const OcrPlace* place) {
    lastError = Tried([&] {
        if (!image || !image->IsSound() || !place || place->size != sizeof(OcrPlace)) return false;
        return Read(*image, *place, result);
    });
    return lastError == BriscaFine;
}

int GetOcrInfo() {
    return static_cast<int>(result.size());
}

void GetOcrResult(char* buffer) {
    std::ranges::copy(result, buffer);
}

void Ocr_Free() {
    result = {};
}

DWORD GetOCRErr() {
    return lastError;
}

const ModuleExport moduleExports[] = {
    {"SetOcrFunc", 0, ExportedFunction(&SetOcrFunc)},     {"GetOcrInfo", 0, ExportedFunction(&GetOcrInfo)},
    {"GetOcrResult", 0, ExportedFunction(&GetOcrResult)}, {"Ocr_Free", 0, ExportedFunction(&Ocr_Free)},
    {"GetOCRErr", 0, ExportedFunction(&GetOCRErr)},
};
const std::size_t moduleExportCount = std::size(moduleExports);
