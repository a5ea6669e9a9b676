#include "drivers/wendrel/lapwing/lapwing.h"

const char ownScanner[] = "MWF 3577";
