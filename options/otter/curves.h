// Gamma tables as curves, in a control that its dialog draws.
#pragma once

#include "options/otter/gamma.h"

void DrawCurves(LPARAM drawItem, const GammaConfiguration::Side& side);
// Nothing but the frame.
void DrawNoCurves(LPARAM drawItem);
