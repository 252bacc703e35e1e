#include "tavolin/io/kept_parts.h"

#include "riplib/picture_database.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/compositing/layer_combine.h"
#include "tavolin/document/fitted_bounds.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/modified.h"
#include "tavolin/document/rects.h"
#include "tavolin/document/save_format.h"
#include "tavolin/effects/mosaic/mosaic.h"
#include "tavolin/io/document_types.h"

#include <algorithm>
#include <utility>

namespace
{

using namespace document_part;

bool has_content(const picture& owner, picture_database picture::*plane, uint32_t bits = 0xFFFFFFFF)
{
    Rect area = owner.Whole();
    return database_ref_is_valid(owner.*plane) && shrink_to_content(owner.*plane, area, bits);
}

bool has_in_any(canvas& document, bool (*has)(const cruiser& item))
{
    bool found = has(document);
    for_each_layer_and_group_in(document, [&](cruiser& item) { found |= has(item); });
    return found;
}

bool has_notes(const cruiser& item)
{
    const auto* const owner = dynamic_cast<const picture*>(&item);
    return owner && !list_is_empty(&owner->annotations);
}

bool has_link(const cruiser& item)
{
    return item.link_url.Length() > 0;
}

bool is_clear_picture(const canvas& document)
{
    const bool has_one_layer = list_count(&document.members) == 1;
    if (!has_one_layer || !document.IsHidden() || has_content(document, &picture::pixels, 0xFFFFFF) ||
        !is_plain_image(static_cast<const cruiser&>(*document.members.next)))
        return false;
    const auto& only = static_cast<const layer&>(*document.members.next);
    const Rect painted = fitted_bounds(only, document);
    return !only.IsHidden() && only.opacity == 0xFFFF && is_normal_method(only.composite_method) && !only.layer_mask &&
           list_is_empty(&only.members) && !has_content(only, &picture::depth_plane) &&
           common_rect(painted, document.bounds) == painted;
}

bool holds_painted_layers_alone(const cruiser_group& holder)
{
    return std::ranges::all_of(list_members<const cruiser>(holder.members), [](const cruiser& item) {
        return item.type == CruiserType::Group ? holds_painted_layers_alone(static_cast<const cruiser_group&>(item))
                                               : is_plain_image(item) && !(item.flags & cruiser_flag::clone_source) &&
                                                     list_is_empty(&static_cast<const layer&>(item).members);
    });
}

uint32_t layers_in(const canvas& document)
{
    if (list_is_empty(&document.members))
        return 0;
    if (is_clear_picture(document))
        return clear_picture;
    return holds_painted_layers_alone(document) ? painted_layers : other_layers;
}

uint32_t parts_of(canvas& document)
{
    const int channels = list_count(&document.mask_channels);
    const std::pair<uint32_t, bool> found[] = {
        {guides, !document.guides.IsEmpty()},
        {mosaic_tiles, mosaic_of(document).TileCount() > 0},
        {annotations, has_in_any(document, has_notes)},
        {relief, has_content(document, &picture::depth_plane)},
        {links, has_in_any(document, has_link)},
        {one_channel, channels > 0},
        {further_channels, channels > 1},
    };
    uint32_t parts = layers_in(document);
    for (const auto& [part, is_there] : found)
        if (is_there)
            parts |= part;
    return parts;
}

} // namespace

bool type_keeps_all(canvas& document, file_type_id type)
{
    const std::optional<KeptParts>& kept = document_type_row(type).kept;
    const DocumentSaveFormat& format = save_format_of(document);
    if (!kept || (type == file_type_id::photoshop && format.lacks_paint))
        return false;
    const bool with_alpha = type == format.format ? format.keep_alpha : format.KeepsAlphaAs(type);
    return (parts_of(document) & ~(kept->always | (with_alpha ? kept->with_alpha : 0))) == 0;
}

bool save_format_keeps_all(canvas& document)
{
    return type_keeps_all(document, save_format_of(document).format);
}

bool type_keeps_unsaved(canvas& document, file_type_id type)
{
    const bool keeps_selections = type == file_type_id::riff || type == file_type_id::photoshop;
    return type_keeps_all(document, type) && (keeps_selections || unsaved_work(document) != UnsavedWork::Selection);
}

bool type_keeps_layers(file_type_id type)
{
    const std::optional<KeptParts>& kept = document_type_row(type).kept;
    return kept && kept->always & painted_layers;
}
