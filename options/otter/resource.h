// Numbers of dialogs, controls and texts.
#pragma once

enum Texts {
    TEXT_OTHER_VERSION = 5800,
};
