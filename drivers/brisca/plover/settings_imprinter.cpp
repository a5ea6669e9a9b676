// The imprinter, for VM-46 that have one.
#include "drivers/brisca/plover/settings.h"
#include "platform/system/text.h"

namespace rules {

constexpr char standardFont[] = "Standard", smallFont[] = "Small";

bool HasImprinter(SDKTagBaseC& tag) {
    return Driver(tag).Features().hasImprinter;
}
bool Prints(SDKTagBaseC& tag) {
    return HasImprinter(tag) && IsOn<"EndorserPrintType">(tag);
}

SDKChoiceBaseC ImprintFonts(SDKTagBaseC&) {
    return choice::TextList({{standardFont}, {smallFont}});
}
std::string FetchImprintFont(SDKTagBaseC& tag) {
    return IsOn<"EndorserSmallFont">(tag) ? smallFont : standardFont;
}
void StoreImprintFont(SDKTagBaseC& tag, const std::string& text) {
    if (EqualNoCase(text, smallFont) || EqualNoCase(text, standardFont))
        tag.Other("EndorserSmallFont").SetLong(0, EqualNoCase(text, smallFont));
}

}  // namespace rules
