// What SET WINDOW says of a page in all engines. Each adds where its scanners differ.
#pragma once

#include "engines/common/page_assembler.h"
#include "engines/engine_api.h"
#include "kit/device/engine_blocks.h"

// How the scanner takes the page, so large and with so many bits a dot, and what the caller gets of it.
PagePlan PlanOf(const EngineScanParam& page, const engine::InquiryData& scanner, int bits, int pixels,
                int lines);
// Colours are seen one behind the other: red first, and blue so many lines of the optical resolution later.
void SetColoursApart(PagePlan& plan, int distance, int yResolution, const engine::InquiryData& scanner);

void Describe(const EngineScanParam& page, const LineFormat& format, int xResolution, int yResolution,
              engine::WindowData& window);
