// Tests run in a stranger's program, which has set a language of its own (other_language), as those that use GTK or Qt do.
#include <gtest/gtest.h>

#include <clocale>

namespace {

// Behind the flags of GoogleTest, which wouldn't find GTEST_FILTER in such a language.
struct OtherLanguage : testing::Environment {
    void SetUp() override { std::setlocale(LC_ALL, "other_language"); }
};
const testing::Environment* const language = testing::AddGlobalTestEnvironment(new OtherLanguage);

}  // namespace
