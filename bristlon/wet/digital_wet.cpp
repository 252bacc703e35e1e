#include "bristlon/wet/digital_wet.h"

#include "bristlon/engine/state.h"
#include "bristlon/store/stroke_wash.h"
#include "bristlon/store/touch.h"
#include "bristlon/wet/diffusion.h"
#include "platform/renderer/wet_paint.h"
#include "riplib/rip.h"

#include <algorithm>

using namespace bristlon;

namespace
{

constexpr int16_t alert_no_memory = 11;

void make_wet_database(picture_database& handle, PictureRecord& owner, int width, int height)
{
    constexpr double least = 0, most = 4294967295.0;
    adopt_database(handle, &owner, engine_irip->CreatePictureDatabase(width, height, 0, tile_data_colour, least, most),
                   1);
}

// Documents are read before the first brush is in hand, too.
bool paints_marker()
{
    return context.current_variant && is_marker_method(variant().pen_type);
}

bool is_dry(const IPictureDatabase& wet, int column, int row)
{
    const ITileControl* cell = wet.GetTileControl(row * wet.GetXTiles() + column);
    return cell->IsConstant() && cell->GetConstValue() == 0;
}

// The tiles of the wet database, under a rectangle, that hold paint.
template <class Visit>
void for_wet_tiles(const picture_database& wet, const Rect& area, const Visit& visit)
{
    const int last_column = std::min((area.right - 1) / tile_size, wet->GetXTiles() - 1);
    const int last_row = std::min((area.bottom - 1) / tile_size, wet->GetYTiles() - 1);
    for (int row = std::max(area.top / tile_size, 0); row <= last_row; ++row)
        for (int column = std::max(area.left / tile_size, 0); column <= last_column; ++column)
            if (!is_dry(*database_ref_get(wet), column, row))
                visit(column, row);
}

Rect whole_grid(const picture_database& wet)
{
    return {0, 0, int16_t(wet->GetYTiles() * tile_size), int16_t(wet->GetXTiles() * tile_size)};
}

template <class Change>
void change_wet_cells(const picture_database& wet, const Rect& area, const Change& change)
{
    if (!database_ref_is_valid(wet))
        return;
    for_wet_tiles(wet, area, [&](int column, int row) {
        if (LockedTile tile(*database_ref_get(wet), column, row, true); tile)
            std::transform(tile->GetData(), tile->GetData() + tile_words, tile->GetData(), change);
    });
}

uint32_t marked(uint32_t cell)
{
    return cell ? cell | diffused_mark : 0;
}

uint32_t unmarked(uint32_t cell)
{
    return cell & ~diffused_mark;
}

using ApplyWetProc = void (*)(uint32_t* pixels, const uint32_t* wet, int32_t count, int32_t amount);

// Moves all wet paint into the pixels.
bool dry(PictureRecord* owner, const picture_database& wet, int32_t amount, ApplyWetProc apply)
{
    if (!owner || !database_ref_is_valid(wet) || !database_ref_is_valid(owner->pixels))
        return false;
    for_wet_tiles(wet, whole_grid(wet), [&](int column, int row) {
        LockedTile pixels(*database_ref_get(owner->pixels), column, row, true);
        LockedTile paint(*database_ref_get(wet), column, row, true);
        if (!pixels || !paint)
            return;
        apply(pixels->GetData(), paint->GetData(), tile_words, amount);
        std::fill_n(paint->GetData(), tile_words, 0);
    });
    return true;
}

void touch_wet_tiles(const PictureRecord& owner, const Rect& area)
{
    const StrokeUndo undo = stroke_undo();
    for (int row = area.top / tile_size; row <= (area.bottom - 1) / tile_size; ++row)
        for (int column = area.left / tile_size; column <= (area.right - 1) / tile_size; ++column)
            touch_tile(database_ref_get(owner.digital_wet_plane), column, row, undo, &UndoTwins::wet);
}

// Who keeps the old state of a diffusion. What crept once stays, unless all is to creep again.
enum class DiffusionUndo { OfStroke, Own, OwnOfAll };

// Lets the paint of an area creep as often as the variant says. The area grows by what the paint may reach.
void diffuse(PictureRecord* owner, PictureRecord* document, Rect& area, DiffusionUndo undo)
{
    constexpr int most_passes = 1000;
    const int passes = std::min<int>(variant().post_diffuse, most_passes);
    if (passes <= 0 || !owner->digital_wet || !database_ref_is_valid(owner->digital_wet_plane))
        return;
    host.show_busy_cursor();
    const int margin = 2 * passes;
    area = {int16_t(std::max(area.top - margin, 0)), int16_t(std::max(area.left - margin, 0)),
            int16_t(std::min<int>(area.bottom + margin, owner->height)),
            int16_t(std::min<int>(area.right + margin, owner->width))};
    if (area.top >= area.bottom || area.left >= area.right)
        return;
    DigitalWet& wet = *owner->digital_wet;
    if (undo == DiffusionUndo::OfStroke)
        touch_wet_tiles(*owner, area);
    else if (document == owner)
        host.prepare_undo_rect(document, &area, wet.undo_kind);
    else
        host.prepare_undo_layer_rect(document, &area, wet.undo_kind);
    if (undo == DiffusionUndo::OwnOfAll) // now, since the marks show a little
        change_wet_cells(owner->digital_wet_plane, document->Whole(), unmarked);
    if (!diffuse_wet_paint(*owner, *document, area, passes))
        host.show_alert_message(alert_no_memory);
    change_wet_cells(owner->digital_wet_plane, area, marked);
    stroke_wash.TakePaintAsFound();
    if (undo != DiffusionUndo::OfStroke)
        host.finish_undo_step();
    wet.effects_pending = false;
}

} // namespace

