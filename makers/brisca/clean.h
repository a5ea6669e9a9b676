// What quorlip does dot by dot.
#pragma once

#include "imaging/holes.h"
#include "makers/brisca/quorlip.h"

void TakeMedians(const WritableRows& rows, int samples);
// Strokes and lines of one dot become two dots thick, unless they would touch what is beside them.
void ThickenThinLines(const WritableRows& page);
// How much of the page has print on it, from 0 to 1.
double ShareOfPrint(const BriscaImage& image, const BlankPageBlock& block);
