// Colour pages get a tone curve for each colour.
#pragma once

#include "drivers/ruvudaz/imaging/page_stage.h"

class ChannelTones final : public RuvudazPageStage {
  public:
    explicit ChannelTones(RuvudazDriverC& driver);

  private:
    void Process(WholePage page) override;

    std::array<ToneTable, 3> curves_;  // red, green, blue
};
