#pragma once

#define SCANNER_LIST 1001
