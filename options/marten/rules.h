// The rule dialog: what happens at each event. It changes the blocks at once, whatever button closes it.
#pragma once

#include "options/shared/index_blocks.h"
#include "platform/types.h"

struct IndexRules {
    IndexControlBlock& control;
    IndexParameterBlock& parameters;
    LONG mode;
};

void RunRuleDialog(HWND owner, const IndexRules& rules);
