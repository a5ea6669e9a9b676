// How crooked a page is. Where the paper shows before a black backing, its edges tell, otherwise print does.
#include "imaging/print_angle.h"
#include "makers/processing/geometry_filters.h"

double FindSkew(Page& page, SkewDirection direction) {
    if (const auto& paper = FindPaper(page)) return paper->angle;
    const PrintEdges edges = direction == HorizontalSkew ? PrintEdges::Lines
                             : direction == VerticalSkew ? PrintEdges::Uprights
                                                         : PrintEdges::Both;
    const Pixels& pixels = page.pixels;
    return FindPrintAngle(pixels.AsRows(), pixels.DotsPerInch(), pixels.White() == 0, edges);
}
