/*
 * Switches the runtime to a driver's language and back, counting the drivers that asked for one.
 */
#include "kit/module/language.h"

#include <mutex>

#include "runtime/lw1.h"

static struct {
    std::mutex lock;
    int drivers = 0;
    LANGID before = 0;  // the first of them opened
    LANGID chosen = 0;
} speaking;

DriverLanguage::DriverLanguage(LANGID language) {
    const std::lock_guard alone(speaking.lock);
    if (speaking.drivers++ == 0) speaking.before = LW1_GetLanguageId();
    speaking.chosen = language;
    LW1_SetLanguageId(language);
}

DriverLanguage::~DriverLanguage() {
    const std::lock_guard alone(speaking.lock);
    const bool isStillOurs = LW1_GetLanguageId() == speaking.chosen;  // its user may have chosen another one
    // With two drivers open, closing one changes nothing; the last restores the language from
    // before the first, unless another was chosen meanwhile.
    if (--speaking.drivers == 0 && isStillOurs) LW1_SetLanguageId(speaking.before);
}
