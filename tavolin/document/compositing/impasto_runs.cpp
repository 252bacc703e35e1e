#include "tavolin/document/compositing/impasto_runs.h"

#include "platform/renderer/depth.h"
#include "platform/renderer/impasto.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/compositing/relief_weight.h"
#include "tavolin/document/compositing/row_compositing.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_mask.h"
#include "tavolin/document/layer_walk.h"

#include <algorithm>

namespace
{

// The depth row composed last, with the pixel to its left in front. Passes go down a picture, where each row is also
// the one above the next.
struct RowCache {
    const canvas* document = nullptr;
    const cruiser* stop = nullptr;
    int v = -1, h = -1;
    std::vector<uint32_t> depth;

    bool Holds(const canvas& wanted, const cruiser* wanted_stop, const DocumentRun& run) const
    {
        return document == &wanted && stop == wanted_stop && v == run.v && h == run.h && int(depth.size()) > run.count;
    }
};

RowCache& row_cache()
{
    static RowCache cache;
    return cache;
}

class DepthRun
{
public:
    DepthRun(const DocumentRun& run, uint32_t* out, const RunSubstitute& substitute)
        : m_run(run), m_out(out), m_substitute(substitute), m_depth(run.count), m_pixels(run.count)
    {
    }

    void AddDocument(const picture& document)
    {
        if (!database_ref_is_valid(document.depth_plane))
            return;
        read_under_run(document.depth_plane, document, m_run, m_depth.data());
        m_substitute.CoverHeights(document, m_run, m_depth.data());
        depth_composite_add(m_out, m_depth.data(), nullptr, 0, m_run.count);
    }

    void AddLayer(const layer& object)
    {
        if (!has_own_relief(object))
            return;
        read_under_run(object.depth_plane, object, m_run, m_depth.data());
        m_substitute.CoverHeights(object, m_run, m_depth.data());
        read_under_run(object.pixels, object, m_run, m_pixels.data());
        m_substitute.Cover(object, m_run, m_pixels.data());
        weaken_relief(object, m_run, m_depth.data(), m_pixels.data());
        depth_combine_setup(object.depth_method);
        call_depth_combine_proc(m_out, m_depth.data(), m_pixels.data(), composed_depth_offset, m_run.count);
    }

private:
    const DocumentRun& m_run;
    uint32_t* m_out;
    const RunSubstitute& m_substitute;
    std::vector<uint32_t> m_depth, m_pixels;
};

void light(canvas& document, uint32_t* pixels, const uint32_t* depth, const uint32_t* above, int count, ReliefForm form)
{
    CEmap* map = document.impasto_map.get();
    if (form == ReliefForm::Opaque)
        apply_impasto(map, pixels, depth, above, count);
    else
        apply_impasto_alpha(map, pixels, depth, above, count, 1);
}

// A depth row with the pixel to its left in front of it; at the picture's edge the first pixel stands for that.
std::vector<uint32_t> row_with_left(canvas& document, const cruiser* stop, const DocumentRun& run,
                                    const RunSubstitute& substitute)
{
    std::vector<uint32_t> depth(run.count + 1);
    if (run.h > 0) {
        composite_depth_run(document, stop, {run.v, run.h - 1, run.count + 1}, depth.data(), substitute);
        return depth;
    }
    composite_depth_run(document, stop, run, depth.data() + 1, substitute);
    depth[0] = depth[1];
    return depth;
}

void light_row(canvas& document, const cruiser* stop, const DocumentRun& run, uint32_t* pixels, ReliefForm form,
               const RunSubstitute& substitute)
{
    RowCache& cache = row_cache();
    std::vector<uint32_t> above;
    const DocumentRun before = {run.v - 1, run.h, run.count};
    if (run.v > 0 && cache.Holds(document, stop, before) && !substitute.target)
        above = std::move(cache.depth);
    else if (run.v > 0)
        above = row_with_left(document, stop, before, substitute);
    std::vector<uint32_t> depth = row_with_left(document, stop, run, substitute);
    light(document, pixels, depth.data() + 1, above.empty() ? depth.data() + 1 : above.data() + 1, run.count, form);
    cache = {&document, stop, run.v, run.h, std::move(depth)};
}

void light_column(canvas& document, const cruiser* stop, const DocumentRun& run, uint32_t* pixels, ReliefForm form,
                  const RunSubstitute& substitute)
{
    const bool has_above = run.v > 0;
    const DocumentRun here = {run.v - has_above, run.h, run.count + has_above, true};
    std::vector<uint32_t> depth(here.count), left;
    composite_depth_run(document, stop, here, depth.data(), substitute);
    left = depth;
    if (run.h > 0)
        composite_depth_run(document, stop, {here.v, run.h - 1, here.count, true}, left.data(), substitute);
    for (int i = 0; i < run.count; ++i) {
        const int at = i + has_above;
        const uint32_t row[] = {left[at], depth[at]};
        light(document, pixels + i, row + 1, at > 0 ? &depth[at - 1] : row + 1, 1, form);
    }
}

} // namespace

