// Image files that other processors decode while the pages before them are delivered.
#pragma once

#include <deque>
#include <exception>
#include <future>
#include <memory>
#include <string>

#include "platform/system/cached_file.h"
#include "runtime/pipe/image_reader.h"

class ReadAhead {
  public:
    struct File {
        std::unique_ptr<ImageReader> image;  // null: it isn't one
        PageBytes rows;                      // the first page's, unless it is very large
        std::exception_ptr damage;           // why there are none
    };

    // The file will be asked for soon.
    void Begin(const std::string& path);
    // Waits for it. Nobody asks any more for those that were begun before it.
    File Take(const std::string& path);

  private:
    struct Begun {
        std::string path;
        FileStamp stamp;
        std::future<File> file;
    };
    std::deque<Begun> begun_;
};
