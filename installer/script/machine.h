// What scripts ask about the machine, and the view of folders and registry that 64-bit products need.
#pragma once

#include <string>

#include "platform/types.h"

namespace installer {

bool IsWow64();
bool IsServerOS();
bool IsAdministrator();  // who may install for all users: here a member of "sudo" has to use it
std::string GetProcessorArchitecture();  // "X86", "AMD64", "IA64" or "UNKNOWN"
std::string GetSystemWow64Folder();      // empty when there is none
std::string GetIEVersion();
std::string GetRegisteredText(const char* name);  // "RegisteredOwner" or "RegisteredOrganization"
std::string GetEnvironmentBlock();                // all of it, joined by "$NEWLINE$"
std::string NewGUIDUpper();                       // in braces

// The first window whose class and title hold the parts; an empty part fits all, two fit nothing.
bool FindTopWindow(const std::string& classPart, const std::string& titlePart, bool close);

// 64-bit products see the machine's own folders and registry while this lives.
class NativeView {
  public:
    explicit NativeView(const std::string& platform);
    ~NativeView();
    NativeView(const NativeView&) = delete;
    NativeView& operator=(const NativeView&) = delete;

  private:
    void* cookie_ = nullptr;
    const bool redirected_;
};
DWORD RegistryView();  // to be added to the access rights of every key that a statement opens

// "HKLM" or, as some statements have it, "2"; 0 when there is none.
HKEY FindRegistryRoot(const std::string& root);
bool IsVariableName(std::string_view name);  // of the environment

bool DeleteRegistryKeyView(HKEY root, const std::string& path);  // with its sub-keys

}  // namespace installer
