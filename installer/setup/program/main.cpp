#include "installer/setup/program/start_up.h"
#include "platform/system/module.h"
#include "platform/system/processes.h"

int main(int count, char** arguments) {
    char program[MAX_PATH] = {};
    GetModuleFileName(0, program, sizeof program);
    ExitProcess(static_cast<DWORD>(installer::RunSetup(program, {arguments + 1, arguments + count})));
}
