// What scripts ask about the machine.
#pragma once

#include <string>

#include "platform/types.h"

namespace installer {

bool IsServerOS();
bool IsAdministrator();  // who may install for all users: here a member of "sudo" has to use it
std::string GetProcessorArchitecture();  // "X86", "AMD64", "IA64" or "UNKNOWN"
std::string GetIEVersion();
std::string GetOwner();                           // whose computer it is, else the user's own name
std::string GetRegisteredText(const char* name);  // "RegisteredOwner" or "RegisteredOrganization"
std::string GetEnvironmentBlock();                // all of it, joined by "$NEWLINE$"
std::string NewGUIDUpper();                       // in braces

// The first window whose class and title hold the parts; an empty part fits all, two fit nothing.
bool FindTopWindow(const std::string& classPart, const std::string& titlePart, bool close);

// "HKLM" or, as some statements have it, "2"; 0 when there is none.
HKEY FindRegistryRoot(const std::string& root);
bool IsVariableName(std::string_view name);  // of the environment

bool DeleteRegistryKey(HKEY root, const std::string& path);  // with its sub-keys

}  // namespace installer
