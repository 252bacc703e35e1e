#include "tavolin/io/psd/pixels.h"

PsdPlanes planes_of_layer(PsdInput& file, const PsdLayer& layer, int colour_channels)
{
    PsdPlanes planes;
    planes.width = layer.area.width();
    planes.colours.resize(size_t(colour_channels));
    for (const PsdChannel& channel : layer.channels) {
        const int colour = channel.id - psd_channel_id::first_colour;
        if (channel.id == psd_channel_id::transparency)
            planes.transparency = rows_of_layer_channel(file, channel, layer.area);
        else if (colour >= 0 && colour < colour_channels)
            planes.colours[size_t(colour)] = rows_of_layer_channel(file, channel, layer.area);
    }
    return planes;
}

PsdPlanes planes_of_merged_image(std::vector<PsdRows> channels, const PsdContents& contents)
{
    PsdPlanes planes;
    planes.width = contents.width;
    for (size_t i = 0; i < size_t(contents.ColourChannels()); i++)
        planes.colours.emplace_back(std::move(channels[i]));
    return planes;
}

PsdPixels::PsdPixels(const PsdContents& contents, const CMYKConverter& inks)
    : m_inks(contents.colours == PsdColours::cmyk ? &inks : nullptr)
{
}

std::span<uint32_t> PsdPixels::Read(PsdPlanes& planes, int64_t row)
{
    m_pixels.assign(size_t(planes.width), 0);
    m_values.resize(m_pixels.size());
    const uint8_t inverted = m_inks ? 0xFF : 0; // the file counts what ink leaves of the paper
    for (size_t i = 0; i < planes.colours.size(); i++) {
        if (!planes.colours[i])
            continue;
        planes.colours[i]->Read(row, m_values);
        const size_t last = planes.colours.size() - 1;
        const uint32_t factor = last == 0 ? 0x010101 : 1u << 8 * (last - i);
        for (size_t h = 0; h < m_values.size(); h++)
            m_pixels[h] += uint8_t(m_values[h] ^ inverted) * factor;
    }
    if (m_inks)
        m_inks->Convert(m_pixels);
    if (planes.transparency) {
        planes.transparency->Read(row, m_values);
        for (size_t h = 0; h < m_values.size(); h++)
            m_pixels[h] |= uint32_t(255 - m_values[h]) << 24;
    }
    return m_pixels;
}
