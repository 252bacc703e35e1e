#include "tavolin/layers/wet/impasto.h"

#include "platform/renderer/depth.h"
#include "platform/renderer/impasto.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/picture_databases.h"
#include "tavolin/document/pixels/picture_sampling.h"
#include "tavolin/engine/clone_points.h"

namespace
{

constexpr double highest_relief = 0xFFFF;

// The lights on a document's relief.
class emap_impasto : public CEmap
{
public:
    bool compute_map() override
    {
        const bool computed = CEmap::compute_map();
        if (!computed)
            show_alert_message(message_out_of_memory);
        return computed;
    }

    // The surroundings are the clone source.
    bool sample_environment(int16_t u, int16_t v, int16_t colour[3]) override
    {
        const ::picture* source = clone_points().clone_source;
        if (source)
            sample_picture_bilinear_rgb12(source, u * source->width * 8, v * source->height * 8, colour);
        return source != nullptr;
    }
};

} // namespace

bool ensure_impasto_depth_database(PictureRecord* target)
{
    return database_ref_is_valid(target->depth_plane) ||
           new_database_ref(target->depth_plane, target, target->width, target->height, flat_depth, tile_data_integers,
                            1, 0, highest_relief);
}

std::unique_ptr<CEmap> new_light_map()
{
    auto map = std::make_unique<emap_impasto>();
    map->init_lightvec();
    map->compute_map();
    return map;
}

CEmap& impasto_map_of(canvas& document)
{
    if (!document.impasto_map) {
        document.impasto_map = new_light_map();
        document.impasto_map->lights_slopes_only = document.frame_of; // frames are stored lit, and lit again
    }
    return *document.impasto_map;
}

void show_relief_of(canvas& document, const cruiser& added)
{
    if (is_container(added))
        for (const cruiser& member : list_members<cruiser>(static_cast<const cruiser_group&>(added).members))
            show_relief_of(document, member);
    const auto* const painted = added.type == CruiserType::Image ? static_cast<const layer*>(&added) : nullptr;
    if (painted && painted->depth_method && database_ref_is_valid(painted->depth_plane) &&
        ensure_impasto_map(&document))
        document.impasto_display = true;
}

bool ensure_impasto_map(canvas* document)
{
    const bool is_new = !document->impasto_map;
    impasto_map_of(*document);
    if (ensure_impasto_depth_database(document))
        return true;
    if (is_new)
        document->impasto_map.reset();
    return false;
}
