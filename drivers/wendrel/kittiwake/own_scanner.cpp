/*
 * Gives the shared sources this driver's scanner and side order.
 */
#include "drivers/wendrel/lapwing/driver.h"

const char ownScanner[] = "MWF 3599*";
const SideOrder ownSides = SideOrder::BlocksInTurn;
