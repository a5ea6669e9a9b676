// What a choice changes. Applications make it through a capability, users in the settings window, and the page is the same.
#pragma once

#include "engines/engine_api.h"
#include "twain/scan_settings.h"

namespace twain {

// ---- Where paper lies
bool HasGlass(const EngineAbilityEx& scanner);
bool HasFeeder(const EngineAbilityEx& scanner);
bool HasDuplex(const EngineAbilityEx& scanner);
bool HasFilm(const EngineAbilityEx& scanner);
SIZE LargestPage(const EngineAbilityEx& scanner, int paperSource);  // 1/300 inch

// Sheets lie in the middle of the feeder and in the corner of the glass.
int LeftOfSheet(const EngineAbilityEx& scanner, int paperSource, int width);
// Null: it's another part of the page, even if that is as large as a sheet.
const PaperSize* SheetOf(const ScanSettings& settings, const EngineAbilityEx& scanner);

// ---- Choices
void ChooseImageType(ScanSettings& settings, int type);
// What is scanned stays the same: all there is room for, a sheet where it lies, or else a place.
void ChooseSource(ScanSettings& settings, const EngineAbilityEx& scanner, int paperSource);
// As much of it as there is room for. Without a size: all there is room for.
void ChoosePaper(ScanSettings& settings, const EngineAbilityEx& scanner, const PaperSize* size);

// Settings may have been made for another scanner.
void FitToScanner(ScanSettings& settings, const EngineAbilityEx& scanner);
void CountDots(ScanSettings& settings);  // after another area or resolution

}  // namespace twain
