/*
 * Numbers that tell a dialog's controls apart, for GetDlgItem.
 */
#pragma once

#define SCANNER_LIST 1001
#define NETWORK_SCANNERS 1002
