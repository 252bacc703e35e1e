#include "nxcore/memory/thread_errors.h"
#include "tavolin/colour/document_colours.h"

#include "riplib/picture_database.h"
#include "tavolin/colour/profile_catalogue.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/modified.h"
#include "tavolin/document/shape.h"
#include "tavolin/document/wet_paint.h"
#include "tavolin/shapes/shape_outline.h"
#include "tavolin/text/text_object.h"
#include "tavolin/undo/undo_steps.h"

namespace
{

bool is_clear_throughout(const ITileControl& cell, const IPictureDatabase& pixels)
{
    return cell.IsConstant() && pixels.GetConstValue() >> 24 == 0xFF;
}

void convert_picture_pixels(const picture& converted, const CMTransform& transform)
{
    if (!database_ref_is_valid(converted.pixels))
        return;
    const IPictureDatabase& pixels = *database_ref_get(converted.pixels);
    const int columns = pixels.GetXTiles(), tiles = columns * pixels.GetYTiles();
    ThreadErrors errors;
#pragma omp parallel for schedule(dynamic)
    for (int i = 0; i < tiles; ++i)
        errors.Try([&] {
            if (is_clear_throughout(*pixels.GetTileControl(i), pixels))
                return;
            if (const LockedTile tile(pixels, i % columns, i / columns, true); tile)
                transform.Translate({tile->GetData(), tile_words});
        });
    errors.Rethrow();
}

void convert_shape_colors(shape& converted, const CMTransform& transform)
{
    transform.Translate({&converted.fill_color, 1});
    transform.Translate({&converted.stroke_color, 1});
    refresh_shape(converted);
}

void convert_text_colors(const text_cruiser& converted, const CMTransform& transform)
{
    if (!converted.text)
        return;
    text_style& style = converted.text->style;
    transform.Translate({&style.fill.colour, 1});
    transform.Translate({&style.shadow.colour, 1});
}

void dry_all_wet_paint(canvas& document)
{
    const auto dry = [&document](picture& owner) {
        if (has_wet_paint(owner))
            dry_wet_paint(document, owner);
    };
    dry(document);
    for_each_layer_in(document, [&](cruiser& object) {
        if (auto* const owner = dynamic_cast<picture*>(&object))
            dry(*owner);
    });
}

// Their pixels and colours are those of the old profile.
void forget_older_steps(canvas& document)
{
    finish_undo_step();
    document.history.undo.clear();
    document.history.redo.clear();
    publish_undo_state();
}

} // namespace

bool convert_picture_to_profile(canvas& document, const CMProfile& profile, uint32_t intent)
{
    CMTransform transform;
    if (!transform.Build(colours_of(document).GetProfile(), profile, intent))
        return false;
    dry_all_wet_paint(document);
    for_each_layer_in(document, [&](cruiser& object) {
        object.masked_copy_stale = true;
        if (auto* const drawn = dynamic_cast<shape*>(&object))
            convert_shape_colors(*drawn, transform);
        else if (const auto* const written = dynamic_cast<text_cruiser*>(&object))
            convert_text_colors(*written, transform);
        else if (const auto* const image = dynamic_cast<picture*>(&object))
            convert_picture_pixels(*image, transform);
    });
    convert_picture_pixels(document, transform);
    if (!profile.GetPath().empty())
        colours_of(document).OpenProfileFromFile(profile.GetPath());
    forget_older_steps(document);
    mark_document_modified(&document, true);
    return true;
}
