#include "bristlon/engine/state.h"
#include "bristlon/host/canvas_reach.h"
#include "bristlon/shared/fixed_math.h"
#include "bristlon/store/clone.h"
#include "bristlon/store/clone_mapping.h"
#include "bristlon/store/clone_rows.h"
#include "bristlon/store/clone_view.h"
#include "riplib/picture_database.h"

#include <algorithm>

using namespace bristlon;

namespace
{

constexpr uint32_t no_pixel = 0xFF000000; // marks a place without a source
constexpr uint32_t clear_white = 0xFFFFFFFF;

// --- Mappings of several points: every pixel is sampled between its neighbours.

// False: there is no source at that place.
bool sample_source(PictureRecord* source, int64_t h, int64_t v, uint32_t* pixel)
{
    const bool inside = h >= 0 && v >= 0 && h >> 16 < source->width && v >> 16 < source->height;
    if (!source->wrap_on && !inside) {
        *pixel |= no_pixel;
        return false;
    }
    if (sample_clone_view(h, v, pixel))
        return true;
    uint32_t top[2], bottom[2];
    int16_t across, down;
    host.get_bilinear_neighbours(source, kPixelDatabase, Fixed(h), Fixed(v), top, bottom, &across, &down);
    *pixel = host.blend_bilinear_pixels(top, bottom, across, down);
    return true;
}

// `mask`: null, or gets 0 for each place without a source.
void clone_row_affine(PictureRecord* source, int h, int v, int count, uint32_t* pixels, uint8_t* mask = nullptr)
{
    const AffineMap& map = clone_mapping.affine;
    const PlanePoint first = map({h + 0.5, v + 0.5});
    int64_t x = to_fixed(first.x), y = to_fixed(first.y);
    for (int i = 0; source && i < count; ++i) {
        if (!sample_source(source, x, y, pixels + i) && mask)
            mask[i] = 0;
        x += to_fixed(map.m[0]);
        y += to_fixed(map.m[1]);
    }
}

void clone_row_quads(PictureRecord* source, int h, int v, int count, uint32_t* pixels, uint8_t* mask = nullptr)
{
    for (int i = 0; source && i < count; ++i) {
        const PlanePoint there = clone_mapping.ThroughQuads({h + i + 0.5, v + 0.5});
        if (!sample_source(source, to_fixed(there.x), to_fixed(there.y), pixels + i) && mask)
            mask[i] = 0;
    }
}

bool is_resampled()
{
    return *context.clone_points_needed >= 2;
}

void resample(int h, int v, int count, uint32_t* pixels)
{
    const PictureRecord* document = context.current_document();
    std::fill_n(pixels, count, document ? document->paper_color : clear_white);
    if (*context.clone_points_needed < 4)
        clone_row_affine(context.clone_look(), h, v, count, pixels);
    else
        clone_row_quads(context.clone_look(), h, v, count, pixels);
}

// --- Offsets: runs are read as they are.

// A document as it looks, with its selection in the top bytes; a layer as it is.
struct CompositedRows {
    PictureRecord& source;
    void operator()(int v, int h, int count, uint32_t* pixels) const
    {
        if (source.is_canvas)
            host.composite_row(&source, int16_t(h), int16_t(v), int16_t(count), pixels);
        else
            source.pixels->pb_get(v, h, count, pixels);
    }
};

// The part of a run that the source has.
void read_inside(PictureRecord& source, int v, int h, int count, uint32_t* pixels)
{
    const int first = std::max(h, 0), last = std::min<int>(h + count, source.width);
    if (v >= 0 && v < source.height && first < last)
        CompositedRows{source}(v, first, last - first, pixels + (first - h));
}

void clone_run(int16_t v, int16_t h, int16_t count, uint32_t* pixels, uint32_t outside)
{
    PictureRecord& source = *context.clone_source();
    int16_t source_h, source_v;
    map_clone_short_short(h, v, &source_h, &source_v);
    if (source.wrap_on)
        return read_pattern(source, source_v, source_h, count, pixels, CompositedRows{source});
    std::fill_n(pixels, count, outside);
    read_inside(source, source_v, source_h, count, pixels);
}

bool has_source()
{
    const PictureRecord* source = context.clone_source();
    return source && source->width > 0 && source->height > 0 && database_ref_is_valid(source->pixels);
}

template <class Sample>
void fill_row(const StoreRowRec& run, uint8_t* mask, const Sample& sample)
{
    std::copy_n(run.dest, run.count, run.source);
    sample(context.clone_source(), run.x, run.y, run.count, run.source, mask);
}

} // namespace

void clone_get(int16_t v, int16_t h, int16_t count, uint32_t* pixels)
{
    if (!has_source() || count <= 0)
        return;
    const PictureRecord& source = *context.clone_source();
    if (is_resampled())
        resample(h, v, count, pixels);
    else
        clone_run(v, h, count, pixels, source.is_canvas ? source.paper_color : clear_white);
}

void clone_get_lum(int16_t v, int16_t h, int16_t count, uint32_t* pixels)
{
    if (!has_source() || count <= 0)
        return;
    if (is_resampled())
        resample(h, v, count, pixels);
    else
        clone_run(v, h, count, pixels, 0);
}

void clone_get_composited(int16_t v, int16_t h, int16_t count, uint32_t* pixels)
{
    if (!has_source() || count <= 0)
        return;
    PictureRecord& source = *context.clone_source();
    if (is_resampled())
        resample(h, v, count, pixels);
    else if (source.wrap_on)
        read_pattern(source, v, h, count, pixels, CompositedRows{source});
    else
        read_inside(source, v, h, count, pixels);
}

namespace bristlon
{

void clone_row_fill_affine(const StoreRowRec& run, uint8_t* mask)
{
    fill_row(run, mask, clone_row_affine);
}

void clone_row_fill_bilinear(const StoreRowRec& run, uint8_t* mask)
{
    fill_row(run, mask, clone_row_quads);
}

void clone_row_fill_perspective(const StoreRowRec& run, uint8_t* mask)
{
    fill_row(run, mask, clone_row_quads);
}

} // namespace bristlon
