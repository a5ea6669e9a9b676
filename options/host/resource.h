// Controls of the host's main page: brightness from 1100, contrast from 1120, in the order of ToneControl.
#pragma once

enum Dialogs { PAGE_MAIN = 100, PAGE_SIDES = 101, PAGE_ENDORSER = 102 };