void RunSubstitute::Cover(const picture& owner, const DocumentRun& run, uint32_t* out) const
{
    if (next)
        next->Cover(owner, run, out);
    const DocumentRun::Part part = run.Inside(area);
    if (&owner != target || !pixels || part.count == 0)
        return;
    const DocumentRun covered = run.From(part);
    const uint32_t* const from = pixels + int64_t(covered.v - area.top) * row_pixels + (covered.h - area.left);
    const int step = run.vertical ? row_pixels : 1;
    for (int i = 0; i < part.count; ++i)
        out[part.start + i] = from[int64_t(i) * step];
}

void RunSubstitute::CoverHeights(const picture& owner, const DocumentRun& run, uint32_t* out) const
{
    if (&owner != target || !heights)
        return;
    for (int i = 0; i < run.count; ++i) {
        const int v = run.v + (run.vertical ? i : 0), h = run.h + (run.vertical ? 0 : i);
        if (v >= area.top - 1 && v < area.bottom && h >= area.left - 1 && h < area.right)
            out[i] = heights[int64_t(std::max<int>(v, area.top) - area.top) * row_pixels +
                             (std::max<int>(h, area.left) - area.left)];
    }
}

void reset_impasto_row_cache()
{
    row_cache() = {};
}

bool has_own_relief(const layer& object)
{
    return (object.type == CruiserType::Image || object.type == CruiserType::PlugIn) &&
           database_ref_is_valid(object.depth_plane);
}

void weaken_relief(const layer& object, const DocumentRun& run, uint32_t* heights, uint32_t* pixels)
{
    std::vector<uint8_t> mask;
    if (object.layer_mask && object.layer_mask->mask_enabled) {
        mask.resize(size_t(run.count));
        read_layer_mask_block(*object.layer_mask, run.Bounds(), mask.data());
    }
    ReliefWeight(object).Apply(mask.empty() ? nullptr : mask.data(), heights, pixels, run.count);
}

bool shows_relief(const canvas& document)
{
    return document.impasto_display && document.impasto_map && database_ref_is_valid(document.depth_plane);
}

void composite_depth_run(canvas& document, const cruiser* stop, const DocumentRun& run, uint32_t* out,
                         const RunSubstitute& substitute)
{
    std::fill_n(out, run.count, flat_composed_depth);
    DepthRun depth(run, out, substitute);
    if (!document.IsHidden())
        depth.AddDocument(document);
    cruiser_iterator walk(document.members, false, true);
    for (const cruiser* item = walk.next(); item && item != stop; item = walk.next()) {
        if (!item->IsHidden() && item->type != CruiserType::Shape && item->type != CruiserType::Text)
            depth.AddLayer(static_cast<const layer&>(*item));
    }
}

void add_relief(const picture& object, const DocumentRun& run, uint32_t* composed)
{
    const RunSubstitute as_it_is;
    DepthRun depth(run, composed, as_it_is);
    if (object.is_canvas)
        depth.AddDocument(object);
    else
        depth.AddLayer(static_cast<const layer&>(object));
}

void apply_relief(canvas& document, const cruiser* stop, const DocumentRun& run, uint32_t* pixels, ReliefForm form,
                  const RunSubstitute& substitute)
{
    if (!shows_relief(document))
        return;
    if (run.vertical)
        light_column(document, stop, run, pixels, form, substitute);
    else
        light_row(document, stop, run, pixels, form, substitute);
}

void composite_depth_row(canvas* document, const picture* stop_layer, int v, int h, int count, uint32_t* out)
{
    composite_depth_run(*document, stop_layer, {v, h, count}, out);
}

void composite_depth_column(canvas* document, const picture* stop_layer, int v, int h, int count, uint32_t* out)
{
    composite_depth_run(*document, stop_layer, {v, h, count, true}, out);
}

void layer_depth_row(const picture* object, int v, int h, int count, uint32_t* out)
{
    std::fill_n(out, count, flat_composed_depth);
    if (!database_ref_is_valid(object->depth_plane))
        return;
    const DocumentRun run = {v + object->origin_v, h + object->origin_h, count};
    std::vector<uint32_t> depth(count), pixels(count);
    read_under_run(object->depth_plane, *object, run, depth.data());
    if (object->is_canvas) {
        depth_composite_add(out, depth.data(), nullptr, 0, count);
        return;
    }
    read_under_run(object->pixels, *object, run, pixels.data());
    depth_combine_setup(static_cast<const layer*>(object)->depth_method);
    call_depth_combine_proc(out, depth.data(), pixels.data(), composed_depth_offset, count);
}

void light_layer_row(CEmap& lights, const picture& object, int v, int h, int count, uint32_t* pixels)
{
    const auto depth_of = [&](int row) {
        std::vector<uint32_t> depth(count + 1);
        const int before = h > 0;
        layer_depth_row(&object, row, h - before, count + before, depth.data() + 1 - before);
        if (!before)
            depth[0] = depth[1];
        return depth;
    };
    const std::vector<uint32_t> here = depth_of(v), above = v > 0 ? depth_of(v - 1) : here;
    apply_impasto_alpha(&lights, pixels, here.data() + 1, above.data() + 1, count, object.is_canvas);
}
