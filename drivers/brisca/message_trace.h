// What an application asks and tells the driver, in its log. Curlew's has a line as each message comes, and one with its
// result; plover's has only this.
//
//     in  ----------: QEL_TAG_SET_LONG; TAG_SCANTYPE (0x514), 4 (0x4)
//     out 00000000: QEL_TAG_GET_LONG; TAG_IMAGEWIDTH (0x100), 1700 (0x6a4)
//
//     message 784 TAG_IMAGEWIDTH return 0
#pragma once

#include <optional>
#include <string_view>

#include "kit/settings/setting_owner.h"
#include "runtime/protocol.h"

namespace brisca {

void TraceMessage(SettingOwner& driver, UINT message, WPARAM param1, LPARAM param2,
                  std::optional<ResultWord> result = {});

std::string_view FindTagName(int id);  // tag_names.cpp; empty: it isn't one of the maker's own

}  // namespace brisca
