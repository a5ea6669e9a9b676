/*
 * Sends the colour bytes of raw 24-bit pages through one tone curve for each of the three
 * channels. The constructor reads the curves from the driver once, and Process looks each byte up
 * in its channel's curve and hands the page on.
 */
#include "drivers/egret/channel_tones.h"

ChannelTones::ChannelTones(RuvudazDriverC& driver) {
    const bool isReversed = driver.GetTagLong("ReverseImageFormat") != 0;
    for (int channel = 0; channel < 3; ++channel) {
        const KeyValue selected(driver.GetTagByName("Channel"), channel);
        // Read while "Channel" names this channel, so selected has to be made first.
        ToneTable& curve = curves_[channel] = driver.GetToneTable();
        if (!isReversed) continue;
        // Turning the order round and then inverting the levels makes the curve fit reversed
        // images: an old last entry of 30 becomes a first entry of 225.
        std::ranges::reverse(curve);
        for (std::uint8_t& level : curve) level = static_cast<std::uint8_t>(~level);
    }
}

void ChannelTones::Process(WholePage page) {
    // Pages that aren't raw, and empty ones, pass untouched.
    if (!page.IsRaw() || page.data.empty()) return Deliver(std::move(page));
    PageImage image = page.TakeImage();
    // Images of another depth skip the loop and are delivered as they came.
    for (int y = 0; y < image.lines && image.bits == 24; ++y) {
        std::uint8_t* pixel = image.Row(y);
        for (int x = 0; x < image.width; ++x)
            for (const ToneTable& curve : curves_) *pixel = curve[*pixel], ++pixel;
    }
    Deliver(std::move(page), std::move(image));
}
