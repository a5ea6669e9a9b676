// Clearer outlines for images in grey and colour.
#pragma once

#include "imaging/tones.h"

void Sharpen(const WritableRows& page, int dotBytes);
