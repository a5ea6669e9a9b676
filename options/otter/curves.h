// Gamma tables as pictures, in controls that their dialog draws.
#pragma once

#include "options/otter/gamma.h"

void DrawCurves(LPARAM drawItem, const GammaConfiguration::Side& side, GammaImages images);
void DrawNoCurves(LPARAM drawItem);  // nothing but the frame
// All levels from black to white, as an axis of the curves.
void DrawLevels(LPARAM drawItem, bool isUpright);
// Shades of grey, red, green and blue, and what the tables make of them. Without a side they're as they are.
void DrawShades(LPARAM drawItem, const GammaConfiguration::Side* side, GammaImages images);
