#include "tavolin/document/fitted_bounds.h"

#include "tavolin/document/canvas.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_mask.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/rects.h"
#include "tavolin/upcalls/drawn_layers.h"

#include <optional>
#include <utility>

namespace
{

constexpr int16_t room_around_source = 2; // among the flags of a reference

// In the document.
Rect databases_of(const layer& object)
{
    return moved_rect(object.Whole(), object.origin_h, object.origin_v);
}

// An empty layer counts as being where the document is.
Rect document_area_in(const layer& object, const Rect& document)
{
    const Rect databases = object.Whole();
    return common_rect(moved_rect(document, -object.origin_h, -object.origin_v), databases);
}

// Paint that ignores or reverses its transparency also shows where there is none.
bool shows_only_its_content(const layer& object)
{
    return object.masking_on && !object.masking_inverted;
}

using PaintedArea = std::optional<Rect>; // none: it is empty

PaintedArea around_paint(const canvas& document, const layer& object)
{
    constexpr uint32_t transparency = 0xFF000000;
    if (object.type != CruiserType::LiquidInk)
        return content_area(object) ? PaintedArea(fitted_bounds(object, document)) : std::nullopt;
    Rect ink = object.Whole(); // its other planes are as large as the picture
    return shrink_to_content(object.pixels, ink, transparency)
               ? PaintedArea(moved_rect(ink, object.origin_h, object.origin_v))
               : std::nullopt;
}

struct KnownBounds {
    const canvas* document = nullptr;
    uint64_t change = 0;
    std::map<const layer*, PaintedArea> areas;
};

KnownBounds& known_bounds()
{
    static auto& known = *new KnownBounds;
    return known;
}

PaintedArea around_known_paint(const canvas& document, const layer& object)
{
    KnownBounds& known = known_bounds();
    if (known.document != &document || known.change != document.last_change)
        known = {&document, document.last_change, {}};
    const auto found = known.areas.find(&object);
    return found != known.areas.end() ? found->second
                                      : known.areas.emplace(&object, around_paint(document, object)).first->second;
}

// Also what floats on a layer. A layer without paint is as large as the picture: it doesn't count among others.
PaintedArea area_by(const canvas& document, cruiser& item, PaintedArea (*find)(const canvas&, const layer&))
{
    const auto* const image = dynamic_cast<const layer*>(&item);
    const bool is_painted = image && has_content_bounds(*image) && shows_only_its_content(*image);
    PaintedArea all;
    if (item.type != CruiserType::Group)
        all = is_painted ? find(document, *image) : get_layer_bounds(item);
    if (is_container(item))
        for (cruiser& member : list_members<cruiser>(static_cast<cruiser_group&>(item).members))
            if (const PaintedArea painted = area_by(document, member, find))
                all = all ? united_rects(*all, *painted) : painted;
    return all;
}

} // namespace

bool has_content_bounds(const layer& object)
{
    const bool is_painted = object.type == CruiserType::Image || object.type == CruiserType::WaterColor ||
                            object.type == CruiserType::LiquidInk;
    return is_painted && !object.is_canvas && !is_reference_layer(object);
}

Rect fitted_bounds(const layer& object, const picture& document)
{
    const Rect area = content_area(object).value_or(document_area_in(object, document.bounds));
    return moved_rect(area, object.origin_h, object.origin_v);
}

Rect painted_bounds(const canvas& document, cruiser& item)
{
    const PaintedArea painted = area_by(document, item, around_paint);
    return painted ? *painted : get_layer_bounds(item);
}

Rect known_painted_bounds(const canvas& document, cruiser& item)
{
    const PaintedArea painted = area_by(document, item, around_known_paint);
    return painted ? *painted : get_layer_bounds(item);
}

void forget_painted_bounds(const canvas& document)
{
    if (known_bounds().document == &document)
        known_bounds() = {};
}

void set_layer_bounds(canvas& document, layer& object, const Rect& bounds)
{
    if (bounds != object.bounds) {
        const Rect changed = united_rects(bounds, object.bounds);
        object.bounds = bounds;
        update_plugin_layers_rect(&document, nullptr, &changed, true, true);
    }
    sync_layer_mask_geometry(&object, document.bounds, false);
    object.mask_fit_suspended = false;
}

void extend_layer(layer& object, const Rect& area)
{
    canvas* const document = document_of(object);
    if (!document)
        return;
    sync_layer_mask_geometry(&object, document->bounds, false);
    set_layer_bounds(*document, object, united_areas(object.bounds, common_rect(area, databases_of(object))));
}

bool source_had_room(const layer& object)
{
    return is_reference_layer(object) && object.reference_flags & room_around_source;
}

void set_source_had_room(layer& reference, bool had_room)
{
    reference.reference_flags =
        int16_t((reference.reference_flags & ~room_around_source) | (had_room ? room_around_source : 0));
}

void take_stored_extent(layer& made, const Rect& extent, const picture& document)
{
    if (is_reference_layer(made)) {
        set_source_had_room(made, !is_empty_rect(extent));
        return;
    }
    const bool is_empty = !content_area(made);
    if (!is_empty_rect(extent)) {
        const Rect known = std::exchange(made.bounds, is_empty ? extent : united_rects(made.bounds, extent));
        grow_layer_databases(&made, document.height, document.width);
        const Rect reached = common_rect(made.bounds, databases_of(made));
        made.bounds = is_empty_rect(reached) ? known : reached;
    }
    made.auto_method = is_empty && made.type == CruiserType::Image && made.masking_on;
}

FittedBounds::FittedBounds(canvas& document)
{
    for_each_layer_in(document, [&](cruiser& object) {
        sync_layer_mask_geometry(&object, document.bounds, false);
        const auto* const image = dynamic_cast<const layer*>(&object);
        if (!image || !has_content_bounds(*image) || !shows_only_its_content(*image))
            return;
        const Rect fitted = fitted_bounds(*image, document);
        if (fitted != image->bounds)
            m_bounds.emplace(image, fitted);
    });
}

const Rect& FittedBounds::Of(const cruiser& item) const
{
    const auto found = m_bounds.find(&item);
    return found == m_bounds.end() ? item.bounds : found->second;
}
