// Streams in memory, and what objects write into streams.
#include <algorithm>
#include <cstring>

#include "platform/com/server.h"
#include "platform/system/memory.h"

namespace {

// What a stream and its clones share: a memory block that grows with what is written.
class Content {
  public:
    Content(HGLOBAL block, bool owned)
        : block_(block ? block : GlobalAlloc(GMEM_MOVEABLE, 0)),
          owned_(owned),
          size_(block ? GlobalSize(block) : 0) {
        if (!block_) throw std::bad_alloc();
    }
    ~Content() {
        if (owned_) GlobalFree(block_);
    }
    Content(const Content&) = delete;
    Content& operator=(const Content&) = delete;

    HGLOBAL Block() const { return block_; }
    std::size_t Size() const { return size_; }
    bool Resize(std::size_t size) {
        if (!GlobalReAlloc(block_, size, GMEM_MOVEABLE | GMEM_ZEROINIT)) return false;
        size_ = size;
        return true;
    }
    void Read(std::size_t from, void* buffer, std::size_t size) const {
        if (!size) return;
        std::memcpy(buffer, static_cast<const std::byte*>(GlobalLock(block_)) + from, size);
        GlobalUnlock(block_);
    }
    void Write(std::size_t to, const void* data, std::size_t size) {
        if (!size) return;
        std::memcpy(static_cast<std::byte*>(GlobalLock(block_)) + to, data, size);
        GlobalUnlock(block_);
    }

    std::mutex lock;

  private:
    const HGLOBAL block_;
    const bool owned_;
    std::size_t size_;
};

constexpr ULONGLONG largestStream = 0x7FFFFFFF;

class MemoryStream final : public Object<IStream, IAgileObject> {
  public:
    explicit MemoryStream(std::shared_ptr<Content> content, std::size_t position = 0)
        : content_(std::move(content)), position_(position) {}

    HGLOBAL Block() const { return content_->Block(); }

    HRESULT Read(void* buffer, DWORD size, DWORD* read) override {
        const std::lock_guard guard(content_->lock);
        const std::size_t left = content_->Size() - std::min(position_, content_->Size());
        const DWORD count = static_cast<DWORD>(std::min<std::size_t>(size, left));
        content_->Read(position_, buffer, count);
        position_ += count;
        if (read) *read = count;
        return count == size ? S_OK : S_FALSE;
    }

    HRESULT Write(const void* data, DWORD size, DWORD* written) override {
        const std::lock_guard guard(content_->lock);
        if (written) *written = 0;
        const std::size_t end = position_ + size;
        if (end > largestStream || (end > content_->Size() && !content_->Resize(end)))
            return STG_E_MEDIUMFULL;
        content_->Write(position_, data, size);
        position_ = end;
        if (written) *written = size;
        return S_OK;
    }

    HRESULT Seek(LONGLONG distance, DWORD origin, ULONGLONG* position) override {
        const std::lock_guard guard(content_->lock);
        if (origin > STREAM_SEEK_END) return STG_E_INVALIDFUNCTION;
        const std::size_t start = origin == STREAM_SEEK_SET   ? 0
                                  : origin == STREAM_SEEK_CUR ? position_
                                                              : content_->Size();
        constexpr auto farthest = static_cast<LONGLONG>(largestStream);
        if (distance < -farthest || distance > farthest) return STG_E_INVALIDFUNCTION;
        const LONGLONG target = static_cast<LONGLONG>(start) + distance;
        if (target < 0 || target > farthest) return STG_E_INVALIDFUNCTION;
        position_ = static_cast<std::size_t>(target);
        if (position) *position = position_;
        return S_OK;
    }

    HRESULT SetSize(ULONGLONG size) override {
        const std::lock_guard guard(content_->lock);
        return size <= largestStream && content_->Resize(size) ? S_OK : STG_E_MEDIUMFULL;
    }

    HRESULT CopyTo(IStream* target, ULONGLONG size, ULONGLONG* read, ULONGLONG* written) override {
        ULONGLONG copied = 0;
        HRESULT result = S_OK;
        std::byte buffer[4096];
        while (SUCCEEDED(result) && copied < size) {
            DWORD count = 0;
            Read(buffer, static_cast<DWORD>(std::min<ULONGLONG>(sizeof(buffer), size - copied)), &count);
            if (!count) break;
            result = target->Write(buffer, count, nullptr);
            if (SUCCEEDED(result)) copied += count;
        }
        if (read) *read = copied;
        if (written) *written = copied;
        return result;
    }

    HRESULT Commit(DWORD) override { return S_OK; }
    HRESULT Revert() override { return S_OK; }
    HRESULT LockRegion(ULONGLONG, ULONGLONG, DWORD) override { return STG_E_INVALIDFUNCTION; }
    HRESULT UnlockRegion(ULONGLONG, ULONGLONG, DWORD) override { return STG_E_INVALIDFUNCTION; }

    HRESULT Stat(STATSTG* state, DWORD) override {
        const std::lock_guard guard(content_->lock);
        *state = {.cbSize = content_->Size()};
        return S_OK;
    }

    HRESULT Clone(IStream** clone) override {
        const std::lock_guard guard(content_->lock);
        *clone = MakeObject<MemoryStream>(content_, position_).Detach();
        return S_OK;
    }

  private:
    const std::shared_ptr<Content> content_;
    std::size_t position_;
};

template <typename Persistent>
HRESULT SaveObject(Persistent* object, IStream* stream) {
    if (!object) return WriteClassStm(stream, GUID_NULL);
    CLSID classId;
    HRESULT result = object->GetClassID(&classId);
    if (SUCCEEDED(result)) result = WriteClassStm(stream, classId);
    return SUCCEEDED(result) ? object->Save(stream, TRUE) : result;
}

}  // namespace

HRESULT CreateStreamOnHGlobal(HGLOBAL block, BOOL freeWithStream, IStream** stream) {
    return AnswerErrors(GUID_NULL, [&] {
        *stream = MakeObject<MemoryStream>(std::make_shared<Content>(block, freeWithStream)).Detach();
    });
}

HRESULT WriteClassStm(IStream* stream, REFCLSID classId) {
    return stream->Write(&classId, sizeof(classId), nullptr);
}

HRESULT ReadClassStm(IStream* stream, CLSID* classId) {
    *classId = GUID_NULL;
    CLSID found;
    DWORD read = 0;
    const HRESULT result = stream->Read(&found, sizeof(found), &read);
    if (FAILED(result) || read != sizeof(found)) return STG_E_READFAULT;
    *classId = found;
    return S_OK;
}

HRESULT OleSaveToStream(IPersistStream* object, IStream* stream) {
    return SaveObject(object, stream);
}
HRESULT OleSaveToStream(IPersistStreamInit* object, IStream* stream) {
    return SaveObject(object, stream);
}

HRESULT OleLoadFromStream(IStream* stream, REFIID id, void** object) {
    *object = nullptr;
    CLSID classId;
    HRESULT result = ReadClassStm(stream, &classId);
    if (FAILED(result) || classId == GUID_NULL) return result;  // the null class stands for no object
    ComPtr<IUnknown> loaded;
    result = CreateObject(classId, loaded);
    if (FAILED(result)) return result;
    if (const auto persistent = loaded.As<IPersistStream>())
        result = persistent->Load(stream);
    else if (const auto initialised = loaded.As<IPersistStreamInit>())
        result = initialised->Load(stream);
    else
        result = E_NOINTERFACE;
    return FAILED(result) ? result : loaded->QueryInterface(id, object);
}
