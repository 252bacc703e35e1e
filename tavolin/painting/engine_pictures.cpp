#include "tavolin/painting/engine_pictures.h"

#include "bristlon/host/functions.h"
#include "riplib/picture_database.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/pixels/picture_sampling.h"
#include "tavolin/engine/stroke_state.h"
#include "tavolin/undo/document_change.h"
#include "tavolin/undo/undo_stack_entry.h"

#include <algorithm>

namespace
{

constexpr uint32_t outside_document = 0xFF000000;

IPictureDatabase* database_of(const PictureRecord* source, int plane)
{
    const picture_database* const handle = plane_of(source, plane);
    return handle && database_ref_is_valid(*handle) ? database_ref_get(*handle) : nullptr;
}

IPictureDatabase* twin_of(const UndoTwins& twins, int plane)
{
    switch (plane) {
    case kSecondDatabase:
        return twins.second;
    case kWetDatabase:
        return twins.wet;
    case kDepthDatabase:
        return twins.depth;
    default:
        return twins.pixels;
    }
}

// The document's own pixels, whose top bytes hold the selection, under a row of the source or of its painted mask.
void read_document_row(const PictureRecord* source, int v, int h, int count, uint32_t* row)
{
    v += paint_target_origin_v(static_cast<const picture*>(source));
    h += paint_target_origin_h(static_cast<const picture*>(source));
    std::fill_n(row, count, outside_document);
    const canvas* const document = current_document();
    if (!document || !database_ref_is_valid(document->pixels) || v < 0 || v >= document->height)
        return;
    const int first = std::max(h, 0), last = std::min<int>(h + count, document->width);
    if (first < last)
        document->pixels->pb_get(v, first, last - first, row + (first - h));
}

} // namespace

int plugin_mark_document_modified()
{
    if (canvas* const document = current_document())
        note_document_changed(*document);
    return 0;
}

int plugin_touch_tiles(const Rect* rect, PictureRecord* target, int16_t plane)
{
    IPictureDatabase* const database = database_of(target, plane);
    if (!database)
        return kNoPicture;
    const bool undo_on = stroke_state().undo_prepared && !target->undo_suspended;
    const undo_stack_entry* const step = open_undo_step();
    IPictureDatabase* const twin = step && step->pixels ? twin_of(step->pixels->Twins(), plane) : nullptr;
    const int top = std::max<int>(rect->top, 0) / tile_size;
    const int left = std::max<int>(rect->left, 0) / tile_size;
    const int bottom = std::min((rect->bottom - 1) / tile_size, database->GetYTiles() - 1);
    const int right = std::min((rect->right - 1) / tile_size, database->GetXTiles() - 1);
    for (int row = top; row <= bottom; ++row) {
        for (int column = left; column <= right; ++column)
            touch_tile_for_undo(database, int16_t(column), int16_t(row), undo_on, twin);
    }
    return 0;
}

int plugin_picture_size(PictureRecord* source, int16_t* height, int16_t* width)
{
    if (!source)
        return kNoPicture;
    *height = source->height;
    *width = source->width;
    return 0;
}

int plugin_get_pixel(PictureRecord* source, int plane, uint32_t* pixel, int16_t h, int16_t v)
{
    *pixel = 0;
    if (plane == kDocumentPixels) {
        read_document_row(source, v, h, 1, pixel);
        return 0;
    }
    if (!plane_of(source, plane))
        return kNotImplemented;
    *pixel = picture_get_database_pixel(source, plane, h, v);
    return 0;
}

int plugin_sample_pixel(PictureRecord* source, int plane, uint32_t* pixel, Fixed h, Fixed v)
{
    *pixel = 0;
    switch (plane) {
    case kPixelDatabase:
        *pixel = sample_picture_bilinear_clear(source, h, v);
        return 0;
    case kSecondDatabase:
        *pixel = sample_picture_wet_pixel(source, h, v);
        return 0;
    case kWetDatabase:
        *pixel = sample_picture_digital_wet_pixel(source, h, v);
        return 0;
    case kDepthDatabase:
        *pixel = sample_picture_pixel(source, h, v);
        return 0;
    default:
        return kNotImplemented;
    }
}

int plugin_get_row(PictureRecord* source, int plane, int16_t h, int16_t v, int16_t count, uint32_t* row)
{
    if (plane == kDocumentPixels) {
        read_document_row(source, v, h, count, row);
        return 0;
    }
    if (!plane_of(source, plane))
        return kNotImplemented;
    if (const IPictureDatabase* const database = database_of(source, plane))
        database->pb_get_extended(v, h, count, row);
    else
        std::fill_n(row, count, 0u);
    return 0;
}

int plugin_put_row(PictureRecord* target, int plane, int16_t h, int16_t v, int16_t count, const uint32_t* row)
{
    if (plane == kDocumentPixels)
        return kBadPlane;
    if (!plane_of(target, plane))
        return kNotImplemented;
    if (IPictureDatabase* const database = database_of(target, plane))
        database->pb_put(v, h, count, row);
    return 0;
}
