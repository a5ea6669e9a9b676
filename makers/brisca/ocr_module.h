// OCRmodule.dll: reads what is printed at a place of a page. Each thread has its own text.
//
//     if (!SetOcrFunc(&page, &place)) throw GetOCRErr();
//     std::string text(GetOcrInfo(), '\0');
//     GetOcrResult(text.data());
//     Ocr_Free();
#pragma once

#include "makers/brisca/brisca_image.h"

struct OcrPlace {
    enum Font : int {
        OcrA = 3,
        OcrB = 4,
        ChequeWriter = 10,
        AnyLetters = 11,
        E13b = 19
    };  // others: AnyLetters

    DWORD size = sizeof(OcrPlace);
    LONG left = 0, top = 0, width = 0, lines = 0;  // dots
    int font = AnyLetters;
    BOOL keepsBlanks = TRUE;
};

BOOL SetOcrFunc(const BriscaImage* image, const OcrPlace* place);
int GetOcrInfo();  // the length of the text in bytes of UTF-8
void GetOcrResult(char* buffer);
void Ocr_Free();
DWORD GetOCRErr();  // BriscaError
