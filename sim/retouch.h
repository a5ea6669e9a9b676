// What scanners do to a picture before they hand it out.
#pragma once

#include "sim/picture.h"

namespace sim {

void Mirror(Picture& picture);
void Turn(Picture& picture, int quarters);  // clockwise

// Pictures of one bit. Alone are black dots without a black neighbour; the majority is that of each dot and its eight.
void RemoveSpecks(Picture& picture);
void FollowMajority(Picture& picture);

}  // namespace sim
