// Web sites on this machine, served by its lighttpd. Each is a process and a service of its own, so the web servers that the
// administrator has set up stay as they are.
//
// What is known of the sites stands in one settings file: section "1" is site 1, "1/Root" its first folder and
// "1/Root/help" what is seen there as "help". The configuration of a site's process is written from it. Properties that
// have no counterpart there are kept, too, for those who ask.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "platform/system/ini.h"

namespace installer {

bool HasWebServer();
std::string WebServersUser();  // who reads the pages; empty without a server

std::vector<int> WebSites();
int NewSiteNumber();

// The section of a site or, without regard to outer and doubled slashes, of one of its folders.
std::string SectionOfSite(int site);
std::string SectionOfFolder(int site, const std::string& folder);

bool HasWebSection(const std::string& section);
std::optional<std::string> ReadWebProperty(const std::string& section, const std::string& name);

// A site that runs goes on with the changes. False when the machine doesn't take them.
bool ChangeWebSection(int site, const std::string& section, const IniValues& properties);
bool DeleteWebSection(int site, const std::string& section);  // with all below it

enum class SiteControl { Start, Stop, Pause, Continue };
bool ControlWebSite(int site, SiteControl control);

}  // namespace installer
