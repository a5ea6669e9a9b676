// Assemblies of the .NET Framework, which its own tools set up. Products may need either of its versions.
#include "installer/script/files.h"
#include "installer/script/programs.h"
#include "installer/script/statement.h"
#include "installer/script/texts.h"
#include "platform/system/paths.h"

namespace installer {

static void RunFrameworkTool(Call& call, const std::string& tool, const std::string& parameters) {
    bool found = false;
    for (const char* version : {"v2.0.50727", "v1.1.4322"}) {
        const std::string program = WindowsFolder() + "\\Microsoft.NET\\Framework\\" + version + "\\" + tool;
        if (!FileExists(program)) continue;
        found = true;
        call.RunWorker<int>(
            [&](std::stop_token) { return ShellExecuteWait(program, parameters, false, true); },
            WorkEnds::ByItself);
    }
    if (!found) call.Fail("This computer has no \"" + tool + "\".");
}

static void GenerateNativeImages(Call& call) {
    RunFrameworkTool(call, "ngen.exe", "install " + QuoteArgument(call.Text(1)));
}
static void RunInstallerClass(Call& call) {
    RunFrameworkTool(call, "installutil.exe", (call.IsTrue(2) ? " " : "/u ") + QuoteArgument(call.Text(1)));
}
static void RegisterAssembly(Call& call) {
    RunFrameworkTool(call, "regasm.exe", QuoteArgument(call.Text(1)) + " /silent");
}
static void RemoveAssemblies(Call& call) {
    for (const auto& [name, version] : call.engine.host.packages.ListAssemblies(call.engine.setup.package)) {
        RunFrameworkTool(call, "installutil.exe", "/u " + QuoteArgument(name + ",Version=" + version));
    }
}

const Statements& AssemblyStatements() {
    constexpr const char* framework = "Needs a tool of the .NET Framework; fails where there is none.";
    static const Statements rows{
        {.name = "Generate Native Images",
         .does = framework,
         .parameters = {path("assembly")},
         .run = GenerateNativeImages},
        {.name = "Run .NET Installer Class",
         .does = framework,
         .parameters = {path("assembly"), yesNo("installs")},
         .run = RunInstallerClass},
        {.name = "Register Assembly",
         .does = framework,
         .parameters = {path("assembly")},
         .run = RegisterAssembly},
        {.name = "Remove Assemblies", .does = framework, .run = RemoveAssemblies},
    };
    return rows;
}

}  // namespace installer
