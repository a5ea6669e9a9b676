// All settings of one picture: to give them to another one.
#pragma once

#include "kit/settings/setting_owner.h"

// Between values of "Window".
void CopyPictureSettings(SettingOwner& driver, int from, int to);
void SwapPictureSettings(SettingOwner& driver, int first, int second);
