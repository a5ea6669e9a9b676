// Sets up a computer for trying things out: the scan engine, and a simulated scanner with sample documents in it.
//
//     sample_scanner colour [NAME] [KEY=VALUE ...]   or: black-and-white; with the driver or library NAME
//     sample_scanner FOLDER                          the image files of a folder instead of paper
//
// Then it prints the program that scans from it, as a shell takes it. What a driver or a library can be tried with
// stands in its string 127, unless a KEY says otherwise:
//
//     127 "Profile=heron|Product=HN-30|Model=151|Program=capture --source Flatbed"
//
// Model is the number of the model's name. Program may be left out, and Connection too ("SCSI 2"). Library is one of the
// maker's with classes that the driver needs. Files are copied into Folder, where programs look for them
// ("Files=heron.ds heron.ini|Folder=C:\\Windows\\twain_32\\heron"). Some keys are for the driver's test alone: Imprint,
// ImprintSettings, CountsAnew, Mirror (kit/driver/stack_test.cpp). Everything else goes to the simulated scanner
// (sim/README.md); without a Product there is none.
//
// The computer may have a root folder of its own (SCANNING_ROOT). Without one it is the user's: the paper size that he has set a
// scanner of that model to stays.
#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <filesystem>
#include <iterator>
#include <map>
#include <set>
#include <span>
#include <sstream>
#include <stdexcept>
#include <string>
#include <vector>

#include "platform/system/ini.h"
#include "platform/system/module.h"
#include "platform/system/paths.h"
#include "platform/system/registry.h"
#include "platform/system/resources.h"
#include "platform/system/text.h"
#include "tools/capture/install.h"

namespace {

namespace fs = std::filesystem;

constexpr char usualDriver[] = "kestrel";
constexpr char usualDocuments[] = "letter, form, cheque, photo, skewed";
constexpr char usualRefill[] = "20";  // seconds until the next stack; some drivers wait 15 for another sheet
constexpr char imageDriver[] = "sparrow";
constexpr UINT sampleText = 127;

using Sample = std::map<std::string, std::string>;

// Scripts take what it prints.
void Tell(const std::string& text) {
    if (isatty(STDOUT_FILENO)) std::fprintf(stderr, "%s\n", text.c_str());
}

void MustBe(bool isWritten) {
    if (!isWritten) throw std::runtime_error("The scanner can't be written down. Is the disk full?");
}

void Write(const char* file, const std::string& section, const IniValues& values) {
    for (const auto& [key, value] : values)
        MustBe(WritePrivateProfileString(section.c_str(), key.c_str(), value.c_str(), file));
}

std::optional<std::string> FindSampleText(const std::string& module) {
    const HMODULE library = LoadLibrary(module.c_str());
    return library ? FindString(library, sampleText) : std::nullopt;
}

// What the modules have to say, by their names.
Sample ListSampleTexts() {
    Sample texts;
    for (const std::string& folder : ModuleFolders()) {
        std::error_code unreadable;
        for (const auto& file : fs::directory_iterator(folder, unreadable)) {
            const fs::path path = file.path();
            const std::string kind = ToUpper(path.extension().string());
            if (kind != ".QXN" && kind != ".DLL") continue;
            if (const auto text = FindSampleText(path.filename())) texts[path.stem()] = *text;
        }
    }
    return texts;
}

// Users may have left out any driver.
std::string AnyDriver() {
    if (FindSampleText(usualDriver + std::string(".qxn"))) return usualDriver;
    for (const auto& [name, text] : ListSampleTexts())
        if (FindSampleText(name + ".qxn")) return name;
    throw std::invalid_argument("No driver is installed. Choose one in the setup first.");
}

// A library may have another name as a file than the one that we know, which is told to its program, or by "Name=".
std::string KnownName(const std::string& file, const std::string& text) {
    for (const std::string mark : {"Name=", "Program=acquire ", "Program=option_host "}) {
        const std::size_t start = text.find(mark);
        if (start == text.npos) continue;
        const std::string name = text.substr(start + mark.size());
        return name.substr(0, name.find_first_of(" |"));
    }
    return file;
}

std::string ListSamples() {
    std::set<std::string> names;
    for (const auto& [file, text] : ListSampleTexts()) names.insert(KnownName(file, text));
    std::string list;
    for (const std::string& name : names) list += (list.empty() ? "" : ", ") + name;
    return list;
}

std::optional<std::string> FindLibraryText(const std::string& name) {
    if (const auto text = FindSampleText(name + ".dll")) return text;
    for (const auto& [file, text] : ListSampleTexts())
        if (KnownName(file, text) == name) return text;
    return {};
}

// "Profile=heron|Product=HN-30"
Sample ReadSample(const std::string& text) {
    Sample sample{
        {"Connection", "SCSI 2"}, {"Paper", usualDocuments}, {"Refill", usualRefill}, {"Program", "capture"}};
    std::istringstream parts(text);
    for (std::string part; std::getline(parts, part, '|');) {
        const std::size_t sign = part.find('=');
        if (sign != std::string::npos) sample[part.substr(0, sign)] = part.substr(sign + 1);
    }
    return sample;
}

// One scanner is at a connection: others that were tried there are unplugged.
void PlugIn(const Sample& sample) {
    const std::string& name = sample.at("Product");
    for (const std::string& other : ReadIniSections("scanners.ini")) {
        if (ReadIniText(other.c_str(), "Connection", "", "scanners.ini") != sample.at("Connection")) continue;
        MustBe(WritePrivateProfileString(other.c_str(), "Connection", nullptr, "scanners.ini"));
        if (other != name)
            Tell("The simulated scanner " + other + " is unplugged: this one takes its place.");
    }
    Write("scanners.ini", name, {sample.begin(), sample.end()});
}

void Select(const std::string& driver) {
    MustBe(WriteRegistryText(HKEY_CURRENT_USER, "Software\\Orrinlatt\\OSKA", "Scanner", ToUpper(driver)));
}

void ChooseModel(const std::string& driver, const Sample& sample, bool isColour) {
    const HMODULE module = LoadLibrary((driver + ".qxn").c_str());
    const UINT number = static_cast<UINT>(std::stoi(sample.at("Model")));
    const std::string model = FindString(module, number).value_or("");
    const std::string& connection = sample.at("Connection");
    Select(driver);
    Write("setscan.ini", driver,
          // How it is called on Still Image its driver finds out: there is no other.
          {{"Model", model},
           {"Connection", connection == "Still Image" || connection == "Network" ? "" : connection}});
    const std::string settings = driver + "-" + model;
    const bool isKnown = std::ranges::count(ReadIniSections("setscan.ini"), settings) > 0;
    if (!isKnown || HasOwnRoot()) Write("setscan.ini", settings, {{"PageSize", "Letter - 8.5 x 11 in"}});
    for (const std::string side : {"", "(1)", "(-1)"}) {  // some drivers have both in one, others apart
        Write("setscan.ini", settings,
              {{"SamplesPerPixel" + side, isColour ? "3" : "1"},
               {"BitsPerSample" + side, isColour ? "8" : "1"},
               {"PhotoMetric" + side, isColour ? "2" : "0"}});
    }
}

void Install(const char* module) {
    if (!InstallClasses(module))
        throw std::runtime_error("\"" + std::string(module) + "\" can't be installed. Build it first.");
}

// `changes` are like the text, and count before it.
Sample TryOut(const std::string& name, bool isColour, const std::string& changes) {
    const auto driver = FindSampleText(name + ".qxn");
    const auto text = driver ? driver : FindLibraryText(name);
    if (!text)
        throw std::invalid_argument("There is no folder \"" + name +
                                    "\", and nothing of that name to be tried. There are: " + ListSamples() +
                                    ". Image files are scanned by naming their folder.");
    Sample sample = ReadSample(*text + changes);
    if (const auto files = sample.extract("Files")) {
        std::istringstream names(files.mapped());
        InstallFiles({std::istream_iterator<std::string>(names), {}}, sample.extract("Folder").mapped());
    }
    if (const auto library = sample.extract("Library")) Install(library.mapped().c_str());
    if (sample.contains("Product")) PlugIn(sample);
    if (driver) ChooseModel(name, sample, isColour);
    return sample;
}

Sample ShowImages(const fs::path& folder) {
    if (!fs::is_directory(folder))
        throw std::invalid_argument(
            "\"" + folder.string() +
            (fs::exists(folder) ? "\" is a file. Name the folder that it lies in." : "\" isn't there."));
    const auto isFile = [](const fs::directory_entry& entry) {
        std::error_code unreachable;
        return entry.is_regular_file(unreachable);
    };
    const auto options = fs::directory_options::skip_permission_denied;
    if (std::ranges::none_of(fs::recursive_directory_iterator(folder, options), isFile))
        throw std::invalid_argument("There are no files in \"" + folder.string() + "\".");
    Select(imageDriver);
    Write("setscan.ini", imageDriver,
          {{"Tag 1812", "1"},  // with subfolders
           {"Tag 1813", "0"},  // from a folder
           {"Tag 1814", SystemPath(absolute(folder).string())},
           {"Tag 1815", "1"}});  // black and white, grey and colour in one batch
    return {{"Program", "capture"}};
}

}  // namespace

