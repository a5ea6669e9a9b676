// Runs a checked script, statement by statement.
#pragma once

#include <map>
#include <string>
#include <vector>

#include "installer/run/run.h"
#include "installer/script/pages.h"
#include "installer/script/statement.h"

namespace installer {

class Interpreter {
  public:
    Interpreter(Engine& engine, const StatementCallback& callback);

    void Run();

  private:
    bool Begin(int line);  // false when the script is to end
    void Prepare();        // variables and engine follow each other
    void RunLine(int line);
    void RunPlugIn(int line);

    bool Condition(int line) const;
    // The next part of the block around `line`: its Else, Else If or End, or with `endOnly` its End.
    int FindBranch(int line, bool endOnly) const;
    int ChooseBranch(int line);   // the line before the one to go on with
    int RunWizardLoop(int line);  // the loop's End

    Engine& engine_;
    const Script& script_;
    const StatementCallback& callback_;
    std::map<std::string, int> labels_;
    int begun_ = 0;            // statements
    std::vector<Texts> seen_;  // the values of variables from which something follows
};

}  // namespace installer
