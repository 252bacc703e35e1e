#include "tavolin/effects/effect_target.h"

#include "bristlon/shared/pixels.h"
#include "riplib/picture_database.h"
#include "tavolin/base/toolbox/progress.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/compositing/row_compositing.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_locks.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/pixels/colour_blending.h"
#include "tavolin/document/rects.h"
#include "tavolin/document/wet_paint.h"
#include "tavolin/effects/relief_surface.h"
#include "tavolin/effects/surroundings.h"
#include "tavolin/layers/layer_changes.h"
#include "tavolin/layers/layer_options.h"
#include "tavolin/layers/operation_target.h"
#include "tavolin/layers/plugin_layers.h"
#include "tavolin/undo/document_change.h"
#include "tavolin/undo/undo_changes.h"
#include "tavolin/undo/undo_steps.h"

#include <algorithm>
#include <array>

namespace
{

constexpr uint32_t colour_bits = 0xFFFFFF;

// Rows go through buffers on the stack: nothing can fail on the way.
constexpr size_t part_length = 1024;

template <class Use>
void for_each_part(std::span<uint32_t> pixels, const Use& use)
{
    for (size_t at = 0; at < pixels.size(); at += part_length)
        use(at, pixels.subspan(at, std::min(part_length, pixels.size() - at)));
}

// Texts and the like become pixels.
bool has_pixels(cruiser* object)
{
    return !refuse_group(*object) && confirm_commit_dynamic_layer(object);
}

uint32_t grey(uint32_t value)
{
    return value * 0x010101;
}

} // namespace

std::optional<EffectTarget> EffectTarget::Find()
{
    canvas* const document = current_document();
    if (!document)
        return {};
    const MaskValues mask(*document);
    if (refuse_locked_target(*document) ||
        (!mask.Exist() && document->current_layer && !has_pixels(document->current_layer)))
        return {};
    const OperationTarget found = get_operation_target(document);
    const bool on_layer = found.layer_target && !mask.Exist();
    picture* pixels = document;
    if (on_layer)
        pixels = as_painted_layer(document->current_layer);
    if (!pixels)
        return {};
    const Plane plane = mask.Exist()        ? Plane::Mask
                        : !on_layer         ? Plane::Canvas
                        : found.mask_target ? Plane::Transparency
                                            : Plane::Layer;
    EffectTarget target(*document, *pixels, plane);
    target.m_area = common_rect(on_layer ? document->op_rect_layer : document->op_rect, target.Whole());
    target.m_merges = !found.rect_only;
    if (is_empty_rect(target.m_area))
        return {};
    return target;
}

EffectTarget::EffectTarget(canvas& document, picture& pixels, Plane plane)
    : m_document(&document),
      m_pixels(&pixels),
      m_plane(plane),
      m_mask(document),
      m_keeps_transparency(plane == Plane::Layer && preserves_transparency())
{
}

EffectTarget::EffectTarget(canvas& document, picture& pixels, const Rect& area)
    : EffectTarget(document, pixels, &pixels == &document ? Plane::Canvas : Plane::Layer)
{
    m_area = common_rect(area, Whole());
}

Rect EffectTarget::Whole() const
{
    return m_plane == Plane::Mask ? m_mask.Place() : m_pixels->Whole();
}

Point EffectTarget::Origin() const
{
    return m_plane == Plane::Mask ? Point{0, 0} : Point{m_pixels->origin_v, m_pixels->origin_h};
}

EffectTarget EffectTarget::CanvasBelow() const
{
    EffectTarget below(*m_document, *m_document, Plane::Canvas);
    below.m_area = common_rect(moved_rect(m_area, Origin().h, Origin().v), below.Whole());
    below.m_merges = m_merges;
    return below;
}

Rect EffectTarget::AreaWithRoom(const Rect& spread) const
{
    const bool may_spread = (m_plane == Plane::Layer && !m_keeps_transparency) || m_plane == Plane::Transparency;
    if (!may_spread || m_document->selection_active)
        return m_area;
    const EffectTarget paint(*m_document, *m_pixels, Whole());
    const Rect reached = spread_on_layer(TargetSurface(paint), united_rects(m_area, spread));
    return common_rect(united_areas(m_area, reached), Whole());
}

void EffectTarget::MakeRoom(const Rect& spread)
{
    if (m_document->selection_active) // keeps its own rectangle
        return;
    m_area = AreaWithRoom(spread);
    m_document->op_rect = moved_rect(m_area, Origin().h, Origin().v);
}

void EffectTarget::Read(int v, int h, std::span<uint32_t> pixels) const
{
    if (m_plane == Plane::Mask) {
        for_each_part(pixels, [&](size_t at, std::span<uint32_t> part) {
            std::array<uint8_t, part_length> values;
            m_mask.Read(v, h + int(at), int(part.size()), values.data());
            std::transform(values.begin(), values.begin() + ptrdiff_t(part.size()), part.begin(), grey);
        });
        return;
    }
    read_layer_row(m_pixels, v, h, int(pixels.size()), pixels.data());
    if (m_plane == Plane::Layer)
        std::ranges::transform(pixels, pixels.begin(), without_clear_colour);
    else if (m_plane == Plane::Canvas) // the top byte is the selection
        std::ranges::transform(pixels, pixels.begin(), [](uint32_t pixel) { return pixel & colour_bits; });
    else if (m_plane == Plane::Transparency)
        std::ranges::transform(pixels, pixels.begin(), [](uint32_t pixel) { return grey(pixel >> 24); });
}

