#include "tavolin/materials/current_pattern.h"

#include "bristlon/store/clone.h"
#include "platform/toolbox/fixed.h"
#include "platform/toolbox/text.h"
#include "riplib/picture_database.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/documents.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/owned_cruiser.h"
#include "tavolin/document/pixels/mip.h"
#include "tavolin/document/rects.h"
#include "tavolin/engine/clone_points.h"
#include "tavolin/interface/object_ids.h"
#include "tavolin/interface/objects.h"
#include "tavolin/layers/new_layers.h"
#include "tavolin/materials/clone_source.h"
#include "tavolin/materials/fill_source.h"
#include "tavolin/materials/library_items.h"
#include "tavolin/materials/material_libraries.h"
#include "tavolin/materials/pattern_script.h"
#include "tavolin/materials/scaled_layer.h"
#include "tavolin/undo/document_change.h"
#include "tavolin/upcalls/document_windows.h"
#include "tavolin/upcalls/interface_state.h"
#include "tavolin/upcalls/scripted_work.h"

#include <algorithm>

namespace
{

constexpr Fixed one = 0x10000;

struct Pattern {
    OwnedCruiser<layer> picture;
    LibraryItemPlace place;
    Fixed scale = one;
    Fixed offset = 0; // part of a tile
};

Pattern& pattern()
{
    static Pattern current;
    return current;
}

OwnedCruiser<layer> scaled_copy(const layer& original, Fixed scale)
{
    OwnedCruiser<layer> made =
        scaled_layer(original, scaled_side(original.height, scale), scaled_side(original.width, scale));
    if (!made)
        return nullptr;
    made->wrap_on = true;
    made->wrap_kind = original.wrap_kind;
    made->wrap_shift = to_short(FixMul(original.wrap_shift, scale));
    made->wrap_value3 = to_short(FixMul(original.wrap_value3, scale));
    made->wrap_value4 = to_short(FixMul(original.wrap_value4, scale));
    attach_reduced_copies(*made, false, 1, 1);
    return made;
}

OwnedCruiser<layer> load_pattern(const LibraryItemPlace& item, Fixed scale)
{
    cruiser* const loaded = item.library ? load_library_item(*item.library, item.name) : nullptr;
    OwnedCruiser<layer> tile(dynamic_cast<layer*>(loaded));
    if (loaded && !tile)
        release_cruiser(loaded);
    return tile && scale != one ? scaled_copy(*tile, scale) : std::move(tile);
}

Fixed fraction_of(const picture& tile)
{
    switch (tile.wrap_kind) {
    case WrapKind::ShiftedRows:
        return FixRatio(tile.wrap_shift, std::max<int16_t>(tile.width, 1));
    case WrapKind::ShiftedColumns:
        return FixRatio(tile.wrap_shift, std::max<int16_t>(tile.height, 1));
    case WrapKind::Plain:
        break;
    }
    return 0;
}

// The old one goes when nothing points to it any more.
void use_pattern(OwnedCruiser<layer> picture, bool keep_clone_source)
{
    const bool was_source = clone_points().clone_source == get_current_pattern();
    const OwnedCruiser<layer> old = std::exchange(pattern().picture, std::move(picture));
    if (!keep_clone_source || was_source)
        make_clone_source(*pattern().picture);
    for (const int16_t object :
         {objects::current_pattern, objects::pattern_width, objects::pattern_offset, objects::pattern_preview,
          objects::pattern_height, objects::pattern_scale, objects::pattern_type})
        RedrawObjects(object, false);
    update_last_effect_items();
}

// At the size that it has in use.
canvas* document_made_of(const layer& tile)
{
    constexpr uint32_t white = 0xFFFFFF;
    canvas* const document = new_document(tile.height, tile.width, {}, white, true);
    if (!document)
        return nullptr;
    std::vector<uint32_t> row(size_t(tile.width));
    for (int v = 0; v < tile.height; ++v) {
        tile.pixels->pb_get(tile.content_v + v, tile.content_h, tile.width, row.data());
        document->pixels->pb_put(v, 0, tile.width, row.data());
    }
    document->wrap_on = true;
    document->wrap_kind = tile.wrap_kind;
    document->wrap_shift = tile.wrap_shift;
    document->wrap_value3 = tile.wrap_value3;
    document->wrap_value4 = tile.wrap_value4;
    attach_reduced_copies(*document, false, 1, 1);
    return document;
}

Fixed offset_of(const picture* tile)
{
    return tile && tile->is_canvas ? fraction_of(*tile) : pattern().offset;
}

void lay_tiles(picture& tile, WrapKind type, Fixed offset)
{
    set_wrap_shift(tile, type, offset);
    if (tile.is_canvas)
        note_document_changed(static_cast<canvas&>(tile));
    else
        pattern().offset = offset;
}

void show_changed_pattern()
{
    refigure_clone_mapping();
    for (const int16_t object : {objects::pattern_offset, objects::pattern_preview, objects::pattern_type})
        RedrawObjects(object, false);
}

} // namespace

