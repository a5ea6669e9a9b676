/*
 * Puts a device into umockdev's testbed and routes ioctl, write and read calls on its file to an
 * OpenFile. The three signal handlers go through End, which finds the caller's OpenFile, wraps the
 * caller's memory and reports the outcome. An OpenFile is made at the first call of a client and
 * hangs on that client, while the factory and the plugged-in flag hang on the object that has the
 * handlers. The flag is shared, so files that are still open learn that the device has gone.
 */
#include "sim/kernel/device_file.h"

#include <cerrno>
#include <utility>

namespace sim {

namespace {

struct Opened {
    DeviceFile::Open open;
    std::shared_ptr<const std::atomic<bool>> isThere;

    // It goes with its client: umockdev doesn't tell of one that was killed in the middle of a call.
    OpenFile& Of(UMockdevIoctlClient* client) const {
        constexpr char name[] = "file";
        if (void* const known = g_object_get_data(G_OBJECT(client), name))
            return *static_cast<OpenFile*>(known);
        OpenFile* const file = open().release();
        // Set after construction, so the constructor of an OpenFile can't look at it yet.
        file->isThere = isThere;
        g_object_set_data_full(G_OBJECT(client), name, file, [](gpointer file) {
            std::unique_ptr<OpenFile>(static_cast<OpenFile*>(file));
        });
        return *file;
    }
};

CallerMemory ArgumentOf(UMockdevIoctlClient* client) {
    UMockdevIoctlData* const argument = umockdev_ioctl_client_get_arg(client);
    // The client keeps its own reference, and CallerMemory gives one up when it goes, so it needs
    // one more.
    g_object_ref(argument);
    return CallerMemory(argument);
}

// TRUE tells umockdev that the call has been completed here; FALSE, when work returns nothing,
// leaves it to umockdev, which uses the file's own contents. An error ends the call with -1 and
// that errno. Gone is caught here, since the callers of the handlers are C code.
template <typename Work>
gboolean End(UMockdevIoctlClient* client, Opened& opened, Work work) {
    std::optional<CallEnd> end;
    try {
        end = work(opened.Of(client), ArgumentOf(client));
    } catch (CallerMemory::Gone) {
        end = {.error = EFAULT};
    }
    if (end)
        umockdev_ioctl_client_complete(client, end->error ? -1 : static_cast<glong>(end->result), end->error);
    return end.has_value();
}

gboolean OnControl(UMockdevIoctlBase*, UMockdevIoctlClient* client, Opened* opened) {
    return End(client, *opened, [&](OpenFile& file, const CallerMemory& argument) {
        return file.Control(umockdev_ioctl_client_get_request(client), argument);
    });
}
gboolean OnWrite(UMockdevIoctlBase*, UMockdevIoctlClient* client, Opened* opened) {
    return End(client, *opened, [](OpenFile& file, const CallerMemory& data) { return file.Write(data); });
}
gboolean OnRead(UMockdevIoctlBase*, UMockdevIoctlClient* client, Opened* opened) {
    return End(client, *opened, [](OpenFile& file, const CallerMemory& buffer) { return file.Read(buffer); });
}

}  // namespace

DeviceFile::DeviceFile(UMockdevTestbed* kernel, std::string path, const std::string& devices, Open open)
    : kernel_(kernel), path_(std::move(path)) {
    const std::size_t place = devices.find("/devices/");
    // The first path up to the end of its line: "P: /devices/usb1/1-1" gives
    // "/sys/devices/usb1/1-1".
    place_ = "/sys" + devices.substr(place, devices.find('\n') - place);
    umockdev_testbed_add_from_string(kernel, devices.c_str(), nullptr);

    UMockdevIoctlBase* const calls = umockdev_ioctl_base_new();
    auto* const opened = std::make_unique<Opened>(Opened{std::move(open), isThere_}).release();
    // The handlers get a bare pointer to this, so it has to live exactly as long as the object
    // that they are connected to.
    g_object_set_data_full(G_OBJECT(calls), "opened", opened,
                           [](gpointer data) { std::unique_ptr<Opened>(static_cast<Opened*>(data)); });
    g_signal_connect(calls, "handle-ioctl", G_CALLBACK(OnControl), opened);
    g_signal_connect(calls, "handle-write", G_CALLBACK(OnWrite), opened);
    g_signal_connect(calls, "handle-read", G_CALLBACK(OnRead), opened);
    umockdev_testbed_attach_ioctl(kernel, path_.c_str(), calls, nullptr);
    g_object_unref(calls);
}

// Whoever still has it open hears that it has gone, so somebody has to stay there and say so.
DeviceFile::~DeviceFile() {
    *isThere_ = false;
    // By now the flag has fallen, so a program that notices the removal and calls once more
    // already gets the answer for a missing device.
    umockdev_testbed_remove_device(kernel_, place_.c_str());
}

}  // namespace sim
