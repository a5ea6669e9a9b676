// Page files: their names, and the objects that applications get for them.
#pragma once

#include <filesystem>
#include <mutex>
#include <optional>
#include <string>

#include "platform/com/objects.h"
#include "scanengine/interfaces.h"
#include "scanengine/lynx/exception.h"
#include "scanengine/lynx/micr.h"

// The folder that the application has named, as this machine's path: relative ones are seen from the current
// folder, blanks around the name don't count, and without a name it's the temporary folder.
std::string OutputFolder(const std::string& named);

// Whether new files can be made there, and then what time it is there: asked before the scanner moves any paper.
using FileTime = std::filesystem::file_time_type;
std::optional<FileTime> TryToWriteInto(const std::string& folder);

// Removes what programs that are no more have left there half written.
void ClearLeftovers(const std::string& folder, FileTime now);

// A free name, "/home/anna/Scans/qpg2f1a09c300000001.tif". Names of one run follow each other in the order of
// the alphabet. Pages go by this machine's paths inside the engine: those of the system ("C:\Scans") cost a
// search through the folder for each new file.
std::string MakeUniqueFileName(const std::string& folder);

struct ScannedPage {
    std::string fileName;  // this machine's path
    MicrLine micr{};
    LONG sheet = 0;         // that it is of, as the driver counts them; 0: it has none
    bool endsSheet = true;  // nothing more of that comes
};

// Makes the "WkFiles.WkPage" that applications get for a file. The class stays, whatever becomes of the registry.
// Without it the file goes, too: the page has to be scanned again.
class PageClass {
  public:
    ComPtr<IWkPage> Make(const ScannedPage& page);

  private:
    ComPtr<IClassFactory> class_;
};

// What the application has got last, by which users find the sheet that comes next when a scan has broken off.
class LastPage {
  public:
    void Remember(const ComPtr<IWkPage>& object, const ScannedPage& page);
    void Forget() { Remember({}, {}); }
    // Which sheets have to go in again, when a scan has broken off at this one.
    CWkException WithAdvice(const CWkException& failure, LONG sheet);

  private:
    std::string Name() const;

    std::mutex lock_;
    ComPtr<IWkPage> object_;
    ScannedPage page_;
};
