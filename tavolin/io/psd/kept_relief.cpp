#include "tavolin/io/psd/kept_relief.h"

#include "riplib/picture_database.h"
#include "tavolin/base/toolbox/progress.h"
#include "tavolin/base/toolbox/record_fields.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/compositing/row_compositing.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_mask.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/owned_cruiser.h"
#include "tavolin/document/picture_databases.h"
#include "tavolin/document/rects.h"
#include "tavolin/document/wet_paint.h"
#include "tavolin/io/document_readers.h"
#include "tavolin/io/document_writers.h"
#include "tavolin/io/psd/channel_data.h"
#include "tavolin/io/psd/layer_plan.h"
#include "tavolin/layers/layer_flattening.h"
#include "tavolin/layers/shown_item.h"

#include <algorithm>
#include <new>
#include <optional>
#include <ostream>
#include <utility>
#include <vector>

namespace
{

constexpr uint16_t relief_is_shown = 1;

// Its pixels are all that shows of it, and all of them do.
bool is_plain_paint(const layer& object, const Rect& area)
{
    return is_plain_image(object) && !shows_wet_paint(object) && common_rect(area, object.bounds) == area &&
           std::ranges::all_of(list_members<const cruiser>(object.members), &cruiser::IsHidden);
}

// What was painted, with the method and the opacity that it has here. Where other programs lack its method, their layer
// is a look without a mask: there it brings its own.
layer* paint_of(canvas& document, const psd_lit_layer& lit, std::vector<owned_cruiser<layer>>& made)
{
    const psd_record& record = *lit.record;
    const bool is_look = record.item->type == CruiserType::Image && record.item != record.pixels;
    auto& object = static_cast<layer&>(const_cast<cruiser&>(is_look ? *record.item : *record.pixels));
    if (!is_look && is_plain_paint(object, record.area))
        return &object;
    const ShownItem shown(object, object.IsHidden());
    layer* const paint = made.emplace_back(layer_with_floaters(document, object, OwnMask::LeftOut)).get();
    if (!paint)
        return nullptr;
    paint->bounds = record.area;
    const bool needs_mask = is_look && object.layer_mask;
    return !needs_mask || copy_layer_mask(&object, paint, document.bounds) ? paint : nullptr;
}

// Tiles of one value take next to nothing.
int64_t most_bytes(const picture_database& database)
{
    int64_t bytes = 0;
    if (database_ref_is_valid(database))
        for (int i = 0; i < database->GetXTiles() * database->GetYTiles(); i++)
            bytes += database->GetTileControl(i)->IsConstant() ? 0 : tile_bytes;
    return bytes;
}

// --- Back again

struct stored_relief {
    bool is_shown = false;
    std::vector<picture*> pictures; // that the layers of the block belong to
    owned_cruiser<canvas> written;  // the document and these layers, as they were
};

std::optional<stored_relief> read_relief(psd_input& file, const psd_contents& contents,
                                         std::span<picture* const> pictures)
{
    const psd_relief_block& block = contents.relief;
    if (block.size == 0 || contents.colours != psd_colours::rgb)
        return {};
    file.Seek(block.position);
    if (file.Get<uint32_t>() != checksum_of_layers(file, contents))
        return {};
    stored_relief stored;
    stored.is_shown = file.Get<uint16_t>() & relief_is_shown;
    const auto count = file.Get<uint16_t>();
    for (int i = 0; i < count; i++) {
        const auto number = file.Get<uint16_t>();
        if (number >= pictures.size() || !pictures[number] || pictures[number]->is_canvas)
            return {};
        stored.pictures.push_back(pictures[number]);
    }
    stored.written.reset(read_pictures_alone(file.StreamHere()));
    return stored;
}

// Both were made for the same area of documents of the same size.
bool fit_together(const picture& a, const picture& b)
{
    return a.type == b.type && a.height == b.height && a.width == b.width && a.origin_v == b.origin_v &&
           a.origin_h == b.origin_h;
}

bool has_all_layers(canvas& document, const stored_relief& stored)
{
    if (!stored.written || !fit_together(document, *stored.written))
        return false;
    auto owner = stored.pictures.begin();
    for (const cruiser& object : list_members<const cruiser>(stored.written->members))
        if (owner == stored.pictures.end() || object.type != CruiserType::Image ||
            !fit_together(**owner++, static_cast<const layer&>(object)))
            return false;
    return owner == stored.pictures.end();
}

void take_paint(layer& owner, layer& written)
{
    exchange_databases(owner.pixels, written.pixels);
    exchange_databases(owner.depth_plane, written.depth_plane);
    owner.depth_method = written.depth_method;
    owner.composite_method = written.composite_method;
    owner.opacity = written.opacity;
    owner.masking_on = written.masking_on;
    owner.masking_inverted = written.masking_inverted;
    layer_mask_channel *const mask = owner.layer_mask, *const written_mask = written.layer_mask;
    if (!mask)
        std::swap(owner.layer_mask, written.layer_mask);
    else if (written_mask && mask->mask_area == written_mask->mask_area) {
        exchange_databases(mask->database, written_mask->database);
        mask->mask_enabled = written_mask->mask_enabled;
    }
}

// Without its selection, which is not of the file.
void take_colours(canvas& document, const canvas& written)
{
    std::vector<uint32_t> row(size_t(document.width));
    for (int v = 0; v < document.height; v++) {
        read_layer_row(&written, v, 0, document.width, row.data());
        document.pixels->pb_put_nomask(v, 0, document.width, row.data());
    }
}

} // namespace

