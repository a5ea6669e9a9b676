#pragma once

// The tool's window, until its user is done.
void ShowAdjustmentDialog();
