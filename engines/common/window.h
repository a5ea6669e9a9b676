// What SET WINDOW says of a page in all engines. Each adds where its scanners differ.
#pragma once

#include "engines/common/page_assembler.h"
#include "engines/engine_api.h"
#include "kit/device/engine_blocks.h"

void Describe(const EngineScanParam& page, const LineFormat& format, int xResolution, int yResolution,
              engine::WindowData& window);