bool write_psd_relief(std::ostream& stream, canvas& document, std::span<const psd_lit_layer> layers, uint32_t checksum,
                      int64_t most)
{
    std::vector<owned_cruiser<layer>> made;
    std::vector<layer*> paint;
    int64_t bytes = most_bytes(document.pixels) + most_bytes(document.depth_plane);
    big_endian_writer head;
    head.Add(checksum);
    head.Add(uint16_t(document.impasto_display ? relief_is_shown : 0));
    head.Add(uint16_t(layers.size()));
    for (const psd_lit_layer& lit : layers) {
        head.Add(lit.number);
        layer* const object = paint_of(document, lit, made);
        if (!object)
            return false;
        paint.push_back(object);
        bytes += most_bytes(object->pixels) + most_bytes(object->depth_plane);
    }
    constexpr int64_t room_for_lengths = 0x100000;
    if (bytes + bytes / 64 + room_for_lengths > most)
        return false;

    const int64_t start = stream.tellp();
    const auto write_block_head = [&](int64_t size) {
        big_endian_writer block;
        block.Add(uint32_t('8BIM'));
        block.Add(psd_relief_key);
        block.Add(uint32_t(size));
        write_bytes(stream, block.bytes());
    };
    write_block_head(0);
    const int64_t content = stream.tellp();
    write_bytes(stream, head.bytes());
    const ProgressSilence no_second_dialog;
    write_pictures_alone(stream, document, paint);
    write_bytes(stream, std::vector<uint8_t>(size_t(-(int64_t(stream.tellp()) - content) & 3)));
    const int64_t end = stream.tellp();
    stream.seekp(start);
    write_block_head(end - content);
    stream.seekp(end);
    return true;
}

void take_psd_relief(psd_input& file, const psd_contents& contents, canvas& document,
                     std::span<picture* const> pictures)
{
    const ProgressSilence no_second_dialog;
    std::optional<stored_relief> stored;
    try {
        stored = read_relief(file, contents, pictures);
    } catch (const psd_problem&) {
    } catch (const std::bad_alloc&) { // the picture itself is there
    }
    if (!stored || !has_all_layers(document, *stored))
        return;
    canvas& written = *stored->written;
    take_colours(document, written);
    exchange_databases(document.depth_plane, written.depth_plane);
    document.impasto_map = written.impasto_map;
    document.impasto_display = stored->is_shown;
    auto owner = stored->pictures.begin();
    for (cruiser& object : list_members<cruiser>(written.members))
        take_paint(static_cast<layer&>(**owner++), static_cast<layer&>(object));
}
