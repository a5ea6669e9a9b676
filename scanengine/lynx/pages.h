// Page files: their names, and the objects that applications get for them.
#pragma once

#include <string>

#include "scanengine/interfaces.h"
#include "scanengine/lynx/micr.h"

// The folder that the application has named, as this machine's path: relative ones are seen from the current
// folder, blanks around the name don't count, and without a name it's the temporary folder.
std::string OutputFolder(const std::string& named);

// Whether new files can be made there: asked before the scanner moves any paper.
bool CanWriteInto(const std::string& folder);

// Removes what programs that are no more have left there half written.
void ClearLeftovers(const std::string& folder);

// A free name, "/home/anna/Scans/qpg2f1a09c300000001.tif". Names of one run follow each other in the order of
// the alphabet. Pages go by this machine's paths inside the engine: those of the system ("C:\Scans") cost a
// search through the folder for each new file.
std::string MakeUniqueFileName(const std::string& folder);

// Creates a "WkFiles.WkPage" for the file and tells it what was read off a cheque.
ComPtr<IWkPage> CreatePageObject(const std::string& fileName, const MicrLine& micr);
