// What the statements of a resource script mean.
#pragma once

#include "platform/resources/reader.h"
#include "platform/resources/source.h"
#include "platform/system/resource_format.h"

// All resources of the script, as they go into the module.
Bytes CompileScript(ScriptSource& source, const std::filesystem::path& script);

// Each reads on after the name and type of its resource.
DialogTemplate ReadDialog(ScriptReader& reader, bool extended);
Bytes ReadVersion(ScriptReader& reader);

// PNG and BMP files as pixels.
Bytes ReadPicture(const std::filesystem::path& file, const ScriptPlace& place);
