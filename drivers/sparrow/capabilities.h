// The settings that sparrow declares, and how page format, position and resolution depend on each other.
#pragma once

#include "runtime/protocol.h"

void DeclareCapabilities(const SDKHandleBlock& pipe);

// For every message that sparrow doesn't handle itself: the runtime keeps the settings, sparrow the page's
// geometry.
ResultWord RuntimeDefault(void* handle, UINT message, WPARAM param1, LPARAM param2);

// Takes over the format of the reader's current page.
void CopyImageTags(const ModuleRecord& reader, const SDKHandleBlock& pipe);
