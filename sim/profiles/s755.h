// The scanner s755 of the maker Ostrel. It sends one raw picture of each side and leaves everything else to the host. It was
// built in several forms:
//
//     [Archive]
//     Profile=s755
//     Connection=SCSI 4
//     Type=2                0: it sees the front only, 1 and 2 both sides, 3 and 4 the same with less memory
//     Flatbed=0             1, with type 0: it has a glass
//     Memory=256            MB
//     GreyToo=0             1, with types 3 and 4: each colour picture has a grey one with it
//     WhiteBackground=0     1: no edges are seen before it
//
// Imprinter, SerialNumber and all that happens around it are as in ostrel.h.
#pragma once

#include "sim/profiles/ostrel.h"

namespace sim {

class S755Scanner final : public OstrelScanner {
  public:
    explicit S755Scanner(const std::string& name);

    static constexpr int pathWidth = 14400;  // 1/1200 inch
    std::uint8_t Backing() const { return Is("WhiteBackground") ? 255 : 16; }
    int EnergySaver() const;  // minutes until it sleeps

  private:
    struct Area {
        Window picture;
        int bits = 48;
        int overscan = 0;
    };

    bool Is(const char* feature) const { return Setting(feature, "0") != "0"; }
    int Type() const { return std::atoi(Setting("Type", "2").c_str()); }

    void Start() override;
    void Inquiry(Command& command) override;
    void GetWindow(Command& command) override;
    void SetWindow(Command& command) override;
    void Configure(const Fields& data) override;
    void ReadTemplate(const std::string& text);
    std::vector<std::uint8_t> OwnItem(const std::string& item) override;
    void KeepOwnItem(const std::string& item, const Fields& data) override;
    void Obey(const std::string& order) override;

    bool HasSheet() const override { return isOnGlass_ || HasPaper(); }
    Sheet TakeSheet() override;
    void TakeImages(const Sheet& sheet) override;
    void TakeImages(const Sheet& sheet, int top, const std::string& printed);
    void GiveHeader(Command& command) override;
    std::vector<int> WantedWindows() const;
    Image MakeImage(int window, const Picture& picture, const Area& area) const;

    std::map<int, Area> areas_;  // 3 front, 4 back, 5 glass
    bool isOnGlass_ = false, isDuplex_ = false, isEndless_ = false;
    int energySaver_ = 15;
};

}  // namespace sim
