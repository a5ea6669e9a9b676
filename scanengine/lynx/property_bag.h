// The engine's own settings: named values that can be kept in a file.
//
// A settings file is the engine's class identifier and a stream, all numbers with their lowest byte first:
//
//     32 bits  version, 0x700
//     32 bits  count of entries; each is a key (text) and a value
//
//     text     32 bits: bytes with the closing zero, 0 for none; then UTF-16
//     value    16 bits: type; then the plain number, the object's own stream, or a text
//     array    16 bits: type | VT_ARRAY, 16 bits: dimensions; for each, the last one first, 32 bits: elements
//              and 32 bits: lower bound; then the elements as values, the last dimension running fastest
//
// Older versions are read too: below 0x700 arrays have a 32-bit count alone, and 0x300 is nothing but texts,
// one for each key in the order in which the keys were made.
#pragma once

#include <map>
#include <string>
#include <vector>

#include "platform/com/objects.h"

class CPropertyBag {
  public:
    void Insert(const std::string& key, Variant value);  // a new entry, or a new value for an old one

    // Both throw a CWkException for a key that isn't there. Put refuses types that can't be kept.
    Variant Get(const std::string& key) const;
    void Put(const std::string& key, const VARIANT& value);
    bool Has(const std::string& key) const { return entries_.contains(key); }

    std::string Text(const std::string& key) const { return Get(key).Text(); }
    bool IsSet(const std::string& key) const;  // true, "True" or a number above 0

    // A stream that can't be read throws a ComError and leaves everything as it was.
    void Save(IStream* stream) const;
    void Load(IStream* stream);
    void SaveToFile(const std::string& fileName, REFCLSID classId) const;
    void LoadFromFile(const std::string& fileName);

  private:
    std::map<std::string, Variant> entries_;
    std::vector<std::string> keyOrder_;
};
