// A list of filters that a page runs through. As a text it has one part a filter:
//
//     Image filters 1.0 | {A41AFC58-D28F-4ABF-BBA4-4BB76426E051} Deskew fill=0 direction=2
#pragma once

#include "makers/processing/engine.h"

class FilterChain final : public Object<ByPlace<IFilterChain>, TellsErrors<IFilterChain>> {
    HRESULT get_Item(LONG index, IFilter** filter) override;
    HRESULT get_Count(LONG* count) override;
    HRESULT Add(IFilter* filter, LONG position) override;
    HRESULT Remove(VARIANT index) override;
    HRESULT Clear() override;
    HRESULT get_Settings(BSTR* settings) override;
    HRESULT put_Settings(BSTR settings) override;
    HRESULT Process(IPageImage* image, IPageImage** processed) override;

    std::vector<ComPtr<IFilter>> filters_;
};
