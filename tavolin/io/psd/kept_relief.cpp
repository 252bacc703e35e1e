#include "tavolin/io/psd/kept_relief.h"

#include "riplib/picture_database.h"
#include "riplib/tile_manager.h"
#include "tavolin/base/toolbox/progress.h"
#include "tavolin/base/toolbox/record_fields.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/compositing/row_compositing.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_mask.h"
#include "tavolin/document/owned_cruiser.h"
#include "tavolin/document/picture_databases.h"
#include "tavolin/document/rects.h"
#include "tavolin/document/wet_paint.h"
#include "tavolin/io/document_readers.h"
#include "tavolin/io/document_writers.h"
#include "tavolin/io/psd/channel_data.h"
#include "tavolin/io/psd/kept_block.h"
#include "tavolin/io/psd/layer_plan.h"
#include "tavolin/layers/layer_databases.h"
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
    return is_plain_image(object) && !shows_wet_paint(object) && common_rect(area, object.bounds) == area;
}

// What was painted, with the method, the opacity and the mask that it has here.
layer* paint_of(canvas& document, const PsdRecord& own, std::vector<OwnedCruiser<layer>>& made)
{
    auto& object = static_cast<layer&>(const_cast<picture&>(*own.pixels));
    if (is_plain_paint(object, own.area) && object.layer_mask == own.mask)
        return &object;
    if (!ITileManager::instance().HasRoomForChanges())
        return nullptr;
    const ShownItem shown(object, object.IsHidden());
    const HiddenFloaters stand_alone(object);
    layer* const paint = made.emplace_back(layer_with_floaters(document, object, OwnMask::LeftOut)).get();
    if (!paint)
        return nullptr;
    paint->bounds = own.area;
    const cruiser& masked = object.layer_mask ? object : *own.item;
    return !own.mask || copy_layer_mask(&masked, paint, document.bounds) ? paint : nullptr;
}

struct LitPaint {
    std::vector<layer*> layers;
    std::vector<OwnedCruiser<layer>> made; // those that stand nowhere else
};

// None when memory runs out.
std::optional<LitPaint> paint_of_all(canvas& document, std::span<const PsdLitLayer> layers)
try {
    LitPaint paint;
    for (const PsdLitLayer& lit : layers) {
        paint.layers.push_back(paint_of(document, *lit.own, paint.made));
        if (!paint.layers.back())
            return {};
    }
    return paint;
} catch (const std::bad_alloc&) {
    return {};
}

// --- Back again

struct StoredRelief {
    bool is_shown = false;
    std::vector<picture*> pictures; // that the layers of the block belong to
    OwnedCruiser<canvas> written;   // the document and these layers, as they were
};

std::optional<StoredRelief> read_relief(PsdInput& file, PsdContents& contents, std::span<picture* const> pictures)
{
    const PsdBlock& block = contents.relief;
    if (block.size == 0 || contents.colours != PsdColours::rgb)
        return {};
    file.Seek(block.position);
    if (file.Get<uint32_t>() != checksum_of_layers(file, contents))
        return {};
    StoredRelief stored;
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

bool has_all_layers(const canvas& document, const StoredRelief& stored)
{
    if (!stored.written || stored.written->height != document.height || stored.written->width != document.width)
        return false;
    size_t count = 0;
    for (const cruiser& object : list_members<const cruiser>(stored.written->members)) {
        if (object.type != CruiserType::Image)
            return false;
        count++;
    }
    return count == stored.pictures.size();
}

void take_paint(layer& owner, layer& written)
{
    exchange_pixels(owner, written);
    std::swap(owner.bounds, written.bounds);
    std::swap(owner.extendable, written.extendable);
    owner.depth_method = written.depth_method;
    owner.composite_method = written.composite_method;
    owner.opacity = written.opacity;
    owner.masking_on = written.masking_on;
    owner.masking_inverted = written.masking_inverted;
    if (written.layer_mask)
        std::swap(owner.layer_mask, written.layer_mask);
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

bool write_psd_relief(std::ostream& stream, canvas& document, std::span<const PsdLitLayer> layers, uint32_t checksum,
                      int64_t most)
{
    const std::optional<LitPaint> paint = paint_of_all(document, layers);
    if (!paint)
        return false;
    int64_t bytes = most_bytes_of(document);
    for (const layer* const object : paint->layers)
        bytes += most_bytes_of(*object);
    if (bytes > most)
        return false;

    PsdKeptBlock block(stream, psd_relief_key);
    BigEndianWriter head;
    head.Add(uint16_t(document.impasto_display ? relief_is_shown : 0));
    head.Add(uint16_t(layers.size()));
    for (const PsdLitLayer& lit : layers)
        head.Add(lit.number);
    write_bytes(stream, head.bytes());
    const ProgressSilence no_second_dialog;
    bool is_complete = false;
    try {
        is_complete = write_pictures_alone(stream, document, paint->layers);
    } catch (const std::bad_alloc&) { // the file is good without
    }
    block.Finish(checksum, is_complete);
    return is_complete;
}

void take_psd_relief(PsdInput& file, PsdContents& contents, canvas& document, std::span<picture* const> pictures)
{
    const ProgressSilence no_second_dialog;
    std::optional<StoredRelief> stored;
    try {
        stored = read_relief(file, contents, pictures);
    } catch (const PsdProblem&) {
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
