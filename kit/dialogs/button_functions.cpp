#include "kit/dialogs/button_functions.h"

LRESULT SDKDefaultFunc(SDKDriverBaseC* driver, LPARAM) {
    SDKTagBaseC* kept = driver->FindTag(tag::UseOldAffects);
    if (kept) kept->SaveValues();
    driver->ResetTags(0);
    if (kept) kept->RestoreValues();
    driver->UpdateControls(true);
    return 0;
}
