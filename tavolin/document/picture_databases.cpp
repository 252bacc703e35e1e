#include "tavolin/document/picture_databases.h"

#include "riplib/rip.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/document_view.h"
#include "tavolin/document/layer_mask.h"
#include "tavolin/document/layer_walk.h"

#include <utility>

bool new_database_ref(picture_database& handle, PictureRecord* owner, int width, int height, uint32_t constant,
                      tile_data_type type, uint8_t flag, double minimum, double maximum)
{
    IPictureDatabase* made = RIP_instance().CreatePictureDatabase(width, height, constant, type, minimum, maximum);
    return adopt_database(handle, owner, made, flag);
}

bool new_database_ref_like(picture_database& handle, PictureRecord* owner, int width, int height,
                           const picture_database& model)
{
    const uint8_t flag = model.flag;
    IPictureDatabase* made = RIP_instance().CreatePictureDatabase(width, height, *database_ref_get(model));
    return adopt_database(handle, owner, made, flag);
}

void exchange_databases(picture_database& a, picture_database& b)
{
    std::swap(a, b);
    std::swap(a.owner, b.owner);
}

void rebind_database_tiles(const picture_database& handle)
{
    if (IPictureDatabase* database = database_ref_get(handle))
        database->database_new_picture();
}

void fill_picture_margins(picture* target)
{
    if (database_ref_is_valid(target->pixels))
        target->pixels->FillExtraData(target->width, target->height, view_background_color() | 0xFF000000);
}

void for_each_database(canvas& document, const std::function<void(IPictureDatabase& database)>& visit)
{
    const auto visit_if_there = [&](const picture_database& handle) {
        if (IPictureDatabase* const database = database_ref_get(handle))
            visit(*database);
    };
    const auto visit_all_of = [&](cruiser& object) {
        if (object.layer_mask)
            visit_if_there(object.layer_mask->database);
        const auto* const pixels = dynamic_cast<const picture*>(&object);
        if (!pixels)
            return;
        for (const picture_database* plane : {&pixels->pixels, &pixels->wet_plane, &pixels->depth_plane,
                                              &pixels->digital_wet_plane, &pixels->digital_wet_plane2})
            visit_if_there(*plane);
        for (const mask_channel& channel : list_members<mask_channel>(pixels->mask_channels))
            visit_if_there(channel.database);
    };
    visit_all_of(document);
    for_each_layer_and_group_in(document, visit_all_of);
}
