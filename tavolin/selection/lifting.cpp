#include "tavolin/selection/lifting.h"

#include "bristlon/wet/digital_wet.h"
#include "riplib/picture_database.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_mask.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/owned_cruiser.h"
#include "tavolin/document/rects.h"
#include "tavolin/layers/layer_copies.h"
#include "tavolin/layers/wet/impasto.h"
#include "tavolin/selection/erasing.h"

#include <algorithm>
#include <vector>

namespace
{

constexpr int16_t undo_kind_of_wet_paint = 153;

// Copies a database row by row; `change` may weaken what is only partly selected.
template <class Change>
void lift_rows(const canvas& document, const picture& source, const picture_database& from, const layer& copy,
               const picture_database& to, const LiftedArea& lifted, const Change& change)
{
    const Rect& area = lifted.area;
    const int count = rect_width(area);
    std::vector<uint32_t> row(count), selection(count);
    for (int v = area.top; v < area.bottom; ++v) {
        from->pb_get(v - source.origin_v, area.left - source.origin_h, count, row.data());
        if (lifted.masked)
            document.pixels->pb_get_extended(v, area.left, count, selection.data());
        for (int i = 0; i < count; ++i)
            row[i] = change(row[i], selection[i] >> 24);
        to->pb_put(v - copy.origin_v, area.left - copy.origin_h, count, row.data());
    }
}

void lift_pixels(const canvas& document, const picture& source, const layer& copy, const LiftedArea& lifted)
{
    const bool is_opaque = &source == &document; // its top bytes are the selection
    lift_rows(document, source, source.pixels, copy, copy.pixels, lifted,
              [is_opaque](uint32_t pixel, uint32_t unselected) {
                  const uint32_t transparency = is_opaque ? unselected : std::max(pixel >> 24, unselected);
                  return (pixel & 0xFFFFFF) | transparency << 24;
              });
}

bool lift_relief(const canvas& document, const picture& source, layer& copy, const LiftedArea& lifted)
{
    if (!database_ref_is_valid(source.depth_plane))
        return true;
    if (!ensure_impasto_depth_database(&copy))
        return false;
    const int flat = int(copy.depth_plane->GetConstValue() & 0xFFFF);
    lift_rows(document, source, source.depth_plane, copy, copy.depth_plane, lifted,
              [flat](uint32_t word, uint32_t unselected) {
                  const int height = int(word & 0xFFFF);
                  return (word & 0xFFFF0000) | uint32_t(height + (flat - height) * int(unselected) / 255);
              });
    return true;
}

void lift_wet_paint(const canvas& document, const picture& source, layer& copy, const LiftedArea& lifted)
{
    constexpr uint32_t half_selected = 128;
    if (!source.digital_wet || !database_ref_is_valid(source.digital_wet_plane))
        return;
    copy.digital_wet = new DigitalWet(&copy, undo_kind_of_wet_paint, true);
    if (!database_ref_is_valid(copy.digital_wet_plane))
        return;
    lift_rows(document, source, source.digital_wet_plane, copy, copy.digital_wet_plane, lifted,
              [](uint32_t word, uint32_t unselected) { return unselected < half_selected ? word : 0; });
    copy.digital_wet->SetWetRect(&copy);
}

layer* lift_image(canvas& document, const picture& source, const LiftedArea& lifted)
{
    layer* const copy = new_layer_for_rect(&document, lifted.area, clear_pixel);
    if (!copy)
        return nullptr;
    copy->opacity = 0xFFFF;
    copy->masking_on = true;
    lift_pixels(document, source, *copy, lifted);
    if (!lift_relief(document, source, *copy, lifted)) {
        release_cruiser(copy);
        return nullptr;
    }
    lift_wet_paint(document, source, *copy, lifted);
    return copy;
}

// These media are rendered from what they hold: a whole copy loses what was not selected.
layer* lift_medium(canvas& document, picture& source)
{
    auto* const copy = static_cast<layer*>(copy_layer_to_new_layer(&source));
    if (!copy)
        return nullptr;
    const Rect whole = copy->Whole();
    erase_selected_area(document, *copy, whole, clear_pixel, ErasedPart::NotSelected);
    fit_new_layer(document, *copy);
    return copy;
}

// What it hides stays hidden.
bool take_mask(const canvas& document, picture& source, layer& copy)
{
    if (!source.layer_mask || copy.layer_mask)
        return true;
    sync_layer_mask_geometry(&source, document.bounds, false);
    return copy_layer_mask(&source, &copy, document.bounds) && sync_layer_mask_geometry(&copy, document.bounds, true);
}

} // namespace

layer* lift_selected(canvas& document, picture& source, const LiftedArea& lifted)
{
    const bool is_medium = source.type == CruiserType::WaterColor || source.type == CruiserType::LiquidInk;
    OwnedCruiser<layer> copy(is_medium ? lift_medium(document, source) : lift_image(document, source, lifted));
    return copy && take_mask(document, source, *copy) ? copy.release() : nullptr;
}
