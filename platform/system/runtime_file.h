#pragma once

#include <string>

// Data that a user may have in C:\Windows\ORRINLT. For all users it lies beside the module that calls.
std::string FindRuntimeFile(const std::string& name);
