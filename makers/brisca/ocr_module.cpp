#include "makers/brisca/ocr_module.h"

#include <tesseract/baseapi.h>
#include <tesseract/ocrclass.h>

#include <algorithm>
#include <ctime>
#include <memory>
#include <string>

#include "makers/brisca/library.h"
#include "makers/brisca/text_reader.h"
#include "platform/system/module.h"

namespace {

thread_local DWORD lastError = BriscaFine;
thread_local std::string result;

const char* LettersOf(int font) {
    switch (font) {
        case OcrPlace::E13b: return "0123456789";
        case OcrPlace::ChequeWriter: return "0123456789*$.,-";
        case OcrPlace::OcrA:
        case OcrPlace::OcrB: return "0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZ+-.<>/";
        default: return "";  // all
    }
}

double OwnSeconds() {  // others may keep the machine busy
    timespec time{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return static_cast<double>(time.tv_sec) + static_cast<double>(time.tv_nsec) * 1e-9;
}

// False: it took longer.
bool ReadWithin(tesseract::TessBaseAPI& reader, double seconds) {
    double end = OwnSeconds() + seconds;
    tesseract::ETEXT_DESC watch;
    watch.cancel_this = &end;
    watch.cancel = [](void* end, int) { return OwnSeconds() > *static_cast<double*>(end); };
    return reader.Recognize(&watch) == 0;
}

// Whether the words that have been read so far are some: the reader is sure of letters, and never of dots.
bool FindsPrint(tesseract::TessBaseAPI& reader) {
    constexpr float least = 50;  // percent; letters have 80 and more, dots up to 35
    const std::unique_ptr<tesseract::ResultIterator> word(reader.GetIterator());
    if (!word) return false;
    float sureness = 0, words = 0;
    do {
        const std::unique_ptr<char[]> text(word->GetUTF8Text(tesseract::RIL_WORD));
        if (!text || !text[0] || text[0] == ' ') continue;  // not read yet
        sureness += word->Confidence(tesseract::RIL_WORD);
        ++words;
    } while (word->Next(tesseract::RIL_WORD));
    return sureness > least * words;
}

// A raster of dots looks like more words than anybody writes, and would hold up the stack. Print is read to its end, however
// long this computer takes.
void ReadWords(tesseract::TessBaseAPI& reader, const LightPicture& picture, double dotsPerInch) {
    constexpr double least = 1, perSquareInch = 0.06;  // twice what a page of figures takes
    double seconds =
        std::max(least, picture.width / dotsPerInch * picture.lines / dotsPerInch * perSquareInch);
    while (!ReadWithin(reader, seconds) && FindsPrint(reader)) {
        reader.SetRectangle(0, 0, picture.width, picture.lines);  // begins anew
        seconds *= 4;
    }
}

bool Read(const BriscaImage& image, const OcrPlace& place, std::string& text) {
    const auto width = static_cast<LONG>(image.width), lines = static_cast<LONG>(image.lines);
    const LONG left = std::clamp<LONG>(place.left, 0, width - 1),
               top = std::clamp<LONG>(place.top, 0, lines - 1);
    const LightPicture picture(image, {left, top, left + std::clamp<LONG>(place.width, 1, width - left),
                                       top + std::clamp<LONG>(place.lines, 1, lines - top)});
    return ReadPrint(picture.Rows(), static_cast<int>(image.xResolution),
                     [&](tesseract::TessBaseAPI& reader) {
                         reader.SetVariable("tessedit_char_whitelist", LettersOf(place.font));
                         reader.SetPageSegMode(tesseract::PSM_SINGLE_BLOCK);
                         ReadWords(reader, picture, std::max<double>(image.xResolution, 1));
                         const std::unique_ptr<char[]> found(reader.GetUTF8Text());
                         text = found ? found.get() : "";
                         while (!text.empty() && (text.back() == '\n' || text.back() == ' ')) text.pop_back();
                         if (!place.keepsBlanks) std::erase(text, ' ');
                     });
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

ExportTable ModuleExports() {
    return {
        {"SetOcrFunc", SetOcrFunc}, {"GetOcrInfo", GetOcrInfo}, {"GetOcrResult", GetOcrResult},
        {"Ocr_Free", Ocr_Free},     {"GetOCRErr", GetOCRErr},
    };
}
