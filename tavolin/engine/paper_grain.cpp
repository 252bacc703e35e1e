#include "tavolin/engine/paper_grain.h"

#include "bristlon/shared/fixed_math.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/engine/stroke_state.h"
#include "tavolin/interface/object_ids.h"
#include "tavolin/interface/objects.h"

namespace
{

constexpr int16_t kEmptyPaper = 91;

constexpr int overlap = 240; // the width of a tile
constexpr int least_stride = 300;
constexpr int greatest_width = 32767 - overlap; // strides are 16-bit numbers

uint8_t adjusted(uint8_t grey, const PaperRecord& paper)
{
    const int64_t value = ((((grey - 128) * int64_t(paper.contrast)) >> 8) + paper.brightness) >> 8;
    return uint8_t(std::clamp<int64_t>(value, 0, 255));
}

void fill_map(PaperRecord& paper, const PaperTexture& texture)
{
    uint8_t tones[256];
    for (int grey = 0; grey < 256; ++grey)
        tones[grey] = adjusted(uint8_t(grey), paper);
    for (int v = 0; v < texture.height; ++v) {
        uint8_t* const row = paper.map.data() + size_t(v) * size_t(paper.row_stride);
        for (int h = 0; h < texture.width; ++h)
            row[h] = tones[texture.Grey(v, h)];
        for (int h = texture.width; h < paper.row_stride; ++h)
            row[h] = row[h - texture.width];
    }
}

void compute_grain_statistics(PaperRecord& paper)
{
    std::array<int64_t, 256> counts{};
    for (int v = 0; v < paper.height; ++v) {
        const uint8_t* const row = paper.grain + size_t(v) * size_t(paper.row_stride);
        for (int h = 0; h < paper.width; ++h)
            ++counts[row[h]];
    }
    const auto is_used = [](int64_t count) { return count > 0; };
    paper.grain_min = uint8_t(std::find_if(counts.begin(), counts.end(), is_used) - counts.begin());
    paper.grain_max = uint8_t(255 - (std::find_if(counts.rbegin(), counts.rend(), is_used) - counts.rbegin()));
    const int64_t half = int64_t(paper.width) * paper.height / 2;
    int64_t sum = 0;
    int value = -1;
    while (sum <= half && value < 255)
        sum += counts[size_t(++value)];
    paper.grain_median = uint8_t(value);
}

// Maps the range of the grain onto itself, the other way round.
void invert_grain_map(PaperRecord& paper)
{
    const int sum = paper.grain_min + paper.grain_max;
    for (uint8_t& value : paper.map)
        value = uint8_t(sum - value);
    compute_grain_statistics(paper);
}

// Calls `take` with pieces of the paper's row that together make up the run.
template <class Take>
void for_grain_pieces(int v, int h, int count, Take&& take)
{
    const PaperRecord& paper = get_current_paper();
    if (paper.width == 0 || paper.height == 0)
        return;
    const uint8_t* const row =
        paper.grain + size_t(wrapped(v - paper.offset_v, paper.height)) * size_t(paper.row_stride);
    int column = wrapped(h - paper.offset_h, paper.width);
    while (count > 0) {
        const int piece = std::min(count, paper.width - column);
        take(row + column, piece);
        count -= piece;
        column = 0;
    }
}

} // namespace

PaperRecord& get_current_paper()
{
    static PaperRecord paper;
    return paper;
}

bool install_paper_texture(const PaperTexture& stored)
{
    PaperRecord& paper = get_current_paper();
    const bool scaled = !stored.colour && paper.scale != 0x10000;
    const PaperTexture texture = scaled ? scale_paper_texture(stored, paper.scale) : stored;
    if (texture.width <= 0 || texture.height <= 0 || texture.width > greatest_width || texture.height > 32767) {
        show_alert_message(kEmptyPaper);
        return false;
    }
    paper.row_stride = int16_t(std::max(texture.width + overlap, least_stride));
    paper.width = int16_t(texture.width);
    paper.height = int16_t(texture.height);
    paper.map.resize(size_t(paper.row_stride) * size_t(paper.height));
    paper.grain = paper.map.data();
    paper.offset_v = paper.frame_v;
    paper.offset_h = paper.frame_h;
    fill_map(paper, texture);
    compute_grain_statistics(paper);
    if (paper.inverted)
        invert_grain_map(paper);
    SetObjectsShortValue(objects::paper_height, paper.height, false);
    SetObjectsShortValue(objects::paper_width, paper.width, false);
    RedrawObjects(objects::paper_preview, false);
    return true;
}

void set_paper_scale(Fixed scale)
{
    get_current_paper().scale = scale;
    SetObjectsValue(objects::paper_scale, scale, true);
}

void set_paper_contrast(Fixed contrast)
{
    get_current_paper().contrast = contrast;
    SetObjectsValue(objects::paper_contrast, contrast, true);
}

void set_paper_brightness(Fixed brightness)
{
    get_current_paper().brightness = brightness;
    SetObjectsValue(objects::paper_brightness, brightness, true);
}

void set_paper_inverted(bool inverted)
{
    PaperRecord& paper = get_current_paper();
    if (paper.inverted == inverted)
        return;
    paper.inverted = inverted;
    SetObjectsState(objects::paper_inverted, inverted, true);
    if (paper.width > 0)
        invert_grain_map(paper);
    RedrawObjects(objects::paper_preview, false);
}

void set_paper_directional(bool directional)
{
    get_current_paper().directional = directional;
    SetObjectsState(objects::paper_directional, directional, true);
}

bool paper_grain_flag()
{
    return get_current_paper().directional;
}

void get_grain_run(int16_t v, int16_t h, int16_t count, uint8_t* grain)
{
    const picture* const target = stroke_state().paint_picture;
    const int origin_v = target ? paint_target_origin_v(target) : 0;
    const int origin_h = target ? paint_target_origin_h(target) : 0;
    get_document_grain_run(v + origin_v, h + origin_h, count, grain);
}

void get_document_grain_run(int v, int h, int count, uint8_t* grain)
{
    for_grain_pieces(v, h, count, [&](const uint8_t* values, int piece) { grain = std::copy_n(values, piece, grain); });
}

void get_grain_run_words(int16_t v, int16_t h, int16_t count, uint32_t* words)
{
    for_grain_pieces(v, h, count, [&](const uint8_t* values, int piece) {
        for (int i = 0; i < piece; ++i)
            *words++ = values[i] * 0x01010101u;
    });
}
