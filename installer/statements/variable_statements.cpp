// Variables, and what is calculated into them.
#include "installer/script/conditions.h"
#include "installer/script/statement.h"
#include "installer/script/texts.h"
#include "platform/system/text.h"

namespace installer {

// The value is stored first, because Persist is given only the variable's name and ShowProgress
// nothing at all.
static void SetVariable(Call& call) {
    call.Store(1, call.Text(2));
    // Taken from the raw parameter, which still has the mark for the next run behind the name;
    // VariableParameter separates the two.
    const VariableParameter target(call.Raw(1));
    if (target.persistent) call.variables.Persist(target.name);
    if (target.name == "PROGRESS" || target.name == "PROGRESSTEXT") call.engine.ShowProgress();
}

// Its translation goes by the variable's name, so that several statements share it.
static void SetTranslatedVariable(Call& call) {
    const Translations& translations = call.engine.translations;
    std::string value = call.Raw(2);
    // Translated before variables are expanded, so references such as $NAME$ inside a translation
    // are filled in as well. Without a language the script's own text goes the same way.
    if (!translations.Language().empty()) {
        value = translations.LocalizeText(value, VariableKey(call.VariableName(1)), 1);
    }
    call.Store(1, call.variables.ExpandVariables(value));
}

// --- Conditions ---

static void StoreCondition(Call& call) {
    // The parameter is declared raw, so its variables are filled in here, with the expansion that
    // quotes.
    const std::string condition = call.variables.ExpandVariablesQuoted(call.Raw(1));
    const std::string answer = EvaluateExpression(condition);
    call.Store(2, answer);
    // The answer is already stored at this point, so the script finds "ERROR" in its variable
    // besides the failure.
    if (answer == "ERROR") call.Fail("This is no condition: " + condition);
}

// Works on the script's line alone, without a Call and so without the variables' values. An empty
// text means that there is nothing to object to.
static std::string CheckCondition(const CheckedLine& line) {
    if (ExpressionSyntaxValid(line.Parameter(1))) return "";
    return "Syntax error in expression. Please review the help topic \"Evaluate Expression\" for the correct "
           "syntax.";
}

// --- Numbers: 64 bits that wrap around ---

namespace {

// The same numbers in every run, as long as the script starts them in the same way.
struct RandomNumbers {
    std::uint32_t multiplier = 0;
    std::uint32_t increment = 0;
    std::uint32_t seed = 0;