picture* get_current_pattern()
{
    return pattern().picture.get();
}

picture* tiled_picture()
{
    picture* const source = clone_points().clone_source;
    return source && source->is_canvas && source->wrap_on ? source : get_current_pattern();
}

const std::string& get_current_pattern_name()
{
    return pattern().place.name;
}

const LibraryItemPlace& current_pattern_place()
{
    return pattern().place;
}

std::vector<std::string> pattern_names()
{
    std::vector<std::string> names;
    for (const LibraryItemPlace& item : list_material_items(MaterialKind::Patterns))
        names.push_back(item.name);
    return names;
}

bool select_pattern_by_name(const std::string& name, bool keep_clone_source)
{
    return select_pattern_entry(find_material_item(MaterialKind::Patterns, name), keep_clone_source);
}

bool select_pattern_entry(const LibraryItemPlace& item, bool keep_clone_source)
{
    OwnedCruiser<layer> tile = load_pattern(item, one);
    if (!tile)
        return false;
    pattern().place = item;
    pattern().scale = one;
    pattern().offset = fraction_of(*tile);
    use_pattern(std::move(tile), keep_clone_source);
    fill_with_chosen(FillSource::CloneSource);
    record_pattern_change();
    return true;
}

bool ensure_pattern(bool keep_clone_source)
{
    return get_current_pattern() ||
           std::ranges::any_of(list_material_items(MaterialKind::Patterns), [&](const LibraryItemPlace& item) {
               return select_pattern_entry(item, keep_clone_source);
           });
}

void forget_pattern()
{
    forget_clone_source(get_current_pattern());
    pattern() = {};
}

void current_pattern_renamed(const std::string& name)
{
    if (!name.empty()) {
        pattern().place.name = name;
        return record_pattern_change();
    }
    const FillSource fill = fill_source();
    forget_pattern();
    const bool clones_other = clone_points().clone_source;
    ensure_pattern(clones_other);
    if (clones_other) { // from which a script that plays this pattern goes away
        record_clone_source();
        record_clone_points();
    }
    set_fill_source(fill);
}

Fixed get_pattern_scale()
{
    return pattern().scale;
}

Fixed get_pattern_offset_fraction()
{
    return offset_of(tiled_picture());
}

WrapKind current_pattern_type()
{
    return tiled_picture() ? tiled_picture()->wrap_kind : WrapKind::Plain;
}

PatternTiles get_pattern_tiles()
{
    return {get_current_pattern() ? get_current_pattern()->wrap_kind : WrapKind::Plain, pattern().offset};
}

void set_pattern_tiles(const PatternTiles& tiles)
{
    if (get_current_pattern())
        lay_tiles(*get_current_pattern(), tiles.type, tiles.offset);
    show_changed_pattern();
}

void set_pattern_scale(Fixed scale)
{
    OwnedCruiser<layer> tile = get_current_pattern() ? load_pattern(pattern().place, scale) : nullptr;
    if (!tile)
        return;
    set_wrap_shift(*tile, get_current_pattern()->wrap_kind, pattern().offset);
    pattern().scale = scale;
    use_pattern(std::move(tile), true);
}

void set_wrap_shift(picture& tile, WrapKind type, Fixed fraction)
{
    const int length = type == WrapKind::ShiftedRows ? tile.width : type == WrapKind::ShiftedColumns ? tile.height : 0;
    tile.wrap_kind = type;
    tile.wrap_shift = to_short((int64_t(fraction) * length + one / 2) >> 16);
}

void set_pattern_offset(Fixed fraction)
{
    if (picture* const tile = tiled_picture())
        lay_tiles(*tile, tile->wrap_kind, std::clamp(fraction, 0, one));
    show_changed_pattern();
}

void set_pattern_type(WrapKind type)
{
    picture* const tile = tiled_picture();
    if (!tile)
        return;
    lay_tiles(*tile, type, type == WrapKind::Plain ? 0 : offset_of(tile));
    show_changed_pattern();
    record_pattern_options();
}

void make_clone_source(picture& source)
{
    if (tracing_paper_on())
        toggle_tracing_paper(false);
    source.wrap_on = true;
    clone_points().clone_source = &source;
    reset_clone_points();
    rebuild_window_menu();
}

void clone_from_pattern()
{
    if (!get_current_pattern())
        return;
    make_clone_source(*get_current_pattern());
    record_whole_pattern();
}

void check_out_pattern_document()
{
    ensure_pattern();
    const LibraryItemPlace item = pattern().place;
    canvas* const tile = !item.library            ? nullptr
                         : pattern().scale == one ? load_library_item_as_document(*item.library, item.name)
                                                  : document_made_of(*pattern().picture);
    if (!tile)
        return;
    tile->name = utf8_to_wide(item.name);
    tile->SetFileName(tile->name);
    record_whole_pattern(); // which others may not have in hand
    if (!open_document_window(tile))
        return;
    make_clone_source(*tile);
    record_pattern_check_out();
}
