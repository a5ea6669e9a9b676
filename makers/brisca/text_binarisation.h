// Two libraries of Brisca that make text legible in black and white. Both take a grey page and answer a BriscaError.
#pragma once

#include "makers/brisca/brisca_image.h"

// "TableOut_Ex.dll". Brightness goes from 1 to 255, the more the lighter.
DWORD Table_Bina_Ex(const BriscaImage* image, BYTE* output, int brightness);

// "glmlib32.dll", for print on a pattern, as cheques have it.
struct GlintmarkBlock {
    DWORD size = 16;
    DWORD reach = 8;          // dots around each one that count as its surroundings
    double margin = 21;       // levels that print is darker than they
    DWORD marginOnDark = 25;  // the same on a dark pattern
};
DWORD GLMKBinarize32(const BriscaImage* image, BYTE* output, const GlintmarkBlock* block);

// The same library for print on plain paper.
DWORD VODABinarize32(const BriscaImage* image, BYTE* output, int brightness);