void EffectTarget::Merge(int v, int h, std::span<uint32_t> pixels) const
{
    if (!HasColours())
        std::ranges::transform(pixels, pixels.begin(), [](uint32_t pixel) { return grey(uint32_t(luminance(pixel))); });
    if (m_keeps_transparency)
        for_each_part(pixels,
                      [&](size_t at, std::span<uint32_t> part) { KeepTransparencyOfPart(v, h + int(at), part); });
    if (m_merges)
        for_each_part(pixels, [&](size_t at, std::span<uint32_t> part) { MergePart(v, h + int(at), part); });
}

void EffectTarget::Write(int v, int h, std::span<uint32_t> pixels) const
{
    Merge(v, h, pixels);
    for_each_part(pixels, [&](size_t at, std::span<uint32_t> part) { WritePart(v, h + int(at), part); });
}

void EffectTarget::ReadUnselected(int v, int h, std::span<uint8_t> parts) const
{
    std::ranges::fill(parts, uint8_t(0));
    if (!m_merges)
        return;
    const Point origin = Origin();
    std::vector<uint32_t> selection(parts.size());
    m_document->pixels->pb_get(v + origin.v, h + origin.h, int(parts.size()), selection.data());
    std::ranges::transform(selection, parts.begin(), [](uint32_t pixel) { return uint8_t(pixel >> 24); });
}

void EffectTarget::KeepTransparencyOfPart(int v, int h, std::span<uint32_t> pixels) const
{
    std::array<uint32_t, part_length> old;
    Read(v, h, {old.data(), pixels.size()});
    std::ranges::transform(pixels, old, pixels.begin(), [](uint32_t made, uint32_t before) {
        const bool has_no_colour = made >= 0xFF000000;
        return has_no_colour ? before : (before & ~colour_bits) | (made & colour_bits);
    });
}

void EffectTarget::MergePart(int v, int h, std::span<uint32_t> pixels) const
{
    std::array<uint32_t, part_length> selection, old;
    const Point origin = Origin();
    m_document->pixels->pb_get(v + origin.v, h + origin.h, int(pixels.size()), selection.data());
    Read(v, h, {old.data(), pixels.size()});
    merge_row_with_alpha(pixels.data(), old.data(), selection.data(), int(pixels.size()));
}

void EffectTarget::WritePart(int v, int h, std::span<uint32_t> pixels) const
{
    const int count = int(pixels.size());
    switch (m_plane) {
    case Plane::Canvas:
        m_pixels->pixels->pb_put_nomask(v, h, count, pixels.data());
        break;
    case Plane::Layer:
        m_pixels->pixels->pb_put(v, h, count, pixels.data());
        break;
    case Plane::Transparency:
        std::ranges::transform(pixels, pixels.begin(), [](uint32_t pixel) { return pixel << 24; });
        m_pixels->pixels->pb_put_alpha(v, h, count, pixels.data());
        break;
    case Plane::Mask: {
        std::array<uint8_t, part_length> values;
        std::ranges::transform(pixels, values.begin(), [](uint32_t pixel) { return uint8_t(pixel); });
        m_mask.Write(v, h, count, values.data());
        break;
    }
    }
}

bool EffectTarget::HoldsPaint() const
{
    if (m_plane != Plane::Layer)
        return true;
    std::vector<uint32_t> pixels(size_t(rect_width(m_area)));
    std::vector<uint8_t> unselected(pixels.size());
    for (int v = m_area.top; v < m_area.bottom; ++v) {
        read_layer_row(m_pixels, v, m_area.left, int(pixels.size()), pixels.data());
        ReadUnselected(v, m_area.left, unselected);
        if (!std::ranges::equal(pixels, unselected,
                                [](uint32_t pixel, uint8_t kept) { return pixel >> 24 == 255 || kept == 255; }))
            return true;
    }
    return false;
}

void EffectTarget::PrepareUndo(int16_t name_id) const
{
    if (m_plane == Plane::Mask)
        prepare_undo_of_mask(*m_document, m_area, name_id);
    else if (m_plane == Plane::Canvas)
        prepare_undo_rect(m_document, m_area, name_id);
    else if (prepare_undo_given_layer_rect(m_document, m_pixels, &m_area, name_id) && !m_document->selection_active) {
        uint32_t& effects = static_cast<layer&>(*m_pixels).effects;
        undo_entry_remember(effects);
        ++effects;
    }
    if (m_plane != Plane::Mask)
        dry_within_step(*m_pixels);
}

Rect EffectTarget::TakeChange() const
{
    if (m_plane == Plane::Layer || m_plane == Plane::Transparency)
        include_layer_content(static_cast<layer&>(*m_pixels));
    return moved_rect(m_area, Origin().h, Origin().v);
}

void EffectTarget::ShowChange() const
{
    m_document->RefreshViewRect(TakeChange());
    note_document_changed(*m_document);
}

void TargetSurface::Write(int v, int h, std::span<uint32_t> pixels)
{
    if (m_has_changed) {
        m_target.Write(v, h, pixels);
        return;
    }
    std::vector<uint32_t> before(pixels.size()), after(pixels.size());
    m_target.Read(v, h, before);
    m_target.Write(v, h, pixels);
    m_target.Read(v, h, after);
    m_is_written = true;
    if (before != after)
        m_has_changed = true;
}

bool TargetSurface::Progress(float fraction)
{
    m_progress = std::max(m_progress, fraction);
    return !progress_update(m_progress, true);
}

EffectSurface* TargetSurface::Relief()
{
    const bool paint_stays = m_target.HasTransparency() && preserves_transparency();
    if (!m_target.HasColours() || paint_stays || !database_ref_is_valid(m_target.Pixels().depth_plane))
        return nullptr;
    if (!m_relief)
        m_relief = std::make_unique<ReliefSurface>(m_target, *this, m_has_changed);
    return m_relief.get();
}
