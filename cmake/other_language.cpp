// Tests run in a stranger's program, which has set a language of its own (other_language), as those that use GTK or Qt do.
#include <clocale>

[[gnu::constructor]] static void SetLanguage() {
    std::setlocale(LC_ALL, "other_language");
}
