#include "tavolin/scripts/undo_recorders.h"

#include "bristlon/wet/digital_wet.h"
#include "riplib/rip.h"
#include "tavolin/app/toolbox/alerts.h"
#include "tavolin/document/canvas.h"
#include "tavolin/interface/cursors.h"
#include "tavolin/scripts/pixel_snapshot.h"
#include "tavolin/scripts/undo_stack_entry.h"
#include "tavolin/selection/marquee.h"
#include "tavolin/shapes/frisket.h"

namespace
{

constexpr int16_t kNoUndoStep = 249;
constexpr int depth_plane = 2;
constexpr int digital_wet_plane2 = 4;

// A database with the same pixels; false when there is no memory for it.
bool copy_database(const picture_database& source, picture_database& copy)
{
    const IPictureDatabase* original = database_ref_get(source);
    const int width = original->GetXTiles() * tile_size;
    const int height = original->GetYTiles() * tile_size;
    IPictureDatabase* made = RIP_instance().CreatePictureDatabase(width, height, *original);
    if (!made || !adopt_database(copy, source.owner, made, source.flag))
        return false;
    std::vector<uint32_t> row(size_t(width), 0);
    for (int v = 0; v < height; ++v) {
        original->pb_get(v, 0, width, row.data());
        made->pb_put(v, 0, width, row.data());
    }
    return true;
}

// Everything of a document that turns, flips or grows with its canvas.
class GeometryChange : public UndoChange
{
public:
    // False: no memory, and the document is as it was.
    bool TakeFrom(canvas& owner);
    ~GeometryChange() override { frisket_list_dispose(friskets); }

    void Swap(bool, Rect& changed) override;

private:
    struct Channel {
        mask_channel* channel;
        picture_database database;
    };

    void ExchangeDatabases();

    canvas* document = nullptr;
    int16_t height = 0;
    int16_t width = 0;
    Rect bounds = {};
    std::array<picture_database, picture_plane_count> planes;
    std::vector<Channel> channels;
    std::unique_ptr<DigitalWet> digital_wet;
    ListHead friskets;
    GoldenGridParam divine_proportion;
    LayoutGridParam layout_grid;
};

bool GeometryChange::TakeFrom(canvas& owner)
{
    document = &owner;
    for (const int plane : {0, 1, depth_plane, 3}) {
        const picture_database& current = picture_plane(owner, plane);
        if (database_ref_is_valid(current) && !copy_database(current, planes[size_t(plane)]))
            return false;
    }
    for (mask_channel& channel : list_members<mask_channel>(owner.mask_channels)) {
        channels.push_back({&channel, {}});
        if (!copy_database(channel.database, channels.back().database))
            return false;
    }
    height = owner.height;
    width = owner.width;
    bounds = owner.bounds;
    if (owner.digital_wet)
        digital_wet = std::make_unique<DigitalWet>(*owner.digital_wet);
    frisket_list_copy(friskets, owner.friskets);
    divine_proportion = owner.divine_proportion;
    layout_grid = owner.layout_grid;

    // The step keeps the originals.
    ExchangeDatabases();
    dispose_database_ref(picture_plane(owner, digital_wet_plane2));
    owner.bounds = {0, 0, owner.height, owner.width};
    return true;
}

void GeometryChange::ExchangeDatabases()
{
    // One that came later, for relief or wet paint, goes with the size that it was made for.
    for (int plane = 0; plane < picture_plane_count; ++plane)
        std::swap(picture_plane(*document, plane), planes[size_t(plane)]);
    for (Channel& kept : channels)
        std::swap(kept.channel->database, kept.database);
}

void GeometryChange::Swap(bool, Rect& changed)
{
    ExchangeDatabases();
    std::swap(document->height, height);
    std::swap(document->width, width);
    std::swap(document->bounds, bounds);
    if (document->digital_wet && digital_wet)
        std::swap(*document->digital_wet, *digital_wet);
    std::swap(document->divine_proportion, divine_proportion);
    std::swap(document->layout_grid, layout_grid);

    ListHead current;
    frisket_list_copy(current, document->friskets);
    frisket_list_dispose(document->friskets);
    frisket_list_copy(document->friskets, friskets);
    frisket_list_dispose(friskets);
    frisket_list_copy(friskets, current);
    frisket_list_dispose(current);

    recompute_selection_marquee(nullptr);
    document->UpdateView();
    changed = {0, 0, std::max(document->height, height), std::max(document->width, width)};
}

} // namespace

bool undo_entry_save_geometry(canvas* document)
{
    if (!open_undo_step())
        return false;
    const busy_cursor cursor;
    auto change = std::make_unique<GeometryChange>();
    if (!change->TakeFrom(*document)) {
        show_alert_message(kNoUndoStep);
        return false;
    }
    undo_entry_add_change(std::move(change));
    return true;
}
