// A setup program for tests: writes down what the engine asks of it, and answers as the test says.
#pragma once

#include <deque>
#include <memory>
#include <string>
#include <vector>

#include "installer/run/run.h"
#include "installer/script/files.h"
#include "platform/system/files.h"
#include "platform/system/text.h"

namespace installer::testing {

class FakeWizard : public Wizard {
  public:
    void BuildDialog(const std::string& key) override { calls.push_back("build " + key); }
    PageAnswer ShowWizardDialog(const std::string& key, bool modal) override {
        calls.push_back((modal ? "show " : "keep ") + key);
        if (!modal) return {0, "", 77};
        if (answers.empty()) return {};
        const PageAnswer answer = answers.front();
        answers.pop_front();
        return answer;
    }
    void HideWizardDialog() override { calls.push_back("hide"); }
    int ShowMessage(const std::string& caption, const std::string& text, UINT style) override {
        calls.push_back(caption + ": " + text + " " + std::to_string(style));
        return button;
    }
    void ShowBalloon(const std::string& title, const std::string& text, BalloonIcon, int seconds) override {
        calls.push_back("balloon " + title + ": " + text + " " + std::to_string(seconds));
    }
    void HideInTray() override { calls.push_back("tray"); }
    std::optional<std::string> AskLanguage(const Texts&, const std::string& preselected) override {
        calls.push_back("language? " + preselected);
        return language;
    }
    std::optional<std::string> AskFolder(const std::string& title) override {
        calls.push_back(title);
        return {};
    }
    Retry AskDownloadAgain(ProxySettings&, const std::string&) override {
        calls.push_back("download again?");
        return retries-- > 0 ? Retry::Resume : Retry::No;
    }

    std::vector<std::string> calls;
    std::deque<PageAnswer> answers;
    std::string language;
    int button = 0;
    int retries = 0;
};

class FakePackages : public Packages {
  public:
    int ProductState(const std::string&) override { return state; }
    bool ProductHasPackageCode(const std::string&, const std::string&) override { return isSameVersion; }
    PackageOutcome RunMsiInstall(const PackageRun& run, PackageError& error, std::stop_token) override {
        runs.push_back(run);
        error.text = lastError;
        return outcome;
    }

    int state = -1;
    bool isSameVersion = true;
    PackageOutcome outcome = PackageOutcome::Completed;
    std::string lastError;
    std::vector<PackageRun> runs;
};

struct Line {
    std::string name;
    Texts parameters = {};
    std::string flag = {};
    std::string block = {};
};

inline ScriptLists MakeScriptLists(const std::vector<Line>& lines) {
    ScriptLists lists;
    lists.parameters.emplace_back();
    for (const Line& line : lines) {
        lists.names.push_back(line.name);
        lists.identifiers.push_back("{statement-" + std::to_string(lists.names.size()) + "}");
        lists.flags.push_back(line.flag);
        lists.webMediaBlocks.push_back(line.block);
        lists.parameters[0].push_back(lists.identifiers.back());
        lists.parameters[0].insert(lists.parameters[0].end(), line.parameters.begin(), line.parameters.end());
    }
    return lists;
}
inline Script MakeScript(const std::vector<Line>& lines) {
    return Script(MakeScriptLists(lines));
}

// What a trace log tells, as narrow text.
inline std::string ReadTraceLog(const std::string& file) {
    const std::string bytes = ReadWholeFile(file).value_or("");
    std::u16string text;
    for (std::size_t i = 2; i + 1 < bytes.size(); i += 2) {  // behind the mark
        text += static_cast<char16_t>(static_cast<unsigned char>(bytes[i]) |
                                      static_cast<unsigned char>(bytes[i + 1]) << 8);
    }
    return Narrow(text);
}

// A silent run of a script, and what it leaves behind.
struct TestSetup {
    TestSetup() {
        product.code = "{0F6A2C51-7B1D-4D53-9E63-5C1B0A7D1E11}";
        product.revision = "{6E0F7A55-1111-4D53-9E63-5C1B0A7D1E22}";
        product.title = "Beispiel";
        setup.program = "C:\\media\\setup.exe";
        setup.temporaryFolder = "C:\\temp\\";
        setup.supportFolder = "C:\\temp\\kze1\\";
        setup.sourcesFolder = "C:\\media\\data\\";
        setup.package = "C:\\temp\\kze1\\setup.msi";
        setup.logFile = "C:\\logs\\setup.txt";
        setup.silent = true;
        WriteWholeFile(setup.program, "program");
        WriteWholeFile(setup.package, "package");
        ForceFolder("C:\\logs");
        log.SetFile(setup.logFile);
    }

    int Execute(const std::vector<Line>& lines, const StatementCallback& callback = {}) {
        script = std::make_unique<Script>(MakeScript(lines));
        engine = std::make_unique<Engine>(*script, product, setup, messages,
                                          Host{wizard, media ? *media : noMedia, packages, progress, log});
        return RunSetupScript(*engine, callback);
    }
    std::string Value(std::string_view name) const { return engine->variables.GetVariableOrMarker(name); }
    std::string Log() const { return ReadTraceLog(setup.logFile); }

    Product product;
    Setup setup;
    Messages messages;
    FakeWizard wizard;
    Media noMedia;
    Media* media = nullptr;
    FakePackages packages;
    Progress progress;
    TraceLog log;
    std::unique_ptr<Script> script;
    std::unique_ptr<Engine> engine;
};

}  // namespace installer::testing
