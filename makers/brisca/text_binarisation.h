// Two libraries of Brisca that make text legible in black and white. Both take a grey page and answer a BriscaError.
#pragma once

#include "makers/brisca/brisca_image.h"

// "TableOut_Ex.dll". Brightness goes from 1 to 255, the more the lighter.
DWORD Table_Bina_Ex(const BriscaImage* image, BYTE* output, int brightness);

// "glmlib32.dll", for print on a pattern, as cheques have it: a job is given its values, takes pages
// and is ended. Reach and margins count here.
struct GlintmarkValues {
    DWORD size = sizeof(GlintmarkValues);
    LONG reach = 8;  // dots around each one that count as its surroundings
    LONG steps[5] = {1, 1, 1, 1, 0};
    double shares[2] = {0.1, 1.5};
    double margin = 21;  // levels that print is darker than they
    LONG lightest = 245;
    LONG marginOnDark = 25;  // the same on a dark pattern
    LONG block[2] = {64, 64};
    LONG dropOut = 0, colourEmphasis = 0;  // that the scanner was told: 1 red, 2 green, 3 blue
    BOOL isFront = TRUE;
};
HANDLE StartGLMKJOB32();  // 0: there is no memory
BOOL SetGLMKParameter32(HANDLE job, const GlintmarkValues* values);
DWORD GLMKBinarize32(HANDLE job, const BriscaImage* image, BYTE* output);
void EndGLMKJOB32(HANDLE job);

// The same library for print on plain paper.
DWORD VODABinarize32(const BriscaImage* image, BYTE* output, int brightness);