    // A linear congruential generator in 32 bits; the unsigned product may wrap, where a signed
    // one would be undefined. With multiplier 1000, increment 1 and seed 100 it returns 100001 and
    // keeps 100001 % 32767 = 1700 as the next seed. Until a script has set multiplier and
    // increment, both are 0 and so is each number.
    std::int64_t Next() {
        const auto next = static_cast<std::int32_t>(multiplier * seed + increment);
        // The remainder keeps the sign of `next`. A negative one becomes a large unsigned seed
        // that acts like the negative number in the next product, as both are the same modulo
        // 2^32.
        seed = static_cast<std::uint32_t>(next % 32767);
        return next;
    }
};

// The values are the numbers that scripts write, from 0 for Add to 15 for RandomNumber. The order
// must stay, and a new operation can only go to the end.
enum Operation {
    Add,
    Subtract,
    Multiply,
    Divide,
    Remainder,
    And,
    Or,
    ExclusiveOr,
    ShiftLeft,
    ShiftRight,
    Not,
    CodeOfCharacter,
    CharacterOfCode,
    StartRandomNumbers,
    SeedRandomNumbers,
    RandomNumber,
};

// Has to run before each / or % with a divisor from a script, since dividing integers by zero is
// undefined.
void RequireDivisor(std::int64_t divisor) {
    if (divisor == 0) throw ScriptError("Division by zero");
}

// Adds, subtracts and multiplies unsigned, because signed overflow is undefined:
// 9223372036854775807 + 1 gives -9223372036854775808. Operations that need a text, one value or
// the random numbers are dealt with in Answer and do not get here.
std::int64_t Calculate(std::int64_t operation, std::int64_t a, std::int64_t b) {
    const auto left = static_cast<std::uint64_t>(a);
    const auto right = static_cast<std::uint64_t>(b);
    if (operation == Divide || operation == Remainder) RequireDivisor(b);
    switch (operation) {
        case Add: return static_cast<std::int64_t>(left + right);
        case Subtract: return static_cast<std::int64_t>(left - right);
        case Multiply: return static_cast<std::int64_t>(left * right);
        // The smallest number divided by -1 does not fit into 64 bits, so -1 is handled by a
        // negation that wraps. Other quotients are cut towards zero: -7 / 2 is -3, with remainder
        // -1.
        case Divide: return b == -1 ? static_cast<std::int64_t>(0 - left) : a / b;
        case Remainder: return b == -1 ? 0 : a % b;
        case And: return a & b;
        case Or: return a | b;
        case ExclusiveOr: return a ^ b;
        // Shifting by 64 or more is undefined, so it gives 0 here. A negative count is a huge
        // number once unsigned and gives 0 too.
        case ShiftLeft: return right > 63 ? 0 : static_cast<std::int64_t>(left << right);
        // The unsigned value is shifted, so zeros come in from the left: -1 shifted right by 60 is
        // 15.
        case ShiftRight: return right > 63 ? 0 : static_cast<std::int64_t>(left >> right);
        default: throw StatementError("There is no operation " + std::to_string(operation) + ".");
    }
}

// Only the first character counts, and an empty text gives 0.
std::int64_t CodeOf(const std::u16string& text) {
    if (text.empty()) return 0;
    // Characters above 0xFFFF take two UTF-16 units, the first of them between 0xD800 and 0xDBFF.
    // 0xD83D and 0xDE00 give 0x10000 + (0x3D << 10 | 0x200) = 0x1F600.
    const bool isPair = (text[0] & 0xFC00) == 0xD800 && text.size() > 1;
    return isPair ? 0x10000 + ((text[0] & 0x3FF) << 10 | (text[1] & 0x3FF)) : text[0];
}

std::string TextOfCode(std::int64_t code) {
    // Clearing the low 11 bits leaves 0xD800 for exactly 0xD800 to 0xDFFF, the halves of pairs,
    // which are no characters by themselves. 0 and numbers above 0x10FFFF are refused as well.
    const bool isCharacter = code > 0 && code < 0x110000 && (code & ~0x7FF) != 0xD800;
    if (!isCharacter) throw StatementError("There is no character " + std::to_string(code) + ".");
    if (code < 0x10000) return Narrow(std::u16string(1, static_cast<char16_t>(code)));
    // The way back from CodeOf: 0x1F600 leaves 0xF600, whose upper bits 0x3D make 0xD83D and whose
    // lower ten, 0x200, make 0xDE00.
    const std::int64_t rest = code - 0x10000;
    return Narrow(std::u16string{static_cast<char16_t>(0xD800 | rest >> 10),
                                 static_cast<char16_t>(0xDC00 | (rest & 0x3FF))});
}

}  // namespace

static std::string Answer(Call& call) {
    // Kept by the engine and not by this call, so that numbers started by one statement go on in
    // the next.
    RandomNumbers& random = call.engine.Keep<RandomNumbers>();
    const std::int64_t operation = call.Number(3);
    // Has to come before Number(1) is asked for, as the first parameter is a text in this
    // operation alone.
    if (operation == CodeOfCharacter) return std::to_string(CodeOf(Widen(call.Text(1))));
    const std::int64_t a = call.Number(1);
    switch (operation) {
        case Not: return std::to_string(~a);
        case CharacterOfCode: return TextOfCode(a);
        // The seed takes the low 32 bits, while the answer shows the whole number.
        case SeedRandomNumbers: random.seed = static_cast<std::uint32_t>(a); return std::to_string(a);
        case RandomNumber: RequireDivisor(a); return std::to_string(random.Next() % a);
        // Sets factor and addend but leaves the seed alone, so operations 13 and 14 may come in
        // either order. The answer is the sum of the two values.
        case StartRandomNumbers:
            random.multiplier = static_cast<std::uint32_t>(a);
            random.increment = static_cast<std::uint32_t>(call.Number(2));
            return std::to_string(Calculate(Add, a, call.Number(2)));
        default: return std::to_string(Calculate(operation, a, call.Number(2)));
    }
}

// If Answer throws, for instance on a division by zero, Store is not reached and the result
// variable keeps its value.
static void Mathematics(Call& call) {
    call.Store(4, Answer(call));
}

// "Mathematics" declares its first two values as texts and not as numbers, because operation 11
// reads characters from the first.
const Statements& VariableStatements() {
    static const Statements rows{
        {.name = "Set Variable",
         .does = "Texts anywhere refer to it as $VARIABLE$. With \"$VEXO$VEXO$TRUE\" behind its name the "
                 "next run finds it again. A \"..\" that comes into a path with a value leads nowhere: it "
                 "has to stand in the path itself.",
         .parameters = {result("VARIABLE"), text.Localised(1)("value")},
         .run = SetVariable},
        {.name = "Localization Variable",
         .does = "The same for a text with one translation for all statements that set this variable.",
         .parameters = {result("VARIABLE"), text("value")},
         .run = SetTranslatedVariable},
        {.name = "Evaluate Expression",
         .does = "TRUE or FALSE, for comparisons joined by \"and\" and \"or\", with brackets.",
         .parameters = {raw("condition"), result("ANSWER")},
         .run = StoreCondition,
         .check = CheckCondition},
        {.name = "Mathematics",
         .does = "Operations: 0 +, 1 -, 2 *, 3 /, 4 remainder, 5 and, 6 or, 7 exclusive or, 8 and 9 shift "
                 "left and right, 10 not, 11 code of a character, 12 character of a code. 13 (factor and "
                 "addend) and 14 (a first number) begin a row of random numbers, 15 gives the next one below "
                 "the first value.",
         .parameters = {text("first"), text("second"), number("operation"), result("RESULT")},
         .run = Mathematics},
    };
    return rows;
}

}  // namespace installer
