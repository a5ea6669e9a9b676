// A page is refreshed from the script's variables before each display.
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <utility>

#include "installer/script/files.h"
#include "installer/script/kept_setup.h"
#include "installer/script/texts.h"
#include "installer/setup/wizard/control_kinds.h"
#include "installer/setup/wizard/html_view.h"
#include "platform/controls/common_controls.h"
#include "platform/controls/controls.h"
#include "platform/system/errors.h"
#include "platform/system/files.h"
#include "platform/system/paths.h"
#include "platform/window/dialog.h"
#include "platform/window/input.h"

namespace installer {

namespace {

// What static texts tell by their tags.
enum Told { ProgressWords = 1, Description, ComponentSize, SpaceRequired, SpaceFree, SpaceAfterwards };
constexpr int targetField = 2, browsesForVariable = 6;

// The room that is needed and isn't there, as the user has been told on another page or this one.
struct AcceptedLack {
    std::string target;
    std::int64_t needed = 0;
};

struct AcceptedSharing {
    std::string folder;  // where others can write, too
};

}  // namespace

void Page::Build() {
    building_ = true;
    inert_ = false;
    ShowCaption(form_);
    for (PageControl& control : controls_) {
        ShowCaption(control);
        BuildControl(control);
    }
    ShowStaticTexts();
    building_ = false;
    RunRules();
}

void Page::ShowTitle() {
    ShowCaption(form_);
}

// The design's text in the chosen language, with the variables' present values.
void Page::ShowCaption(PageControl& control) {
    switch (control.type.kind) {
        case Kind::Label:
        case Kind::StaticText:
        case Kind::Check:
        case Kind::Radio:
        case Kind::Button:
        case Kind::Group: break;
        default:
            if (&control != &form_) return;
    }
    const std::string key = name_ + "." + control.object.name;
    std::string text = engine.variables.ExpandForUser(
        engine.translations.LocalizeText(control.designText, key, 1), &control != &form_);
    if (&control == &form_) {
        const std::string suffix = GetWizardCaptionSuffix();  // pages can be drawn with it
        if (text.ends_with(suffix)) text.resize(text.size() - suffix.size());
        text = GetWizardCaption(engine.messages, text, engine.variables.IsTrue("VEXOLOGO"));
    }
    SetWindowText(control.window, text.c_str());
    FitLabel(control);
}

void Page::BuildControl(PageControl& control) {
    const std::string variable = control.Variable();
    const bool isBound = !variable.empty() && engine.variables.VariableExists(variable);
    const std::string value = isBound ? engine.variables.GetVariable(variable) : "";
    if (const auto show = KindOf(control).show) show(*this, control, isBound ? &value : nullptr);
}

// --- Documents that come with the product ---

// "readme.German.txt", else "readme.txt"; empty when neither is there.
std::string Page::SupportFile(const std::string& name, const std::string& extension) const {
    const std::string& folder = engine.setup.supportFolder;
    const std::string language = engine.variables.GetVariable("LANGUAGE");
    const std::string own = folder + name + "." + language + extension;
    if (IsPlainName(language) && FileExists(own)) return own;
    return FileExists(folder + name + extension) ? folder + name + extension : "";
}

void Page::ShowDocument(PageControl& control, const std::string& name) {
    const bool isRich = control.type.kind == Kind::RichText;
    std::string file = isRich ? SupportFile(name, ".rtf") : "";
    if (file.empty()) file = SupportFile(name, ".txt");
    const std::string language = engine.variables.GetVariable("LANGUAGE");
    const std::string kind = isRich ? ".rtf or " + name + ".rtf" : ".txt or " + name + ".txt";
    const std::string hint = "Add a " + name + "." + language + kind +
                             " file to your project as a support file/creative to display it here.";
    const std::string text = file.empty() ? hint : FileText(ReadWholeFile(file).value_or("")).text;
    SetWindowText(control.window, text.c_str());
}

void Page::ShowChosenComponents(PageControl& control) {
    std::string names;
    for (const std::string& title : engine.components.ChosenParts())
        names += (names.empty() ? "" : "\r\n") + ReplaceText(title, "\\", " > ", false);
    SetWindowText(control.window, names.c_str());
}

void Page::ShowHtml(PageControl& control) {
    const std::string file = SupportFile("index", ".htm");
    if (file.empty())
        return ShowHtmlText(control.window,
                            "Add an index.htm file to your project to display it here, along with any other "
                            "additional support/linked files");
    LoadHtml(control.window, file);
    FollowRefresh(control);
}

// --- Figures ---

void Page::ShowStaticTexts() {
    const Components& components = engine.components;
    const auto size = [&](std::int64_t bytes) { return FormatByteSize(engine.messages, bytes); };
    const std::string target = engine.variables.GetVariable("TARGETDIR");
    const std::int64_t free = DiskFreeSpaceOfPath(target);
    const std::int64_t needed = SpaceNeeded();
    for (PageControl& control : controls_) {
        if (control.type.kind != Kind::StaticText) continue;
        std::string text;
        switch (control.Tag()) {
            case Description:
                text = ExpandNewlines(components.GetComponentDescription(selectedComponent));
                break;
            case ComponentSize:
                if (!selectedComponent.empty()) text = size(components.SizeWithParts(selectedComponent));
                break;
            // A change that leaves something out needs none.
            case SpaceRequired: text = size(std::max<std::int64_t>(needed, 0)); break;
            case SpaceFree:
                if (free >= 0) text = size(free);
                break;
            case SpaceAfterwards:
                if (free >= 0) text = size(free - needed);
                break;
            default: continue;
        }
        SetWindowText(control.window, text.c_str());
        FitLabel(control);
    }
}

void Page::ShowProgress() {
    const Progress::Values values = engine.host.progress.Get();
    const std::int64_t range = std::max<std::int64_t>(values.maximum - values.minimum, 1);
    const std::int64_t percent =
        std::clamp<std::int64_t>((values.position - values.minimum) * 100 / range, 0, 100);
    for (PageControl& control : controls_) {
        if (control.Tag() != ProgressWords) continue;
        if (control.type.kind == Kind::StaticText && WindowText(control.window) != values.text) {
            SetWindowText(control.window, values.text.c_str());
            FitLabel(control);
        }
        if (control.type.kind == Kind::Progress) SetProperty(control, "Position", std::to_string(percent));
    }
}

// --- Folders ---

// For the product's folder, or the one of a button that browses for a variable.
bool Page::IsFolderField(const PageControl& control) const {
    if (control.type.kind != Kind::Edit) return false;
    return control.Tag() == targetField || std::ranges::any_of(controls_, [&](const PageControl& button) {
               return button.Tag() == browsesForVariable && !control.Variable().empty() &&
                      EqualNoCase(button.object.name, control.Variable());
           });
}

void Page::WriteFolder(const PageControl& field, const std::string& typed) {
    const std::string folder = TypedPath(typed), path = folder.empty() ? "" : SystemPath(folder);
    Write(field, field.Tag() == targetField ? path : AddBackslash(path));  // as browsing gives them
}

// In the user's words; empty when a product can go into the folder.
std::string Page::WhyNotThere(const std::string& folder) const {
    const std::string there = NearestThere(SystemPath(folder));
    const auto tell = [&](Message sentence, const std::string& name, DWORD reason = 0) {
        return engine.messages.Sentence(sentence, ShownPath(name), reason);
    };
    if (folder.empty()) return tell(Message::CannotMakeFolder, "");
    if (!FolderExists(there)) return tell(Message::FileInTheWay, there);
    if (access(LinuxPath(there).c_str(), W_OK | X_OK) != 0)
        return tell(Message::CannotMakeFolder, folder, ErrorFromErrno(errno));
    return IsSafeForPrograms(there) ? "" : engine.messages.TextOf(UnsafeFolder(folder));
}

bool Page::AcceptsSharing(const std::string& folder) {
    std::string& accepted = engine.Keep<AcceptedSharing>().folder;
    if (!SharesFolder(folder) || accepted == folder) return true;
    const std::string question =
        engine.messages.Sentence(Message::OthersShareFolder, ShownPath(NearestThere(folder)), 0) + " " +
        engine.messages[Message::UseSharedFolder];
    if (engine.host.wizard.ShowMessage(engine.WizardCaption(), question,
                                       MB_YESNO | MB_ICONWARNING | MB_DEFBUTTON2) != IDYES)
        return false;
    accepted = folder;
    return true;
}

bool Page::AcceptsFolders() {
    for (const PageControl& control : controls_) {
        const bool isTarget = IsFolderField(control) && control.Tag() == targetField;
        if (!isTarget || !IsWindowEnabled(control.window)) continue;
        const std::string folder = TypedPath(WindowText(control.window)), reason = WhyNotThere(folder);
        if (reason.empty() && AcceptsSharing(SystemPath(folder))) continue;
        if (!reason.empty()) engine.host.wizard.ShowMessage(engine.WizardCaption(), reason, MB_ICONWARNING);
        SetFocus(control.window);
        return false;
    }
    return true;
}

static bool AreOnOneDisk(const std::string& folder, const std::string& other) {
    struct stat first = {}, second = {};
    return stat(LinuxPath(NearestFolder(folder)).c_str(), &first) == 0 &&
           stat(LinuxPath(NearestFolder(other)).c_str(), &second) == 0 && first.st_dev == second.st_dev;
}

// On the chosen disk. The setup that is kept lies in the user's home, and takes the place of an earlier version's.
std::int64_t Page::SpaceNeeded() const {
    const KeptSetup kept(engine);
    const bool isAlsoThere = !engine.variables.IsTrue("NEEDSUPGRADE") &&
                             AreOnOneDisk(engine.variables.GetVariable("TARGETDIR"), kept.Folder());
    return engine.components.RequiredSpace() + (isAlsoThere ? kept.Size() : 0);
}

// Asked where the user sees what there is and can choose something else.
bool Page::AcceptsSpace() {
    const std::string target = engine.variables.GetVariable("TARGETDIR");
    const std::int64_t free = DiskFreeSpaceOfPath(target);
    const std::int64_t needed = SpaceNeeded(), missing = needed - free;
    const bool isTold = std::ranges::any_of(controls_, [](const PageControl& control) {
        return control.type.kind == Kind::StaticText &&
               (control.Tag() == ComponentSize || control.Tag() == SpaceFree);
    });
    AcceptedLack& accepted = engine.Keep<AcceptedLack>();
    const bool isKnown = accepted.target == target && needed <= accepted.needed;
    if (!isTold || free < 0 || missing <= 0 || isKnown) return true;
    const std::string question =
        engine.messages.Sentence(Message::TooLittleRoom, FormatByteSize(engine.messages, missing), 0);
    if (engine.host.wizard.ShowMessage(engine.WizardCaption(), question,
                                       MB_YESNO | MB_ICONWARNING | MB_DEFBUTTON2) != IDYES)
        return false;
    accepted = {target, needed};
    return true;
}

void Page::RememberDefaultFolder() {
    defaultFolder_ = engine.variables.VariableExists("TARGETDIR")
                         ? RemoveBackslash(engine.variables.NormalizePath("$TARGETDIR$"))
                         : "";
    const std::string there = NearestFolder(defaultFolder_);
    defaultSubfolder_ = defaultFolder_.substr(std::min(RemoveBackslash(there).size(), defaultFolder_.size()));
    if (defaultSubfolder_.starts_with('\\')) defaultSubfolder_.erase(0, 1);
}

// The product keeps its own folder below the one that the user has picked.
void Page::SetBrowsedFolder(const std::string& folder) {
    const std::string chosen = RemoveBackslash(folder);
    std::string text = defaultFolder_.empty() ? chosen : defaultFolder_;
    const std::string around = AddBackslash(chosen);
    if (!EqualNoCase(AddBackslash(text).substr(0, around.size()), around))
        text = chosen + (defaultSubfolder_.empty() ? "" : "\\" + defaultSubfolder_);
    if (folder.empty()) text.clear();
    for (PageControl& control : controls_)
        if (IsFolderField(control) && control.Tag() == targetField)
            SetProperty(control, "Text", ShownPath(text));
    ShowStaticTexts();
}

void Page::SetCustomDirectory(const std::string& folder, const std::string& variable) {
    engine.variables.SetVariable(ToUpper(variable), AddBackslash(folder), "SetCustomDirectoryEditText");
    ShowStaticTexts();
    RefreshBoundControls();
}

void Page::RefreshBoundControls() {
    constexpr int follows = 100;
    const bool wasBuilding = std::exchange(building_, true);
    for (PageControl& control : controls_)
        if (control.Tag() == follows && &control != active_) BuildControl(control);
    building_ = wasBuilding;
}

}  // namespace installer
