// Whether there is another page, where blank ones are left out.
#pragma once

#include "kit/driver/driver.h"

namespace brisca {

// There may be paper, and all of it blank: only a scan tells. Its page waits until the application takes it. `answer` is
// that of message::NextPage.
void PassBlankPages(SDKDriverBaseC& driver, LONG& answer);

}  // namespace brisca
