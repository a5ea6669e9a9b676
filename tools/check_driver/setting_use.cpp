/*
 * Sets and reads a driver's settings by number, through messages alone. ChooseMixture picks among
 * the offered values by dice that depend on `state`, so the same state gives the same picks from
 * the same choices; ReadAll puts everything into a map that can be compared. Both move the
 * selected window: the first leaves it at 0, the second puts it back.
 */
#include "tools/check_driver/setting_use.h"

#include <algorithm>
#include <random>
#include <vector>

namespace {

constexpr int buttonOfScanner = 2152;  // what it says at the moment

template <typename T>
T Ask(const ModuleRecord& driver, UINT question, int id, int element = 0) {
    // Begins as zero, so a question that is left unanswered counts as no choices or no elements. T
    // must be the type that the message writes.
    T answer{};
    driver.Send(question, TagParameter(id, element), &answer);
    return answer;
}

std::vector<int> ListNumbers(const ModuleRecord& driver) {
    std::vector<int> numbers;
    // Number 0 stands for the list itself: its count is that of the settings, and its elements are
    // their numbers.
    for (int i = 0, count = Ask<LONG>(driver, message::GetCount, 0); i < count; ++i)
        if (const int id = Ask<LONG>(driver, message::GetLong, 0, i);
            id != tag::YieldProcedure && id != tag::Configuration && id != buttonOfScanner &&
            id != tag::DefaultPageSize)  // the next model would begin with it
            numbers.push_back(id);
    return numbers;
}

void Choose(const ModuleRecord& driver, int id, unsigned dice) {
    const unsigned count = Ask<WORD>(driver, message::GetChoiceCount, id);
    if (count < 2) return;
    // With three choices, dice of 7 take item 1.
    const auto item = static_cast<int>(dice % count);
    const auto type = Ask<WORD>(driver, message::GetType, id);
    if (type == TypeAscii) {
        char text[1024] = "";
        driver.Send(message::GetChoiceText, TagParameter(id, item), text);
        driver.Send(message::SetText, id, text);
    } else if (type == TypeRational) {
        auto value = Ask<Rational>(driver, message::GetChoiceRational, id, item);
        driver.Send(message::SetRational, id, &value);
    } else {
        driver.Send(message::SetLong, id, Ask<LONG>(driver, message::GetChoiceLong, id, item));
    }
}

std::string Read(const ModuleRecord& driver, int id) {
    const auto type = Ask<WORD>(driver, message::GetType, id);
    char text[1024] = "";
    if (type == TypeAscii) return driver.Send(message::GetText, TagParameter(id, sizeof(text)), text), text;
    std::string values;
    // Long lists are read up to 256 values. The rationals 1/1 and 5/2 become "1 5/2".
    for (int i = 0, count = std::min<int>(Ask<LONG>(driver, message::GetCount, id), 256); i < count; ++i) {
        const auto value = type == TypeRational ? Ask<Rational>(driver, message::GetRational, id, i)
                                                : Rational{Ask<LONG>(driver, message::GetLong, id, i), 1};
        values += (i ? " " : "") + std::to_string(value.numerator);
        if (value.denominator != 1) values += "/" + std::to_string(value.denominator);
    }
    return values;
}

}  // namespace

void ChooseMixture(ModuleRecord& driver, unsigned state) {
    for (const int id : ListNumbers(driver)) {
        // The state stands above the lower 16 bits: state 2 and setting 256 give 131328.
        std::minstd_rand dice(state << 16 |
                              static_cast<unsigned>(id));  // of its own: new settings change no other's
        // Neighbouring seeds begin with similar numbers in this generator, so the first three are
        // dropped.
        dice.discard(3);
        // About a third of the settings stay as they are. Of the others, about half are set for a
        // window chosen by dice, the rest for window 0.
        if (dice() % 3 == 0 || id == tag::Window) continue;
        if (dice() % 2) Choose(driver, tag::Window, static_cast<unsigned>(dice()));
        Choose(driver, id, static_cast<unsigned>(dice()));
        driver.Send(message::SetLong, tag::Window, LPARAM{0});
    }
}

std::map<std::string, std::string> ReadAll(ModuleRecord& driver) {
    std::map<std::string, std::string> values;
    const auto selected = Ask<LONG>(driver, message::GetLong, tag::Window);
    // At least one round, so that a driver that offers no windows is read, too.
    const int windows = std::max<int>(Ask<WORD>(driver, message::GetChoiceCount, tag::Window), 1);
    for (int item = 0; item < windows; ++item) {
        const auto window = Ask<LONG>(driver, message::GetChoiceLong, tag::Window, item);
        driver.Send(message::SetLong, tag::Window, LPARAM{window});
        // Listed anew for each window, since the settings may differ. A key reads "1110 of window
        // 0".
        for (const int id : ListNumbers(driver))
            if (id != tag::Window)
                values[std::to_string(id) + " of window " + std::to_string(window)] = Read(driver, id);
    }
    driver.Send(message::SetLong, tag::Window, LPARAM{selected});
    return values;
}
