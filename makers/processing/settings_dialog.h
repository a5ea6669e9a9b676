// Lets the user change a filter's parameters: those that have a label.
#pragma once

#include "makers/processing/engine.h"

class SettingsDialog final : public Object<ByPlace<IFilterDialog>> {
    HRESULT Show(IFilter* filter, std::int16_t offersPdf417, LONG* result) override;
};
