// Brisca's library that sees which way text runs, "rdd20.dll".
#pragma once

#include "makers/brisca/brisca_image.h"

enum TextDirection : int { UnknownDirection, UprightText, TextTurnedLeft, TextUpsideDown, TextTurnedRight };

// Unknown when hardly a word can be read.
int OcrRecognizeDirection(const BriscaImage* image);