int main(int count, char** arguments) {
    const std::string kind = count > 1 ? arguments[1] : "";
    const bool isColour = kind == "colour", isSample = isColour || kind == "black-and-white";
    std::vector<std::string> names;
    std::string changes;
    for (const std::string argument : std::span(arguments, arguments + count).subspan(1)) {
        if (isSample && argument.find('=') != std::string::npos)
            changes += "|" + argument;
        else
            names.push_back(argument);
    }
    if (names.empty() || names.size() > (isSample ? 2 : 1)) {
        std::fputs("sample_scanner colour|black-and-white [NAME] [KEY=VALUE ...]\nsample_scanner FOLDER\n",
                   stderr);
        return 2;
    }
    try {
        Install("lynx");
        Install("wkfiles");
        InstallClasses("processing");  // for the filters of drivers, if somebody has installed them
        const Sample sample = isSample ? TryOut(names.size() == 2 ? names[1] : AnyDriver(), isColour, changes)
                                       : ShowImages(kind);
        Tell("A simulated scanner is connected and chosen.");
        if (sample.contains("Product") && sample.at("Refill") != "0")
            Tell("Its feeder is filled again " + sample.at("Refill") + " seconds after it has run empty.");
        Tell("Press \"Scan\" in \"Scan documents\", or start in this program's folder:\n");
        std::puts(((isatty(STDOUT_FILENO) ? "./" : "") + sample.at("Program")).c_str());
        return 0;
    } catch (const std::invalid_argument& error) {
        std::fprintf(stderr, "%s\n", error.what());
        return 2;
    } catch (const std::exception& error) {
        std::fprintf(stderr, "%s\n", error.what());
        return 1;
    }
}
