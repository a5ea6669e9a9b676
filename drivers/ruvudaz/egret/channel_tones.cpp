/*
 * Reads a tone curve for each channel once, when built, then runs every raw 24-bit page through
 * the three.
 */
#include "drivers/ruvudaz/egret/channel_tones.h"

#include "imaging/tones.h"

ChannelTones::ChannelTones(RuvudazDriverC& driver) {
    const bool isReversed = driver.GetTagLong("ReverseImageFormat") != 0;
    for (int channel = 0; channel < 3; ++channel) {
        // Selects the channel for this round, so that GetToneTable reads its curve.
        const KeyValue selected(driver.GetTagByName("Channel"), channel);
        const ToneTable light = driver.GetToneTable();
        curves_[channel] = isReversed ? ForInk(light) : light;
    }
}

void ChannelTones::Process(WholePage page) {
    if (!page.IsRaw() || page.data.empty()) return Deliver(std::move(page));
    PageImage image = page.TakeImage();
    if (image.bits == 24) MapTones(image.AsWritable(), curves_[0], curves_[1], curves_[2]);
    Deliver(std::move(page), std::move(image));
}
