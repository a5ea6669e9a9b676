// The parts of the product that the user can choose.
#include "installer/script/statement.h"
#include "installer/script/texts.h"

namespace installer {

// Components go by the names that the script has for them: choices that are kept hold in every language.
static void DefineComponent(Call& call) {
    const std::string name = call.variables.ExpandVariables(call.Raw(1));
    call.engine.components.DefineComponent(name, call.Text(3), call.IsTrue(2), call.Text(1));
}

// Pages write into variables what they show, in the user's language.
static std::string Named(const Call& call) {
    return call.engine.components.NameOf(call.Text(1));
}

static void DeleteComponent(Call& call) {
    call.engine.components.DeleteComponent(Named(call));
}
static void SetComponentState(Call& call) {
    call.engine.components.SetComponentState(Named(call), call.IsTrue(2));
}
static void SetComponentChoice(Call& call) {
    call.engine.components.SetFixed(Named(call), !call.IsTrue(2));
}
static void SetComponentVisibility(Call& call) {
    call.engine.components.SetHidden(Named(call), !call.IsTrue(2));
}

static void SetComponentSpace(Call& call) {
    Components& components = call.engine.components;
    const std::string name = Named(call);
    const std::optional<std::int64_t> size = ParseNumber(call.Text(2));
    if (size && components.IndexOfComponent(name) >= 0) components.SetComponentSize(name, *size);
}

static void GetComponentState(Call& call) {
    call.Store(2, BoolToText(call.engine.components.IsComponentSelected(Named(call))));
}

static void GetComponentSpace(Call& call) {
    const Components& components = call.engine.components;
    const std::string name = Named(call);
    call.Store(2,
               std::to_string(name.empty() ? components.RequiredSpace() : components.GetComponentSize(name)));
}

const Statements& ComponentStatements() {
    static const Parameter component = text("component");
    static const Statements rows{
        {.name = "Define Component",
         .does = "A part of the product that the user can choose. \"\\\" in its name divides levels.",
         .parameters = {text.Localised(1)("component"), yesNo("is chosen"), text.Localised(2)("description")},
         .run = DefineComponent},
        {.name = "Delete Component",
         .does = "Takes it off the list.",
         .parameters = {component},
         .run = DeleteComponent},
        {.name = "Set Component State",
         .does = "Chooses it, or leaves it out.",
         .parameters = {component, yesNo("is chosen")},
         .run = SetComponentState},
        {.name = "Set Component Space",
         .does = "Says how large it is.",
         .parameters = {component, text("bytes")},
         .run = SetComponentSpace},
        {.name = "Set Component Choice",
         .does = "Whether the user may change the choice.",
         .parameters = {component, yesNo("may change")},
         .run = SetComponentChoice},
        {.name = "Set Component Visibility",
         .does = "Whether the user sees it.",
         .parameters = {component, yesNo("is shown")},
         .run = SetComponentVisibility},
        {.name = "Get Component State",
         .does = "TRUE when it is chosen.",
         .parameters = {component, result("ANSWER")},
         .run = GetComponentState},
        {.name = "Get Component Space",
         .does = "How many bytes it takes; without a name, all that are chosen.",
         .parameters = {component, result("BYTES")},
         .run = GetComponentSpace},
    };
    return rows;
}

}  // namespace installer
