#include "tavolin/colour/document_colours.h"

#include "riplib/picture_database.h"
#include "tavolin/colour/profile_catalogue.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/modified.h"
#include "tavolin/document/shape.h"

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
#pragma omp parallel for schedule(dynamic)
    for (int i = 0; i < tiles; ++i) {
        if (is_clear_throughout(*pixels.GetTileControl(i), pixels))
            continue;
        if (const LockedTile tile(pixels, i % columns, i / columns, true); tile)
            transform.Translate({tile->GetData(), tile_words});
    }
}

void convert_shape_colors(shape& converted, const CMTransform& transform)
{
    transform.Translate({&converted.fill_color, 1});
    transform.Translate({&converted.stroke_color, 1});
}

} // namespace

bool convert_picture_to_profile(canvas& document, const CMProfile& profile, uint32_t intent)
{
    CMTransform transform;
    if (!transform.Build(colours_of(document).GetProfile(), profile, intent))
        return false;
    for_each_layer_in(document, [&](cruiser& object) {
        if (auto* const drawn = dynamic_cast<shape*>(&object))
            convert_shape_colors(*drawn, transform);
        else if (const auto* const image = dynamic_cast<picture*>(&object))
            convert_picture_pixels(*image, transform);
    });
    convert_picture_pixels(document, transform);
    if (!profile.GetPath().empty())
        colours_of(document).OpenProfileFromFile(profile.GetPath());
    mark_document_modified(&document, true);
    return true;
}
