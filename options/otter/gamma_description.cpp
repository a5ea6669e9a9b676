/*
 * Puts gamma tables into words. Describe writes the description of the whole set and then hands
 * over to DescribeTables, which can also be called alone and builds a table's name from its side,
 * colour and source. Both write only into empty strings, so a caller who wants a new text has to
 * clear the old one first. ShortDescription cuts such a description down to a single line.
 */
#include "options/otter/gamma_description.h"

#include <algorithm>

#include "options/otter/resource.h"
#include "options/shared/languages.h"
#include "platform/system/locale.h"
#include "platform/system/machine.h"
#include "platform/system/text.h"
#include "platform/system/time.h"

std::string NameOfType(LONG type) {
    // In the order of GammaTableType, whose values are the indices: 2 gives TEXT_FUNCTION.
    constexpr UINT texts[] = {TEXT_USER_DEFINED, TEXT_FROM_FILE, TEXT_FUNCTION,
                              TEXT_LINEAR,       TEXT_INVERTED,  TEXT_ZERO};
    // A number outside the enum counts as user-defined, so that the array isn't read past its end.
    return Text(type >= UserTable && type <= ZeroTable ? texts[type] : UINT{TEXT_USER_DEFINED});
}

namespace {

std::string DescribeSource(const GammaTable& table) {
    std::string text = NameOfType(table.type);
    if (table.type == FileTable) text += ' ' + table.fileName;
    if (table.type == FunctionTable)
        text += FillIn("(%ld), G=%03.2lf, BL=%03.2lf", {table.variant, table.gamma, table.blackLevel});
    return text;
}

}  // namespace

void Describe(GammaConfiguration& gamma, const std::string& scanner) {
    if (gamma.description.empty()) {
        char user[256] = {};
        DWORD userSize = sizeof(user);
        GetUserName(user, &userSize);
        SYSTEMTIME now;
        GetLocalTime(&now);
        const std::string time = FormatTime(LOCALE_USER_DEFAULT, Text(TEXT_TIME_FORMAT).c_str(), now);
        gamma.description = Text(TEXT_DESCRIPTION, {scanner, time, user, ComputerName()});
    }
    DescribeTables(gamma);
}

void DescribeTables(GammaConfiguration& gamma) {
    constexpr UINT colours[] = {TEXT_GREY, TEXT_RED, TEXT_GREEN, TEXT_BLUE};
    for (std::size_t i = 0; i < GammaConfiguration::colours; ++i) {
        for (std::size_t side = 0; side < gamma.sides.size(); ++side) {
            GammaTable& table = gamma.sides[side].tables[i];
            if (table.name.empty())
                table.name = Text(TEXT_TABLE_NAME, {Text(side ? TEXT_BACK : TEXT_FRONT), Text(colours[i]),
                                                    DescribeSource(table)});
        }
    }
}

// Its lines are parted by "|".
std::string ShortDescription(const std::string& description) {
    constexpr std::size_t longest = 40;
    const std::u16string text = Widen(description);
    // Without a "|" find gives npos, so 40 is taken: a text of 40 units stays whole, one of 41 is
    // cut.
    const std::size_t end = std::min(text.find(u'|'), longest);
    return end < text.size() ? Narrow(text.substr(0, end)) + ' ' + Text(TEXT_MORE) : description;
}
