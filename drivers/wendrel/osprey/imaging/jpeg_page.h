// Pages that the scanner sends compressed though they are to be worked on or looked at.
#pragma once

#include "kit/scan/page_image.h"

// By the first piece of its data: 0 when the scanner didn't know it.
int CountJpegLines(SDKMsgDataC& begin);

// `width` and `lines` are what was scanned; the scanner itself may tell no length. Rows are padded to `alignment` bytes.
// Throws error::InvalidImageData for what is cut off, damaged or of another width.
// What comes behind the picture belongs to nothing, and is traced with the number of its window.
PageImage DecodeJpeg(const PagePieces& pieces, int width, int lines, std::size_t alignment, int window);

// Pages in black and white, by Group 4. What is damaged ends the page.
PageImage DecodeFax(const PagePieces& pieces, int width, int lines, std::size_t alignment);
