// The maker's scan object. It works on a thread of its own, and whoever calls it needn't wait for ever: an object that
// hangs is given up, and the next Open makes a new one.
#pragma once

#include <functional>
#include <memory>
#include <string>

struct ScanRequest {
    int resolution = 200;
    int mode = 0;                        // 0 black and white, 1 grey, 2 colour
    int brightness = 50, contrast = 50;  // percent
    bool deskews = false;
    bool detectsSize = false;
};

class ScannerObject {
  public:
    // Called several times a second while somebody waits; what it throws breaks the wait off.
    using Breathe = std::function<void()>;

    ScannerObject() = default;
    ~ScannerObject() { Close(); }
    ScannerObject(const ScannerObject&) = delete;
    ScannerObject& operator=(const ScannerObject&) = delete;

    static bool IsThere();  // installed, and its scanner opens

    // Throws error::NoConfiguration when there is no scanner.
    void Open(const std::string& imageFile, const Breathe& breathe);
    void Close();
    bool IsOpen() const { return session_ != nullptr; }

    bool HasPaper() const;
    // Returns when the page's file is there.
    void Scan(const ScanRequest& request, const Breathe& breathe);

  private:
    struct Session;
    static std::shared_ptr<Session> Start(const std::string& imageFile, bool onlyLooks,
                                          const Breathe& breathe);
    static void Work(const std::shared_ptr<Session>& session);
    static void End(const std::shared_ptr<Session>& session);

    std::shared_ptr<Session> session_;
};
