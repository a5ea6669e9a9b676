/*
 * Gives the shared sources this driver's scanner and side order.
 */
#include "drivers/wendrel/lapwing/driver.h"

const char ownScanner[] = "MWF 3577*";
const SideOrder ownSides = SideOrder::LinesInTurn;
