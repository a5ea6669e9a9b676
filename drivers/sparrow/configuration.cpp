/*
 * Moves the choice of images between three places: the driver's settings, a Configuration in
 * memory and the user's registry key. Reading and applying deal with the settings, loading and
 * saving with the registry. In both places files are numbered entries without a stored count, and
 * an empty entry ends them, so writers have to add that entry and readers stop at it.
 */
#include "drivers/sparrow/configuration.h"

#include "platform/system/errors.h"
#include "platform/system/registry.h"

namespace {

constexpr char key[] = "Software\\Orrinlatt\\SPARROW";
// Stored with the values and compared when they are loaded: a change in their meaning needs a new
// number, or old values would be read as new ones.
constexpr DWORD version = 1;

std::string FileValue(std::size_t index) {
    return "file " + std::to_string(index);
}

bool ReadFlag(const char* name) {
    // A missing value counts as off.
    return ReadRegistryNumber(HKEY_CURRENT_USER, key, name).value_or(0) != 0;
}

}  // namespace

Configuration ReadConfiguration(const ImageList& images, const SDKHandleBlock& pipe) {
    Configuration configuration;
    // Any answer other than 1 means the folder.
    configuration.source = GetLong(pipe, sparrow::ImageSource) == 1 ? sparrow::FromList : sparrow::FromFolder;
    for (std::size_t i = 0; i < images.Count(); ++i) configuration.files.push_back(images.At(i));
    configuration.folder = GetText(pipe, sparrow::ImageFolder);
    configuration.withSubfolders = GetLong(pipe, sparrow::IncludeSubfolders) == 1;
    configuration.loops = GetLong(pipe, sparrow::Loop) == 1;
    return configuration;
}

void ApplyConfiguration(const Configuration& configuration, const SDKHandleBlock& pipe) {
    pipe.Send(message::SetLong, sparrow::ImageSource, configuration.source);
    // Files take consecutive tags: two files fill the first two, and the empty text goes to the
    // third. With more than mostFiles files the closing entry would fall behind lastPrivateTag.
    int entry = firstPrivateTag;
    for (const std::string& file : configuration.files) pipe.Send(message::SetText, entry++, file.c_str());
    pipe.Send(message::SetText, entry, "");
    pipe.Send(message::SetLong, sparrow::Loop, configuration.loops);
    pipe.Send(message::SetText, sparrow::ImageFolder, configuration.folder.c_str());
    pipe.Send(message::SetLong, sparrow::IncludeSubfolders, configuration.withSubfolders);
}

std::optional<Configuration> LoadConfiguration() {
    // A missing version also compares as different, so a user without stored values gets nothing
    // rather than defaults.
    if (ReadRegistryNumber(HKEY_CURRENT_USER, key, "Version") != version) return std::nullopt;
    Configuration configuration;
    configuration.folder = ReadRegistryText(HKEY_CURRENT_USER, key, "Image Directory").value_or("");
    configuration.withSubfolders = ReadFlag("Include Subfolders");
    configuration.source = ReadFlag("Image Source") ? sparrow::FromList : sparrow::FromFolder;
    configuration.loops = ReadFlag("Loop");
    for (std::size_t i = 0;; ++i) {
        const auto file = ReadRegistryText(HKEY_CURRENT_USER, key, FileValue(i).c_str());
        // The first missing or empty entry ends the list, so a gap hides what comes after it.
        if (!file || file->empty()) return configuration;
        configuration.files.push_back(*file);
    }
}

bool SaveConfiguration(const Configuration& configuration) {
    bool isWritten = true;
    // After the first failure the && keeps the further writes from being tried, and isWritten
    // stays false to the end.
    const auto writeNumber = [&](const char* name, DWORD value) {
        isWritten = isWritten && WriteRegistryNumber(HKEY_CURRENT_USER, key, name, value);
    };
    const auto writeText = [&](const std::string& name, const std::string& value) {
        isWritten = isWritten && WriteRegistryText(HKEY_CURRENT_USER, key, name.c_str(), value);
    };
    return WriteRegistryAtOnce([&] {
               writeNumber("Version", version);
               writeText("Image Directory", configuration.folder);
               writeNumber("Include Subfolders", configuration.withSubfolders);
               writeNumber("Image Source", configuration.source);
               for (std::size_t i = 0; i < configuration.files.size(); ++i)
                   writeText(FileValue(i), configuration.files[i]);
               // Ends the list even when a longer one was stored before. With five files then and
               // two now, "file 2" is emptied, and the old "file 3" and "file 4" are no longer
               // reached.
               writeText(FileValue(configuration.files.size()), "");
               writeNumber("Loop", configuration.loops);
               // The writers tell only whether they succeeded, so one error number stands for any
               // failure.
               return isWritten ? 0 : LONG{ERROR_ACCESS_DENIED};
           }) == 0;
}
