// How large a preview is, and the dialog around it.
#pragma once

#include "platform/types.h"

struct PreviewSpace {
    RECT dialog;           // on the screen, as everything here
    LONG leastHeight = 0;  // of the dialog
    POINT control;         // the upper left corner of the preview control
    LONG ruler = 0;        // its breadth; 0: there are no rulers
    SIZE page;             // dots
    SIZE screen;           // what windows may cover
};

struct PreviewLayout {
    SIZE image;
    RECT dialog;  // ends right beside the image
};

// For a control that fills the dialog to the right: as high as the dialog, which becomes as wide as needed.
PreviewLayout LayOutDialog(const PreviewSpace& space);

// For a control among others: the largest image with the page's shape.
SIZE FitImage(SIZE page, SIZE room);

// Whether nothing but a margin lies between the control and the dialog's right side.
bool FillsRightSide(const RECT& control, const RECT& dialog, LONG captionHeight);
