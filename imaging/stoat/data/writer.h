// Writes the data file. Records that are alike are kept once.
#pragma once

#include <map>
#include <string>
#include <vector>

#include "imaging/stoat/layout.h"

// Numbers lie one after another without padding, and the type of each decides its size. So callers
// cast to the type that CIQDatabase reads, and add in its order.
class Record {
  public:
    template <typename Number>
    Record& Add(Number number) {
        bytes_.resize(bytes_.size() + sizeof(Number));
        layout::ToBytes(number, &bytes_[bytes_.size() - sizeof(Number)]);
        return *this;
    }
    template <typename Number>
    Record& AddAll(const std::vector<Number>& numbers) {
        for (const Number number : numbers) Add(number);
        return *this;
    }
    const std::vector<BYTE>& Bytes() const { return bytes_; }

  private:
    std::vector<BYTE> bytes_;
};

class DataFileWriter {
  public:
    explicit DataFileWriter(LONG revision);

    void Put(const layout::Directory& directory, DWORD slot, const Record& record);
    void PutEngineName(DWORD engine, const std::string& name);
    const std::vector<BYTE>& Content() const { return content_; }

  private:
    std::vector<BYTE> content_;
    // From the bytes of a record to its place in content_. Slots with equal records point to the
    // same place.
    std::map<std::vector<BYTE>, DWORD> places_;
};
