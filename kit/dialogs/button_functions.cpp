#include "kit/dialogs/button_functions.h"

LRESULT SDKDefaultFunc(SDKDriverBaseC* driver, LPARAM) {
    constexpr int useOldAffects = 5374;
    SDKTagBaseC* kept = driver->FindTag(useOldAffects);
    if (kept) kept->SaveValues();
    driver->ResetTags(0);
    if (kept) kept->RestoreValues();
    driver->UpdateControls(true);
    return 0;
}
