#include "tavolin/io/psd/pixels.h"

psd_planes planes_of_layer(psd_input& file, const psd_layer& layer, int colour_channels)
{
    psd_planes planes;
    planes.width = layer.area.width();
    planes.colours.resize(size_t(colour_channels));
    for (const psd_channel& channel : layer.channels) {
        const int colour = channel.id - psd_channel_id::first_colour;
        if (channel.id == psd_channel_id::transparency)
            planes.transparency = rows_of_layer_channel(file, channel, layer.area);
        else if (colour >= 0 && colour < colour_channels)
            planes.colours[size_t(colour)] = rows_of_layer_channel(file, channel, layer.area);
    }
    return planes;
}

psd_planes planes_of_merged_image(std::vector<psd_rows> channels, const psd_contents& contents)
{
    psd_planes planes;
    planes.width = contents.width;
    for (size_t i = 0; i < size_t(contents.ColourChannels()); i++)
        planes.colours.emplace_back(std::move(channels[i]));
    return planes;
}

psd_pixels::psd_pixels(const psd_contents& contents, const CMYKConverter& inks)
    : inks_(contents.colours == psd_colours::cmyk ? &inks : nullptr)
{
}

std::span<uint32_t> psd_pixels::Read(psd_planes& planes, int64_t row)
{
    pixels_.assign(size_t(planes.width), 0);
    values_.resize(pixels_.size());
    const uint8_t inverted = inks_ ? 0xFF : 0; // the file counts what ink leaves of the paper
    for (size_t i = 0; i < planes.colours.size(); i++) {
        if (!planes.colours[i])
            continue;
        planes.colours[i]->Read(row, values_);
        const size_t last = planes.colours.size() - 1;
        const uint32_t factor = last == 0 ? 0x010101 : 1u << 8 * (last - i);
        for (size_t h = 0; h < values_.size(); h++)
            pixels_[h] += uint8_t(values_[h] ^ inverted) * factor;
    }
    if (inks_)
        inks_->Convert(pixels_);
    if (planes.transparency) {
        planes.transparency->Read(row, values_);
        for (size_t h = 0; h < values_.size(); h++)
            pixels_[h] |= uint32_t(255 - values_[h]) << 24;
    }
    return pixels_;
}
