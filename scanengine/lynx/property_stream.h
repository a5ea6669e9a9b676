// How a setting's value becomes bytes and comes back (property_bag.h has the format).
#pragma once

#include "platform/com/objects.h"
#include "scanengine/lynx/exception.h"

class PropertyWriter {
  public:
    explicit PropertyWriter(IStream* stream) : stream_(stream) {}

    template <typename Number>
    void Put(Number number) {
        PutBytes(&number, sizeof(number));
    }
    void PutText(BSTR text);
    void PutValue(const Variant& value);

  private:
    void PutBytes(const void* data, std::size_t size);
    void PutObject(IUnknown* object);
    void PutArray(const Variant& value);

    IStream* const stream_;
};

// Throws a ComError where the stream ends too early or makes no sense.
class PropertyReader {
  public:
    explicit PropertyReader(IStream* stream);

    template <typename Number>
    Number Take() {
        Number number;
        TakeBytes(&number, sizeof(number));
        return number;
    }
    BStr TakeText();
    Variant TakeValue();
    bool IsAtEnd() const { return left_ == 0; }

    bool hasArrayBounds = true;

  private:
    void TakeBytes(void* data, std::size_t size);
    ComPtr<IUnknown> TakeObject();
    Variant TakeArray();

    IStream* const stream_;
    ULONGLONG left_ = 0;
    int depth_ = 0;  // of arrays in arrays
};