DigitalWet::DigitalWet(PictureRecord* owner, int16_t undo_kind, bool wet_too) : undo_kind(undo_kind)
{
    const bool marker = paints_marker() && !wet_too;
    if (!database_ref_is_valid(marker ? owner->digital_wet_plane2 : owner->digital_wet_plane))
        CreateWetDB(owner, wet_too);
    else if (!marker)
        SetWetRect(owner);
}

void DigitalWet::CreateWetDB(PictureRecord* owner, bool wet_too)
{
    if (paints_marker() && database_ref_is_valid(owner->pixels))
        make_wet_database(owner->digital_wet_plane2, *owner, owner->pixels->GetXTiles() * tile_size,
                          owner->pixels->GetYTiles() * tile_size);
    if (!paints_marker() || wet_too) {
        make_wet_database(owner->digital_wet_plane, *owner, owner->width, owner->height);
        all_dry = true;
    }
    wet_rect = {};
}

void DigitalWet::SetWetRect(PictureRecord* owner)
{
    constexpr Rect nothing = {32767, 32767, -1, -1};
    const picture_database& wet = owner->digital_wet_plane;
    if (!database_ref_is_valid(wet))
        return;
    Rect found = nothing;
    for_wet_tiles(wet, whole_grid(wet), [&](int column, int row) {
        const LockedTile tile(*database_ref_get(wet), column, row, false);
        for (int i = 0; tile && i < tile_words; ++i) {
            if (!tile->GetData()[i])
                continue;
            const int16_t v = int16_t(row * tile_size + i / tile_size), h = int16_t(column * tile_size + i % tile_size);
            found = {std::min(found.top, v), std::min(found.left, h), std::max(found.bottom, v),
                     std::max(found.right, h)};
        }
    });
    all_dry = found == nothing;
    wet_rect = all_dry ? Rect{} : found;
}

void DigitalWet::Translate(int h, int v)
{
    MacOffsetRect(&wet_rect, int16_t(h), int16_t(v));
}

void DigitalWet::ApplyWetPaint(uint32_t* pixels, const uint32_t* wet, int32_t count, int32_t amount)
{
    applyWetPaint(pixels, wet, count, float(amount) / 65536);
}

void DigitalWet::ApplyWetPaintLayer(uint32_t* pixels, const uint32_t* wet, int32_t count, int32_t amount)
{
    applyWetPaintLayer(pixels, wet, count, float(amount) / 65536);
}

void DigitalWet::DryAll(PictureRecord* owner, int32_t amount)
{
    if (!owner)
        return;
    const ApplyWetProc apply = owner->is_canvas ? ApplyWetPaint : ApplyWetPaintLayer;
    if (!dry(owner, owner->digital_wet_plane, amount, apply))
        return;
    stroke_wash.TakePaintAsFound();
    all_dry = true;
    effects_pending = false;
    wet_rect = {};
    host.record_dry_step();
}

void DigitalWet::DryMarker(PictureRecord* owner)
{
    if (!owner)
        return;
    const bool keeps_transparency = owner->is_canvas || *context.preserve_transparency;
    dry(owner, owner->digital_wet_plane2, 0, keeps_transparency ? ApplyWetPaint : ApplyWetPaintLayer);
}

void DigitalWet::ApplyEffects(PictureRecord* owner, PictureRecord* document, const Rect& rect, bool wants_diffusion,
                              bool stroke_area)
{
    if (!owner || !document)
        return;
    Rect area = stroke_area ? rect : owner->Whole();
    if (wants_diffusion)
        diffuse(owner, document, area, stroke_area ? DiffusionUndo::OfStroke : DiffusionUndo::Own);
    if (stroke_area) {
        host.stroke_dab_painted(&area, false, true);
        if (wet_rect.left == wet_rect.right)
            wet_rect = area;
        else
            MacUnionRect(&wet_rect, &area, &wet_rect);
    } else {
        host.invalidate_picture_rect(document, &area);
    }
    all_dry = false;
}

void DigitalWet::PostDiffuse(PictureRecord* owner, PictureRecord* document)
{
    if (!owner)
        return;
    Rect area = owner->Whole();
    diffuse(owner, document, area, DiffusionUndo::OwnOfAll);
    host.invalidate_picture_rect(document, &area);
    all_dry = false;
}

void DigitalWet::ActivateTransparency(PictureRecord* owner, picture_database& database)
{
    constexpr uint32_t clear_white = 0x00FFFFFF;
    if (!database_ref_is_valid(database) || !database_ref_is_valid(owner->pixels))
        return;
    for (int row = 0; row < owner->pixels->GetYTiles(); ++row)
        for (int column = 0; column < owner->pixels->GetXTiles(); ++column)
            if (LockedTile tile(*database_ref_get(database), column, row, true); tile)
                std::replace(tile->GetData(), tile->GetData() + tile_words, 0u, clear_white);
}
