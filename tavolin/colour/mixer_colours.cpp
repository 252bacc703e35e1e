#include "tavolin/colour/mixer_colours.h"

#include "tavolin/interface/object_ids.h"
#include "tavolin/interface/objects.h"

#include <algorithm>

namespace
{

constexpr int black = 34, white = 41, before_greys = 7;

constexpr MixerColours shipped = {
    0xE01D2D, 0xF1A710, 0xFAF003, 0x8ECB2E, 0x039940, 0x354F97, 0x3C0A4F, 0xF5F481, 0xF9E603, 0xEC8C36, 0xE45125,
    0xD1043A, 0xAC1C39, 0xA6242E, 0x3C0A4F, 0x531A7E, 0x03A4DD, 0x2D4374, 0x354F97, 0x2F3A7F, 0x1C5761, 0x8ECB2E,
    0x0E9C5B, 0x4D8641, 0x016F3E, 0x454F33, 0xF2C536, 0xCD8D42, 0xB94B30, 0x803629, 0x653D32, 0x433736, 0x25191D,
    0x394045, 0x000000, 0x23201F, 0x494747, 0x757575, 0x9C9998, 0xBEBCBC, 0xDFDDDD, 0xFFFFFF};

struct Record {
    MixerColours colours = shipped;
    int selected = -1;
};

Record& record()
{
    static Record colours;
    return colours;
}

} // namespace

const MixerColours& mixer_colours()
{
    return record().colours;
}

void mixer_color_store(int index, uint32_t rgb)
{
    if (index < 0 || index >= mixer_colour_count)
        return;
    record().colours[size_t(index)] = rgb & 0xFFFFFF;
    RedrawObjects(objects::mixer_colors, true);
}

void mixer_colors_reset()
{
    record().colours = shipped;
    RedrawObjects(objects::mixer_colors, true);
}

int selected_mixer_colour()
{
    return record().selected;
}

void mixer_color_select(int index)
{
    if (index < 0 || index >= mixer_colour_count)
        return;
    record().selected = index;
    RedrawObjects(objects::mixer_colors, true);
}

MixerRow mixer_row(int width)
{
    constexpr int usual_pitch = 18, square = MixerRow::square;
    MixerRow row;
    const int room = std::clamp((width - 3) / usual_pitch, 0, mixer_colour_count);
    if (room == 0)
        return row;
    const auto add = [&row](int colour) { row.colours[size_t(row.count++)] = colour; };
    const int neutral = std::min(room / 3, 8); // black and white among them
    for (int i = 0; i < std::min(room, before_greys); ++i)
        add(i);
    for (int i = before_greys; i < std::min(room - neutral, black); ++i)
        add(i);
    if (row.count < room)
        add(black);
    const int greys = std::min(neutral - 2, room - row.count - 1);
    for (int i = 0; i < greys; ++i)
        add(mixer_colour_count - (neutral - 2) / 2 - 4 + i);
    if (row.count < room)
        add(white);
    row.pitch = row.count > 1 ? square + float(width - square * row.count) / float(row.count - 1) : square;
    return row;
}

int MixerRow::ColourAt(float x) const
{
    for (int i = 0; i < count; ++i)
        if (x >= float(i) * pitch && x <= float(i) * pitch + square)
            return colours[size_t(i)];
    return -1;
}
