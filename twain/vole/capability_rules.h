// What the scanner can do, as capabilities offer it, and what follows when an application chooses something.
#pragma once

#include "twain/vole/containers.h"

namespace twain {

bool NeedsFilter();  // it sees grey in one colour only

// ---- What is offered
Values FeederUses();     // FALSE where there is a glass, too
Values FeederChoices();  // TRUE and FALSE, or FALSE alone
Values DuplexChoices();
Values AlignmentChoices();
Values DepthChoices();
Values FilterChoices();
Values GammaChoices();  // a range, though it's told as one value
Values HalftoneChoices();
Values LightPathChoices();
Values PixelTypeChoices();
Values ReductionChoices();
Values PaperSizeChoices();
Values ResolutionChoices();
Values SavingTimeChoices();

// ---- What the settings say
Value CurrentAlignment();
Value CurrentLightPath();
Value CurrentDepth();
Value CurrentFilter();
Value CurrentHalftone();
Value CurrentPixelType();
Value CurrentReduction();
Value CurrentPaperSize();
Value CurrentThreshold();
Value CurrentUnit();
Value SmallestPage();  // in the application's units
Value PhysicalWidth();
Value PhysicalHeight();
int PixelTypeOf(int imageType);
int DepthOf(int imageType);
int ToneChannel();  // that highlight, shadow and gamma belong to
Value UsualGamma();

// ---- What a choice changes. They throw Refused.
void ChoosePixelType(const Value& value);
void ChooseDepth(const Value& value);
void ChooseReduction(const Value& value);
void ChooseUnit(const Value& value);
void ChooseFeeder(const Value& value);
void ChooseDuplex(const Value& value);
void MoveSheet(const Value& value);  // on, or out of the way
void ChooseLightPath(const Value& value);
void ChooseBrightness(const Value& value);
void ChooseThreshold(const Value& value);
void ChooseFilter(const Value& value);
void ChooseHalftone(const Value& value);
void ChooseFrame(const Value& value);
void ChooseXResolution(const Value& value);
void ChooseYResolution(const Value& value);
void ChoosePaperSize(const Value& value);
void ChooseColorMatch(const Value& value);
void ChooseSaving(const Value& value);
void ChooseSavingTime(const Value& value);
int SetPowerSaveTime(int minutes);  // 0: never. Answers 1 when the scanner has no such thing

}  // namespace twain
