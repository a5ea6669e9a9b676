// Black and white images from ink, and what cleans them.
#pragma once

#include "imaging/bitonal/bitonal.h"
#include "imaging/specks.h"
#include "makers/ostrel/drumlin.h"

// False: there is no such method.
bool MakeBlackAndWhite(const bitonal::GreyPage& ink, const HipBlackAndWhite& wanted,
                       const bitonal::BlackPage& result);

// Each dot becomes what most of the nine around it are.
void TakeMajorities(const WritableRows& page);
void Invert(const WritableRows& page);
