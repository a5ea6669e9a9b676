#pragma once

#include "imaging/specks.h"

// Removes the black discs that punched holes leave near the edges of a page that lay on a dark backing.
void RemoveHoles(const WritableRows& page, int dotsPerInch);
