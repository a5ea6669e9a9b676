#include "installer/setup/payload/payload.h"

#include <gmock/gmock.h>

#include <stdexcept>

#include "installer/script/texts.h"

using namespace installer;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::Pair;

// As the build tool writes it; the parts in braces are the sections.
static Texts Sections() {
    return {
        "Display Dialog",
        "Comment",
        "$",  // statements
        "{1}",
        "{2}",
        "$",  //
        "{1}",
        "welcome",
        "$dollar$",
        "{2}",
        "$WILD_DOLLAR$",
        "$DOLLARS$",
        "$",  // parameters
        "",
        "C",
        "$",  //
        "{product}",
        "Scanning",
        "$",
        "Company",
        "Contact",
        "help",
        "update",
        "comment",
        "1.2",
        "Extras",
        "secret",
        "$",  // archive passwords
        "",
        "OFFLINE\\",
        "$",
        "2 web media",
        "VEXO-PREDEF-COMPONENT",
        "4096",
        "$",
        "{revision}",
        "$",
        "True",
        "English",
        "0A1B2C3D",
        "0",
        "$",
        "$",
    };
}

TEST(Payload, IsReadSectionBySection) {
    const Payload payload = ReadPayload(JoinLines(Sections()));
    const Script script(payload.lists);
    EXPECT_EQ(script.Size(), 2);
    EXPECT_TRUE(script.IsOff(1));
    EXPECT_EQ(script.WebMediaBlock(1), "OFFLINE\\");
    EXPECT_EQ(script.Parameter(0, 2), "$");
    EXPECT_EQ(script.Parameter(1, 1), "$");
    EXPECT_EQ(script.Parameter(1, 2), "$DOLLARS$");

    const Product& product = payload.product;
    EXPECT_EQ(product.code, "{product}");
    EXPECT_EQ(product.version, "1.2");
    EXPECT_EQ(product.mediaMode, 2);
    EXPECT_EQ(product.revision, "{revision}");
    EXPECT_FALSE(product.asksLanguage) << "only TRUE in capitals counts";
    EXPECT_THAT(product.webMediaPasswords, ElementsAre(Pair("Extras", "secret")));
    EXPECT_THAT(product.commandHeaders, ElementsAre(Pair("0A1B2C3D", "0")));
    EXPECT_THAT(product.placements, IsEmpty());
    EXPECT_THAT(product.compilerVariables, IsEmpty());
}

TEST(Payload, ComesBackAsItWasWritten) {
    Payload payload = ReadPayload(JoinLines(Sections()));
    payload.lists.parameters[0][1] = "two\r\nlines";
    const std::string text = WritePayload(payload);
    EXPECT_EQ(WritePayload(ReadPayload(text)), text);
    EXPECT_EQ(ReadPayload(text).lists.parameters[0][1], "two$NEWLINE$lines");
    EXPECT_EQ(ReadPayload(text).lists.parameters[0][2], "$");
}

TEST(Payload, RefusesDamagedText) {
    Texts lines = Sections();
    lines.pop_back();
    EXPECT_THROW(ReadPayload(JoinLines(lines)), std::runtime_error) << "ends early";
    EXPECT_THROW(ReadPayload(""), std::runtime_error);

    lines = Sections();
    *std::find(lines.begin(), lines.end(), "2 web media") = "two";
    EXPECT_THROW(ReadPayload(JoinLines(lines)), std::runtime_error) << "no number";
}
